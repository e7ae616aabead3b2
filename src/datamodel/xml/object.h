#pragma once

#include "datamodel/xml/unitchange.h"

#include <QString>

#include <memory>
#include <vector>

class CgPoint;
class FStream;
class Object;
namespace scene {
class Scene;
}

/// The kind of an object: for elements, the index of the name in elementNames.
enum ElementKind {
    kindAlignments,
    kindAlignment,
    kindDefinition,
    kindF,
    kindP,
    kindFaces,
    kindCgPoint,
    kindCgPoints,
    kindSurfaces,
    kindSurface,
    kindPnts,
    kindSourceData,
    kindChain,
    kindStart,
    kindEnd,
    kindCenter,
    kindPI,
    kindSpiral,
    kindCurve,
    kindLine,
    kindIrregularLine,
    kindCoordGeom,
    kindGradeModel,
    kindGradeSurface,
    kindZones,
    kindZone,
    kindZoneWidth,
    kindZoneHinge,
    kindZoneSlope,
    kindZoneMaterial,
    kindZoneCutFill,
    kindZoneCrossSectStructure,
    kindPntList2D,
    kindPlanFeatures,
    kindPlanFeature,
    kindRoadways,
    kindRoadway,
    kindProfile,
    kindProfAlign,
    kindProfSurf,
    kindPVI,
    kindParaCurve,
    kindUnsymParaCurve,
    kindCircCurve,
    kindCrossSects,
    kindCrossSect,
    kindCrossSectSurf,
    kindParcels,
    kindParcel,
    kindLandXML,
    kindProject,
    kindUnits,
    kindImperial,
    kindMetric,
    kindApplication,
    kindAuthor,
    kindContours,
    kindBoundaries,
    kindBreaklines,
    kindDataPoints,
    kindPointFiles,
    kindDXFObject,
    kindFigures,
    kindFigure,
    kindAutomap,
    kindMapView,
    kindCoordgeomCollection,
    kindHexagonLandXML,
    kindPoint,
    kindGrid,
    kindPointCode,
    noKind
};
extern const char *const elementNames[noKind];
int ElementIndex(QByteArrayView name); // ignores letter case; noKind for an unknown name

/// The list on the screen whose rows Object::OnGridClick() handles.
class ObjectGrid {
public:
    virtual ~ObjectGrid() = default;
    virtual Object *objectOfRow(int row) = 0; // kept as the item data of column 0
    virtual void zoomTo(Object &object) = 0; // shows the object's segment on the map
};

/// Whether the numbers of an element could be read.
enum class ReadCheck { fine, elevationNotRead, numberTooLarge, notANumber };

/// The base class of everything that a project holds: a parent, state bits, an element kind, a segment on the map and
/// the attributes of the LandXML element. Unknown attributes and content of a file are kept and written back.
class Object {
public:
    enum StateBit : quint32 {
        graphic = 0x0001, // to be drawn
        parsed = 0x0004, // an element whose end makes it complete
        drawn = 0x0008,
        complete = 0x0020, // the element was read to its end, or the program created the object
        edges = 0x0200,
        loaded = 0x0400, // read from the point table
        visible = 0x0800,
        faces = 0x1000,
        lines = 0x2000,
        markers = 0x4000,
        text = 0x8000,
        allShown = 0xF000,
        newObject = graphic | parsed | visible
    };

    explicit Object(Object *parent = nullptr, int kind = noKind, quint32 bits = newObject)
        : m_parent(parent),
          m_bits(bits),
          m_kind(quint32(kind))
    {
    }
    virtual ~Object(); // removes the object's segment from the map
    Object(const Object &) = delete;
    Object &operator=(const Object &) = delete;

    /// Writes the whole element: attributes, content, children. An object without an element of its own writes nothing.
    virtual void toXml(FStream &out) const;
    virtual int IsValid() const { return 1; }
    /// Handles a tap on a row of `grid`. Returns 1 if the tap was used, otherwise 0.
    virtual int OnGridClick(ObjectGrid &grid, int row, int column);
    virtual void InputCallback(int code, void *data, long value, unsigned flags);
    /// Provides the text that the map shows for a picked object; by default, that of its parent.
    virtual void getHUDInfo(QString &info) const;
    /// Creates the object's segment below that of its parent. Does nothing if there is no drawing or no parent segment.
    virtual void CreateNDCSegment(const QString &name);
    virtual void CacheLoad() { raiseBits(graphic | parsed); }
    virtual void CacheUnload() { clearBits(complete); }

    void setVisible();
    void resetVisible();
    void UpdateVisibility();

