#include "corrections/shotsalone.h"

#include "corrections/recordline.h"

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

class Mentions {
public:
    explicit Mentions(const QStringList &lines) : m_alone(std::size_t(lines.size())), m_shots(std::size_t(lines.size()))
    {
        for (qsizetype line = 0; line < lines.size(); ++line)
            read(lines[line], line);
    }
    std::vector<bool> take() { return std::move(m_alone); }

private:
    void read(QStringView record, qsizetype line);
    void readComment(QStringView comment);
    void mention(QStringView name, qsizetype line = -1);

    std::vector<bool> m_alone;
    ShotsByName m_shots;
    QStringView m_station; // of the last shot
    bool m_isExplained = false; // the next shot, by what stands above it
};

void Mentions::mention(QStringView name, qsizetype line)
{
    const auto [shot, isNew] = m_shots.find(name.trimmed());
    if (line >= 0)
        m_alone[std::size_t(line)] = isNew;
    if (!isNew && shot >= 0)
        m_alone[std::size_t(shot)] = false;
    shot = isNew ? qint32(line) : -1;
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
    if (record.startsWith(u"--"))
        readComment(record);
    const bool isBetween = isRecord(record, {"LS", "JB"}), wasExplained = m_isExplained;
    m_isExplained = record.startsWith(u"--") || isRecord(record, "OF") || (isBetween && wasExplained);
    if (record.startsWith(u"--") || isBetween)
        return;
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

} // namespace

std::vector<bool> findShotsAlone(const QStringList &lines) { return Mentions(lines).take(); }
