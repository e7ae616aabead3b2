#include "survey/control/deletedpoints.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/storednote.h"
#include "job/points/pointstore.h"
#include "job/points/pointwording.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "text_control.h"

#include <QDir>
#include <QHash>

#include <algorithm>
#include <ranges>

namespace {

struct Deletion {
    QString recorded; // the name
    qint64 line = 0;
    qsizetype number = 0;
    QByteArray stored; // the note of what it was
    QString code = {};
    bool isNameTaken = false; // by a later record
};

/// A point with another name has a DP under the old one, too.
class DeletionReader {
public:
    /// Whether the record deletes a point.
    bool read(const QString &record)
    {
        if (const auto note = ReplayNote::read(record.toUtf8()))
            m_isRenaming = note->kind == ReplayNote::Rename;
        const bool isDeletion = isRecord(record, "DP");
        return isDeletion ? !std::exchange(m_isRenaming, false) : false;
    }

private:
    bool m_isRenaming = false;
};

/// The name of the point that the record gives; empty when it gives none.
QString pointOf(const QString &record)
{
    if (isRecord(record, {"SP", "AP", "GS", "GK"}))
        return fieldOf(record, 1);
    return isRecord(record, {"SS", "TR", "OB", "SK"}) ? fieldOf(record, 2) : QString();
}

using ReadFile = std::function<std::optional<Failure>(const CTDSRaw::Reader &)>;

/// By name, each in the order of the records.
using Deletions = QHash<QString, std::vector<Deletion>>;

[[nodiscard]] std::optional<Failure> readDeletions(const ReadFile &readFile, Deletions &deletions)
{
    DeletionReader reader;
    QHash<QString, QByteArray> leaving;
    qsizetype number = 0;
    return readFile([&](qint64 line, QByteArrayView bytes, bool) {
        if (const auto stored = bytes.startsWith("--Stored,") ? StoredNote::read(bytes) : std::nullopt)
            leaving.insert(stored->point, bytes.toByteArray());
        if (!bytes.startsWith("DP") && !bytes.startsWith("--QM:"))
            return;
        const QString record = recordText(bytes);
        if (const QString name = fieldOf(record, 1); reader.read(record))
            deletions[name].push_back(
                {.recorded = name, .line = line, .number = number++, .stored = leaving.take(name)});
    });
}

/// Converts as the project does now.
class PresentPositions : public PositionConverter {
public:
    explicit PresentPositions(CQuillmarkDoc &project)
        : m_now(project.recordedPositions()),
          m_recorded(project.recordedPositions())
    {
        m_now->follow(project.job());
    }
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return m_now->toProject(latitude, longitude, height);
    }
    PositionConverter &recorded() override { return *m_recorded; }

private:
    std::unique_ptr<PositionConverter> m_now, m_recorded;
};

/// With another geoid, for instance, the GNSS points got new coordinates while these were gone. Now they get theirs in
/// the same place of the records.
[[nodiscard]] std::optional<Failure> convertLikeOthers(
    CQuillmarkDoc &project, const QStringList &names, QStringList &lines, qsizetype conversion)
{
    PresentPositions present(project);
    ReplayResult replayed;
    if (auto failure = project.rawFile().Replay(ReplayMode::ReprocessPositions, replayed, &present))
        return failure;
    RawRecords records = project.rawFile().records();
    for (const ReprocessedPoint &point : replayed.reprocessed) {
        if (names.contains(point.name))
            point.write(records);
    }
    if (records.isEmpty())
        return std::nullopt;
    for (const QByteArray &record : records.takeLines(0))
        lines.insert(conversion++, recordText(record));
    QString halfDone;
    auto failure = project.rawFile().BackupFile(lines, &halfDone);
    if (!failure)
        QFile::remove(halfDone);
    return failure;
}

