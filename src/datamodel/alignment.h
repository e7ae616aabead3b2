#pragma once

#include "points.h"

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
};

#define LINE_ATTRIBUTES(A)                                                                                              \
    A(Text, Desc, "desc") A(Direction, Dir, "dir") A(Length, Length, "length") A(Text, Name, "name")                    \
    A(Length, StaStart, "staStart") A(State, State, "state") A(Text, OID, "oID")

class Line : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, LINE_ATTRIBUTES)
    explicit Line(Object *parent = nullptr) : CoordGeomType(parent, kindLine) {}
    OBJECT_ELEMENT(Line, "Line")
};

class PntList2D;

/// A line of many vertices between its start and end.
class IrregularLine : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, LINE_ATTRIBUTES)
    explicit IrregularLine(Object *parent = nullptr) : CoordGeomType(parent, kindIrregularLine) {}
    OBJECT_ELEMENT(IrregularLine, "IrregularLine")
};

#define CURVE_ATTRIBUTES(A)                                                                                             \
    A(Choice<EnumClockwise>, Rot, "rot") A(Length, Chord, "chord") A(Choice<EnumCurveType>, CrvType, "crvType")         \
    A(Angle, Delta, "delta") A(Text, Desc, "desc") A(Direction, DirEnd, "dirEnd") A(Direction, DirStart, "dirStart")    \
    A(Length, External, "external") A(Length, Length, "length") A(Length, MidOrd, "midOrd") A(Text, Name, "name")       \
    A(Length, Radius, "radius") A(Length, StaStart, "staStart") A(State, State, "state") A(Length, Tangent, "tangent")  \
    A(Text, OID, "oID")

/// A circular arc.
class Curve : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, CURVE_ATTRIBUTES)
    explicit Curve(Object *parent = nullptr) : CoordGeomType(parent, kindCurve) {}
    OBJECT_ELEMENT(Curve, "Curve")

    Center *getCenter() const { return child<Center>(); }
    Center *setCenter(std::unique_ptr<Center> center) { return setChild(std::move(center)); }
    POI *getPI() const { return child<POI>(); }
    POI *setPI(std::unique_ptr<POI> pi) { return setChild(std::move(pi)); }
};

#define SPIRAL_ATTRIBUTES(A)                                                                                            \
    A(Length, Length, "length") A(Radius, RadiusEnd, "radiusEnd") A(Radius, RadiusStart, "radiusStart")                 \
    A(Choice<EnumClockwise>, Rot, "rot") A(Choice<EnumSpiralType>, SpiType, "spiType") A(Length, Chord, "chord")        \
    A(Length, Constant, "constant") A(Text, Desc, "desc") A(Direction, DirEnd, "dirEnd")                                \
    A(Direction, DirStart, "dirStart") A(Text, Name, "name") A(Angle, Theta, "theta") A(Length, TotalY, "totalY")       \
    A(Length, TotalX, "totalX") A(Length, StaStart, "staStart") A(State, State, "state") A(Length, TanLong, "tanLong")  \
    A(Length, TanShort, "tanShort") A(Text, OID, "oID")

/// A transition between a tangent and an arc, or between two arcs. The radius of a tangent is infinite, "INF" in files.
class Spiral : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, SPIRAL_ATTRIBUTES)
    explicit Spiral(Object *parent = nullptr) : CoordGeomType(parent, kindSpiral) {}
    OBJECT_ELEMENT(Spiral, "Spiral")

    POI *getPI() const { return child<POI>(); }
    POI *setPI(std::unique_ptr<POI> pi) { return setChild(std::move(pi)); }

    void setRadiusStartInfinite(bool infinite);
    void setRadiusEndInfinite(bool infinite);
    /// A spiral that says nothing of its radii comes from a tangent.
    bool radiusStartIsInfinite() const { return !hasValue_RadiusStart() || !isDefined(getRadiusStart()); }
    bool radiusEndIsInfinite() const { return hasValue_RadiusEnd() && !isDefined(getRadiusEnd()); }
};

#define CHAIN_ATTRIBUTES(A)                                                                                             \
    A(Text, Name, "name") A(Text, Desc, "desc") A(Text, Code, "code") A(State, State, "state")                          \
    A(Choice<EnumPointGeometryType>, PointGeometry, "pointGeometry")                                                    \
    A(Choice<EnumDTMAttributeType>, DTMAttribute, "DTMAttribute") A(Text, TimeStamp, "timeStamp")                       \
    A(Choice<EnumSurveyRoleType>, Role, "role") A(Length, Station, "station") A(Text, Zone, "zone")                     \
    A(Text, Status, "status") A(Text, PointNames, "quillmark:points")

/// A line through survey points, by their names.
class Chain : public CoordGeomType {
    OBJECT_ATTRIBUTES(CoordGeomType, CHAIN_ATTRIBUTES)
    explicit Chain(Object *parent = nullptr) : CoordGeomType(parent, kindChain) {}
    OBJECT_ELEMENT(Chain, "Chain")

