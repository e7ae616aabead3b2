#include "datamodel/xml/keptxml.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/xmlnumber.h"

#include <algorithm>

namespace {

bool holdsAngles(QByteArrayView xml)
{
    // Every attribute of LandXML that is an angle has one of these in its name.
    constexpr const char *words[]
        = {"ngle", "zimuth", "dir", "Dir", "delta", "theta", "circle", "latitude", "longitude", "Skew"};
    return std::any_of(std::begin(words), std::end(words), [&](const char *word) { return xml.indexOf(word) >= 0; });
}

bool holdsAreas(QByteArrayView xml)
{
    constexpr const char *words[] = {"area", "Area", "volume", "Vol"};
    return std::any_of(std::begin(words), std::end(words), [&](const char *word) { return xml.indexOf(word) >= 0; });
}

bool changesSizes(const UnitChange &change, QByteArrayView xml)
{
    return change.changesLengths() || (change.changesAreas() && holdsAreas(xml));
}

} // namespace

QByteArray wrapWithUnits(QByteArrayView xml, const UnitChange &change)
{
    const bool hasDigits = std::any_of(xml.begin(), xml.end(), [](char c) { return c >= '0' && c <= '9'; });
    const bool concerned = changesSizes(change, xml) || (change.changesAngles() && holdsAngles(xml));
    if (!hasDigits || !concerned || xml.startsWith("<quillmark:"))
        return xml.toByteArray();
    QByteArray wrapped = "<quillmark:Kept linearUnit=\"" + change.linearUnit.toUtf8();
    wrapped += "\" angularUnit=\"" + EnumAngularType::String(change.angularUnit).toUtf8();
    wrapped += "\" directionUnit=\"" + EnumAngularType::String(change.directionUnit).toUtf8() + "\">";
    return wrapped.append(xml).append("</quillmark:Kept>");
}

QByteArray attributeNameWithUnit(QByteArrayView name, QByteArrayView value, const UnitChange &change)
{
    double number;
    if (!changesSizes(change, name) || readNumber(value, number) != NumberCheck::number || name.startsWith("quillmark:")
        || name.startsWith("xmlns"))
        return name.toByteArray();
    return "quillmark:" + change.linearUnit.toUtf8() + '.' + name.toByteArray().replace(':', '.');
}

QByteArray escapedXml(QByteArrayView text)
{
    QByteArray xml;
    FStream(xml).writeText(text);
    return xml;
}
