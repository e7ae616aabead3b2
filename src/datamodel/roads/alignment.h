#pragma once

#include "datamodel/points/points.h"
#include "datamodel/roads/alignmentgeometry.h"

/// What the elements of coordinate geometry have in common: a start and an end.
class CoordGeomType : public Element {
public:
    using Element::Element;

    Start *getStart() const { return child<Start>(); }
    Start *setStart(std::unique_ptr<Start> start) { return setChild(std::move(start)); }
    End *getEnd() const { return child<End>(); }
    End *setEnd(std::unique_ptr<End> end) { return setChild(std::move(end)); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    /// A copy is another thing: the identifier in other programs stays with the original.
    void Copy(const Object &other) override;

    // Geometry as the element's points stand now. To ask often, keep the pieces, or an AlignmentGeometry.
    /// One piece or several; none when a point is missing or the element cannot be computed.
    virtual std::vector<PlanPiece> pieces() const { return {}; }
    /// Along the pieces; without any what the file says, else undefined.
    double planLength() const;
    virtual double getLength() const { return planLength(); }
    /// A straight element runs on before its start and beyond its end, curves end 0.001 behind theirs.
    virtual std::optional<PntXYZ> getPntAtDistanceOffset(double distance, double offset) const;
    /// Nothing when no place of the element lies square to the point. A straight line is endless.
    virtual std::optional<StationOffset> getDistanceOffsetAtPnt(const PntXYZ &point) const;
    /// Where the endless line through a point crosses the element.
    Crossing getIntersect(const PntXYZ &point, double azimuth) const;
    /// Undefined without geometry.
    virtual double StartDirection() const;
    virtual double EndDirection() const;

    // Editing changes the element's points.
    /// Moves the element to begin at a point, and when asked to turns it to begin in a direction. Its shape stays.
    /// False when it cannot be computed, or is of a kind that isn't moved.
    virtual bool UpdateStart(const PointType *, double, bool) { return false; }
    virtual void setElementStart(double) { }
    /// Brings what the element says about itself in line with its points.
    virtual bool Validate() { return false; }

protected:
    virtual double lengthInFile() const { return undefined; }
    PntXYZ startPlace() const { return placeOf(getStart()); }
    PntXYZ endPlace() const { return placeOf(getEnd()); }
    static PntXYZ placeOf(const PointType *point);
    /// Takes over the reference to a survey point, or the coordinates that are set.
    static void moveTo(PointType &point, const PointType &place);
    /// In the plan; the elevation stays.
    static void moveTo(PointType &point, const PntXYZ &place);
    /// The child, made where there is none.
    template <class T> T &have()
    {
        T *point = child<T>();
        return point ? *point : *setChild(std::make_unique<T>());
    }
};

// clang-format off
#define LINE_ATTRIBUTES(A) \
    A(Text, Desc, "desc") \
    A(Direction, StoredDir, "dir") \
    A(Length, StoredLength, "length") \
    A(Text, Name, "name") \
    A(Length, StaStart, "staStart") \
    A(State, State, "state") \
    A(Text, OID, "oID")
// clang-format on

class Line : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, LINE_ATTRIBUTES)
    explicit Line(Object *parent = nullptr) : CoordGeomType(parent, kindLine) { }
    OBJECT_ELEMENT(Line, "Line")

    /// What was set, else what the points give.
    double getLength() const override { return hasValue_StoredLength() ? getStoredLength() : planLength(); }
    void setLength(double length) { setStoredLength(length); }
    bool hasValue_Length() const { return hasValue_StoredLength(); }
    void resetValue_Length() { resetValue_StoredLength(); }
    double getDir() const { return hasValue_StoredDir() ? getStoredDir() : StartDirection(); }
    void setDir(double azimuth) { setStoredDir(azimuth); }
    bool hasValue_Dir() const { return hasValue_StoredDir(); }
    void resetValue_Dir() { resetValue_StoredDir(); }

    /// New start and end points.
    void Init();
    /// Length and direction from the points.
    void UpdateLengthAndDir();
    /// The end from start, direction and length.
    void ComputeFromStartDirection();

    std::vector<PlanPiece> pieces() const override;
    bool UpdateStart(const PointType *start, double azimuth, bool turns) override;
    void setElementStart(double station) override { setStaStart(station); }
    bool Validate() override;

protected:
    double lengthInFile() const override { return getStoredLength(); }
};

/// A line of many vertices between its start and end.
class IrregularLine : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, LINE_ATTRIBUTES)
    explicit IrregularLine(Object *parent = nullptr) : CoordGeomType(parent, kindIrregularLine) { }
    OBJECT_ELEMENT(IrregularLine, "IrregularLine")

    std::vector<PlanPiece> pieces() const override;
    void setElementStart(double station) override { setStaStart(station); }

