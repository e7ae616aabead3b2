#include "exchange/points/exportxyz.h"

#include "exchange/exportedpoints.h"
#include "exchange/fileunit.h"
#include "exchange/outcome.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "job/points/pointcriteria.h"
#include "job/points/pointstore.h"
#include "text_exchange.h"
#include "text_job_ui.h"
#include "units/coordinateorder.h"

#include <QSaveFile>

#include <charconv>

namespace {

constexpr qsizetype bufferSize = 1 << 20;
constexpr int pointsBetweenNews = 1000;

QByteArray fixed(double value, int decimals)
{
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, decimals).ptr;
    return QByteArray(digits, end - digits);
}

/// A point has one line, however many its note has.
QString inOneLine(QString text)
{
    std::replace_if(
        text.begin(), text.end(), [](QChar letter) { return letter < u' '; }, u' ');
    return text;
}

} // namespace

/// A missing one stays empty, or is a point where blanks part the fields. No program takes that for a height.
QByteArray CExportXYZ::number(double value) const
{
    return isDefined(value) ? fixed(value, m_options.decimals) : QByteArray(m_separator == " " ? "." : "");
}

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
    switch (m_options.line) {
    case PointLine::Long:
        text = isNorthingFirst ? text::HeadingsLongNorthing : text::HeadingsLongEasting;
        break;
    case PointLine::Short:
        text = isNorthingFirst ? text::HeadingsShortNorthing : text::HeadingsShortEasting;
        break;
    case PointLine::Angles:
        text = isNorthingFirst ? text::HeadingsAnglesNorthing : text::HeadingsAnglesEasting;
        break;
    case PointLine::Quality:
        text = text::HeadingsQuality;
        break;
    }
    out += CLoadStr(text).toUtf8().replace("%s", m_separator) + '\n';
}

void CExportXYZ::writeCoordinates(const Pnt &record, QByteArray &out) const
{
    out += field(record.name) + m_separator;
    for (int which = 0; which < 3; ++which)
        out += number(coordinateOf(record, which, m_units)) + m_separator;
}

void CExportXYZ::writePosition(const CgPointQM &point, QByteArray &out) const
{
    if (!point.hasGeodetic()) {
        out += m_separator.repeated(5) + '\n';
        return;
    }
    const auto length
        = [this](double metres) { return number(m_units.ConvertDistance(metres, unit::Metre, unit::Display)); };
    out += fixed(point.getLatitude(), 11) + m_separator + fixed(point.getLongitude(), 11) + m_separator
        + length(point.getHeight()) + m_separator + length(point.getLatitudeDeviation()) + m_separator
        + length(point.getLongitudeDeviation()) + m_separator + length(point.getHeightDeviation()) + '\n';
}

/// Deviations are in metres here, whatever the project's unit.
bool CExportXYZ::writeQuality(const Pnt &record, QByteArray &out) const
{
    const auto found = m_statistics.constFind(record.name);
    if (found == m_statistics.constEnd())
        return false;
    const auto deviation
        = [this](double length) { return number(m_units.ConvertDistance(length, unit::Display, unit::Metre)); };
    const QByteArray fields[] = {field(record.name), field(record.code), number(record.y),
        deviation(found->northDeviation), number(record.x), deviation(found->eastDeviation), number(record.z),
        deviation(found->verticalDeviation), field(found->solution), fixed(found->pdop, 1)};
    for (const QByteArray &text : fields)
        out += text + m_separator;
    out += QByteArray::number(found->satellites) + '\n';
    return true;
}

bool CExportXYZ::writePoint(const CgPointQM &point, QByteArray &out)
{
    Pnt record = point.NewPnt();
    record.code = inOneLine(exportedCode(point));
    record.note = inOneLine(point.getNote());
    if (isQuality())
        return writeQuality(record, out);
    writeCoordinates(record, out);
    if (!isDefined(record.z))
        m_withoutElevation << record.name;
    if (m_options.line == PointLine::Long) {
        out += field(record.code) + m_separator + field(record.note) + m_separator;
        writePosition(point, out);
    } else if (m_options.line == PointLine::Short) {
        // The rest of the line belongs to code and note. Blanks in it part nothing; a comma would, for a spreadsheet.
        // What begins with the colon would come back as a code; a ~ ends one.
        if (!record.note.isEmpty())
            m_withNoteBehindCode << record.name;
        const QString code = record.code.isEmpty() ? QStringLiteral("~") : record.code;
        const QString rest = record.note.isEmpty() ? record.code : code + QLatin1Char(':') + record.note;
        out += (m_separator == " " && !rest.startsWith(QLatin1Char('"')) ? rest.toUtf8() : field(rest)) + '\n';
    } else {
        const auto angle = [&](double degrees) {
            return point.hasGeodetic()
                ? m_units.FormatAngle(degrees, false, unit::Degrees, unit::PackedDms, m_options.decimals).toUtf8()
                : QByteArray();
        };
        out += angle(point.getLatitude()) + m_separator + angle(point.getLongitude()) + m_separator + field(record.code)
            + '\n';
    }
    return true;
}

QStringList CExportXYZ::remarks() const
{
    const int missing = m_separator == " " ? text::ExchangeElevationsDotted : text::ExchangeElevationsEmpty;
    const bool isInFeet = CSurveyUtility::GetUnitCode(m_units.GetDistanceUnits()) != unit::Metre;
    return {remarkOnUnit(m_units), isQuality() && isInFeet ? CLoadStr(text::ExportQualityInMetres) : QString(),
        remarkOnPoints(missing, m_withoutElevation),
        remarkOnPoints(text::ExchangeNotesBehindCodes, m_withNoteBehindCode)};
}

std::optional<Failure> CExportXYZ::Export(
    const QString &path, const ExportOptions &options, int &exported, const Progress &progress)
{
    exported = 0;
    m_written.clear();
    m_withoutElevation.clear();
    m_withNoteBehindCode.clear();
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
    if (options.hasHeadings)
        writeHeadings(out);
    // A full memory card cuts a large write short, and the end alone would not notice.
    const auto isWritten = [&] { return file.write(out) == out.size(); };
    int count = 0;
    for (const int record : m_points.collection()->table().RelateRecords(1)) {
        if (++count % pointsBetweenNews == 0 && progress && !progress(count))
            break;
        const CgPointQM *point = m_points.collection()->pointOfRecord(record);
        if (!point || (!isAll && !list.parse_nameIsInList(point->getName())))
            continue;
        if (writePoint(*point, out))
            m_written.push_back(point);
        if (out.size() < bufferSize)
            continue;
        if (!isWritten())
            return notWritten;
        out.resize(0);
    }
    exported = int(m_written.size());
    if (exported == 0)
        return Failure{CLoadStr(isQuality() ? text::ExportNoQuality : text::ExportNoPoints)};
    const auto failure = isWritten() ? finishWholeFile(file, notWritten) : notWritten;
    if (failure)
        exported = 0;
    return failure;
}
