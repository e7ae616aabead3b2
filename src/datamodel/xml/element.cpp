#include "datamodel/xml/element.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/keptxml.h"

#include <algorithm>

namespace {

/// The child elements that the LandXML schema allows in `element`. A blank separates names whose order is fixed, and
/// "|" names that may come in any order.
struct ChildOrder {
    std::string_view element;
    std::string_view children;
};
constexpr ChildOrder childOrders[] = {
    {"LandXML", "Units Project Application Alignments|CgPoints|GradeModel|Parcels|PlanFeatures|Roadways|Surfaces"},
    {"Units", "Metric|Imperial"},
    {"Application", "Author"},
    {"Project", "Feature"},
    {"CgPoints", "CgPoint CgPoints Feature"},
    {"Alignments", "Alignment Feature"},
    {"AlignPIs", "AlignPI"},
    {"AlignPI", "Station|PI|InSpiral|Curve1|ConnSpiral|Curve2|OutSpiral"},
    {"InSpiral", "Spiral"},
    {"ConnSpiral", "Spiral"},
    {"OutSpiral", "Spiral"},
    {"Curve1", "Curve"},
    {"Curve2", "Curve"},
    {"Alignment", "Start CoordGeom AlignPIs Cant StaEquation Profile CrossSects Superelevation Feature"},
    {"CoordGeom", "Line|IrregularLine|Curve|Spiral|Chain Feature"},
    {"Line", "Start End Feature"},
    {"IrregularLine", "Start End PntList2D|PntList3D Feature"},
    {"Curve", "Start Center End PI Feature"},
    {"Spiral", "Start PI End Feature"},
    {"StaEquation", "Feature"},
    {"Superelevation",
        "BeginRunoutSta BeginRunoffSta FullSuperSta FullSuperelev RunoffSta StartofRunoutSta EndofRunoutSta AdverseSE "
        "Feature"},
    {"Profile", "ProfSurf|ProfAlign Feature"},
    {"ProfSurf", "PntList2D Feature"},
    {"ProfAlign", "PVI|ParaCurve|UnsymParaCurve|CircCurve Feature"},
    {"CrossSects", "CrossSect Feature"},
    {"CrossSect", "CrossSectSurf DesignCrossSectSurf Feature"},
    {"CrossSectSurf", "PntList2D Feature"},
    {"Surfaces", "Surface SurfVolumes Feature"},
    {"Surface", "SourceData|Definition|Watersheds Feature"},
    {"SourceData", "Chain|PointFiles|Boundaries|Breaklines|Contours|DataPoints Feature"},
    {"Breaklines", "Breakline Feature"},
    {"Boundaries", "Boundary Feature"},
    {"Contours", "Contour Feature"},
    {"PointFiles", "PointFile Feature"},
    {"Breakline", "PntList2D|PntList3D Feature"},
    {"Boundary", "PntList2D|PntList3D Feature"},
    {"Contour", "PntList2D Feature"},
    {"DataPoints", "PntList3D Feature"},
    {"Definition", "Pnts Faces Feature"},
    {"Pnts", "P"},
    {"Faces", "F Feature"},
    {"GradeModel", "GradeSurface Feature"},
    {"GradeSurface", "Start Zones Feature"},
    {"Zones", "Zone ZoneHinge Feature"},
    {"Zone", "ZoneWidth ZoneSlope ZoneCutFill ZoneMaterial ZoneCrossSectStructure Feature"},
    {"ZoneWidth", "Feature"},
    {"ZoneSlope", "Feature"},
    {"ZoneHinge", "Feature"},
    {"ZoneCutFill", "Feature"},
    {"ZoneMaterial", "Feature"},
    {"ZoneCrossSectStructure", "PntList2D Feature"},
    {"Parcels", "Parcel Feature"},
    {"Parcel", "Center CoordGeom VolumeGeom Parcels Title Exclusions LocationAddress Feature"},
    {"PlanFeatures", "PlanFeature Feature"},
    {"PlanFeature", "CoordGeom Location FieldNote Feature"},
    {"Roadways", "Roadway Intersections Feature"},
    {"Roadway", "Feature"},
    {"Feature", "Feature"},
};

std::string_view childrenOf(std::string_view element)
{
    for (const ChildOrder &order : childOrders)
        if (order.element == element)
            return order.children;
    return {};
}

/// Returns the position of `name` in `order`, or -1 if `order` does not have it. Names joined by "|" share a position.
int rank(std::string_view order, std::string_view name)
{
    int rank = 0;
    for (std::size_t at = 0; at < order.size();) {
        const std::size_t end = std::min(order.find_first_of(" |", at), order.size());
        if (order.substr(at, end - at) == name)
            return rank;
        rank += end < order.size() && order[end] == ' ';
        at = end + 1;
    }
    return -1;
}

} // namespace