protected:
    double lengthInFile() const override { return getStoredLength(); }
};

// clang-format off
#define CURVE_ATTRIBUTES(A) \
    A(Choice<EnumClockwise>, Rot, "rot") \
    A(Length, Chord, "chord") \
    A(Choice<EnumCurveType>, CrvType, "crvType") \
    A(Angle, Delta, "delta") \
    A(Text, Desc, "desc") \
    A(Direction, DirEnd, "dirEnd") \
    A(Direction, DirStart, "dirStart") \
    A(Length, External, "external") \
    A(Length, StoredLength, "length") \
    A(Length, MidOrd, "midOrd") \
    A(Text, Name, "name") \
    A(Length, Radius, "radius") \
    A(Length, StaStart, "staStart") \
    A(State, State, "state") \
    A(Length, Tangent, "tangent") \
    A(Text, OID, "oID")
// clang-format on

/// A circular arc. An editor sets the values that it knows, names them in calcMask and lets CalcCurv find the others.
class Curve : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, CURVE_ATTRIBUTES)
    explicit Curve(Object *parent = nullptr) : CoordGeomType(parent, kindCurve) { }
    OBJECT_ELEMENT(Curve, "Curve")

    Center *getCenter() const { return child<Center>(); }
    Center *setCenter(std::unique_ptr<Center> center) { return setChild(std::move(center)); }
    POI *getPI() const { return child<POI>(); }
    POI *setPI(std::unique_ptr<POI> pi) { return setChild(std::move(pi)); }

    double getLength() const override { return hasValue_StoredLength() ? getStoredLength() : planLength(); }
    void setLength(double length) { setStoredLength(length); }
    bool hasValue_Length() const { return hasValue_StoredLength(); }
    void resetValue_Length() { resetValue_StoredLength(); }

    /// What CalcCurv starts from: the three points with the rotation, or start, rotation, start direction and two more.
    enum Given {
        fromStart = 1,
        fromCenter = 2,
        fromEnd = 4,
        fromRot = 8,
        fromRadius = 16,
        fromLength = 32,
        fromChord = 64,
        fromDegArc = 256,
        fromDegChord = 512,
        fromDelta = 1024,
        fromDirStart = 2048,
        fromPoints = fromStart | fromCenter | fromEnd | fromRot,
        fromRadiusAndLength = fromStart | fromRot | fromDirStart | fromRadius | fromLength
    };
    int calcMask = fromRadiusAndLength;
    double degArc = 0; // the turn over an arc of 100
    double degChord = 0; // over a chord of 100
    double chordDir = 0; // azimuth from start to end

    /// Four points at the origin, clockwise.
    void Init();
    void Init(const PntXYZ &start, const PntXYZ &center, const PntXYZ &end, bool isClockwise);
    /// False, and nothing has changed, when the given values make no arc.
    bool CalcCurv();
    void Copy(const Object &other) override;

    std::vector<PlanPiece> pieces() const override;
    bool UpdateStart(const PointType *start, double azimuth, bool turns) override;
    void setElementStart(double station) override { setStaStart(station); }
    bool Validate() override;

protected:
    double lengthInFile() const override { return getStoredLength(); }

private:
    bool calcFromPoints();
    bool calcFromStart();
    void storeValues(double radius, double delta);
};

// clang-format off
#define SPIRAL_ATTRIBUTES(A) \
    A(Length, Length, "length") \
    A(Radius, RadiusEnd, "radiusEnd") \
    A(Radius, RadiusStart, "radiusStart") \
    A(Choice<EnumClockwise>, Rot, "rot") \
    A(Choice<EnumSpiralType>, SpiType, "spiType") \
    A(Length, Chord, "chord") \
    A(Length, Constant, "constant") \
    A(Text, Desc, "desc") \
    A(Direction, DirEnd, "dirEnd") \
    A(Direction, DirStart, "dirStart") \
    A(Text, Name, "name") \
    A(Angle, Theta, "theta") \
    A(Length, TotalY, "totalY") \
    A(Length, TotalX, "totalX") \
    A(Length, StaStart, "staStart") \
    A(State, State, "state") \
    A(Length, TanLong, "tanLong") \
    A(Length, TanShort, "tanShort") \
    A(Text, OID, "oID")
// clang-format on

