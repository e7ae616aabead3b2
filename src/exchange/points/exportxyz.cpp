#include "exchange/points/exportxyz.h"

#include "exchange/exportedpoints.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/points/pointcriteria.h"
#include "job/points/pointstore.h"
#include "text_job_ui.h"
#include "units/coordinateorder.h"

#include <QSaveFile>

#include <charconv>
#include <cmath>

namespace {

constexpr qsizetype bufferSize = 1 << 20;
constexpr int pointsBetweenUpdates = 1000;

QByteArray fixed(double value, int decimals)
{
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, decimals).ptr;
    return QByteArray(digits, end - digits);
}

/// Replaces line breaks by blanks, because a point has only one line.
QString inOneLine(QString text)
{
    std::replace_if(
        text.begin(), text.end(), [](QChar letter) { return letter < u' '; }, u' ');
    return text;
}

} // namespace

/// Returns the number with the chosen decimals. A missing number gives an empty field or, in a file separated by
/// blanks, a point, which no program reads as a height.
QByteArray CExportXYZ::number(double value) const
{
    return isDefined(value) ? fixed(value, m_options.decimals) : QByteArray(m_separator == " " ? "." : "");
}

/// Returns the text as a field, in quotes if it contains the separator or a quotation mark, or if it is empty in a file
/// separated by blanks.
QByteArray CExportXYZ::field(const QString &text) const
{
    QByteArray bytes = text.toUtf8();
    const bool isLost = bytes.isEmpty() && m_separator == " ";
    if (!isLost && !bytes.contains(m_separator) && !bytes.contains('"'))
        return bytes;
    return '"' + bytes.replace('"', "\"\"") + '"';
}

/// Returns the last column: the code, and the note after a colon. In a file separated by blanks it needs no quotes,
/// because the import takes the rest of the line; a comma needs them for spreadsheets. A missing code before a note is
/// written as "~", because text that begins with a colon would be imported as the code.
QByteArray CExportXYZ::codeWithNote(const Pnt &record) const
{
    const QString code = record.code.isEmpty() ? QStringLiteral("~") : record.code;
    const QString rest = record.note.isEmpty() ? record.code : code + u':' + record.note;
    return m_separator == " " && !rest.startsWith(u'"') ? rest.toUtf8() : field(rest);
}

/// Returns the columns of the chosen layout in their order.
std::vector<CExportXYZ::Column> CExportXYZ::columns() const
{
    using L = const Line &;
    const auto coordinate = [this](const char *heading, int which) {
        return Column{heading, [=, this](L line) { return number(coordinateOf(line.record, which, m_units)); }};
    };
    const auto measured = [this](const char *heading, const std::function<QByteArray(const CgPointQM &)> &cell) {
        return Column{
            heading, [=, this](L line) { return line.point.hasGeodetic() ? cell(line.point) : number(undefined); }};
    };
    const auto length = [this](double metres) { return number(m_units.fromMetres(metres)); };
    const auto angle = [this](double degrees) {
        return m_units.FormatAngle(degrees, false, unit::Degrees, unit::PackedDms, m_options.decimals).toUtf8();
    };
    // Standard deviations are in metres, whatever the project's unit is.
    const auto deviation = [this](const char *heading, double GnssStatistics::*value) {
        return Column{heading, [=, this](L line) { return number(m_units.toMetres(line.quality->*value)); }};
    };
    using P = const CgPointQM &;
    const bool isNorthingFirst = northingIndex(m_units) == 0;
    const Column name{"Name", [this](L line) { return field(line.record.name); }};
    const Column code{"Code", [this](L line) { return field(line.record.code); }};
    const Column first = coordinate(isNorthingFirst ? "Northing" : "Easting", 0);
    const Column second = coordinate(isNorthingFirst ? "Easting" : "Northing", 1);
    const Column elevation = coordinate("Elevation", 2);

    switch (m_options.line) {
    case PointLine::Long:
        return {name, first, second, elevation, code, {"Note", [this](L line) { return field(line.record.note); }},
            measured("LatitudeDegrees", [](P point) { return fixed(point.getLatitude(), 11); }),
            measured("LongitudeDegrees", [](P point) { return fixed(point.getLongitude(), 11); }),
            measured("Height", [=](P point) { return length(point.getHeight()); }),
            measured("LatitudeStdDev", [=](P point) { return length(point.getLatitudeDeviation()); }),
            measured("LongitudeStdDev", [=](P point) { return length(point.getLongitudeDeviation()); }),
            measured("HeightStdDev", [=](P point) { return length(point.getHeightDeviation()); })};
    case PointLine::Angles:
        return {name, first, second, elevation,
            measured("LatitudeDMS", [=](P point) { return angle(point.getLatitude()); }),
            measured("LongitudeDMS", [=](P point) { return angle(point.getLongitude()); }), code};
    case PointLine::Quality:
        return {{"Point ID", name.cell}, {"Description", code.cell},
            {"Northing Coordinates", [this](L line) { return number(line.record.y); }},
            deviation("RMS Northing", &GnssStatistics::northDeviation),
            {"Easting Coordinates", [this](L line) { return number(line.record.x); }},
            deviation("RMS Easting", &GnssStatistics::eastDeviation), elevation,
            deviation("RMS Elevation", &GnssStatistics::verticalDeviation),
            {"Solution", [this](L line) { return field(line.quality->solution); }},
            {"PDOP", [](L line) { return fixed(line.quality->pdop, 1); }},
            {"# of Satellites", [](L line) { return QByteArray::number(line.quality->satellites); }}};
    case PointLine::Short:
        break;
    }
    return {name, first, second, elevation, {"Code", [this](L line) { return codeWithNote(line.record); }}};
}