void visitAll(Object &object, const std::function<void(Object &)> &visitor)
{
    visitor(object);
    if (const auto element = dynamic_cast<Element *>(&object))
        for (const auto &child : element->children())
            visitAll(*child, visitor);
}

bool mayContain(const char *element, const char *child)
{
    return element && child && rank(childrenOf(element), child) >= 0;
}

Object *Element::appendChild(std::unique_ptr<Object> child)
{
    child->setParent(this);
    return m_children.emplace_back(std::move(child)).get();
}

Object *Element::addChild(std::unique_ptr<Object> child)
{
    const std::string_view order = elementName() ? childrenOf(elementName()) : std::string_view();
    const int wanted = child->elementName() ? rank(order, child->elementName()) : -1;
    if (wanted < 0)
        return appendChild(std::move(child));
    const auto rankOf
        = [&](const auto &other) { return other->elementName() ? rank(order, other->elementName()) : -1; };
    // Insert after the last child that may precede the new one; without such a child, before the first that must
    // follow.
    auto place = m_children.end();
    while (place != m_children.begin() && (rankOf(*std::prev(place)) < 0 || rankOf(*std::prev(place)) > wanted))
        --place;
    if (place == m_children.begin())
        place = std::find_if(
            m_children.begin(), m_children.end(), [&](const auto &other) { return rankOf(other) > wanted; });
    child->setParent(this);
    return m_children.insert(place, std::move(child))->get();
}

std::unique_ptr<Object> Element::takeChild(const Object *child)
{
    const auto place
        = std::find_if(m_children.begin(), m_children.end(), [&](const auto &other) { return other.get() == child; });
    if (place == m_children.end())
        return nullptr;
    std::unique_ptr<Object> taken = std::move(*place);
    m_children.erase(place);
    return taken;
}

void Element::Copy(const Object &other)
{
    Object::Copy(other);
    const auto element = dynamic_cast<const Element *>(&other);
    if (!element || element == this)
        return;
    m_children.clear();
    for (const auto &child : element->m_children)
        if (auto copy = child->newOfSameClass())
            appendChild(std::move(copy))->Copy(*child);
}

void Element::keepContent(QByteArrayView xml) { appendChild(std::make_unique<KeptXml>(this, xml.toByteArray())); }

void Element::keepText(QByteArrayView text) { keepContent(escapedXml(text)); }

void Element::convertUnits(const UnitChange &change)
{
    Object::convertUnits(change);
    for (const auto &child : m_children)
        child->convertUnits(change);
}

void Element::writeContent(FStream &out) const
{
    for (const auto &child : m_children)
        child->toXml(out);
}

KeptXml::KeptXml(Object *parent, QByteArray xml) : Object(parent) { setXml(std::move(xml)); }

void KeptXml::setXml(QByteArray xml)
{
    m_xml = std::move(xml);
    const auto endsName = [](char c) { return c == ' ' || c == '>' || c == '/'; };
    m_name.clear();
    if (m_xml.startsWith('<'))
        m_name.assign(m_xml.cbegin() + 1, std::find_if(m_xml.cbegin() + 1, m_xml.cend(), endsName));
}

void KeptXml::toXml(FStream &out) const { out.write(m_xml); }

void KeptXml::convertUnits(const UnitChange &change) { setXml(wrapWithUnits(m_xml, change)); }

void KeptXml::keepAttribute(QByteArrayView name, QByteArrayView value)
{
    const qsizetype end = m_name.empty() ? -1 : m_xml.indexOf('>');
    if (end < 0 || m_xml.left(end).contains(' ' + name.toByteArray() + '='))
        return;
    QByteArray attribute;
    FStream(attribute).writeAttribute(name.toByteArray().constData(), value);
    m_xml.insert(qsizetype(m_name.size()) + 1, attribute);
}
