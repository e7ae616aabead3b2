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
    QString useInWords() const;
};

/// A free station. It is adjusted from distances and from angles between sights, so the circle's zero drops out.
class CResection {
public:
    void AddObservation(const Pnt &point, const Shot &shot);
    /// Switches off the earlier sights to the latest one's point that did not fit, if the latest does by a distance.
    void replaceMisfits(double tolerance, const ReductionRules &rules);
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
    /// The azimuth of the circle's zero by all sights in use but those to the reference's point; undefined when there
    /// are none. It tells whether the backsight fits the others.
    double zeroWithoutReference() const;
    /// The first observation in use of each known point.
    std::vector<ResectionObs> usedPoints() const;
    /// The point's name, with the sight's number where there are several to the point. The sight is one of the
    /// observations, not a copy.
    QString nameOf(const ResectionObs &sight) const;
    /// Switched off, while another sight to the same point counts.
    bool isReplaced(const ResectionObs &sight) const;
    /// What the station rests on.
    StationControl control() const;

    /// From scratch. The message tells the precision, or why there is no station.
    bool Compute(const ReductionRules &rules);
    Pnt GetStationPoint() const { return Pnt(m_station); }
    /// The known points that do not fit, when any sight misses by more than the tolerance: each point without which
    /// the others agree, with how far it lies beside the station that they give; the likeliest first. Where no single
    /// one is to blame, those that have to go together; where nothing can tell, as with two points, all of them.
    struct Misfit {
        QString point;
        double length = undefined; // undefined where nothing can tell
        int sight = 0; // the only one of several to the point that misses it, from 1; 0 for all
    };
    std::vector<Misfit> misfits(double tolerance, const ReductionRules &rules) const;
    /// The one that blames this sight of the observations; null when none does.
    const Misfit *misfitOf(const ResectionObs &sight, const std::vector<Misfit> &misfits) const;
    /// What stands in the raw data file before the station's own record.
    void writeRecords(RawWriter &records, const CSurveyUtility &units) const;
    QString precisionInWords(const CSurveyUtility &units) const; ///< the last of these

    std::vector<ResectionObs> observations;
    double instrumentHeight = 0;
    bool isReferenceChosen = false; // by the surveyor

    bool result = false;
    QString message;
    double precisionEasting = undefined; // 95 percent
    double precisionNorthing = undefined;

private:
    void settleReference();
    double meanAngleResidual() const;
    double missOf(const ResectionObs &observation) const;
    double worstMiss() const;
    double missOfLeft(std::size_t sight, const CResection &with) const;
    Misfit misfitOfLeft(const QString &point, const CResection &with, double tolerance) const;
    int numberOf(const ResectionObs &sight) const;
    CResection without(const QString &point) const;
    void computeElevation(const ReductionRules &rules);
    void computeResiduals(const ReductionRules &rules);

    PntXYZ m_station;
};
