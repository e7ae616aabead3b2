#include "exportxyz.h"

#include "pointlist.h"
#include "surveyutility.h"
#include "text.h"
#include "text_job_ui.h"

#include <QSaveFile>

#include <charconv>

namespace {

constexpr qsizetype bufferSize = 1 << 20;
constexpr int pointsBetweenNews = 1000;

QByteArray fixed(double value, int decimals)
{
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, toStored(value), std::chars_format::fixed, decimals).ptr;
    return QByteArray(digits, end - digits);
}

} // namespace

QByteArray CExportXYZ::number(double value) const { return fixed(value, m_options.decimals); }

/// In quotes when it would be taken for several fields, or, between blanks, for none.
QByteArray CExportXYZ::field(const QString &text) const
{
    QByteArray bytes = text.toUtf8();
    const bool isLost = bytes.isEmpty() && m_separator == " ";
    if (!isLost && !bytes.contains(m_separator) && !bytes.contains('"'))
        return bytes;
    return '"' + bytes.replace('"', "\"\"") + '"';
}

void CExportXYZ::writeHeadings(QByteArray &out) const
{
    const bool isNorthingFirst = m_units.coordinateOrder == 1;
    int text = 0;
    switch (m_options.layout) {
    case 0: text = isNorthingFirst ? text::HeadingsLongNorthing : text::HeadingsLongEasting; break;
    case 2: text = isNorthingFirst ? text::HeadingsShortNorthing : text::HeadingsShortEasting; break;
    case 4: text = isNorthingFirst ? text::HeadingsAnglesNorthing : text::HeadingsAnglesEasting; break;
    case 7: text = text::HeadingsQuality; break;
    default: return;
    }
    out += CLoadStr(text).toUtf8().replace("%s", m_separator) + '\n';
}

void CExportXYZ::writeCoordinates(const Pnt &record, QByteArray &out) const
{
    const bool isNorthingFirst = m_units.coordinateOrder == 1;
    out += field(record.name) + m_separator + number(isNorthingFirst ? record.y : record.x) + m_separator
        + number(isNorthingFirst ? record.x : record.y) + m_separator + number(record.z) + m_separator;
}

/// In the project's unit; from the records where the point itself does not know it any more.
std::optional<GnssPosition> CExportXYZ::positionOf(const CgPointQM &point) const
{
    if (point.hasGeodetic()) {
        const auto shown = [this](double metres) { return m_units.ConvertDistance(metres, unit::Metre, unit::Display); };
        return GnssPosition{point.getLatitude(), point.getLongitude(), shown(point.getHeight()), shown(point.getLatitudeDeviation()),
            shown(point.getLongitudeDeviation()), shown(point.getHeightDeviation())};
    }
    const auto record = m_records.constFind(point.getName());
    return record != m_records.constEnd() && isDefined(record->position.latitude) ? std::optional(record->position) : std::nullopt;
}

void CExportXYZ::writePosition(const std::optional<GnssPosition> &position, QByteArray &out) const
{
    if (!position) {
        out += m_separator.repeated(5) + '\n';
        return;
    }
    out += fixed(position->latitude, 11) + m_separator + fixed(position->longitude, 11) + m_separator + number(position->height) + m_separator
        + number(position->northDeviation) + m_separator + number(position->eastDeviation) + m_separator + number(position->verticalDeviation) + '\n';
}

bool CExportXYZ::writeQuality(const Pnt &record, QByteArray &out) const
{
    const auto found = m_records.constFind(record.name);
    if (found == m_records.constEnd() || found->solution.isEmpty())
        return false;
    const GnssPosition &position = found->position;
    const auto deviation = [this](double length) { return number(m_units.ConvertDistance(length, unit::Display, unit::Metre)); };
    out += field(record.name) + m_separator + field(record.code) + m_separator + number(record.y) + m_separator + deviation(position.northDeviation)
        + m_separator + number(record.x) + m_separator + deviation(position.eastDeviation) + m_separator + number(record.z) + m_separator
        + deviation(position.verticalDeviation) + m_separator + field(found->solution) + m_separator + fixed(found->pdop, 1) + m_separator
        + QByteArray::number(found->satellites) + '\n';
    return true;
}

bool CExportXYZ::writePoint(const CgPointQM &point, QByteArray &out) const
{
    Pnt record = point.NewPnt();
    record.code = point.hasValue_Code() ? point.getCode() : point.getDesc();
    record.note = point.getNote();
    if (isQuality())
        return writeQuality(record, out);
    writeCoordinates(record, out);
    if (m_options.layout <= 1) {
        out += field(record.code) + m_separator + field(record.note) + m_separator;
        writePosition(positionOf(point), out);
    } else if (m_options.layout <= 3) {
        // The rest of the line belongs to code and note, separators and all.
        out += record.code.toUtf8() + (record.note.isEmpty() ? QByteArray() : ':' + record.note.toUtf8()) + '\n';
    } else {
        const auto position = positionOf(point);
        const auto angle = [&](double degrees) { return m_units.FormatAngle(degrees, false, unit::Degrees, unit::PackedDms, m_options.decimals).toUtf8(); };
        out += (position ? angle(position->latitude) : QByteArray()) + m_separator + (position ? angle(position->longitude) : QByteArray())
            + m_separator + field(record.code) + '\n';
    }
    return true;
}

std::optional<Failure> CExportXYZ::Export(const QString &path, const ExportOptions &options, int &exported, const Progress &progress)
{
    exported = 0;
    m_options = options;
    m_separator = options.separator.toUtf8();
    const Failure notWritten{CLoadStr(text::ExportNotWritten).arg(path)};
    if (!m_points.collection())
        return notWritten;
    m_records.clear();
    const bool hasPositions = options.layout != 2 && options.layout != 3;
    if (const auto failure = hasPositions ? readGnssRecords(m_points.raw(), m_units, m_records) : std::nullopt)
        return failure;

    PointList list(m_points);
    const bool isAll = options.points.trimmed().compare(CLoadStr(text::AllPoints), Qt::CaseInsensitive) == 0;
    if (!isAll && !list.parse_listStr(QString(options.points).replace(QLatin1Char(','), QLatin1Char(' '))))
        return Failure{CLoadStr(text::ExportNoPointsNamed)};

    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return notWritten;
    QByteArray out;
    // A full memory card cuts a large write short, and commit() alone would not notice.
    const auto isWritten = [&] { return file.write(out) == out.size(); };
    int count = 0;
    for (const int record : m_points.collection()->table().RelateRecords(1)) {
        if (++count % pointsBetweenNews == 0 && progress && !progress(count))
            break;
        const CgPointQM *point = m_points.collection()->pointOfRecord(record);
        if (!point || (!isAll && !list.parse_nameIsInList(point->getName())))
            continue;
        if (exported == 0)
            writeHeadings(out);
        exported += writePoint(*point, out);
        if (out.size() < bufferSize)
            continue;
        if (!isWritten())
            return notWritten;
        out.resize(0);
    }
    if (exported == 0)
        return Failure{CLoadStr(isQuality() ? text::ExportNoQuality : text::ExportNoPoints)};
    if (isWritten() && file.flush() && file.commit())
        return std::nullopt;
    exported = 0;
    return notWritten;
}
