#include "datamodel/roads/alignment.h"

#include "datamodel/roads/crosssections.h"
#include "datamodel/roads/profiles.h"
#include "datamodel/xml/fstream.h"
#include "datamodel/xml/keptxml.h"
#include "datamodel/xml/xmlnumber.h"

#include <QUrl>

#include <algorithm>
#include <cmath>

void CoordGeomType::Copy(const Object &other)
{
    Element::Copy(other);
    if (const int number = attributeRows().find("oID"); number >= 0)
        m_attributes.reset(number);
}

void Spiral::setRadiusStartInfinite(bool infinite) { setRadiusStart(infinite ? HUGE_VAL : 0); }
void Spiral::setRadiusEndInfinite(bool infinite) { setRadiusEnd(infinite ? HUGE_VAL : 0); }

ReadCheck CoordGeom::OnEndElement(QByteArrayView text)
{
    const ReadCheck check = Element::OnEndElement(text);
    if (hasBits(graphic))
        setVisible();
    return check;
}

ChildList<Profile> Alignment::profile() const { return childList<Profile>(); }
CrossSects *Alignment::crossSects() const { return child<CrossSects>(); }

ReadCheck ValueElement::OnEndElement(QByteArrayView text)
{
    double value;
    const NumberCheck check = readNumber(text, value);
    if (check == NumberCheck::tooLarge)
        return ReadCheck::numberTooLarge;
    if (check == NumberCheck::number)
        m_northing = value;
    else if (check == NumberCheck::notANumber)
        keepText(text);
    return ReadCheck::fine;
}

void ValueElement::convertUnits(const UnitChange &change)
{
    Object::convertUnits(change);
    m_northing = change.convert(m_northing, m_valueKind);
}

// LandXML separates the names of a chain's points by blanks. If a name itself has a blank, all names are also written
// to an attribute of our own, percent-encoded. In the standard list, a name may then have underscores instead of
// blanks, and further characters at its end that make it unique.
namespace {

constexpr auto blank = [](char c) { return isBlank(c); };

std::vector<QByteArray> splitAtBlanks(QByteArrayView text)
{
    std::vector<QByteArray> words;
    for (auto at = text.begin(); at != text.end();) {
        at = std::find_if_not(at, text.end(), blank);
        const auto end = std::find_if(at, text.end(), blank);
        if (at != end)
            words.emplace_back(at, end - at);
        at = end;
    }
    return words;
}

QByteArray joined(const std::vector<QString> &names)
{
    QByteArray text;
    for (const QString &name : names)
        text += (text.isEmpty() ? "" : " ") + name.toUtf8();
    return text;
}

bool isNamedInFile(const QString &exact, const QByteArray &word)
{
    const QByteArray name = exact.toUtf8();
    QByteArray underscored = name;
    std::replace_if(underscored.begin(), underscored.end(), blank, '_');
    return underscored == name ? word == name : word.startsWith(underscored);
}

bool areSamePoints(const std::vector<QString> &exact, const std::vector<QByteArray> &words)
{
    return splitAtBlanks(joined(exact)) == words
        || std::equal(exact.begin(), exact.end(), words.begin(), words.end(), isNamedInFile);
}

} // namespace

void Chain::Copy(const Object &other)
{
    CoordGeomType::Copy(other);
    if (const auto chain = dynamic_cast<const Chain *>(&other)) {
        m_pointRefs = chain->m_pointRefs;
        m_staStart = chain->m_staStart;
    }
}

ReadCheck Chain::OnEndElement(QByteArrayView text)
{
    const std::vector<QByteArray> words = splitAtBlanks(text);
    std::vector<QString> exact;
    for (const QByteArray &name : splitAtBlanks(getPointNames().toUtf8()))
        exact.push_back(QUrl::fromPercentEncoding(name));
    resetValue_PointNames();
    // Use our own list only if another program has not changed the standard one since.
    if (areSamePoints(exact, words)) {
        m_pointRefs = std::move(exact);
    } else {
        m_pointRefs.clear();
        for (const QByteArray &word : words)
            m_pointRefs.push_back(QString::fromUtf8(word));
    }
    finishElement();
    return ReadCheck::fine;
}

void Chain::toXml(FStream &out) const
{
    out.write("<Chain");
    writeAttributes(out);
    const auto holdsBlank = [](const QString &name) {
        const QByteArray utf8 = name.toUtf8();
        return utf8.isEmpty() || std::any_of(utf8.begin(), utf8.end(), blank);
    };
    // If the file has other names for the points, the points themselves carry the exact names.
    if (m_namesInFile.empty() && std::any_of(m_pointRefs.begin(), m_pointRefs.end(), holdsBlank)) {
        QByteArray exact;
        for (const QString &name : m_pointRefs)
            exact += (exact.isEmpty() ? "" : " ") + QUrl::toPercentEncoding(name);
        out.writeAttribute("quillmark:points", exact);
    }
    out.write(">");
    writeContent(out);
    out.write("</Chain>");
}

void Chain::writeContent(FStream &out) const
{
    out.writeText(joined(m_namesInFile.empty() ? m_pointRefs : m_namesInFile));
    CoordGeomType::writeContent(out);
}
