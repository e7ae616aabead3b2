#include "survey/control/lastingnames.h"

#include "job/notes/replaynote.h"
#include "job/raw/rawwriter.h"
#include "survey/control/recordline.h"

#include <algorithm>

/// The first two fields may name points, and the first one of our own comments. Most records stay as they are, and
/// nothing is copied for them.
QString LastingNames::withNames(const History &history, qsizetype line, const QString &record)
{
    const bool isComment = record.startsWith(u"--");
    if (history.isEmpty() || (isComment && !isOwnComment(record.toUtf8())))
        return record;
    QString changed = record;
    qsizetype begin = record.indexOf(u',') + 1;
    for (int field = isComment; field < 2 && begin > 0; ++field) {
        const qsizetype comma = changed.indexOf(u',', begin), end = comma < 0 ? changed.size() : comma;
        const QStringView written = QStringView(changed).sliced(begin, end - begin), key = written.left(2);
        if (key != u"PN" && key != u"OP" && key != u"BP" && key != u"FP")
            break;
        const QStringView name = written.sliced(2).trimmed();
        if (const QString *other = find(history, line, QString::fromRawData(name.data(), name.size())))
            changed.replace(begin + 2, written.size() - 2, *other);
        begin = changed.indexOf(u',', begin) + 1;
    }
    return changed;
}

LastingNames::LastingNames(const QStringList &lines) : m_written(lines), m_lines(lines)
{
    QString renamed; // whose DP follows
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        const auto note
            = record.startsWith(u"--QM:Rename,") ? ReplayNote::read(record.toUtf8()) : std::optional<ReplayNote>();
        if (note) {
            const QString name = inRecord(note->text).trimmed();
            renamed = note->name;
            rename(line, renamed, name);
            m_lines[line] = ReplayNote{ReplayNote::Keep, ofNow(name)}.line();
        } else if (!renamed.isEmpty() && isRecord(record, "DP") && fieldOf(record, 1).trimmed() == renamed) {
            m_lines[line] = QStringLiteral("--");
            renamed.clear();
        } else if (m_renamed > 0) {
            m_lines[line] = lasting(line, record);
        }
    }
}

void LastingNames::rename(qsizetype line, const QString &from, const QString &to)
{
    const QString lasting = nameIn(m_lasting, from), next = from + QChar(1) + QString::number(++m_renamed);
    m_lasting[to].emplace_back(line, lasting);
    m_names[lasting].emplace_back(line, to);
    m_lasting[from].emplace_back(line, next); // for whoever gets that name then
    m_names[next].emplace_back(line, from);
}

const QString *LastingNames::find(const History &history, qsizetype line, const QString &name)
{
    const auto found = history.constFind(name);
    if (found == history.cend())
        return nullptr;
    const auto next = std::ranges::upper_bound(*found, line, {}, &std::pair<qsizetype, QString>::first);
    return next == found->begin() ? nullptr : &std::prev(next)->second;
}

QString LastingNames::nameIn(const History &history, const QString &name) const
{
    const QString *other = find(history, m_lines.size(), name);
    return other ? *other : name;
}

QStringList LastingNames::asWritten(const QStringList &changed) const
{
    if (m_renamed == 0)
        return changed;
    QStringList lines = m_written;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (changed[line] != m_lines[line])
            lines[line] = asWritten(line, changed[line]);
    }
    return lines;
}
