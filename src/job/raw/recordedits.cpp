#include "job/raw/recordedits.h"

#include "job/notes/recordwords.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordline.h"

std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines)
{
    const Progress::Part reading(raw.progress(), 0.1); // most of the time goes into what the lines are read for
    lines.clear();
    return raw.readRecords([&lines](qint64, QByteArrayView record, bool) { lines.append(recordText(record)); });
}

QStringList RecordEdits::appliedTo(const QStringList &lines) const
{
    const QString mark = QStringLiteral("--");
    QStringList written;
    written.reserve(lines.size() + 2 * qsizetype(changed.size() + inserted.size()));
    for (qsizetype line = 0; line <= lines.size(); ++line) {
        if (const auto above = inserted.find(line); above != inserted.end()) {
            if (!above->second.startsWith(mark))
                written << mark + recordWords::heightsInserted;
            written << above->second;
        }
        if (line == lines.size())
            break;
        const auto edit = changed.find(line);
        if (edit == changed.end() || edit->second == lines[line]) {
            written << lines[line];
            continue;
        }
        written << mark + recordWords::editedWas + lines[line];
        if (!edit->second.isEmpty())
            written << edit->second;
    }
    return written;
}

// Only time stamps and comments may stand between a note and its record. The rounds (RF) to a target stand above its
// shot and were measured with the same height.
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
