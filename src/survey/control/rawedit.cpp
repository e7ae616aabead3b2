#include "survey/control/rawedit.h"

#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "foundation/text.h"
#include "job/notes/depthnote.h"
#include "job/notes/recordwords.h"
#include "job/notes/sightnote.h"
#include "job/raw/rawfile.h"
#include "text_control.h"

#include <QFile>

#include <algorithm>

static const QString commentMark = QStringLiteral("--");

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

static Correction correctionBy(const CTDSRaw &raw, const QStringList &lines, const RawEdit &edit, qsizetype line)
{
    if (!edit.changesPoints())
        return {};
    if (edit.kind == RawEdit::InsertHeights)
        return {.inserted = {{aboveNotes(lines, line), edit.record()}}};
    Correction correction = correctionOf(raw, lines, line, edit.record(), edit.positions.get());
    if (const qsizetype finder = finderOf(lines, line); finder >= 0) // the corrected place holds
        correction.given.emplace(finder, QString());
    return correction;
}

Corrected correctedBy(const CTDSRaw &raw, const RawFiles &files, const RawEdit &edit)
{
    const Correction correction = correctionBy(raw, files.lines, edit, files.begin + edit.line);
    return correct(raw, files.lines, correction, edit.positions.get());
}

std::optional<Failure> applyRawEdit(
    CTDSRaw &raw, const RawEdit &edit, QStringList &lines, bool hasBackup, QStringList *staying)
{
    RawFiles files;
    if (auto failure = files.read(raw))
        return failure;
    lines = files.inUse();
    if (edit.kind != RawEdit::AppendComment && (edit.line < 0 || edit.line >= lines.size()))
        return Failure{CLoadStr(text::RawLineGone)};
    QString backup;
    if (edit.changesPoints()) {
        const Corrected corrected = correctedBy(raw, files, edit);
        if (staying) {
            const Consequences found = findConsequences(raw, corrected.change(), edit.positions.get());
            *staying << found.held << found.behind;
        }
        if (auto failure = files.write(raw, corrected, recordWords::heightsInserted, false, backup))
            return failure;
    } else {
        lines.insert(edit.kind == RawEdit::AppendComment ? lines.size() : edit.line, edit.record());
        if (auto failure = raw.BackupFile(lines, &backup))
            return failure;
    }
    if (hasBackup)
        QFile::remove(backup);
    return readRawLines(raw, lines);
}

qsizetype finderOf(const QStringList &lines, qsizetype line)
{
    const QString name = isRecord(lines[line], "SP") ? fieldOf(lines[line], 1) : QString();
    for (qsizetype above = line - 1; !name.isEmpty() && above >= 0 && isRemark(lines[above]); --above) {
        const QByteArray comment = lines[above].toUtf8();
        const auto sight = SightNote::read(comment);
        const auto depth = DepthNote::read(comment);
        if ((sight && sight->point == name) || (depth && depth->point == name))
            return above;
    }
    return -1;
}

bool isEditableRecord(const QString &record)
{
    constexpr const char *kinds[] = {"MO", "SP", "OC", "GS", "AP", "BK", "BR", "LS", "HA", "VA", "CT", "RP", "SS", "OB",
        "SK", "TR", "EP", "BP", "AH", "CS", "DP", "RS", "RE"};
    return std::ranges::any_of(kinds, [&](const char *kind) { return record.startsWith(QLatin1String(kind)); });
}
