#include "job/raw/measuredheight.h"

#include "job/notes/basenote.h"
#include "job/notes/recordwords.h"
#include "job/notes/sightnote.h"
#include "job/raw/rawfile.h"
#include "job/raw/valuesbypoint.h"

#include <QSet>

#include <optional>
#include <tuple>

namespace {

/// Reads all records and follows the points with certain names. Other points cost next to nothing, so that a search can
/// run whenever a point is shown.
class HeightSearch {
public:
    void read(qint64 line, QByteArrayView record);

    ValuesByPoint<MeasuredHeight> measured, stoodOn;

private:
    void readPoint(qint64 line, const RawFields &fields, ReplayNote::Kind given);
    void note(QHash<QString, MeasuredHeight> &heights, const QString &name, MeasuredHeight::Of of,
        const QByteArray &record, qint64 line) const;

    QByteArray m_target, m_antenna, m_baseAntenna; // the last LS and AH records
    qint64 m_position = 0; // line of the EP record for the next point; 0 for none
    QString m_sighted; // the next point, if a SightNote gives it
    qint64 m_sight = 0; // line of that note
    // The next leg is no observation, but the mean of both directions. Its set-up only repeats the one of the first.
    bool m_isMeanNext = false;
};

void HeightSearch::note(QHash<QString, MeasuredHeight> &heights, const QString &name, MeasuredHeight::Of of,
    const QByteArray &record, qint64 line) const
{
    MeasuredHeight found{.of = of, .line = line};
    const RawFields fields(record);
    const bool isRead = of == MeasuredHeight::Instrument              ? fields.number(1, "HI", found.height)
        : of == MeasuredHeight::Antenna || of == MeasuredHeight::Base ? fields.number(2, "MA", found.height)
                                                                      : fields.number(2, "HR", found.height);
    if (isRead && isDefined(found.height))
        heights.insert(name, found);
    else
        heights.remove(name);
}

void HeightSearch::read(qint64 line, QByteArrayView record)
{
    const auto given = measured.read(record);
    if (record.startsWith("--")) {
        stoodOn.readNote(record);
        if (const auto sight = SightNote::read(record))
            std::tie(m_sighted, m_sight) = std::pair(sight->point, line);
        m_isMeanNext |= recordWords::isComment(record, recordWords::reciprocalLeg);
        return;
    }
    if (record.startsWith("JB,"))
        return;
    const RawFields fields(record);
    QString name;
    if (fields.is("LS")) {
        m_target = record.toByteArray();
    } else if (fields.is("AH")) {
        (record.startsWith("AH,DC2") ? m_antenna : m_baseAntenna) = record.toByteArray();
    } else if (fields.is("EP")) {
        m_position = line;
    } else if (fields.is("BP") && fields.text(1, "PN", name)) {
        note(stoodOn, name.trimmed(), MeasuredHeight::Base, m_baseAntenna, line);
    } else if (fields.is("BK") && !m_isMeanNext && fields.text(1, "OP", name)) {
        note(stoodOn, name.trimmed(), MeasuredHeight::Instrument, m_target, line);
    } else {
        const bool isMean = fields.is("TR") && std::exchange(m_isMeanNext, false) && given == ReplayNote::Replace;
        if (given && measured.names.contains(measured.name))
            isMean ? void(measured.insert(measured.name, measured.former)) : readPoint(line, fields, *given);
        if (!fields.is("BL") && !fields.is("CV") && !fields.is("GO"))
            m_position = 0;
    }
    m_sighted.clear();
}

void HeightSearch::readPoint(qint64 line, const RawFields &fields, ReplayNote::Kind given)
{
    const QString &name = measured.name;
    const bool isShot = fields.is("SS") || fields.is("TR") || fields.is("SK"),
               isReceived = fields.is("GS") || fields.is("GK"), isNew = given == ReplayNote::Replace;
    if (isNew && (isShot || m_sighted == name))
        note(measured, name, MeasuredHeight::Target, m_target, isShot ? line : m_sight);
    else if (isNew && isReceived && m_position > 0)
        note(measured, name, MeasuredHeight::Antenna, m_antenna, m_position);
    else if (given == ReplayNote::Move && measured.value(name).of != MeasuredHeight::Antenna)
        measured.remove(name);
}

} // namespace

QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points)
{
    HeightSearch search;
    QSet<QString> names;
    for (const QString &point : points)
        search.measured.names << asRecordText(point).trimmed();
    const auto read = [&search](qint64 line, QByteArrayView record, bool isDamaged) {
        if (!isDamaged)
            search.read(line, record);
    };
    QHash<QString, MeasuredHeight> heights;
    while (names.size() < search.measured.names.size()) { // again for each former name that was found
        names = search.measured.names;
        search = {};
        search.measured.names = names;
        if (raw.readRecords(read))
            return heights;
    }
    for (const QString &point : points) {
        const QString name = asRecordText(point).trimmed();
        for (const auto *found : {&search.measured, &search.stoodOn}) {
            if (const auto height = found->constFind(name); height != found->cend() && !heights.contains(point))
                heights.insert(point, *height);
        }
    }
    return heights;
}
