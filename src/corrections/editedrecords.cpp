#include "corrections/editedrecords.h"

#include "corrections/recordline.h"
#include "job/notes/recordwords.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"

std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines)
{
    const Progress::Part reading(raw.progress(), 0.1); // what they are read for takes longer
    lines.clear();
    return raw.readRecords([&lines](qint64, QByteArrayView record, bool) { lines.append(recordText(record)); });
}

QString editedComment(const QString &record) { return QStringLiteral("--") + recordWords::editedWas + record; }

QStringList withOldRecords(const RecordChange &change, const QString &remark, qsizetype *shown)
{
    QStringList written;
    written.reserve(change.after.size() + 2 * qsizetype(change.inserted.size()));
    const qsizetype wanted = shown ? *shown : -1;
    auto inserted = change.inserted.begin();
    for (qsizetype line = 0; line <= change.after.size(); ++line) {
        for (; inserted != change.inserted.end() && inserted->first == line; ++inserted) {
            if (!inserted->second.startsWith(u"--"))
                written << QStringLiteral("--") + remark;
            written << inserted->second;
        }
        if (line == change.after.size())
            break;
        const QString &before = change.before[line], &now = change.after[line];
        if (now != before && !before.isEmpty())
            written << editedComment(before);
        if (line == wanted)
            *shown = written.size();
        if (now == before || !now.isEmpty())
            written << now;
    }
    return written;
}

// Nothing but a time stamp or a comment may come between a note and its record. The rounds to a target stand above its
// shot, and have its height.
qsizetype aboveNotes(const QStringList &lines, qsizetype line)
{
    for (qsizetype above = line - 1; above >= 0; --above) {
        const bool isRound = isRecord(lines[above], "RF");
        if (!isRound && !isRemark(lines[above]))
            break;
        if (isRound || isRecord(lines[above], "JB") || lines[above].startsWith(u"--VS,")
            || isOwnComment(lines[above].toUtf8()))
            line = above;
    }
    return line;
}

std::optional<ReplayNote> renameIn(const QString &record)
{
    return record.startsWith(u"--QM:Rename,") ? ReplayNote::read(record.toUtf8()) : std::nullopt;
}

QString nameSince(const QStringList &lines, qsizetype line, const QString &name)
{
    return RenamedPoints(lines, line).nameSince(line, name);
}

RenamedPoints::RenamedPoints(const QStringList &lines, qsizetype first)
{
    for (qsizetype line = first; line < lines.size(); ++line)
        if (const auto note = renameIn(lines[line]))
            m_newNames[note->name].emplace(line, inRecord(note->text).trimmed());
}

QString RenamedPoints::nameSince(qsizetype line, const QString &name) const
{
    QString now = name.trimmed();
    for (auto names = m_newNames.find(now); names != m_newNames.end(); names = m_newNames.find(now)) {
        const auto next = names->lower_bound(line);
        if (next == names->end())
            break;
        line = next->first + 1;
        now = next->second;
    }
    return now;
}
