#include "datamodel/xml/object.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/keptxml.h"
#include "datamodel/xml/xmlnumber.h"
#include "kit/scene/scene.h"

#include <bitset>
#include <cmath>

const char *const elementNames[noKind] = {"Alignments", "Alignment", "Definition", "F", "P", "Faces", "CgPoint",
    "CgPoints", "Surfaces", "Surface", "Pnts", "SourceData", "Chain", "Start", "End", "Center", "PI", "Spiral", "Curve",
    "Line", "IrregularLine", "CoordGeom", "GradeModel", "GradeSurface", "Zones", "Zone", "ZoneWidth", "ZoneHinge",
    "ZoneSlope", "ZoneMaterial", "ZoneCutFill", "ZoneCrossSectStructure", "PntList2D", "PlanFeatures", "PlanFeature",
    "Roadways", "Roadway", "Profile", "ProfAlign", "ProfSurf", "PVI", "ParaCurve", "UnsymParaCurve", "CircCurve",
    "CrossSects", "CrossSect", "CrossSectSurf", "Parcels", "Parcel", "LandXML", "Project", "Units", "Imperial",
    "Metric", "Application", "Author", "Contours", "Boundaries", "Breaklines", "DataPoints", "PointFiles", "DXFObject",
    "Figures", "Figure", "Automap", "MapView", "CoordgeomCollection", "HexagonLandXML", "Point", "Grid", "PointCode"};

int ElementIndex(QByteArrayView name)
{
    for (int kind = 0; kind < noKind; ++kind)
        if (qstrnicmp(name.data(), name.size(), elementNames[kind], -1) == 0)
            return kind;
    return noKind;
}

Object::~Object()
{
    if (m_segmentKey)
        if (scene::Scene *drawing = Object::scene())
            drawing->remove(m_segmentKey);
}

int Object::OnGridClick(ObjectGrid &, int, int) { return 0; }
void Object::InputCallback(int, void *, long, unsigned) { }

void Object::getHUDInfo(QString &info) const
{
    if (m_parent)
        m_parent->getHUDInfo(info);
}

void Object::CreateNDCSegment(const QString &)
{
    scene::Scene *drawing = scene();
    if (!drawing || !m_parent->m_segmentKey)
        return;
    m_segmentKey = drawing->segment(m_parent->m_segmentKey);
    drawing->setOwner(m_segmentKey, scene::Owner(reinterpret_cast<std::uintptr_t>(this)));
    raiseBits(allShown);
}

void Object::setVisible()
{
    raiseBits(visible);
    UpdateVisibility();
}

void Object::resetVisible()
{
    clearBits(visible);
    UpdateVisibility();
}

void Object::UpdateVisibility()
{
    scene::Scene *drawing = m_segmentKey ? scene() : nullptr;
    if (!drawing)
        return;
    scene::Attributes &look = drawing->attributes(m_segmentKey);
    look.isHidden = !hasBits(visible);
    look.visibleSet = look.visibleOn = 0;
    const std::pair<quint32, scene::Kinds> kinds[] = {{faces, scene::Faces}, {lines, scene::Lines},
        {edges, scene::Edges}, {text, scene::Texts}, {markers, scene::Markers}};
    for (const auto &[bit, kind] : kinds)
        if (!hasBits(bit))
            look.show(kind, false);
}

const AttributeTable &Object::attributeTable()
{
    static const AttributeTable none{nullptr, 0, {}};
    return none;
}

QByteArrayView Object::rawName() const
{
    const int number = attributeRows().find("name");
    return number < 0 ? QByteArrayView() : m_attributes.bytes(number);
}

int Object::xmlGetAttr(QByteArrayView &value, QByteArrayView name, const char **attributes)
{
    for (; *attributes; attributes += 2)
        if (qstrnicmp(name.data(), name.size(), attributes[0], -1) == 0) {
            value = attributes[1];
            return 1;
        }
    return 0;
}

