#include "datamodel/surfaces.h"

#include "datamodel/xml/fstream.h"
#include "datamodel/xml/xmlnumber.h"

#include <algorithm>
#include <limits>

namespace {

ReadCheck readCheck(NumberCheck check)
{
    return check == NumberCheck::tooLarge  ? ReadCheck::numberTooLarge
        : check == NumberCheck::notANumber ? ReadCheck::notANumber
                                           : ReadCheck::fine;
}

/// Reads the id of a surface point, a whole number from 1.
NumberCheck readId(QByteArrayView text, quint32 &id)
{
    qint64 value = 0;
    const NumberCheck check = readInteger(text, value);
    if (check != NumberCheck::number)
        return check;
    if (value < 1)
        return NumberCheck::notANumber;
    if (value > std::numeric_limits<quint32>::max())
        return NumberCheck::tooLarge;
    id = quint32(value);
    return check;
}

} // namespace

const LXP *LXPnts::details(const P &point) const
{
    const auto found = m_details.empty() ? m_details.end() : m_details.find(&point - m_points.constData());
    return found == m_details.end() ? nullptr : found->second.get();
}

LXPnts::P LXPnts::coordinates(const P &point) const
{
    P place = point;
    if (const LXP *said = details(point); said && !isDefined(point.northing)) {
        place.northing = said->getNorthing();
        place.easting = said->getEasting();
        place.elevation = said->getElevation();
    }
    return place;
}

void LXPnts::Copy(const Object &other)
{
    Object::Copy(other);
    const auto list = dynamic_cast<const LXPnts *>(&other);
    if (!list || list == this)
        return;
    m_points = list->m_points;
    m_details.clear();
    for (const auto &[place, said] : list->m_details) {
        auto copy = std::make_unique<LXP>(this);
        copy->Object::Copy(*said);
        m_details.emplace(place, std::move(copy));
    }
}

bool LXPnts::startRecord(QByteArrayView name, const char **attributes, ReadCheck &check)
{
    if (name != "P" && name != "p")
        return false;
    P point;
    QByteArrayView id;
    if (!xmlGetAttr(id, "id", attributes))
        check = ReadCheck::notANumber; // faces refer to points by their ids
    else
        check = readCheck(readId(id, point.id));
    if (check == ReadCheck::fine && point.id == 0)
        check = ReadCheck::notANumber;
    if (attributes[0] && attributes[2]) {
        m_reading = std::make_unique<LXP>(this);
        if (const ReadCheck said = m_reading->OnStartElement(attributes); said != ReadCheck::fine)
            check = said;
    }
    m_points.append(point);
    return true;
}

ReadCheck LXPnts::endRecord(QByteArrayView text)
{
    double numbers[3];
    int count = 0;
    NumberCheck check = NumberCheck::none;
    while (count < 3 && (check = takeNumber(text, numbers[count])) == NumberCheck::number)
        ++count;
    double beyond;
    if (check == NumberCheck::number)
        check = takeNumber(text, beyond);
    const bool refersToPoint = m_reading && m_reading->hasValue_PntRef();
    if (m_reading)
        m_details.emplace(m_points.size() - 1, std::move(m_reading));
    if (check != NumberCheck::none)
        return check == NumberCheck::number ? ReadCheck::notANumber : readCheck(check);
    if (count < 2)
        return count == 0 && refersToPoint ? ReadCheck::fine : ReadCheck::notANumber;
    P &point = m_points.last();
    point.northing = fromStored(numbers[0]);
    point.easting = fromStored(numbers[1]);
    point.elevation = count == 3 ? fromStored(numbers[2]) : undefined;
    return ReadCheck::fine;
}

void LXPnts::convertUnits(const UnitChange &change)
{
    Object::convertUnits(change);
    for (P &point : m_points) {
        point.northing *= change.length;
        point.easting *= change.length;
        point.elevation *= change.length;
    }
    for (const auto &[place, said] : m_details)
        said->convertUnits(change);
}

