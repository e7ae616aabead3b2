#pragma once

#include "job/reduction.h"

#include <vector>

class RawWriter;

/// One sight to a known point.
struct ResectionObs {
    Pnt point;
    Shot shot; // as it was read; without a slope distance when only angles were measured
    bool useAsReference = false; // the backsight of the set-up that follows
    bool useForPosition = true;
    bool useForElevation = true;
    double angleResidual = undefined; // observed minus computed, against the first sight that is used
    double distanceResidual = undefined; // computed minus measured
    double heightResidual = undefined;

    bool isUsed() const { return useForPosition || useForElevation; }
};

/// A free station. It is adjusted from distances and from angles between sights, so the circle's zero drops out.
class CResection {
public:
    void AddObservation(const Pnt &point, const Shot &shot);
    void RemoveAll() { observations.clear(); }
    int GetCount() const { return int(observations.size()); }
    const ResectionObs *FindReference() const;
    void ClearReferenceFlags();
    /// The first observation in use of each known point.
    std::vector<ResectionObs> usedPoints() const;

    /// From scratch. The message tells the precision, or why there is no station.
    bool Compute(const ReductionRules &rules);
    Pnt GetStationPoint() const { return Pnt(m_station); }
    /// How far each sight in use misses its known point, in position or in elevation, when that is beyond the
    /// tolerance; the worst first.
    struct Misfit {
        QString point;
        double length;
    };
    std::vector<Misfit> misfits(double tolerance) const;
    /// What stands in the raw data file before the station's own record.
    void writeRecords(RawWriter &records, const CSurveyUtility &units) const;

    std::vector<ResectionObs> observations;
    double instrumentHeight = 0;

    bool result = false;
    QString message;
    double precisionEasting = undefined; // 95 percent
    double precisionNorthing = undefined;

private:
    void computeElevation(const ReductionRules &rules);
    void computeResiduals(const ReductionRules &rules);

    PntXYZ m_station;
};
