#include "keptxml.h"

#include "fstream.h"
#include "xmlnumber.h"

#include <algorithm>

QByteArray xmlWithUnit(QByteArrayView xml, QByteArrayView unit)
{
    const bool hasDigits = std::any_of(xml.begin(), xml.end(), [](char c) { return c >= '0' && c <= '9'; });
    if (!hasDigits || xml.startsWith("<quillmark:"))
        return xml.toByteArray();
    return "<quillmark:Kept unit=\"" + unit.toByteArray() + "\">" + xml.toByteArray() + "</quillmark:Kept>";
}

QByteArray nameWithUnit(QByteArrayView name, QByteArrayView value, QByteArrayView unit)
{
    double number;
    if (readNumber(value, number) != NumberCheck::number || name.startsWith("quillmark:") || name.startsWith("xmlns"))
        return name.toByteArray();
    return "quillmark:" + unit.toByteArray() + '.' + name.toByteArray().replace(':', '.');
}

QByteArray escapedXml(QByteArrayView text)
{
    QByteArray xml;
    FStream(xml).writeText(text);
    return xml;
}
