#include "corrections/editedrecords.h"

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

std::optional<ReplayNote> renameIn(const QString &record)
{
    return record.startsWith(u"--QM:Rename,") ? ReplayNote::read(record.toUtf8()) : std::nullopt;
}

QString nameSince(const QStringList &lines, qsizetype line, const QString &name)
{
    QString now = name.trimmed();
    for (; line < lines.size(); ++line) {
        const auto note = renameIn(lines[line]);
        if (note && note->name == now)
            now = inRecord(note->text).trimmed();
    }
    return now;
}
