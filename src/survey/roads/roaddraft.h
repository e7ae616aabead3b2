#pragma once

#include "datamodel/roads/joints.h"
#include "document/roads/alignmentqm.h"

/// What happens to the elements behind an edit, besides being carried to its new end.
struct FollowRules {
    bool turns = true; // by the change of the end direction
    bool smooths = true; // a bend that the edit made beside a curve or spiral is taken out
};

/// A working copy of a road's start and centre line; ProjectRoads::store puts it in the road's place. Making it moves
/// nothing, and an edit moves only what follows it. Elements are numbered from 0.
class RoadDraft {
public:
    using Elements = std::vector<std::unique_ptr<CoordGeomType>>;
    /// Of elements that were turned to take a bend out.
    using Report = std::optional<AlignmentQM::Report>;

    explicit RoadDraft(const AlignmentQM &road);

    /// It has only the profiles that were made here.
    AlignmentQM &road() { return m_road; }
    const AlignmentQM &road() const { return m_road; }
    CoordGeom &centreLine() const { return *m_road.coordGeom().first(); }
    std::vector<CoordGeomType *> elements() const { return centreLine().GeomList().list(); }
    bool isChanged() const { return m_isChanged; }

    /// Where the first element begins; without one, the start that was given.
    PntXYZ start() const;
    /// Of the survey point that lies there, if the road names one.
    QString startName() const;
    /// A road that begins with a chain begins at its first point.
    bool canMoveStart() const;
    void setStart(const PntXYZ &place, const QString &pointName = {});
    /// Profiles, templates, sections and equations keep their stations.
    void setStartStation(double station);

    /// Where an element of that number has to begin. The first one heads north.
    Joint jointBefore(int index) const;
    double distanceBefore(int index) const;

    // Elements without a size, placed for that number. They become part of the road by `insert`.
    std::unique_ptr<Line> newLine(int index) const;
    std::unique_ptr<Curve> newCurve(int index) const;
    std::unique_ptr<Spiral> newSpiral(int index) const;
    std::unique_ptr<Chain> newChain() const;

    Report insert(int index, Elements added, FollowRules rules);
    Report replace(int index, std::unique_ptr<CoordGeomType> element, FollowRules rules);
    Report remove(int index, FollowRules rules);

    /// A break of grade at each point of the chain, which begins at that distance. False, and there is no profile, when
    /// a point has no elevation.
    bool CreateProfileFromChain(const Chain &chain, double distance, const QString &name);

private:
    Report reattach(int follower, const Joint &from, const Joint &to, FollowRules rules, const CoordGeomType *turned);

    AlignmentQM m_road;
    bool m_isChanged = false;
};
