#include "survey/control/rawedit.h"

#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "survey/control/editrepeats.h"
#include "text_control.h"

#include <algorithm>

namespace {

const QString commentMark = QStringLiteral("--");

/// A note to the replay is about the record after it, so nothing but a time stamp or a comment may come between them.
qsizetype beforeNotes(const QStringList &lines, qsizetype line)
{
    for (qsizetype above = line - 1; above >= 0; --above) {
        if (ReplayNote::isNote(lines[above].toUtf8()))
            line = above;
        else if (!lines[above].startsWith(u"JB") && !lines[above].startsWith(commentMark))
            break;
    }
    return line;
}

/// The old record stays as a comment.
void replaceRecord(QStringList &lines, qsizetype line, const QString &record)
{
    lines.insert(line + 1, record);
    lines[line].prepend(commentMark + CLoadStr(text::RawReplacedNote) + u' ');
}

/// Returns where the edited record stands then.
qsizetype changeRepeats(QStringList &lines, const RawEdit &edit)
{
    qsizetype edited = edit.line;
    const QStringList changed = withRepeats(lines, edit);
    for (qsizetype line = changed.size() - 1; line >= 0; --line) {
        if (changed[line] != lines[line]) {
            replaceRecord(lines, line, changed[line]);
            edited += line < edit.line;
        }
    }
    return edited;
}

} // namespace

QString RawEdit::record() const
{
    QString record = text;
    record.remove(u'\r').remove(u'\n');
    if (changesPoints())
        return record;
    if (!record.startsWith(commentMark))
        record.prepend(commentMark);
    return ReplayNote::isNote(record.toUtf8()) ? record.insert(commentMark.size(), u' ') : record;
}

std::optional<Failure> readRawLines(const CTDSRaw &raw, QStringList &lines)
{
    lines.clear();
    return raw.readRecords([&lines](qint64, QByteArrayView record, bool) { lines.append(recordText(record)); });
}

std::optional<Failure> applyRawEdit(CTDSRaw &raw, const RawEdit &edit, QStringList &lines)
{
    QStringList changed; // read again: records may have been added since the surveyor saw the file
    if (auto failure = readRawLines(raw, changed))
        return failure;
    if (edit.kind != RawEdit::AppendComment && (edit.line < 0 || edit.line >= changed.size()))
        return Failure{CLoadStr(text::RawLineGone)};
    const qsizetype edited = edit.changesPoints() ? changeRepeats(changed, edit) : edit.line;
    switch (edit.kind) {
    case RawEdit::Replace:
        replaceRecord(changed, edited, edit.record());
        break;
    case RawEdit::InsertHeights: {
        const qsizetype line = beforeNotes(changed, edited);
        changed.insert(line, edit.record());
        changed.insert(line, commentMark + CLoadStr(text::RawHeightsNote));
        break;
    }
    case RawEdit::InsertComment:
        changed.insert(edit.line, edit.record());
        break;
    case RawEdit::AppendComment:
        changed.append(edit.record());
    }
    if (auto failure = raw.BackupFile(changed))
        return failure;
    lines = changed;
    return std::nullopt;
}

QString recordAbove(const QStringList &lines, qsizetype line, QLatin1String kind)
{
    for (line = std::min(line, lines.size() - 1); line >= 0; --line) {
        if (lines[line].startsWith(kind))
            return lines[line];
    }
    return {};
}

bool isEditableRecord(const QString &record)
{
    constexpr const char *kinds[]
        = {"MO", "SP", "OC", "GS", "AP", "BK", "BR", "LS", "HA", "VA", "CT", "RP", "SS", "TR", "EP", "CS"};
    return std::ranges::any_of(kinds, [&](const char *kind) { return record.startsWith(QLatin1String(kind)); });
}
