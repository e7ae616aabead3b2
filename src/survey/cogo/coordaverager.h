#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>
#include <vector>

class CSurveyUtility;
class RawWriter;

/// Computes the unweighted mean of several measurements of one point.
class CCoordAverager {
public:
    /// The deviation of a point from the mean: ground distance, and azimuth in degrees from the mean to the point.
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

    /// Returns the mean of the included points, or nullopt if there are none. Its elevation is the mean of the known
    /// ones.
    std::optional<PntXYZ> ComputeMean() const;
    Residual GetResidual(const PntXYZ &mean, int i, double scale) const;
    QStringList averaged() const;
    /// Writes how far each included point lies from the mean, then the record that stores the mean.
    void WriteRawRecords(RawWriter &records, const Pnt &mean, const CSurveyUtility &units) const;

private:
    struct Entry {
        Pnt point;
        bool isIncluded = true;
    };
    std::vector<Entry> m_entries;
};
