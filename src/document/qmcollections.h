#pragma once

#include "datamodel/lxdoc.h"
#include "datamodel/surfaces.h"
#include "document/parcelsqm.h"
#include "document/roads/grademodelqm.h"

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

/// The surfaces of the design. Those of surface files and of the project's points are no part of it.
class SurfacesCollectionQM : public CollectionOf<Surfaces> {
public:
    using CollectionOf::CollectionOf;

    /// Hands out every contour of the surfaces whose contours are shown, for exports, and names these. Whoever computes
    /// them sets it.
    using ContourReceiver = std::function<void(double elevation, const std::vector<PntXYZ> &line)>;
    std::function<QStringList(const ContourReceiver &)> shownContours;
    int OnGridClick(ObjectGrid &grid, int row, int column) override;
};

using GradeModelCollectionQM = CollectionOf<GradeModel>;
using ParcelsCollectionQM = CollectionOf<ParcelsQM>;
using PlanFeaturesCollectionQM = CollectionOf<PlanFeaturesQM>;

/// The figures of the project, which live in its figure list. Whoever keeps that list writes them, each as a Chain.
class FiguresCollectionQM : public CollectionOf<SourceData> {
public:
    explicit FiguresCollectionQM(Object *parent = nullptr) : CollectionOf(parent, kindFigures) { }

    /// Called before a file gets figures, for what its points say about them.
    std::function<void()> beforeWriting;
    std::function<void(FStream &out)> writeArcPoints, writeFigures;
    QString pointSetName; // the surface that the figures are source data of is named after the project's point set
    void toXml(FStream &out) const override;
};

/// What a surface was made from, with its chains of survey points on the map.
class SourceDataQM : public SourceData {
public:
    explicit SourceDataQM(Object *parent = nullptr) : SourceData(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<SourceDataQM>(); }

    /// Takes the chains from the map. They stay in the design, which is written again.
    void CacheUnload() override;
};
