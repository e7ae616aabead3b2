#pragma once

#include "datamodel/lxdoc.h"
#include "datamodel/surfaces.h"
#include "document/parcelsqm.h"
#include "document/planfeaturesqm.h"
#include "document/roads/grademodelqm.h"
#include "foundation/failure.h"

#include <functional>

// The collections of the project document. Each owns what is in it and has a segment of its own on the map.

class AlignmentsCollectionQM : public CollectionOf<Alignments> {
public:
    using CollectionOf::CollectionOf;
    unsigned CountAlignments() const;
    /// Draws every alignment anew, with its current profile in space.
    void Rebuild(NDCModel &model);
};

class CgPointsCollectionQM : public CollectionOf<CgPoints> {
public:
    using CollectionOf::CollectionOf;
    /// The set that holds the project's own points; borrowed from the project.
    void SetActiveSet(CgPoints *set) { m_activeSet = set; }
    CgPoints *activeSet() const { return m_activeSet; }
    /// Takes the graphics of every set but the project's from the map.
    void UnloadPointSets();

private:
    CgPoints *m_activeSet = nullptr;
};

class CoordGeomCollectionQM : public CollectionOf<CoordGeom> {
public:
    explicit CoordGeomCollectionQM(Object *parent = nullptr) : CollectionOf(parent, kindCoordgeomCollection) { }
};

class SurfacesCollectionQM : public CollectionOf<Surfaces> {
public:
    using CollectionOf::CollectionOf;

    using SurfaceReader = std::function<std::unique_ptr<Surfaces>(const QString &path)>;
    /// Reads a surface file into a set named after it. A set of that name is replaced when the new one has been read;
    /// null when it could not be read, and then everything is as it was.
    Surfaces *AddSurfaceSet(const QString &path, const SurfaceReader &read);
    /// Removes the surfaces of this origin (Surface::Origin), and sets that hold nothing after that.
    void ClearSurfaces(int origin);
    /// Hands out every contour of the surfaces whose contours are shown, for exports. Whoever computes them sets it.
    using ContourReceiver = std::function<void(double elevation, const std::vector<PntXYZ> &line)>;
    std::function<void(const ContourReceiver &)> shownContours;
    /// Without surfaces that the program builds from the points at any time.
    void toXml(FStream &out) const override;
    int OnGridClick(ObjectGrid &grid, int row, int column) override;
};

using GradeModelCollectionQM = CollectionOf<GradeModel>;
using ParcelsCollectionQM = CollectionOf<ParcelsQM>;
using PlanFeaturesCollectionQM = CollectionOf<PlanFeaturesQM>;

/// The figures of the project, which live in its figure list. Whoever keeps that list writes them, each as a Chain.
class FiguresCollectionQM : public CollectionOf<SourceData> {
public:
    explicit FiguresCollectionQM(Object *parent = nullptr) : CollectionOf(parent, kindFigures) { }

    std::function<void(FStream &out)> writeFigures;
    QString pointSetName; // the surface that the figures are source data of is named after the project's point set
    void toXml(FStream &out) const override;
};
