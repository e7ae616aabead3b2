#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <vector>

class CSurveyUtility;
class RawWriter;

/// The plain mean of several measurements of one point.
class CCoordAverager {
public:
    /// From the mean to a point; the distance is a ground distance.
    struct Residual {
        double distance = undefined;
        double azimuth = undefined;
        double rise = undefined; // the mean's elevation minus the point's
    };

    void AddPoint(const Pnt &point) { m_entries.push_back({point}); }
    int GetCount() const { return int(m_entries.size()); }
    const Pnt &GetPnt(int i) const { return m_entries.at(std::size_t(i)).point; }
    bool IsIncluded(int i) const { return m_entries.at(std::size_t(i)).isIncluded; }
    void SetIncluded(int i, bool isIncluded) { m_entries.at(std::size_t(i)).isIncluded = isIncluded; }

    /// Nothing while no point is included. Its elevation is the mean of those that are known.
    std::optional<PntXYZ> ComputeMean() const;
    Residual GetResidual(const PntXYZ &mean, int i, double scale) const;
    QStringList averaged() const;
    /// How far each included point lies from the mean, then the mean itself.
    void WriteRawRecords(RawWriter &records, const Pnt &mean, const CSurveyUtility &units) const;

private:
    struct Entry {
        Pnt point;
        bool isIncluded = true;
    };
    std::vector<Entry> m_entries;
};
