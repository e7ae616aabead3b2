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
    double angleResidual = undefined; // observed minus computed, against the first sight that is used
    double distanceResidual = undefined; // computed minus measured
    double heightResidual = undefined;

    bool isUsed() const { return useForPosition || useForElevation; }
    /// Above its record in the raw data file.
    QString useText() const;
};

/// A free station. It is adjusted from distances and from angles between sights, so the circle's zero drops out.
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
    /// The surveyor's choice; none takes the mark away. Until he has chosen, it is the first sight that counts for the
    /// position.
    void chooseReference(ResectionObs *chosen);
    /// The first observation in use of each known point.
    std::vector<ResectionObs> usedPoints() const;
    /// The point's name, with the sight's number where there are several to the point. The sight is one of the
    /// observations, not a copy.
    QString nameOf(const ResectionObs &sight) const;

    /// From scratch. The message tells the precision, or why there is no station.
    bool Compute(const ReductionRules &rules);
    Pnt GetStationPoint() const { return Pnt(m_station); }
    /// What stands in the raw data file before the station's own record.
    void writeRecords(RawWriter &records, const CSurveyUtility &units) const;
    QString precisionText(const CSurveyUtility &units) const; ///< the last of these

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