    const std::vector<QString> &pointRefs() const { return m_pointRefs; }
    void setPointRefs(std::vector<QString> names) { m_pointRefs = std::move(names); }
    double getStaStart() const { return m_staStart; }
    void setStaStart(double station) { m_staStart = station; }

    void Copy(const Object &other) override;
    void toXml(FStream &out) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;

protected:
    void writeContent(FStream &out) const override;

private:
    std::vector<QString> m_pointRefs;
    double m_staStart = 0;
};

#define COORDGEOM_ATTRIBUTES(A) A(Text, Desc, "desc") A(Text, Name, "name") A(State, State, "state") A(Text, OID, "oID")

/// Lines, curves, spirals and chains in the order of travel.
class CoordGeom : public Element {
    OBJECT_ATTRIBUTES(Element, COORDGEOM_ATTRIBUTES)
    explicit CoordGeom(Object *parent = nullptr) : Element(parent, kindCoordGeom, graphic | parsed) {}
    OBJECT_ELEMENT(CoordGeom, "CoordGeom")

    ChildList<CoordGeomType> GeomList() const { return childList<CoordGeomType>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    ReadCheck OnEndElement(QByteArrayView text) override;
};

#define STAEQUATION_ATTRIBUTES(A)                                                                                       \
    A(Length, StaAhead, "staAhead") A(Length, StaBack, "staBack") A(Length, StaInternal, "staInternal")                 \
    A(Text, StaIncrement, "staIncrement") A(Text, Desc, "desc")

/// From the internal station on, the stations of an alignment count from the ahead station.
class StaEquation : public Element {
    OBJECT_ATTRIBUTES(Element, STAEQUATION_ATTRIBUTES)
    explicit StaEquation(Object *parent = nullptr) : Element(parent) {}
    OBJECT_ELEMENT(StaEquation, "StaEquation")
};
using StaEquationCollection = ChildList<StaEquation>;

/// An element that holds one number: a station, a slope.
class ValueElement : public DoubleCollection {
public:
    ValueElement(const char *name, AttributeKind kind) : m_name(name), m_valueKind(kind) {}
    const char *elementName() const override { return m_name; }
    std::unique_ptr<Object> newOfKind() const override { return std::make_unique<ValueElement>(m_name, m_valueKind); }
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
    explicit GroupElement(const char *name) : m_name(name) {}
    const char *elementName() const override { return m_name; }
    std::unique_ptr<Object> newOfKind() const override { return std::make_unique<GroupElement>(m_name); }

private:
    const char *m_name;
};

#define SUPERELEVATION_ATTRIBUTES(A) A(Length, StaStart, "staStart") A(Length, StaEnd, "staEnd")

/// Where the cross fall of a road changes: its children are stations and slopes.
class SuperelevationEntry : public Element {
    OBJECT_ATTRIBUTES(Element, SUPERELEVATION_ATTRIBUTES)
    explicit SuperelevationEntry(Object *parent = nullptr) : Element(parent) {}
    OBJECT_ELEMENT(SuperelevationEntry, "Superelevation")
};
using SuperelevationCollection = ChildList<SuperelevationEntry>;

#define ALIGNMENT_ATTRIBUTES(A)                                                                                         \
    A(Text, Name, "name") A(Length, Length, "length") A(Length, StaStart, "staStart") A(Text, Desc, "desc")             \
    A(Text, OID, "oID") A(State, State, "state")

class Profile;
class CrossSects;

/// A horizontal alignment with everything that hangs on it.
class Alignment : public Element {
    OBJECT_ATTRIBUTES(Element, ALIGNMENT_ATTRIBUTES)
    explicit Alignment(Object *parent = nullptr) : Element(parent, kindAlignment) {}
    OBJECT_ELEMENT(Alignment, "Alignment")

    Start *getStart() const { return child<Start>(); }
    Start *setStart(std::unique_ptr<Start> start) { return setChild(std::move(start)); }
    ChildList<CoordGeom> coordGeom() const { return childList<CoordGeom>(); } // the first is the horizontal geometry
    StaEquationCollection staequation() const { return childList<StaEquation>(); }
    SuperelevationCollection Superelevation() const { return childList<SuperelevationEntry>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    ChildList<Profile> profile() const;
    CrossSects *crossSects() const;
};

#define SET_ATTRIBUTES(A) A(Text, Desc, "desc") A(Text, Name, "name") A(State, State, "state")

/// A set of alignments.
class Alignments : public Element {
    OBJECT_ATTRIBUTES(Element, SET_ATTRIBUTES)
    explicit Alignments(Object *parent = nullptr) : Element(parent, kindAlignments) {}
    OBJECT_ELEMENT(Alignments, "Alignments")

    ChildList<class Alignment> Alignment() const { return childList<class Alignment>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    void getHUDInfo(QString &info) const override { info += getName(); }
};