[[nodiscard]] std::optional<Failure> addDeleted(const CSvPnts &points, const ReadFile &readFile, const QString &file,
    QSet<QByteArray> &known, std::vector<DeletedPoint> &deleted)
{
    Deletions deletions;
    auto failure = readDeletions(readFile, deletions);
    if (failure || deletions.isEmpty())
        return failure;
    failure = readFile([&](qint64 line, QByteArrayView bytes, bool) {
        if (bytes.startsWith("--"))
            return;
        const QString record = recordText(bytes);
        const auto ofName = deletions.find(pointOf(record));
        for (auto deletion = ofName; deletion != deletions.end(); deletion = deletions.end()) {
            const auto next = std::ranges::upper_bound(*deletion, line, {}, &Deletion::line);
            if (next != deletion->end())
                next->code = record.section(QStringLiteral(",--"), 1);
            for (auto earlier = next; earlier != deletion->begin();)
                (--earlier)->isNameTaken = true;
        }
    });
    std::vector<Deletion> latest;
    for (const auto &ofName : std::as_const(deletions))
        latest.insert(latest.end(), ofName.begin(), ofName.end());
    std::ranges::sort(latest, std::greater(), &Deletion::line);
    for (const Deletion &each : latest) {
        if (!each.stored.isEmpty() && known.contains(each.stored)) // files that were joined tell it twice
            continue;
        known << each.stored;
        const bool isNameTaken = each.isNameTaken || points.PointExists(points.nameInRecords(each.recorded));
        const auto stored = StoredNote::read(each.stored);
        deleted.push_back({each.recorded, each.code,
            stored ? QString(stored->timeStamp).replace(u'T', u' ') : QString(), file, each.number, isNameTaken});
    }
    return failure;
}

} // namespace

std::optional<Failure> readDeletedPoints(CQuillmarkDoc &project, std::vector<DeletedPoint> &deleted)
{
    deleted.clear();
    const CTDSRaw &raw = project.rawFile();
    const CSvPnts &points = project.points();
    QSet<QByteArray> known;
    auto failure = addDeleted(
        points, [&raw](const auto &reader) { return raw.readRecords(reader); }, {}, known, deleted);
    const QFileInfo inUse(raw.fileName());
    QStringList others = filesOfProject(raw);
    others.removeAll(inUse.fileName());
    while (!failure && !others.isEmpty()) {
        const QString name = others.takeLast(), path = inUse.dir().filePath(name);
        failure = addDeleted(
            points, [&](const auto &reader) { return raw.readOther(path, reader); }, name, known, deleted);
    }
    QHash<QString, int> later;
    for (DeletedPoint &point : deleted)
        point.later = later[point.name]++;
    return failure;
}

namespace {

/// For those whose own is taken, as far as there are any. It was never another point's, since it is given to one that
/// lived among these records.
void giveNewNames(std::vector<DeletedPoint> &points, const CSvPnts &store, const QStringList &lines)
{
    QSet<QString> used;
    for (const QString &line : lines)
        used << pointOf(line);
    for (DeletedPoint &point : points) {
        if (!point.isNameTaken)
            continue;
        while (store.PointExists(point.name) || used.contains(inRecord(point.name))) {
            if (!store.names().IncrementName(point.name)) {
                point.name.clear();
                break;
            }
        }
        used << inRecord(point.name);
    }
}

/// The lines that delete a point, in their order.
std::vector<qsizetype> deletionsIn(const QStringList &lines)
{
    std::vector<qsizetype> deletions;
    DeletionReader reader;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (reader.read(lines[line]))
            deletions.push_back(line);
    }
    return deletions;
}

/// Of the point that this line deletes; -1 for none.
qsizetype storedNoteOf(const QStringList &lines, qsizetype deletion)
{
    const QString name = fieldOf(lines[deletion], 1);
    for (qsizetype line = deletion; line-- > 0 && pointOf(lines[line]) != name;) {
        const auto note = StoredNote::read(lines[line].toUtf8());
        if (note && note->point == name)
            return line;
    }
    return -1;
}