void LXPnts::writeContent(FStream &out) const
{
    struct Writer : LXP { // gives access to the protected writeAttributes()
        static void write(const LXP &said, FStream &out) { (said.*&Writer::writeAttributes)(out); }
    };
    for (const P &point : m_points) {
        const LXP *said = details(point);
        out.write("<P");
        if (said) {
            Writer::write(*said, out);
        } else {
            out.write(" id=\"");
            out.write(qint64(point.id));
            out.write("\"");
        }
        out.write(">");
        if (isDefined(point.northing) && isDefined(point.easting)) {
            out.write(point.northing);
            out.write(" ");
            out.write(point.easting);
            if (isDefined(point.elevation)) {
                out.write(" ");
                out.write(point.elevation);
            }
        }
        out.write("</P>");
    }
    Object::writeContent(out);
}

const char *Faces::details(qsizetype face) const
{
    const auto place = std::lower_bound(m_details.cbegin(), m_details.cend(), face,
        [](const Details &said, qsizetype wanted) { return said.face < wanted; });
    return place != m_details.cend() && place->face == face ? m_detailTexts.constData() + place->at : "";
}

bool Faces::isHidden(qsizetype face) const { return strstr(details(face), " i=\"1\"") != nullptr; }

void Faces::Copy(const Object &other)
{
    Element::Copy(other);
    if (const auto set = dynamic_cast<const Faces *>(&other)) {
        m_faces = set->m_faces;
        m_details = set->m_details;
        m_detailTexts = set->m_detailTexts;
    }
}

bool Faces::startRecord(QByteArrayView name, const char **attributes, ReadCheck &check)
{
    if (name != "F" && name != "f")
        return false;
    m_faces.append(F());
    if (*attributes) {
        if (m_detailTexts.size() > std::numeric_limits<quint32>::max() / 2) {
            check = ReadCheck::numberTooLarge;
            return true;
        }
        m_details.append({quint32(m_faces.size() - 1), quint32(m_detailTexts.size())});
        FStream out(m_detailTexts);
        for (; *attributes; attributes += 2)
            out.writeAttribute(attributes[0], attributes[1]);
        out.write(QByteArrayView("\0", 1));
    }
    return true;
}

ReadCheck Faces::endRecord(QByteArrayView text)
{
    F &face = m_faces.last();
    int count = 0;
    const char *at = text.begin();
    const char *const end = text.end();
    for (;;) {
        while (at != end && isBlank(*at))
            ++at;
        if (at == end)
            break;
        quint64 id = 0;
        const char *const digits = at;
        for (; at != end && *at >= '0' && *at <= '9' && id <= std::numeric_limits<quint32>::max(); ++at)
            id = id * 10 + quint64(*at - '0');
        if (id > std::numeric_limits<quint32>::max())
            return ReadCheck::numberTooLarge;
        if (count == 4 || at == digits || id == 0 || (at != end && !isBlank(*at)))
            return ReadCheck::notANumber;
        face.ids[count++] = quint32(id);
    }
    return count < 3 ? ReadCheck::notANumber : ReadCheck::fine;
}

ReadCheck Faces::OnEndElement(QByteArrayView text) { return Element::OnEndElement(text); }

void Faces::writeContent(FStream &out) const
{
    for (qsizetype i = 0; i < m_faces.size(); ++i) {
        out.write("<F");
        if (!m_details.isEmpty())
            out.write(details(i));
        out.write(">");
        const F &face = m_faces[i];
        for (int corner = 0; corner < (face.isTriangle() ? 3 : 4); ++corner) {
            if (corner)
                out.write(" ");
            out.write(qint64(face.ids[corner]));
        }
        out.write("</F>");
    }
    Element::writeContent(out);
}

bool Surface::holdsSurveyLines() const
{
    return sourceData() && !getDefinition()
        && std::ranges::all_of(sourceData()->children(), [](const auto &child) { return child->kind() == kindChain; });
}

QString Surface::getNameSafe() const { return getName().remove('.').remove(' '); }