namespace {

template <class T> void addValue(AttributeStore::Builder &builder, int number, T value)
{
    builder.add(number, {reinterpret_cast<const char *>(&value), sizeof value});
}

/// Adds the value of an attribute to `builder`. Returns false if `text` is no valid value of this kind; the caller then
/// keeps the text as it is.
bool readValue(
    AttributeStore::Builder &builder, int number, const AttributeRow &row, QByteArrayView text, ReadCheck &check)
{
    switch (row.kind) {
    case AttributeKind::text:
        builder.add(number, text);
        return true;
    case AttributeKind::flag:
        if (text != "true" && text != "false" && text != "1" && text != "0")
            return false;
        addValue(builder, number, text == "true" || text == "1");
        return true;
    case AttributeKind::choice: {
        const int value = row.words->parse(text);
        if (value >= 0)
            addValue(builder, number, StoredChoice(value));
        return value >= 0;
    }
    case AttributeKind::integer:
    case AttributeKind::positive: {
        qint64 value = 0;
        const bool fits = readInteger(text, value) == NumberCheck::number && value == int(value);
        if (!fits || (row.kind == AttributeKind::positive && value < 1))
            return false;
        addValue(builder, number, int(value));
        return true;
    }
    default: {
        double value = undefined;
        const NumberCheck found = readNumber(text, value, row.kind == AttributeKind::radius);
        if (found == NumberCheck::tooLarge)
            check = ReadCheck::numberTooLarge;
        if (found != NumberCheck::number)
            return false;
        addValue(builder, number, value);
        return true;
    }
    }
}

bool hasExactNameElsewhere(std::string_view right, QByteArrayView name, const char **attributes)
{
    if (right == std::string_view(name.data(), std::size_t(name.size())))
        return false;
    for (; *attributes; attributes += 2)
        if (right == *attributes)
            return true;
    return false;
}

QByteArray keptAttributeEntry(QByteArrayView name, QByteArrayView value)
{
    QByteArray entry(name.data(), name.size());
    return entry.append('\0').append(value);
}

} // namespace

ReadCheck Object::OnStartElement(const char **attributes)
{
    AttributeStore::Builder builder;
    ReadCheck check = ReadCheck::fine;
    const AttributeTable &table = attributeRows();
    std::bitset<256> taken;
    for (const char **attribute = attributes; *attribute; attribute += 2) {
        const QByteArrayView name = attribute[0];
        int number = table.find(name);
        // If names differ only in letter case, the one with the exact spelling counts.
        if (number >= 0
            && (taken[std::size_t(number)] || hasExactNameElsewhere(table.row(number).name, name, attributes)))
            number = -1;
        if (number >= 0 && readValue(builder, number, table.row(number), attribute[1], check))
            taken.set(std::size_t(number));
        else
            builder.add(AttributeStore::keptAttribute, keptAttributeEntry(name, attribute[1]));
    }
    m_attributes.clear();
    builder.addTo(m_attributes);
    return check;
}

ReadCheck Object::OnEndElement(QByteArrayView text)
{
    if (!isBlank(text))
        keepText(text);
    finishElement();
    return ReadCheck::fine;
}

void Object::finishElement()
{
    if (hasBits(parsed))
        raiseBits(complete);
    if (hasBits(graphic))
        raiseBits(drawn);
}

void Object::keepContent(QByteArrayView xml)
{
    m_attributes.set(
        AttributeStore::keptContent, m_attributes.bytes(AttributeStore::keptContent).toByteArray() + xml.toByteArray());
}

void Object::keepText(QByteArrayView text)
{
    m_attributes.set(
        AttributeStore::keptContent, escapedXml(text) + m_attributes.bytes(AttributeStore::keptContent).toByteArray());
}

void Object::keepAttribute(QByteArrayView name, QByteArrayView value)
{
    removeKeptAttribute(name);
    AttributeStore::Builder builder;
    builder.add(AttributeStore::keptAttribute, keptAttributeEntry(name, value));
    builder.addTo(m_attributes);
}

QByteArray Object::keptAttribute(QByteArrayView name) const
{
    for (auto entry = m_attributes.first(); entry; entry = entry.next())
        if (entry.number() == AttributeStore::keptAttribute && name == QByteArrayView(entry.bytes().data()))
            return entry.bytes().sliced(name.size() + 1).toByteArray();
    return {};
}

