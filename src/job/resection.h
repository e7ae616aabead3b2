#pragma once

#include "job/orientate.h"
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
    double angleResidual = undefined; // degrees, observed minus computed, from the first sight for the position
    double distanceResidual = undefined; // computed minus measured
    double heightResidual = undefined;

    bool isUsed() const { return useForPosition || useForElevation; }
    /// Returns the comment that stands above the sight in the raw data file and says how the station uses it.
    QString useText() const;
};

/// A free station, adjusted from distances and from angles between sights, so that the orientation of the circle does
/// not matter.
class CResection {
public:
    void AddObservation(const Pnt &point, const Shot &shot);
    void RemoveAll()
    {
        observations.clear();
        isReferenceChosen = false;
    }
    int GetCount() const { return int(observations.size()); }
    const ResectionObs *FindReference() const;
    void ClearReferenceFlags();
    /// Makes this the reference, as the surveyor chose; nullptr for no reference. Until then, the first sight that
    /// counts for the position is the reference.
    void chooseReference(ResectionObs *chosen);
    /// Returns the first sight in use to each known point.
    std::vector<ResectionObs> usedPoints() const;
    /// Returns the name of the point and, if there are several sights to it, the number of this one. `sight` must be an
    /// element of `observations`, not a copy.
    QString nameOf(const ResectionObs &sight) const;

    /// Computes the station and returns whether that succeeded. `message` then has the precision, otherwise the reason.
    bool Compute(const ReductionRules &rules);
    /// Returns whether there is a station whose precision is within `limit`, in the project unit.
    bool isWithin(double limit) const { return result && precisionEasting <= limit && precisionNorthing <= limit; }
    Pnt GetStationPoint() const { return Pnt(m_station); }
    /// Writes the records that stand above the station's own one: its known points, sights and precision.
    void writeRecords(RawWriter &records, const CSurveyUtility &units) const;
    QString precisionText(const CSurveyUtility &units) const; ///< the last record written by writeRecords()

    std::vector<ResectionObs> observations;
    double instrumentHeight = 0;
    bool isReferenceChosen = false; // by the surveyor

    bool result = false;
    QString message;
    double precisionEasting = undefined; // 95 percent
    double precisionNorthing = undefined;

private:
    void ensureReference();
    int numberOf(const ResectionObs &sight) const;
    void computeElevation(const ReductionRules &rules);
    void computeResiduals(const ReductionRules &rules);

    PntXYZ m_station;
};
