#pragma once

#include "datamodel/points/points.h"
#include "datamodel/roads/alignmentgeometry.h"

/// The base of all geometry elements: lines, arcs, spirals and chains. Each has a start and an end.
class CoordGeomType : public Element {
public:
    using Element::Element;

    Start *getStart() const { return child<Start>(); }
    Start *setStart(std::unique_ptr<Start> start) { return setChild(std::move(start)); }
    End *getEnd() const { return child<End>(); }
    End *setEnd(std::unique_ptr<End> end) { return setChild(std::move(end)); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    /// Copies everything but the identifier in other programs (oID), which belongs to the original.
    void Copy(const Object &other) override;

    // Geometry, calculated from the element's points as they are now. For many calls, keep the pieces or use an
    // AlignmentGeometry.
    /// Returns the element as one or several pieces; none if a point is missing or the element cannot be computed.
    virtual std::vector<PlanPiece> pieces() const { return {}; }
    /// Returns the length of all pieces. Without pieces, returns the length that the file gives, or undefined.
    double planLength() const;
    virtual double getLength() const { return planLength(); }
    /// Returns the point at `distance` along the element, `offset` to the right. Returns nullopt if the element has no
    /// geometry, or if `distance` is more than 0.001 beyond its end; only a Line has no end here.
    virtual std::optional<PntXYZ> getPntAtDistanceOffset(double distance, double offset) const;
    /// Returns distance and offset of the nearest place where `point` lies at a right angle to the element, or nullopt
    /// if there is none. A Line counts as endless.
    virtual std::optional<StationOffset> getDistanceOffsetAtPnt(const PntXYZ &point) const;
    /// Returns where the endless line through `point` with this azimuth crosses the element. Only the first piece that
    /// it crosses counts.
    Crossing getIntersect(const PntXYZ &point, double azimuth) const;
    /// Returns the azimuth in which the line starts, EndDirection() that in which it ends; undefined without geometry.
    virtual double StartDirection() const;
    virtual double EndDirection() const;

    // Editing. These functions move the element's points.
    /// Moves the element to start at a point, and if the last argument is true, turns it to start in the given azimuth.
    /// Its shape stays. Returns false if the element cannot be computed, or is of a kind that cannot be moved.
    virtual bool UpdateStart(const PointType *, double, bool) { return false; }
    virtual void setElementStart(double) { }
    /// Updates the element's length, directions and similar values from its points. Returns false if they do not define
    /// the element.
    virtual bool Validate() { return false; }

protected:
    virtual double lengthInFile() const { return undefined; }
    PntXYZ startPlace() const { return placeOf(getStart()); }
    PntXYZ endPlace() const { return placeOf(getEnd()); }
    static PntXYZ placeOf(const PointType *point);
    /// Lets `point` refer to the same survey point as `place`, or else takes over the coordinates of `place`. Without
    /// an elevation there, the old one stays.
    static void moveTo(PointType &point, const PointType &place);
    /// Moves `point` in plan; its elevation stays.
    static void moveTo(PointType &point, const PntXYZ &place);
    /// Returns the child of class T, which is created if it is missing.
    template <class T> T &getOrCreate()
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

    /// Returns the length that was set, or else the one between the points; getDir() does the same for the azimuth.
    double getLength() const override { return hasValue_StoredLength() ? getStoredLength() : planLength(); }
    void setLength(double length) { setStoredLength(length); }
    bool hasValue_Length() const { return hasValue_StoredLength(); }
    void resetValue_Length() { resetValue_StoredLength(); }
    double getDir() const { return hasValue_StoredDir() ? getStoredDir() : StartDirection(); }
    void setDir(double azimuth) { setStoredDir(azimuth); }
    bool hasValue_Dir() const { return hasValue_StoredDir(); }
    void resetValue_Dir() { resetValue_StoredDir(); }

    /// Replaces the start and end by new points without coordinates.
    void Init();
    /// Calculates length and direction from the points.
    void UpdateLengthAndDir();
    /// Calculates the end from start, direction and length.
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

/// A circular arc. To calculate one, set the values that are known, name them in `calcMask`, and call CalcCurv() for
/// the others.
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

    /// The known values from which CalcCurv() calculates: start, centre, end and rotation, or start, rotation, start
    /// direction and two more.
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
    double degArc = 0; // turn in degrees over an arc of length 100
    double degChord = 0; // turn in degrees over a chord of length 100
    double chordDir = 0; // azimuth from start to end

    /// Moves start, centre, PI and end to the origin and sets a clockwise rotation.
    void Init();
    void Init(const PntXYZ &start, const PntXYZ &center, const PntXYZ &end, bool isClockwise);
    /// Calculates all values from those named in `calcMask`. Returns false and changes nothing if they do not define an
    /// arc.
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

/// A transition between a tangent and an arc, or between two arcs. The radius at the tangent is infinite, "INF" in
/// files.
class Spiral : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, SPIRAL_ATTRIBUTES)
    explicit Spiral(Object *parent = nullptr) : CoordGeomType(parent, kindSpiral) { }
    OBJECT_ELEMENT(Spiral, "Spiral")