/// A transition between a tangent and an arc, or between two arcs. The radius of a tangent is infinite, "INF" in files.
class Spiral : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, SPIRAL_ATTRIBUTES)
    explicit Spiral(Object *parent = nullptr) : CoordGeomType(parent, kindSpiral) { }
    OBJECT_ELEMENT(Spiral, "Spiral")

    POI *getPI() const { return child<POI>(); }
    POI *setPI(std::unique_ptr<POI> pi) { return setChild(std::move(pi)); }

    void setRadiusStartInfinite(bool infinite);
    void setRadiusEndInfinite(bool infinite);
    /// A spiral that says nothing of its radii comes from a tangent.
    bool radiusStartIsInfinite() const { return !hasValue_RadiusStart() || !isDefined(getRadiusStart()); }
    bool radiusEndIsInfinite() const { return hasValue_RadiusEnd() && !isDefined(getRadiusEnd()); }

    /// What CalcSpiral starts from: the three points, or start, start direction, length, radius and rotation.
    enum Given { fromPoints = 15, fromLengthAndRadius = 369 };
    int calcMask = fromLengthAndRadius;

    /// A clothoid from a tangent, clockwise, its three points at the origin.
    void Init();
    /// Only clothoids between a tangent and a radius. False, and nothing has changed, for others and for values that
    /// make none; `hasSize` then tells whether length and radius were there.
    bool CalcSpiral(bool *hasSize = nullptr);
    void Copy(const Object &other) override;

    std::vector<PlanPiece> pieces() const override;
    bool UpdateStart(const PointType *start, double azimuth, bool turns) override;
    void setElementStart(double station) override { setStaStart(station); }
    bool Validate() override;

protected:
    double lengthInFile() const override { return getLength(); }

private:
    bool calcFromPoints();
    bool calcFromStart(bool *hasSize);
};

// clang-format off
#define CHAIN_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Text, Desc, "desc") \
    A(Text, Code, "code") \
    A(State, State, "state") \
    A(Choice<EnumPointGeometryType>, PointGeometry, "pointGeometry") \
    A(Choice<EnumDTMAttributeType>, DTMAttribute, "DTMAttribute") \
    A(Text, TimeStamp, "timeStamp") \
    A(Choice<EnumSurveyRoleType>, Role, "role") \
    A(Length, Station, "station") \
    A(Text, Zone, "zone") \
    A(Text, Status, "status") \
    A(Text, PointNames, "quillmark:points") \
    A(Text, Shape, "quillmark:shape")
// clang-format on

/// A line through survey points, by their names.
class Chain : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, CHAIN_ATTRIBUTES)
    explicit Chain(Object *parent = nullptr) : CoordGeomType(parent, kindChain) { }
    OBJECT_ELEMENT(Chain, "Chain")

    const std::vector<QString> &pointRefs() const { return m_pointRefs; }
    /// A file may have the same points under other names.
    void setPointRefs(std::vector<QString> names, std::vector<QString> namesInFile = {})
    {
        m_pointRefs = std::move(names);
        m_namesInFile = std::move(namesInFile);
    }
    double getStaStart() const { return m_staStart; }
    void setStaStart(double station) { m_staStart = station; }

    /// Straight from point to point, and an arc through each curve point. Names that no point has are passed over.
    std::vector<PlanPiece> pieces() const override;
    /// New points lie on a curve if they do now, and all keep that from then on: a point changes its kind with the line
    /// work that it belongs to, and a road must not change with that.
    void changePointRefs(std::vector<QString> names);
    bool isCurvePoint(std::size_t index) const;
    /// From the first point to the second, and from the last but one to the last.
    double StartDirection() const override;
    double EndDirection() const override;
    void setElementStart(double station) override { setStaStart(station); }
    /// Whether there are names, and each is that of a point.
    bool CheckPoints() const;
    /// The end then refers to the last point; null when there is none.
    End *SetEndFromLastPoint();
    /// From now on the names mean points of the design, even where a point of the project has the same name.
    void bindToDesignPoints();
    bool isBoundToDesignPoints() const;
    const CgPoint *FindPoint(const QString &name) const override;

    void Copy(const Object &other) override;
    void toXml(FStream &out) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;

protected:
    void writeContent(FStream &out) const override;

private:
    std::vector<QString> m_pointRefs, m_namesInFile;
    double m_staStart = 0;
};

/// The chain bends at this point from now on, whatever other lines do there.
void makeCurvePoint(Chain &chain, const QString &name);

#define COORDGEOM_ATTRIBUTES(A) A(Text, Desc, "desc") A(Text, Name, "name") A(State, State, "state") A(Text, OID, "oID")

