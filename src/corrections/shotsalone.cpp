#include "corrections/shotsalone.h"

#include "corrections/recordline.h"
#include "job/notes/recordwords.h"

#include <QHashFunctions>

#include <bit>

namespace {

/// The line of the only shot to each name, and -1 for other points. As there may be a million, names are known by their
/// hashes alone: two that are taken for one are computed, which does no harm.
class ShotsByName {
public:
    explicit ShotsByName(std::size_t count) : m_slots(std::bit_ceil(2 * count + 2)) { }
    /// Whether it is new comes second.
    std::pair<qint32 &, bool> find(QStringView name)
    {
        const quint32 hash = quint32(qHash(name)) | 1; // 0 is no name
        Slot *slot = &slotOf(hash);
        const bool isNew = slot->hash == 0;
        if (isNew && 2 * ++m_count > m_slots.size()) {
            grow();
            slot = &slotOf(hash);
        }
        slot->hash = hash;
        return {slot->line, isNew};
    }

private:
    struct Slot {
        quint32 hash = 0;
        qint32 line = 0;
    };
    Slot &slotOf(quint32 hash)
    {
        std::size_t at = (hash >> 1) & (m_slots.size() - 1);
        while (m_slots[at].hash != 0 && m_slots[at].hash != hash)
            at = (at + 1) & (m_slots.size() - 1);
        return m_slots[at];
    }
    void grow()
    {
        for (const Slot &slot : std::exchange(m_slots, std::vector<Slot>(2 * m_slots.size()))) {
            if (slot.hash != 0)
                slotOf(slot.hash) = slot;
        }
    }

    std::vector<Slot> m_slots; // at most half of them are taken
    std::size_t m_count = 0;
};

} // namespace

class Mentions {
public:
    Mentions(std::size_t lines, ShotsAlone &alone) : m_alone(alone), m_shots(lines) { }
    void read(QStringView record, qsizetype line);

private:
    void readComment(QStringView comment);
    void mention(QStringView name, qsizetype line = -1);
    bool tellsAgain(QStringView record, qsizetype line);

    ShotsAlone &m_alone;
    ShotsByName m_shots;
    QStringView m_station; // of the last shot
    QStringView m_kept; // the point that the next record only tells again
    bool m_isExplained = false; // the next shot, by what stands above it
};

void Mentions::mention(QStringView name, qsizetype line)
{
    const auto [shot, isNew] = m_shots.find(name.trimmed());
    if (isNew && line >= 0)
        m_alone.m_shots[std::size_t(line)] = qint32(line);
    if (!isNew && shot >= 0)
        m_alone.remove(shot);
    shot = isNew ? qint32(line) : -1;
}

/// Notes that put their point nowhere else, and the record below two of them.
bool Mentions::tellsAgain(QStringView record, qsizetype line)
{
    const QStringView kept = std::exchange(m_kept, {});
    const bool isKept = record.startsWith(u"--QM:Keep,") || record.startsWith(u"--QM:TakeBack,"),
               isNote = isKept || record.startsWith(u"--QM:Step,") || record.startsWith(u"--QM:Code,");
    if (!isNote && (kept.isEmpty() || !isRecord(record, "SP") || fieldIn(record, 1) != kept))
        return false;
    m_kept = isKept ? fieldIn(record, 1) : QStringView();
    const auto [shot, isNew] = m_shots.find(fieldIn(record, 1).trimmed());
    if (isNew)
        shot = -1;
    if (shot >= 0) {
        m_alone.m_shots[std::size_t(line)] = shot;
        m_alone.m_areToldAgain[std::size_t(shot)] = true;
    }
    return true;
}

/// Some end with a name behind a colon.
void Mentions::readComment(QStringView comment)
{
    for (const QStringView part : comment.tokenize(u','))
        mention(part.sliced(std::min<qsizetype>(2, part.size())));
    mention(comment.sliced(comment.lastIndexOf(u' ') + 1));
    mention(comment.sliced(comment.lastIndexOf(u':') + 1));
}

void Mentions::read(QStringView record, qsizetype line)
{
    const bool isComment = record.startsWith(u"--");
    if (isComment && record.sliced(2).startsWith(recordWords::editedWas)) // nothing rests on that any more
        return;
    const bool isBetween = isRecord(record, {"LS", "JB"}), wasExplained = m_isExplained;
    m_isExplained = isComment || isRecord(record, "OF") || (isBetween && wasExplained);
    if (tellsAgain(record, line) || isBetween)
        return;
    if (isComment)
        return readComment(record);
    qsizetype field = 0;
    for (const QStringView part : record.tokenize(u',')) {
        const QStringView name = part.sliced(std::min<qsizetype>(2, part.size()));
        if (field == 2 && isRecord(record, "SS"))
            return mention(name, wasExplained ? -1 : line);
        if (field == 1 && isRecord(record, "SS") && name == m_station)
            ; // as before
        else if (field > 0)
            mention(name);
        if (field == 1 && isRecord(record, "SS"))
            m_station = name;
        if (field == 1 && isRecord(record, {"SP", "OC", "GS", "GK", "AP", "DP", "EP", "MO"}))
            return;
        ++field;
    }
}

ShotsAlone::ShotsAlone(const QStringList &lines, Progress &progress)
    : m_shots(std::size_t(lines.size()), -1),
      m_areToldAgain(std::size_t(lines.size()))
{
    Progress::Part reading(progress, 0.1); // what comes of it takes longer
    Mentions mentions(m_shots.size(), *this);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        reading.step(std::size_t(line), std::size_t(lines.size()));
        mentions.read(lines[line], line);
    }
}