QString CExportXYZ::columnNames(PointLine line)
{
    m_options.line = line;
    QStringList names;
    for (const Column &column : columns())
        names << QLatin1String(column.heading);
    return names.join(QStringLiteral(", "));
}

template <class Cell> void CExportXYZ::writeLine(QByteArray &out, const Cell &cell) const
{
    for (const Column &column : m_columns)
        out += (&column == &m_columns.front() ? QByteArray() : m_separator) + cell(column);
    out += '\n';
}

bool CExportXYZ::writePoint(const CgPointQM &point, QByteArray &out)
{
    Pnt record = point.NewPnt();
    record.code = inOneLine(exportedCode(point));
    record.note = inOneLine(point.getNote());
    const auto quality = m_statistics.constFind(record.name);
    const bool isMeasured = quality != m_statistics.cend();
    if (isQuality() && !isMeasured)
        return false;
    if (!isQuality() && !isDefined(record.z))
        m_withoutElevation << record.name;
    const Line line{record, point, isMeasured ? &*quality : nullptr};
    writeLine(out, [&line](const Column &column) { return column.cell(line); });
    return true;
}

std::optional<Failure> CExportXYZ::Export(
    const QString &path, const ExportOptions &options, int &exported, const PercentCallback &progress)
{
    exported = 0;
    m_withoutElevation.clear();
    m_options = options;
    m_separator = options.separator.toUtf8();
    const Failure notWritten{CLoadStr(text::ExportNotWritten).arg(path)};
    if (!m_points.collection())
        return notWritten;
    m_statistics.clear();
    if (const auto failure = isQuality() ? readGnssStatistics(m_points.raw(), m_statistics) : std::nullopt)
        return failure;

    PointList list(m_points);
    const bool isAll = options.points.trimmed().compare(CLoadStr(text::AllPoints), Qt::CaseInsensitive) == 0;
    if (!isAll && options.points.trimmed().isEmpty())
        return Failure{CLoadStr(text::ExportNoPointsNamed)};
    if (const auto failure = isAll ? std::nullopt : readPointList(options.points, m_points, list))
        return failure;

    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return notWritten;
    QByteArray out;
    m_columns = columns();
    if (options.hasHeadings)
        writeLine(out, [](const Column &column) { return QByteArray(column.heading); });
    // On a full memory card, a large write may store only a part of the data, which finishWholeFile() would not notice.
    const auto isWritten = [&] { return file.write(out) == out.size(); };
    int count = 0, written = 0;
    for (const int record : m_points.collection()->table().RelateRecords(1)) {
        if (++count % pointsBetweenUpdates == 0 && progress
            && !progress(int(100 * qint64(count) / m_points.GetCount())))
            return std::nullopt;
        const CgPointQM *point = m_points.collection()->pointOfRecord(record);
        if (!point || (!isAll && !list.parse_nameIsInList(point->getName())))
            continue;
        written += writePoint(*point, out);
        if (out.size() < bufferSize)
            continue;
        if (!isWritten())
            return notWritten;
        out.resize(0);
    }
    exported = written;
    if (exported == 0)
        return Failure{CLoadStr(isQuality() ? text::ExportNoQuality : text::ExportNoPoints)};
    const auto failure = isWritten() ? finishWholeFile(file, notWritten) : notWritten;
    if (failure)
        exported = 0;
    return failure;
}
