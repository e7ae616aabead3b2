#include "corrections/shotsalone.h"

#include "corrections/recordline.h"

#include <QHash>

namespace {

class Mentions {
public:
    explicit Mentions(const QStringList &lines) : m_alone(std::size_t(lines.size()))
    {
        m_shots.reserve(lines.size());
        for (qsizetype line = 0; line < lines.size(); ++line)
            read(lines[line], line);
    }
    std::vector<bool> take() { return std::move(m_alone); }

private:
    void read(QStringView record, qsizetype line);
    void readComment(QStringView comment);
    void mention(QStringView name, qsizetype line = -1);

    std::vector<bool> m_alone;
    QHash<QStringView, qsizetype> m_shots; // the line of the only one to each point; -1 for other points
    QStringView m_station; // of the last shot
    bool m_isExplained = false; // the next shot, by what stands above it
};

void Mentions::mention(QStringView name, qsizetype line)
{
    const QStringView point = name.trimmed();
    const auto shot = m_shots.find(point);
    if (line >= 0)
        m_alone[std::size_t(line)] = shot == m_shots.end();
    if (shot == m_shots.end()) {
        m_shots.insert(point, line);
        return;
    }
    if (*shot >= 0)
        m_alone[std::size_t(*shot)] = false;
    *shot = -1;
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