/// Lines, curves, spirals and chains in the order of travel.
class CoordGeom : public Element {
    OBJECT_ATTRIBUTES(Element, COORDGEOM_ATTRIBUTES)
    explicit CoordGeom(Object *parent = nullptr) : Element(parent, kindCoordGeom, graphic | parsed) { }
    OBJECT_ELEMENT(CoordGeom, "CoordGeom")

    ChildList<CoordGeomType> GeomList() const { return childList<CoordGeomType>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    ReadCheck OnEndElement(QByteArrayView text) override;
    /// All elements together.
    double getLength() const;
};

// clang-format off
#define STAEQUATION_ATTRIBUTES(A) \
    A(Length, StaAhead, "staAhead") \
    A(Length, StaBack, "staBack") \
    A(Length, StaInternal, "staInternal") \
    A(Text, StaIncrement, "staIncrement") \
    A(Text, Desc, "desc")
// clang-format on

/// From the internal station on, the stations of an alignment count from the ahead station.
class StaEquation : public Element {
    OBJECT_ATTRIBUTES(Element, STAEQUATION_ATTRIBUTES)
    explicit StaEquation(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(StaEquation, "StaEquation")
};
using StaEquationCollection = ChildList<StaEquation>;

/// An element that holds one number: a station, a slope.
class ValueElement : public DoubleCollection {
public:
    ValueElement(const char *name, AttributeKind kind) : m_name(name), m_valueKind(kind) { }
    const char *elementName() const override { return m_name; }
    std::unique_ptr<Object> newOfSameClass() const override
    {
        return std::make_unique<ValueElement>(m_name, m_valueKind);
    }
    double value() const { return m_northing; }
    void setValue(double value) { m_northing = value; }
    ReadCheck OnEndElement(QByteArrayView text) override;
    void convertUnits(const UnitChange &change) override;

private:
    const char *m_name;
    AttributeKind m_valueKind;
};

/// An element that only holds others together.
class GroupElement : public Element {
public:
    explicit GroupElement(const char *name) : m_name(name) { }
    const char *elementName() const override { return m_name; }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<GroupElement>(m_name); }

private:
    const char *m_name;
};

#define SUPERELEVATION_ATTRIBUTES(A) A(Length, StaStart, "staStart") A(Length, StaEnd, "staEnd")

/// Where the cross fall of a road changes: its children are stations and slopes.
class SuperelevationEntry : public Element {
    OBJECT_ATTRIBUTES(Element, SUPERELEVATION_ATTRIBUTES)
    explicit SuperelevationEntry(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(SuperelevationEntry, "Superelevation")
};
using SuperelevationCollection = ChildList<SuperelevationEntry>;

// clang-format off
#define ALIGNMENT_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Length, Length, "length") \
    A(Length, StaStart, "staStart") \
    A(Text, Desc, "desc") \
    A(Text, OID, "oID") \
    A(State, State, "state") \
    A(Text, NextName, "quillmark:nextName")
// clang-format on

class Profile;
class CrossSects;

/// A horizontal alignment with everything that hangs on it. One that was replaced under another name is kept with that.
class Alignment : public Element {
    OBJECT_ATTRIBUTES(Element, ALIGNMENT_ATTRIBUTES)
    explicit Alignment(Object *parent = nullptr) : Element(parent, kindAlignment) { }
    OBJECT_ELEMENT(Alignment, "Alignment")

    Start *getStart() const { return child<Start>(); }
    Start *setStart(std::unique_ptr<Start> start) { return setChild(std::move(start)); }
    ChildList<CoordGeom> coordGeom() const { return childList<CoordGeom>(); } // the first is the horizontal geometry
    StaEquationCollection staequation() const { return childList<StaEquation>(); }
    SuperelevationCollection Superelevation() const { return childList<SuperelevationEntry>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    ChildList<Profile> profile() const;
    CrossSects *crossSects() const;

    // What the surveyor reads and types, and distances along the line; see StationNumbers.
    StationNumbers stations() const;
    double StationToDistance(double station) const { return stations().StationToDistance(station); }
    double DistanceToStation(double distance) const { return stations().DistanceToStation(distance); }
};

#define SET_ATTRIBUTES(A) A(Text, Desc, "desc") A(Text, Name, "name") A(State, State, "state")

/// A set of alignments.
class Alignments : public Element {
    OBJECT_ATTRIBUTES(Element, SET_ATTRIBUTES)
    explicit Alignments(Object *parent = nullptr) : Element(parent, kindAlignments) { }
    OBJECT_ELEMENT(Alignments, "Alignments")

    ChildList<class Alignment> Alignment() const { return childList<class Alignment>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    void getHUDInfo(QString &info) const override { info += getName(); }
};
