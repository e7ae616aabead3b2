#include "job/raw/gnssrecords.h"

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
    explicit StatisticsReader(QHash<QString, GnssStatistics> &points) : m_points(points) { }

    void read(QByteArrayView line)
    {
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

private:
    void readNote(const std::optional<ReplayNote> &note)
    {
        m_kept.clear();
        m_replaced.clear();
        if (!note)
            return;
        if (note->kind == ReplayNote::Keep || note->kind == ReplayNote::Move) {
            m_kept = note->name;
        } else if (note->kind == ReplayNote::Replace) {
            m_replaced = note->name;
            m_points.remove(note->name);
        } else if (note->kind == ReplayNote::Rename) {
            m_kept = note->text;
            if (m_points.contains(note->name))
                m_points.insert(note->text, m_points.take(note->name));
            m_former.insert(note->text, m_former.take(note->name));
        } else if (note->kind == ReplayNote::Step) {
            m_former[note->name].push_back(
                m_points.contains(note->name) ? std::optional(m_points.value(note->name)) : std::nullopt);
        } else if (note->kind == ReplayNote::TakeBack) {
            takeBackStep(note->name);
        }
    }

    void takeBackStep(const QString &name)
    {
        m_points.remove(name);
        auto &steps = m_former[name];
        (steps.isEmpty() ? m_replaced : m_kept) = name;
        if (const auto before = steps.isEmpty() ? std::nullopt : steps.takeLast())
            m_points.insert(name, *before);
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
            m_former.remove(name);
        if (name == m_kept && fields.is("GS"))
            m_current.reset();
        else if (fields.is("GS") || (fields.is("GK") && name == m_replaced))
            readMeasured(fields, name);
        else if (name != m_kept
            && (fields.is("SP") || fields.is("DP") || fields.is("SS") || fields.is("TR") || fields.is("OB")))
            m_points.remove(name);
        if (fields.is("GS") || fields.is("GK"))
            m_current.reset(); // the next point has measurements of its own
        if (!fields.is("DP"))
            readNote(std::nullopt);
    }

    // Undo brings an earlier measurement back without its statistics. Its position tells which it was, or, after an
    // offset, its coordinates.
    void readMeasured(const RawFields &fields, const QString &name)
    {
        m_points.remove(name);
        for (const QString &place : {m_position, pairOf(fields, "N ", "E ")}) {
            if (m_current)
                m_byPlace.insert(place, *m_current);
            if (m_current || (name == m_replaced && m_byPlace.contains(place)))
                m_points.insert(name, m_byPlace.value(place));
        }
    }

    QHash<QString, GnssStatistics> &m_points;
    QHash<QString, GnssStatistics> m_byPlace;
    QHash<QString, QList<std::optional<GnssStatistics>>> m_former; // before each step that was not taken back
    std::optional<GnssStatistics> m_current;
    QString m_position; // of the last epoch
    QString m_kept; // the names that the last note spoke of
    QString m_replaced;
};

} // namespace

std::optional<Failure> readGnssStatistics(const CTDSRaw &raw, QHash<QString, GnssStatistics> &points)
{
    StatisticsReader reader(points);
    return raw.readRecords([&](qint64, QByteArrayView line, bool isDamaged) {
        if (!isDamaged)
            reader.read(line);
    });
}
