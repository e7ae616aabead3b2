#pragma once

#include "datamodel/roads/alignment.h"
#include "datamodel/tables/figuretable.h"
#include "foundation/failure.h"

#include <functional>
#include <span>

class CSurveyUtility;
class NDCModel;

// Geometric elements with texts for when they are picked on the map. Their base classes do the computing.
class LineQM : public Line {
public:
    explicit LineQM(Object *parent = nullptr) : Line(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<LineQM>(); }
    void getHUDInfo(QString &info) const override;
};

class CurveQM : public Curve {
public:
    /// For curves that do not say how they were defined: if their radius changes, the road behind keeps its direction.
    static constexpr int fromRadiusAndDelta = fromStart | fromRot | fromDirStart | fromRadius | fromDelta;

    explicit CurveQM(Object *parent = nullptr) : Curve(parent) { }
    ReadCheck OnStartElement(const char **attributes) override; // sets calcMask, which no file has
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CurveQM>(); }
    void getHUDInfo(QString &info) const override;
};

class SpiralQM : public Spiral {
public:
    explicit SpiralQM(Object *parent = nullptr) : Spiral(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<SpiralQM>(); }
    void getHUDInfo(QString &info) const override;
};

using ChainQM = Chain;

/// Draws an element into a segment, without elevations. Returns false if it has no geometry.
bool InsertGeometry(NDCModel &model, quint32 segment, const CoordGeomType &element);
/// Redraws an element in its own segment, so that it is found when it is picked.
bool DrawGeometry(NDCModel &model, CoordGeomType &element);
/// Returns the element as vertices of a figure: start and end of a line; start, centre and end of an arc; none for
/// other elements.
std::vector<segment_pnt> getSegment(const CoordGeomType &element);

/// Returns the units in which the object's document shows lengths and stations; nullptr for a document without a
/// project.
const CSurveyUtility *unitsOf(const Object &object);
QString stationText(const Object &object, double station);
QString lengthText(const Object &object, double length);

/// The program's class for a list of geometric elements: those of an alignment, a parcel or a plan feature, or a list
/// on its own.
class CoordGeomQM : public CoordGeom {
public:
    explicit CoordGeomQM(Object *parent = nullptr) : CoordGeom(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CoordGeomQM>(); }

    void ComputeElements(NDCModel &model);

    /// Appends the elements of a figure. Smooth curves become short lines.
    void BuildFromFigure(std::span<const segment_pnt> vertices);
    /// Replaces the elements by copies of those in another list.
    void CopyFrom(const CoordGeom &other) { Copy(other); }

    /// The functions that receive generated points.
    struct PointKeeper {
        /// Stores the point under the project's next free name, and fills in that name.
        std::function<std::optional<Failure>(Pnt &point)> store;
        /// Adds the point to the figure that is being built; empty if there is to be no figure. `kind` is that of a
        /// segment_pnt.
        std::function<void(const Pnt &point, int kind)> addToFigure;
    };
    /// Stores the start, centre and end of each line and arc as survey points, but none at the place of the point
    /// before. Stops at the first failure.
    [[nodiscard]] std::optional<Failure> StoreAsPoints(const PointKeeper &keeper) const;

private:
    void AddLine(const PntXYZ &start, const PntXYZ &end);
    void AddCentreArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay);
    void AddThreePointArc(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end);
    void AddSpline(std::span<const segment_pnt> run, const PntXYZ *before, const PntXYZ *after);
    double NewElementStation() const;
};