void Object::removeKeptAttribute(QByteArrayView name)
{
    AttributeStore::Builder others;
    for (auto entry = m_attributes.first(); entry; entry = entry.next())
        if (entry.number() != AttributeStore::keptAttribute
            || qstrnicmp(name.data(), name.size(), entry.bytes().data(), -1) != 0)
            others.add(entry.number(), entry.bytes());
    m_attributes.clear();
    others.addTo(m_attributes);
}

void Object::convertUnits(const UnitChange &change)
{
    const AttributeTable &table = attributeRows();
    AttributeStore::Builder changed;
    for (auto entry = m_attributes.first(); entry; entry = entry.next()) {
        const QByteArrayView value = entry.bytes();
        if (entry.number() == AttributeStore::keptAttribute) {
            const qsizetype name = qsizetype(strlen(value.data()));
            changed.add(entry.number(),
                keptAttributeEntry(
                    attributeNameWithUnit(value.first(name), value.sliced(name + 1), change), value.sliced(name + 1)));
        } else if (entry.number() == AttributeStore::keptContent) {
            changed.add(entry.number(), wrapWithUnits(value, change));
        } else {
            const AttributeKind kind = table.row(entry.number()).kind;
            if (kind >= AttributeKind::length && kind <= AttributeKind::radius)
                addValue(changed, entry.number(), change.convert(m_attributes.value(entry.number(), undefined), kind));
            else
                changed.add(entry.number(), value);
        }
    }
    m_attributes.clear();
    changed.addTo(m_attributes);
}

void Object::writeAttributes(FStream &out) const
{
    const AttributeTable &table = attributeRows();
    for (auto entry = m_attributes.first(); entry; entry = entry.next()) {
        const QByteArrayView value = entry.bytes();
        if (entry.number() == AttributeStore::keptContent)
            continue;
        if (entry.number() == AttributeStore::keptAttribute) {
            out.writeAttribute(value.data(), value.sliced(qsizetype(strlen(value.data())) + 1));
            continue;
        }
        const AttributeRow &row = table.row(entry.number());
        if (row.kind == AttributeKind::text) {
            out.writeAttribute(row.name.data(), value);
            continue;
        }
        out.write(" ");
        out.write(QByteArrayView(row.name.data(), qsizetype(row.name.size())));
        out.write("=\"");
        switch (row.kind) {
        case AttributeKind::choice:
            writeEnumWord(*row.words, m_attributes.value(entry.number(), StoredChoice()), out);
            break;
        case AttributeKind::flag:
            out.write(m_attributes.value(entry.number(), false) ? "true" : "false");
            break;
        case AttributeKind::integer:
        case AttributeKind::positive:
            out.write(qint64(m_attributes.value(entry.number(), 0)));
            break;
        default:
            out.write(m_attributes.value(entry.number(), undefined));
        }
        out.write("\"");
    }
}

void Object::writeContent(FStream &out) const { out.write(m_attributes.bytes(AttributeStore::keptContent)); }

void Object::toXml(FStream &out) const
{
    const char *name = elementName();
    if (!name)
        return;
    out.write("<");
    out.write(name);
    writeAttributes(out);
    out.write(">");
    writeContent(out);
    out.write("</");
    out.write(name);
    out.write(">");
}

void DoubleCollection::toStream(FStream &out) const
{
    const char *blank = "";
    for (const double value : {m_northing, m_easting, m_elevation})
        if (isDefined(value)) {
            out.write(blank);
            out.write(value);
            blank = " ";
        }
}

void DoubleCollection::Copy(const Object &other)
{
    Object::Copy(other);
    if (const auto point = dynamic_cast<const DoubleCollection *>(&other)) {
        m_northing = point->m_northing;
        m_easting = point->m_easting;
        m_elevation = point->m_elevation;
    }
}

void DoubleCollection::writeContent(FStream &out) const
{
    toStream(out);
    Object::writeContent(out);
}

void DoubleCollection::convertUnits(const UnitChange &change)
{
    Object::convertUnits(change);
    m_northing *= change.length;
    m_easting *= change.length;
    m_elevation *= change.length;
}
