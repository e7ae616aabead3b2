#pragma once

#include "datamodel/roads/joints.h"
#include "document/roads/alignmentqm.h"

/// How the elements after an edit follow it. They are always moved to its new end.
struct FollowRules {
    bool turns = true; // they are turned by the change of the end direction
    bool smooths = true; // a bend that the edit made beside a curve or spiral is removed
};

/// A working copy of a road's start and centre line, which ProjectRoads::store() puts in place of the road's own.
/// Creating it moves nothing, and an edit moves only the elements after it. Elements are numbered from 0.
class RoadDraft {
public:
    using Elements = std::vector<std::unique_ptr<CoordGeomType>>;
    /// Says which elements were turned to remove a bend; nullopt if there are none.
    using Report = std::optional<AlignmentQM::Report>;

    explicit RoadDraft(const AlignmentQM &road);

    /// Returns the copied road. Its only profiles are those that were created here.
    AlignmentQM &road() { return m_road; }
    const AlignmentQM &road() const { return m_road; }
    CoordGeom &centreLine() const { return *m_road.coordGeom().first(); }
    std::vector<CoordGeomType *> elements() const { return centreLine().GeomList().list(); }
    bool isChanged() const { return m_isChanged; }

    /// Returns where the first element begins or, without one, the start that was given.
    PntXYZ start() const;
    /// Returns the name of the survey point at the start; an empty text if the road names none.
    QString startName() const;
    /// Returns false if the road begins with a chain, because then its first point is the start.
    bool canMoveStart() const;
    void setStart(const PntXYZ &place, const QString &pointName = {});
    /// Changes the start station. Profiles, templates, sections and equations keep their stations.
    void setStartStation(double station);

    /// Returns where an element with this number has to begin, and in which direction. The first one heads north.
    Joint jointBefore(int index) const;
    double distanceBefore(int index) const;

    // Each function returns an element without a size, placed to get this number. Call insert() to add it to the road.
    std::unique_ptr<Line> newLine(int index) const;
    std::unique_ptr<Curve> newCurve(int index) const;
    std::unique_ptr<Spiral> newSpiral(int index) const;
    std::unique_ptr<Chain> newChain() const;

    Report insert(int index, Elements added, FollowRules rules);
    Report replace(int index, std::unique_ptr<CoordGeomType> element, FollowRules rules);
    Report remove(int index, FollowRules rules);

    /// Creates a profile with a grade break at each point of the chain, which begins at `distance` along the road.
    /// Returns false without creating one if a point has no elevation.
    bool CreateProfileFromChain(const Chain &chain, double distance, const QString &name);

private:
    Report reattach(int follower, const Joint &from, const Joint &to, FollowRules rules, const CoordGeomType *turned);

    AlignmentQM m_road;
    bool m_isChanged = false;
};
