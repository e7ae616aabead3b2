#include "job/raw/gnssrecords.h"

#include "job/raw/rawfile.h"
#include "job/raw/valuesbypoint.h"

#include <algorithm>

namespace {

const QByteArray statistics = QByteArrayLiteral("GNSS Statistics RT: ");

/// Returns the number in a text such as "2.1 m": some programs write the unit behind it.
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

/// Collects the GNSS statistics of points. A point keeps them until it is deleted, replaced or measured again.
class StatisticsReader {
public:
    void read(QByteArrayView line)
    {
        const RawFields fields(line);
        const auto given = points.read(line);
        if (fields.isComment() && isStatistics(fields.comment()))
            m_current = readStatistics(fields.comment());
        else if (fields.is("EP") && m_current)
            readDeviations(fields, *m_current);
        if (!fields.is("GS") && !fields.is("GK"))
            return;
        if (given == ReplayNote::Replace && m_current)
            points.insert(points.name, *m_current);
        m_current.reset(); // the next point has measurements of its own
    }

    ValuesByPoint<GnssStatistics> points;

private:
    std::optional<GnssStatistics> m_current;
};

} // namespace

std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &points)
{
    StatisticsReader reader;
    auto failure = raw.readRecords([&](qint64, QByteArrayView line, bool isDamaged) {
        if (!isDamaged)
            reader.read(line);
    });
    points = std::move(reader.points);
    return failure;
}
