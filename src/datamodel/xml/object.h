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

/// Element kinds: the index of the element's name in the list of LandXML elements (elementNames).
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
int ElementIndex(QByteArrayView name); // in any letter case; noKind when it is none of them

/// A list on the screen, as far as an object needs to know it when a row is clicked.
class ObjectGrid {
public:
    virtual ~ObjectGrid() = default;
    virtual Object *objectOfRow(int row) = 0; // kept as the item data of column 0
    virtual void zoomTo(Object &object) = 0; // shows the object's segment on the map
};

/// What was wrong with a number or text while reading.
enum class ReadCheck { fine, numberTooLarge, notANumber };

/// The base of everything that a project holds: a parent, state bits, an element kind, a segment on the map, and the
/// attributes of its LandXML element. What a file says beyond them is kept and written back.
class Object {
public:
    enum StateBit : quint32 {
        graphic = 0x0001, // to be drawn
        parsed = 0x0004, // children may be attached until it is complete
        drawn = 0x0008,
        complete = 0x0020, // its element has ended, or it was made whole
        edges = 0x0200,
        loaded = 0x0400, // filled from its table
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
    virtual ~Object(); // takes its segment from the map
    Object(const Object &) = delete;
    Object &operator=(const Object &) = delete;

    /// Writes the whole element: attributes, content, children. An object without an element of its own writes nothing.
    virtual void toXml(FStream &out) const;
    virtual int IsValid() const { return 1; }
    /// 1 when the click was handled.
    virtual int OnGridClick(ObjectGrid &grid, int row, int column);
    virtual void InputCallback(int code, void *data, long value, unsigned flags);
    /// The text that the map shows for a picked object; without one of its own, its owner's.
    virtual void getHUDInfo(QString &info) const;
    /// Makes the object's segment below its parent's, if that has one.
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

    /// The drawing that the object's segment lies in: that of its document, or none.
    virtual scene::Scene *scene() const { return m_parent ? m_parent->scene() : nullptr; }
    /// A survey point of the object's document by its exact name.
    virtual const CgPoint *FindPoint(const QString &name) const
    {
        return m_parent ? m_parent->FindPoint(name) : nullptr;
    }

    // Attributes. A class lists its own with OBJECT_ATTRIBUTES.
    enum { attributesEnd = 0 };
    static const AttributeTable &attributeTable();
    virtual const AttributeTable &attributeRows() const { return attributeTable(); }
    /// The name of the LandXML element, or none.
    virtual const char *elementName() const { return nullptr; }
    /// A new, empty object of the same class, or null for objects without an element.
    virtual std::unique_ptr<Object> newOfSameClass() const { return nullptr; }
    /// Takes over everything that the other object says, copies of its children included. Parent, bits and segment
    /// stay.
    virtual void Copy(const Object &other) { m_attributes = other.m_attributes; }
    /// The value of the object's "name" attribute in UTF-8, for searching without making texts.
    QByteArrayView rawName() const;

    // Reading. The attributes come as the parser has them: name and value by turns, ended by a null name.
    virtual ReadCheck OnStartElement(const char **attributes);
    /// The element's own text, in UTF-8.
    virtual ReadCheck OnEndElement(QByteArrayView text);
    /// For children that come by the hundred thousand and are kept as plain records. False: the child is an ordinary
    /// one.
    virtual bool startRecord(QByteArrayView, const char **, ReadCheck &) { return false; }
    virtual ReadCheck endRecord(QByteArrayView) { return ReadCheck::fine; }
    static int xmlGetAttr(QByteArrayView &value, QByteArrayView name, const char **attributes);
    /// XML inside the element that the program does not know. It is written back as it stands.
    virtual void keepContent(QByteArrayView xml);
    /// Text that the class doesn't understand. It stands before kept elements.
    virtual void keepText(QByteArrayView text);
    /// Brings every number to the project's units. Kept content cannot be changed; it is marked with its unit instead.
    virtual void convertUnits(const UnitChange &change);
    virtual void keepAttribute(QByteArrayView name, QByteArrayView value);
    /// An attribute that the class doesn't know; empty when there is none.
    QByteArray keptAttribute(QByteArrayView name) const;

protected:
    void writeAttributes(FStream &out) const;
    virtual void writeContent(FStream &out) const; // between the tags
    /// The end of an element being read: complete and, when graphic, drawn.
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

/// Something known by coordinates. The northing carries the station where a profile element stands on this base.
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

    /// Writes the coordinates that are set, parted by a blank: northing, easting, elevation.
    virtual void toStream(FStream &out) const;
    void Copy(const Object &other) override;
    void convertUnits(const UnitChange &change) override;

protected:
    void writeContent(FStream &out) const override;

    double m_northing = undefined;
    double m_easting = undefined;
    double m_elevation = undefined;
};
