#pragma once

#include "datamodel/roads/alignment.h"
#include "datamodel/tables/figuretable.h"
#include "foundation/failure.h"

#include <functional>
#include <span>

class CSurveyUtility;
class NDCModel;

// The elements as the map knows them. What they can compute is datamodel's.
class LineQM : public Line {
public:
    explicit LineQM(Object *parent = nullptr) : Line(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<LineQM>(); }
    void getHUDInfo(QString &info) const override;
};

class CurveQM : public Curve {
public:
    /// For a curve that does not tell how it was defined: with another radius the road behind keeps its direction.
    static constexpr int fromRadiusAndDelta = fromStart | fromRot | fromDirStart | fromRadius | fromDelta;

    explicit CurveQM(Object *parent = nullptr) : Curve(parent) { }
    ReadCheck OnStartElement(const char **attributes) override; // a file does not tell it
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

/// Draws an element flat into a segment. False when it has no geometry.
bool InsertGeometry(NDCModel &model, quint32 segment, const CoordGeomType &element);
/// Draws it anew into its own segment, so that a pick leads back to it.
bool DrawGeometry(NDCModel &model, CoordGeomType &element);
/// The element as vertices of a figure: start and end of a line, start, centre and end of an arc; none for others.
std::vector<segment_pnt> getSegment(const CoordGeomType &element);

/// How an object's document shows lengths and stations; null in documents without a project.
const CSurveyUtility *unitsOf(const Object &object);
QString stationText(const Object &object, double station);
QString lengthText(const Object &object, double length);

/// The program's geometry list: of an alignment, a parcel, a plan feature, or on its own.
class CoordGeomQM : public CoordGeom {
public:
    explicit CoordGeomQM(Object *parent = nullptr) : CoordGeom(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<CoordGeomQM>(); }

    void ComputeElements(NDCModel &model);

    /// Appends the elements of a figure. A smooth curve becomes short lines.
    void BuildFromFigure(std::span<const segment_pnt> vertices);
    /// Empties the list and takes copies of another one's elements.
    void CopyFrom(const CoordGeom &other) { Copy(other); }

    /// Where generated points go.
    struct PointKeeper {
        /// Stores the point and fills in its name; the project's next automatic one.
        std::function<std::optional<Failure>(Pnt &point)> store;
        /// Adds it to the figure that is being built; left out when there shall be none. The kind is segment_pnt's.
        std::function<void(const Pnt &point, int kind)> addToFigure;
    };
    /// Stores start, centre and end of each line and arc as survey points, each place once. Stops at the first failure.
    [[nodiscard]] std::optional<Failure> StoreAsPoints(const PointKeeper &keeper) const;

private:
    void AddLine(const PntXYZ &start, const PntXYZ &end);
    void AddCentreArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay);
    void AddThreePointArc(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end);
    void AddSpline(std::span<const segment_pnt> run, const PntXYZ *before, const PntXYZ *after);
    double NewElementStation() const;
};