    POI *getPI() const { return child<POI>(); }
    POI *setPI(std::unique_ptr<POI> pi) { return setChild(std::move(pi)); }

    void setRadiusStartInfinite(bool infinite);
    void setRadiusEndInfinite(bool infinite);
    /// Returns whether the spiral starts at a tangent. That is also assumed if it has no start radius.
    bool radiusStartIsInfinite() const { return !hasValue_RadiusStart() || !isDefined(getRadiusStart()); }
    bool radiusEndIsInfinite() const { return hasValue_RadiusEnd() && !isDefined(getRadiusEnd()); }

    /// The known values from which CalcSpiral() calculates: start, PI and end, or start, start direction, length,
    /// radius and rotation.
    enum Given { fromPoints = 15, fromLengthAndRadius = 369 };
    int calcMask = fromLengthAndRadius;

    /// Turns the spiral into a clockwise clothoid from a tangent, with start, PI and end at the origin.
    void Init();
    /// Calculates all values from those named in `calcMask`. Works only for clothoids between a tangent and a radius.
    /// Otherwise, or if the values do not define one, returns false and changes nothing. Sets `hasSize` to false if the
    /// length or the radius is missing.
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

/// A line through survey points, stored by their names.
class Chain : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, CHAIN_ATTRIBUTES)
    explicit Chain(Object *parent = nullptr) : CoordGeomType(parent, kindChain) { }
    OBJECT_ELEMENT(Chain, "Chain")

    const std::vector<QString> &pointRefs() const { return m_pointRefs; }
    /// Sets the names of the points. `namesInFile` are written instead, for a file that has the same points under other
    /// names.
    void setPointRefs(std::vector<QString> names, std::vector<QString> namesInFile = {})
    {
        m_pointRefs = std::move(names);
        m_namesInFile = std::move(namesInFile);
    }
    double getStaStart() const { return m_staStart; }
    void setStaStart(double station) { m_staStart = station; }

    /// Returns straight lines from point to point, with an arc through each curve point. Unknown points are skipped,
    /// but an arc without its end ends the line.
    std::vector<PlanPiece> pieces() const override;
    /// Replaces the points and stores which of them are curve points. From then on, a point's own setting no longer
    /// counts for this chain: it changes with other line work, and a road must not change with it.
    void changePointRefs(std::vector<QString> names);
    bool isCurvePoint(std::size_t index) const;
    /// Returns the azimuth from the first point to the second, even if an arc starts there; EndDirection() that from
    /// the last but one to the last.
    double StartDirection() const override;
    double EndDirection() const override;
    void setElementStart(double station) override { setStaStart(station); }
    /// Returns whether the chain has points, and all of them exist.
    bool CheckPoints() const;
    /// Lets the end refer to the last point and returns it, or returns nullptr if there is no such point.
    End *SetEndFromLastPoint();
    /// From now on, the names refer to points of the imported design, even if a point of the project has the same name.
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

/// Marks the first point of this name as a curve point of `chain`, whatever it is in other lines. Works only if
/// changePointRefs() has stored the kinds of the points.
void makeCurvePoint(Chain &chain, const QString &name);

#define COORDGEOM_ATTRIBUTES(A) A(Text, Desc, "desc") A(Text, Name, "name") A(State, State, "state") A(Text, OID, "oID")

/// The elements of a line in the order in which they follow each other.
class CoordGeom : public Element {
    OBJECT_ATTRIBUTES(Element, COORDGEOM_ATTRIBUTES)
    explicit CoordGeom(Object *parent = nullptr) : Element(parent, kindCoordGeom, graphic | parsed) { }
    OBJECT_ELEMENT(CoordGeom, "CoordGeom")

    ChildList<CoordGeomType> GeomList() const { return childList<CoordGeomType>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    ReadCheck OnEndElement(QByteArrayView text) override;
    /// Returns the total length of all elements.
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

/// A station equation: from the internal station on, the stations of an alignment count from the station ahead.
class StaEquation : public Element {
    OBJECT_ATTRIBUTES(Element, STAEQUATION_ATTRIBUTES)
    explicit StaEquation(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(StaEquation, "StaEquation")
};
using StaEquationCollection = ChildList<StaEquation>;

/// An element whose text is a single number, such as a station or a slope.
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

/// An element that only groups other elements.
class GroupElement : public Element {
public:
    explicit GroupElement(const char *name) : m_name(name) { }
    const char *elementName() const override { return m_name; }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<GroupElement>(m_name); }

private:
    const char *m_name;
};

#define SUPERELEVATION_ATTRIBUTES(A) A(Length, StaStart, "staStart") A(Length, StaEnd, "staEnd")

/// A change of a road's crossfall. Its children hold stations and slopes.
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

/// A horizontal alignment with everything that belongs to it. In files of earlier versions, quillmark:nextName names
/// the alignment that replaced it.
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

    // Conversions between the stations that the surveyor reads and types and distances along the line; see
    // StationNumbers.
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
