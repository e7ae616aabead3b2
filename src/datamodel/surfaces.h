#pragma once

#include "datamodel/roads/alignment.h"
#include "datamodel/roads/crosssections.h"

#include <QList>

#include <map>

/// A surface point that has more attributes than its id.
#define LXP_ATTRIBUTES(A) A(Positive, Id, "id") A(Text, FeatureRef, "featureRef")

class LXP : public PointType {
    OBJECT_ATTRIBUTES(PointType, LXP_ATTRIBUTES)
    explicit LXP(Object *parent = nullptr) : PointType(parent) { }
    OBJECT_ELEMENT(LXP, "P")
};

/// The points of a surface. As there are hundreds of thousands, each takes only 32 bytes; the few that have more than
/// an id and coordinates also have an LXP object.
class LXPnts : public Object {
public:
    struct P {
        double northing = undefined;
        double easting = undefined;
        double elevation = undefined;
        quint32 id = 0;
        quint32 padding = 0;
    };

    explicit LXPnts(Object *parent = nullptr) : Object(parent, kindPnts, parsed) { }
    OBJECT_ELEMENT(LXPnts, "Pnts")

    const QList<P> &points() const { return m_points; }
    /// Returns `point` with coordinates: if it only refers to a survey point, with those of that point.
    P coordinates(const P &point) const;
    /// Returns the further attributes of `point`, which must be an element of points(), or nullptr if it has none.
    const LXP *details(const P &point) const;

    void Copy(const Object &other) override;
    bool startRecord(QByteArrayView name, const char **attributes, ReadCheck &check) override;
    ReadCheck endRecord(QByteArrayView text) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

private:
    QList<P> m_points;
    std::map<qsizetype, std::unique_ptr<LXP>> m_details;
    std::unique_ptr<LXP> m_reading;
};

#define FACES_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(State, State, "state")

/// The faces of a surface. As there are hundreds of thousands, each takes only 16 bytes.
class Faces : public Element {
    OBJECT_ATTRIBUTES(Element, FACES_ATTRIBUTES)

    /// The ids of three or four surface points; the last one is 0 for a triangle.
    struct F {
        quint32 ids[4] = {};
        bool isTriangle() const { return ids[3] == 0; }
    };

