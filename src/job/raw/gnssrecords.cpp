#include "job/raw/gnssrecords.h"

#include "job/raw/namedpoints.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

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

/// Follows the records of the points; statistics stay with a point for as long as its position does.
class StatisticsReader {
public:
    void read(QByteArrayView line)
    {
        ++m_line;
        const RawFields fields(line);
        if (ReplayNote::isNote(line))
            readNote(ReplayNote::read(line));
        else if (fields.isComment() && isStatistics(fields.comment()))
            m_current = readStatistics(fields.comment());
        else if (fields.is("EP"))
            readEpoch(fields);
        else if (!fields.isComment() && !fields.is("JB"))
            readRecord(fields);
    }
    /// Of the present points, by name.
    void take(QHash<QString, GnssStatistics> &points) const
    {
        for (const auto &[name, point] : m_named.present().asKeyValueRange()) {
            if (const auto measured = m_statistics.constFind(point); measured != m_statistics.cend())
                points.insert(name, *measured);
        }
    }

private:
    void readNote(const std::optional<ReplayNote> &note)
    {
        using enum ReplayNote::Kind;
        m_kept.clear();
        m_replaced.clear();
        if (!note)
            return;
        const bool isKnown = m_named.read(*note);
        if (note->kind == Rename)
            m_kept = note->text;
        else if (note->kind == Keep || note->kind == Move || (note->kind == TakeBack && isKnown))
            m_kept = note->name;
        else if (note->kind == Replace || note->kind == TakeBack)
            m_named.beginPlain(m_replaced = note->name);
    }

    void readEpoch(const RawFields &fields)
    {
        m_position = pairOf(fields, "LA", "LN");
        if (m_current)
            readDeviations(fields, *m_current);
    }

    void readRecord(const RawFields &fields)
    {
        QString name;
        if (!fields.text(1, "PN", name) && !fields.text(2, "FP", name))
            return;
        name = name.trimmed();
        if (fields.is("DP"))
            m_named.remove(name);
        if (name == m_kept && fields.is("GS"))
            m_current.reset();
        else if (fields.is("GS") || (fields.is("GK") && name == m_replaced))
            readMeasured(fields, name);
        else if (name != m_kept && (fields.is("SP") || fields.is("SS") || fields.is("TR") || fields.is("OB")))
            m_named.beginPlain(name);
        if (fields.is("GS") || fields.is("GK"))
            m_current.reset(); // the next point has measurements of its own
        if (!fields.is("DP"))
            readNote(std::nullopt);
    }

    // Undo brings an earlier measurement back without its statistics. Its position tells which it was, or, after an
    // offset, its coordinates.
    void readMeasured(const RawFields &fields, const QString &name)
    {
        const Footing::Value point = Footing::valueAt(m_line);
        m_named.begin(name, point);
        for (const QString &place : {m_position, pairOf(fields, "N ", "E ")}) {
            if (m_current)
                m_byPlace.insert(place, *m_current);
            if (m_current || (name == m_replaced && m_byPlace.contains(place)))
                m_statistics.insert(point, m_byPlace.value(place));
        }
    }

    qint64 m_line = 0;
    NamedPoints m_named;
    QHash<Footing::Value, GnssStatistics> m_statistics;
    QHash<QString, GnssStatistics> m_byPlace;
    std::optional<GnssStatistics> m_current;
    QString m_position; // of the last epoch
    QString m_kept; // the names that the last note spoke of
    QString m_replaced;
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
