#include "job/raw/gnssrecords.h"

#include "job/notes/undonesteps.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"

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
        if (const auto note = ReplayNote::read(line))
            readNote(*note);
        else if (fields.isComment() && isStatistics(fields.comment()))
            m_current = readStatistics(fields.comment());
        else if (fields.is("EP") && m_current)
            readDeviations(fields, *m_current);
        else if (!fields.isComment())
            readPoint(fields);
    }

    QHash<QString, GnssStatistics> points; ///< by the present names of the points

private:
    void readNote(const ReplayNote &note)
    {
        using enum ReplayNote::Kind;
        const QString &name = note.name;
        m_given.clear();
        m_kept = m_former.follow(note, points) ? name : QString();
        if (note.kind == Rename) {
            m_kept = asRecordText(note.text);
            points.remove(m_kept);
            if (points.contains(name))
                points.insert(m_kept, points.take(name));
        } else if (note.kind == Keep || note.kind == Move || note.kind == Elevation) {
            m_kept = name;
        } else if (note.kind == Replace) {
            m_given = name;
        }
    }

    void readPoint(const RawFields &fields)
    {
        const bool isShot = fields.is("SS") || fields.is("TR") || fields.is("OB") || fields.is("SK"),
                   isReceived = fields.is("GS") || fields.is("GK"), isDeleted = fields.is("DP");
        QString name;
        if (!(isShot                                                                ? fields.text(2, "FP", name)
                    : isReceived || isDeleted || fields.is("SP") || fields.is("AP") ? fields.text(1, "PN", name)
                                                                                    : false))
            return;
        name = name.trimmed();
        if (isDeleted) {
            points.remove(name);
            return; // keeps the notes, as the next record may give the point its new name
        }
        // AP, GK and SK records do not begin a new point, unless a Replace note stands above them.
        const bool isGiven = std::exchange(m_given, {}) == name, isKept = std::exchange(m_kept, {}) == name,
                   isRepetition = fields.is("AP") || fields.is("GK") || fields.is("SK");
        if (!isKept && (isGiven || !isRepetition)) {
            points.remove(name);
            if (isReceived && m_current)
                points.insert(name, *m_current);
        }
        if (isReceived)
            m_current.reset(); // the next point has measurements of its own
    }

    UndoneSteps<QHash<QString, GnssStatistics>> m_former;
    std::optional<GnssStatistics> m_current;
    QString m_given, m_kept; // the point that the next record replaces, and the one that it only repeats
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