    explicit Faces(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(Faces, "Faces")

    const QList<F> &faces() const { return m_faces; }
    /// Returns whether the face belongs only to the triangulation and not to the surface, as in a gap or outside the
    /// boundary.
    bool isHidden(qsizetype face) const;
    FeatureCollection Feature() const { return childList<LXFeature>(); }

    void Copy(const Object &other) override;
    bool startRecord(QByteArrayView name, const char **attributes, ReadCheck &check) override;
    ReadCheck endRecord(QByteArrayView text) override;
    ReadCheck OnEndElement(QByteArrayView text) override;

protected:
    void writeContent(FStream &out) const override;

private:
    /// Where the attributes of a face stand in m_detailTexts, which holds them as XML, each text ended by a zero byte.
    struct Details {
        quint32 face;
        quint32 at;
    };
    const char *details(qsizetype face) const;

    QList<F> m_faces;
    QList<Details> m_details;
    QByteArray m_detailTexts;
};

// clang-format off
#define DEFINITION_ATTRIBUTES(A) \
    A(Choice<EnumSurfTypeEnum>, SurfType, "surfType") \
    A(Area, Area2DSurf, "area2DSurf") \
    A(Area, Area3DSurf, "area3DSurf") \
    A(Length, ElevMax, "elevMax") \
    A(Length, ElevMin, "elevMin")
// clang-format on

/// The points and faces of a surface.
class Definition : public Element {
    OBJECT_ATTRIBUTES(Element, DEFINITION_ATTRIBUTES)
    explicit Definition(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(Definition, "Definition")

    LXPnts *getPnts() const { return child<LXPnts>(); }
    LXPnts *setPnts(std::unique_ptr<LXPnts> points) { return setChild(std::move(points)); }
    ChildList<Faces> faceSets() const { return childList<Faces>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

/// Triples of northing, easting and elevation.
class PntList3D : public NumberList {
public:
    explicit PntList3D(Object *parent = nullptr) : NumberList(parent) { }
    OBJECT_ELEMENT(PntList3D, "PntList3D")
    int getCount() const { return int(m_values.size() / 3); }
};

// clang-format off
#define BREAKLINE_ATTRIBUTES(A) \
    A(Text, BrkType, "brkType") \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(State, State, "state")
#define BOUNDARY_ATTRIBUTES(A) \
    A(Text, BndType, "bndType") \
    A(Flag, EdgeTrim, "edgeTrim") \
    A(Area, Area, "area") \
    A(Text, Desc, "desc") \
    A(Text, Name, "name") \
    A(State, State, "state")
// clang-format on
#define CONTOUR_ATTRIBUTES(A) A(Length, Elev, "elev")
// clang-format off
#define DATAPOINTS_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Text, Desc, "desc") \
    A(Text, Code, "code") \
    A(State, State, "state") \
    A(Text, PntRef, "pntRef") \
    A(Choice<EnumPointGeometryType>, PointGeometry, "pointGeometry") \
    A(Choice<EnumDTMAttributeType>, DTMAttribute, "DTMAttribute")
// clang-format on

class Breakline : public Element {
    OBJECT_ATTRIBUTES(Element, BREAKLINE_ATTRIBUTES)
    explicit Breakline(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(Breakline, "Breakline")
    NumberList *vertices() const { return child<NumberList>(); }
};

class Boundary : public Element {
    OBJECT_ATTRIBUTES(Element, BOUNDARY_ATTRIBUTES)
    explicit Boundary(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(Boundary, "Boundary")
    NumberList *vertices() const { return child<NumberList>(); }
};

class Contour : public Element {
    OBJECT_ATTRIBUTES(Element, CONTOUR_ATTRIBUTES)
    explicit Contour(Object *parent = nullptr) : Element(parent) { }
    OBJECT_ELEMENT(Contour, "Contour")
    NumberList *vertices() const { return child<NumberList>(); }
};

class DataPoints : public Element {
    OBJECT_ATTRIBUTES(Element, DATAPOINTS_ATTRIBUTES)
    explicit DataPoints(Object *parent = nullptr) : Element(parent, kindDataPoints) { }
    OBJECT_ELEMENT(DataPoints, "DataPoints")
    ChildList<NumberList> vertices() const { return childList<NumberList>(); }
};

/// The data from which a surface was made. Breaklines, boundaries and contours each have an element around them.
class SourceData : public Element {
public:
    explicit SourceData(Object *parent = nullptr) : Element(parent, kindSourceData) { }
    OBJECT_ELEMENT(SourceData, "SourceData")

    ChildList<Chain> Chains() const { return childList<Chain>(); }
};

#define SURFACE_ATTRIBUTES(A) A(Text, Name, "name") A(Text, Desc, "desc") A(Text, OID, "OID") A(State, State, "state")

class Surface : public Element {
    OBJECT_ATTRIBUTES(Element, SURFACE_ATTRIBUTES)
    explicit Surface(Object *parent = nullptr) : Element(parent, kindSurface) { }
    OBJECT_ELEMENT(Surface, "Surface")

    Definition *getDefinition() const { return child<Definition>(); }
    Definition *setDefinition(std::unique_ptr<Definition> definition) { return setChild(std::move(definition)); }
    SourceData *sourceData() const { return child<SourceData>(); }
    /// Returns whether the element contains no surface, but the lines of a survey, or none if the survey has no lines.
    /// LandXML has no other place for these than the source data of a surface.
    bool holdsSurveyLines() const;
    FeatureCollection Feature() const { return childList<LXFeature>(); }
    /// Returns the name without periods and blanks, for use in file names.
    QString getNameSafe() const;
};

class Surfaces : public Element {
    OBJECT_ATTRIBUTES(Element, SET_ATTRIBUTES)
    explicit Surfaces(Object *parent = nullptr) : Element(parent, kindSurfaces) { }
    OBJECT_ELEMENT(Surfaces, "Surfaces")

    ChildList<class Surface> surfaces() const { return childList<class Surface>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

/// One layer of a drawing in the background of the map.
class DXFObject : public Object {
public:
    explicit DXFObject(Object *parent = nullptr) : Object(parent, kindDXFObject) { }

    QString getFile() const { return m_file; }
    void setFile(const QString &file) { m_file = file; }
    QString getName() const { return m_name; }
    void setName(const QString &name) { m_name = name; }

private:
    QString m_file;
    QString m_name;
};