/// In the place of this line, which deletes the point. `stored` is the line of its note.
void renameInstead(QStringList &lines, qsizetype line, qsizetype stored, const DeletedPoint &point, RawRecords records)
{
    const QString before = fieldOf(lines[line], 1);
    auto note = stored < 0 ? std::nullopt : StoredNote::read(lines[stored].toUtf8());
    Pnt renamed(note ? note->place : PntXYZ());
    std::tie(renamed.name, renamed.code) = std::pair(point.name, point.code);
    writeRename(records, before, renamed);
    QList<QByteArray> written = records.takeLines(0);
    if (note) {
        note->point = inRecord(point.name);
        lines[stored] = QString::fromUtf8(note->line());
    } else { // its place is only in the records that the point has
        written.resize(2);
    }
    lines.removeAt(line);
    for (const QByteArray &record : std::as_const(written))
        lines.insert(line++, recordText(record));
}

qsizetype lastConversion(const QStringList &lines)
{
    qsizetype line = lines.size() - 1;
    while (line >= 0 && !lines[line].startsWith(QLatin1String(reprocessedNote)))
        --line;
    return line;
}

/// What no other record tells.
void giveBack(CgPointQM &point, const StoredNote &before)
{
    if (!before.timeStamp.isEmpty())
        point.setTimeStamp(before.timeStamp);
    if (before.stakeOrder == 0)
        return;
    point.SetStakeOrder(before.stakeOrder);
    point.setRole(before.role);
}

} // namespace

std::optional<Failure> bringBack(CQuillmarkDoc &project, std::vector<DeletedPoint> &points)
{
    QStringList lines;
    if (auto failure = readRawLines(project.rawFile(), lines))
        return failure;
    const std::vector<qsizetype> deletions = deletionsIn(lines);
    const qsizetype conversion = lastConversion(lines);
    QStringList unconverted;
    QHash<QString, StoredNote> notes;
    std::erase_if(points, [&deletions](const DeletedPoint &point) {
        return !point.file.isEmpty() || point.number >= qsizetype(deletions.size());
    });
    std::ranges::sort(points, {}, &DeletedPoint::number);
    giveNewNames(points, project.points(), lines);
    for (const DeletedPoint &point : points | std::views::reverse) { // since a new name takes more lines
        const qsizetype line = deletions[std::size_t(point.number)], stored = storedNoteOf(lines, line);
        if (point.name.isEmpty())
            return Failure{CLoadStr(text::DeletedWithoutName).arg(fieldOf(lines[line], 1))};
        if (line < conversion)
            unconverted << point.name;
        if (const auto note = stored < 0 ? std::nullopt : StoredNote::read(lines[stored].toUtf8()))
            notes.insert(point.name, *note);
        // A step that was taken back has a note of it above.
        const auto note = line > 0 ? ReplayNote::read(lines[line - 1].toUtf8()) : std::nullopt;
        if (note && note->kind == ReplayNote::TakeBack)
            lines[line - 1] = editedComment(lines[line - 1]);
        if (point.isNameTaken)
            renameInstead(lines, line, stored, point, project.rawFile().records());
        else
            lines[line] = editedComment(lines[line]);
    }
    if (!project.job().orientation.GetOccupiedPoint())
        lines << ReplayNote{ReplayNote::EndSetup}.line();

    // A correction that waits for its recomputing goes on waiting.
    const bool wasEdited = hasEditMark(project.place());
    auto failure = editMarked(project, [&lines](CTDSRaw &records) { return records.BackupFile(lines); });
    if (!failure && !unconverted.isEmpty())
        failure = convertLikeOthers(project, unconverted, lines, lastConversion(lines));
    const QString nextName = project.nextPointId().GetNextPointIdString();
    if (!failure)
        failure = project.Replay(ReplayMode::RecomputeMissing);
    QStringList noted = notes.keys();
    noted.removeIf([&project](const QString &name) { return !project.points().PointExists(name); });
    if (!failure && !noted.isEmpty())
        failure = project.points().EditPoints(
            noted, [&notes](CgPointQM &point) { giveBack(point, notes[point.getName()]); });
    project.nextPointId().SetNextPointIdText(nextName);
    if (!failure && !wasEdited)
        clearEditMark(project.place());
    return failure;
}
