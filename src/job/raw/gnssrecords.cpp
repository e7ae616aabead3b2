#include "job/raw/gnssrecords.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/recordedpoints.h"

#include <algorithm>

namespace {

const QByteArray statistics = QByteArrayLiteral("GNSS Statistics RT: ");

/// 2.1 from "2.1 m": files of several programs write units behind their numbers.
double digitsOf(QByteArray text)
{
    text.removeIf(
        [](char letter) { return (letter < '0' || letter > '9') && letter != '.' && letter != '-' && letter != '+'; });
    return text.toDouble();
}

GnssStatistics readStatistics(QByteArrayView comment)
{
    GnssStatistics record;
    for (const QByteArray &pair : comment.sliced(statistics.size()).toByteArray().split(',')) {
        const qsizetype equals = pair.indexOf('=');
        const QByteArray key = pair.left(equals), value = pair.mid(equals + 1);
        if (key == "Solution")
            record.solution = QString::fromUtf8(value);
        else if (key == "PDOPMax")
            record.pdop = digitsOf(value);
        else if (key == "SVMin")
            record.satellites = int(std::clamp(digitsOf(value), 0.0, 999.0));
    }
    return record;
}

bool isStatistics(QByteArrayView comment)
{
    return comment.size() > statistics.size()
        && comment.first(statistics.size()).toByteArray().compare(statistics, Qt::CaseInsensitive) == 0;
}

void readDeviations(const RawFields &fields, GnssStatistics &record)
{
    if (fields.number(5, "RH", record.northDeviation)) {
        record.eastDeviation = record.northDeviation;
        fields.number(6, "RV", record.verticalDeviation);
        return;
    }
    fields.number(5, "RN", record.northDeviation);
    fields.number(6, "RE", record.eastDeviation);
    fields.number(7, "RV", record.verticalDeviation);
}

/// The two numbers that give a record's place, as one text.
QString pairOf(const RawFields &fields, const char (&firstKey)[3], const char (&secondKey)[3])
{
    QString first, second;
    fields.text(2, firstKey, first);
    fields.text(3, secondKey, second);
    return first + QLatin1Char(' ') + second;
}

/// Statistics stay with a point for as long as its position does.
class StatisticsReader {
public:
    void read(QByteArrayView line)
    {
        const RawFields fields(line);
        const auto told = m_points.read(fields, line);
        if (fields.isComment() && isStatistics(fields.comment()))
            m_current = readStatistics(fields.comment());
        else if (fields.is("EP"))
            readEpoch(fields);
        const bool isMeasured = fields.is("GS") || fields.is("GK");
        if (told && told->beginning != RecordedPoints::SamePoint && isMeasured)
            readMeasured(fields, *told);
        if (isMeasured)
            m_current.reset(); // the next point has measurements of its own
    }
    /// Of the present points, by name.
    void take(QHash<QString, GnssStatistics> &points) const
    {
        for (const auto &[name, point] : m_points.named().present().asKeyValueRange()) {
            if (const auto measured = m_statistics.constFind(m_points.origin(point)); measured != m_statistics.cend())
                points.insert(name, *measured);
        }
    }

private:
    void readEpoch(const RawFields &fields)
    {
        m_position = pairOf(fields, "LA", "LN");
        if (m_current)
            readDeviations(fields, *m_current);
    }

    // Undo brings an earlier measurement back without its statistics. Its position tells which it was, or, after an
    // offset, its coordinates.
    void readMeasured(const RawFields &fields, const RecordedPoints::Told &told)
    {
        const bool isReplaced = told.beginning == RecordedPoints::OtherPoint;
        for (const QString &place : {m_position, pairOf(fields, "N ", "E ")}) {
            if (m_current)
                m_byPlace.insert(place, *m_current);
            if (m_current || (isReplaced && m_byPlace.contains(place)))
                m_statistics.insert(told.point, m_byPlace.value(place));
        }
    }

    RecordedPoints m_points;
    QHash<RecordedPoints::Value, GnssStatistics> m_statistics;
    QHash<QString, GnssStatistics> m_byPlace;
    std::optional<GnssStatistics> m_current;
    QString m_position; // of the last epoch
};

} // namespace

std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &points)
{
    StatisticsReader reader;
    auto failure = raw.readRecords([&](qint64, QByteArrayView line, bool isDamaged) {
        if (!isDamaged)
            reader.read(line);
    });
    reader.take(points);
    return failure;
}