    Object *parent() const { return m_parent; }
    void setParent(Object *parent) { m_parent = parent; }
    int kind() const { return int(m_kind); }
    quint32 bits() const { return m_bits; }
    bool hasBits(quint32 bits) const { return (m_bits & bits) == bits; }
    void raiseBits(quint32 bits) { m_bits |= bits; }
    void clearBits(quint32 bits) { m_bits &= ~bits; }
    quint32 segmentKey() const { return m_segmentKey; }
    void setSegmentKey(quint32 key) { m_segmentKey = key; }

    /// Returns the drawing of the object's document, where its segment lies, or nullptr.
    virtual scene::Scene *scene() const { return m_parent ? m_parent->scene() : nullptr; }
    /// Returns the survey point with exactly this name in the object's document, or nullptr.
    virtual const CgPoint *FindPoint(const QString &name) const
    {
        return m_parent ? m_parent->FindPoint(name) : nullptr;
    }

    // Attributes. A class lists its own with OBJECT_ATTRIBUTES.
    enum { attributesEnd = 0 };
    static const AttributeTable &attributeTable();
    virtual const AttributeTable &attributeRows() const { return attributeTable(); }
    /// Returns the name of the LandXML element, or nullptr for objects without one.
    virtual const char *elementName() const { return nullptr; }
    /// Returns a new object of the same class for Copy() to fill, or nullptr for objects without an element.
    virtual std::unique_ptr<Object> newOfSameClass() const { return nullptr; }
    /// Takes over the data of `other`, including copies of its children. The parent, state bits and segment stay.
    virtual void Copy(const Object &other) { m_attributes = other.m_attributes; }
    /// Returns the "name" attribute in UTF-8 without copying it, for fast comparisons; empty if there is none.
    QByteArrayView rawName() const;

    // Reading. `attributes` holds names and values by turns and ends with a null pointer, as the XML parser passes
    // them.
    virtual ReadCheck OnStartElement(const char **attributes);
    /// Called at the end tag with the element's own text, in UTF-8.
    virtual ReadCheck OnEndElement(QByteArrayView text);
    /// Reads a child as a plain record instead of an object, because surfaces have hundreds of thousands of points and
    /// faces. Returns false if the child is not such a record.
    virtual bool startRecord(QByteArrayView, const char **, ReadCheck &) { return false; }
    virtual ReadCheck endRecord(QByteArrayView) { return ReadCheck::fine; }
    static int xmlGetAttr(QByteArrayView &value, QByteArrayView name, const char **attributes);
    /// Keeps XML inside the element that the program does not know, to write it back.
    virtual void keepContent(QByteArrayView xml);
    /// Keeps text that the class does not interpret, to write it back. Objects without child objects write it before
    /// their kept elements.
    virtual void keepText(QByteArrayView text);
    /// Converts all numbers to the project's units. Kept XML cannot be converted; it is marked with its units instead.
    virtual void convertUnits(const UnitChange &change);
    virtual void keepAttribute(QByteArrayView name, QByteArrayView value);
    /// Returns the value of an attribute that the class does not know; empty if there is none.
    QByteArray keptAttribute(QByteArrayView name) const;

protected:
    void writeAttributes(FStream &out) const;
    virtual void writeContent(FStream &out) const; // between the tags
    /// Called when the element was read: sets `complete` on a `parsed` object and `drawn` on a `graphic` one.
    void finishElement();
    void dropKeptAttribute(QByteArrayView name)
    {
        if (m_attributes.has(AttributeStore::keptAttribute))
            removeKeptAttribute(name);
    }

    AttributeStore m_attributes;

private:
    void removeKeptAttribute(QByteArrayView name);

    Object *m_parent;
    quint32 m_bits : 24;
    quint32 m_kind : 8;
    quint32 m_segmentKey = 0;
};

/// An object with coordinates. Profile elements keep their station in the northing.
class DoubleCollection : public Object {
public:
    using Object::Object;

    double getNorthing() const { return m_northing; }
    double getEasting() const { return m_easting; }
    double getElevation() const { return m_elevation; }
    void setNorthing(double value) { m_northing = value; }
    void setEasting(double value) { m_easting = value; }
    void setElevation(double value) { m_elevation = value; }
    bool hasValue_Northing() const { return isDefined(m_northing); }
    bool hasValue_Easting() const { return isDefined(m_easting); }
    bool hasValue_Elevation() const { return isDefined(m_elevation); }
    void resetValue_Northing() { m_northing = undefined; }
    void resetValue_Easting() { m_easting = undefined; }
    void resetValue_Elevation() { m_elevation = undefined; }

    /// Writes the coordinates that are set, separated by blanks: northing, easting, elevation.
    virtual void toStream(FStream &out) const;
    void Copy(const Object &other) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

    double m_northing = undefined;
    double m_easting = undefined;
    double m_elevation = undefined;
};
