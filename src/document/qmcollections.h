#pragma once

#include "datamodel/lxdoc.h"
#include "datamodel/surfaces.h"
#include "document/parcelsqm.h"
#include "document/roads/grademodelqm.h"

#include <functional>

// The collections of the project document. Each owns its objects and has its own segment on the map.

class AlignmentsCollectionQM : public CollectionOf<Alignments> {
public:
    using CollectionOf::CollectionOf;
    unsigned CountAlignments() const;
    /// Redraws all alignments, each with its current profile in space.
    void Rebuild(NDCModel &model);
};

class CgPointsCollectionQM : public CollectionOf<CgPoints> {
public:
    using CollectionOf::CollectionOf;
    /// Sets the point set with the project's own points, which is borrowed.
    void SetActiveSet(CgPoints *set) { m_activeSet = set; }
    CgPoints *activeSet() const { return m_activeSet; }
    /// Unloads all point sets except the project's, and removes them from the map.
    void UnloadPointSets();

private:
    CgPoints *m_activeSet = nullptr;
};

class CoordGeomCollectionQM : public CollectionOf<CoordGeom> {
public:
    explicit CoordGeomCollectionQM(Object *parent = nullptr) : CollectionOf(parent, kindCoordgeomCollection) { }
};

/// The surfaces of the design. Those from surface files, and that of the project's points, are not part of it.
class SurfacesCollectionQM : public CollectionOf<Surfaces> {
public:
    using CollectionOf::CollectionOf;

    /// Receives a contour. `shownContours` passes on all contours of the surfaces whose contours are shown, for
    /// exports, and returns the names of these surfaces. It is set by the code that computes contours.
    using ContourReceiver = std::function<void(double elevation, const std::vector<PntXYZ> &line)>;
    std::function<QStringList(const ContourReceiver &)> shownContours;
    int OnGridClick(ObjectGrid &grid, int row, int column) override;
};

using GradeModelCollectionQM = CollectionOf<GradeModel>;
using ParcelsCollectionQM = CollectionOf<ParcelsQM>;
using PlanFeaturesCollectionQM = CollectionOf<PlanFeaturesQM>;

/// Writes the project's figures to a LandXML file. The figures themselves are in the figure list, whose owner sets the
/// functions that write them, each as a Chain.
class FiguresCollectionQM : public CollectionOf<SourceData> {
public:
    explicit FiguresCollectionQM(Object *parent = nullptr) : CollectionOf(parent, kindFigures) { }

    /// Called before a file with figures is written, to update what its points say about them.
    std::function<void()> beforeWriting;
    std::function<void(FStream &out)> writeArcPoints, writeFigures;
    QString pointSetName; // name of the project's point set, and so of the surface whose source data are the figures
    void toXml(FStream &out) const override;
};

/// The source data of a surface, with its chains of survey points on the map.
class SourceDataQM : public SourceData {
public:
    explicit SourceDataQM(Object *parent = nullptr) : SourceData(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<SourceDataQM>(); }

    /// Removes the chains from the map. They stay in the design, since that will be written again.
    void CacheUnload() override;
};
