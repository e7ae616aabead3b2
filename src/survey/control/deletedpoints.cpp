#include "survey/control/deletedpoints.h"

#include "corrections/recordline.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/storednote.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "survey/control/rawedit.h"

#include <QDir>
#include <QHash>

#include <algorithm>

namespace {

struct Deletion {
    QString recorded; // the name
    qint64 line = 0;
    QString code = {};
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
    if (isRecord(record, {"SP", "AP", "GS"}))
        return fieldOf(record, 1);
    return isRecord(record, {"SS", "TR"}) ? fieldOf(record, 2) : QString();
}

using ReadFile = std::function<std::optional<Failure>(const CTDSRaw::Reader &)>;

[[nodiscard]] std::optional<Failure> readDeletions(
    const CSvPnts &points, const ReadFile &readFile, QHash<QString, Deletion> &deletions)
{
    DeletionReader reader;
    return readFile([&](qint64 line, QByteArrayView bytes, bool) {
        if (!bytes.startsWith("DP") && !bytes.startsWith("--QM:"))
            return;
        const QString record = recordText(bytes);
        if (const QString name = fieldOf(record, 1);
            reader.read(record) && !points.PointExists(points.nameInRecords(name)))
            deletions.insert(name, {.recorded = name, .line = line});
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
    for (const Pnt &point : replayed.reprocessed) {
        if (names.contains(point.name))
            records.WriteAddPoint(point);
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

[[nodiscard]] std::optional<Failure> addDeleted(
    const CSvPnts &points, const ReadFile &readFile, const QString &file, std::vector<DeletedPoint> &deleted)
{
    QHash<QString, Deletion> deletions;
    auto failure = readDeletions(points, readFile, deletions);
    for (const DeletedPoint &known : deleted)
        deletions.remove(known.name);
    if (failure || deletions.isEmpty())
        return failure;
    failure = readFile([&](qint64 line, QByteArrayView bytes, bool) {
        if (bytes.startsWith("--"))
            return;
        const QString record = recordText(bytes);
        const auto deletion = deletions.find(pointOf(record));
        if (deletion == deletions.end())
            return;
        if (line > deletion->line)
            deletions.erase(deletion);
        else
            deletion->code = record.section(QStringLiteral(",--"), 1);
    });
    std::vector<Deletion> latest(deletions.begin(), deletions.end());
    std::ranges::sort(latest, std::greater(), &Deletion::line);
    for (const Deletion &each : latest)
        deleted.push_back({each.recorded, each.code, file});
    return failure;
}

} // namespace

std::optional<Failure> readDeletedPoints(CQuillmarkDoc &project, std::vector<DeletedPoint> &deleted)
{
    deleted.clear();
    const CTDSRaw &raw = project.rawFile();
    const CSvPnts &points = project.points();
    auto failure = addDeleted(
        points, [&raw](const auto &reader) { return raw.readRecords(reader); }, {}, deleted);
    const QFileInfo inUse(raw.fileName());
    QStringList others = filesOfProject(raw);
    others.removeAll(inUse.fileName());
    while (!failure && !others.isEmpty()) {
        const QString name = others.takeLast(), path = inUse.dir().filePath(name);
        failure = addDeleted(
            points, [&](const auto &reader) { return raw.readOther(path, reader); }, name, deleted);
    }
    return failure;
}

std::optional<Failure> bringBack(CQuillmarkDoc &project, const QStringList &names)
{
    QStringList lines;
    if (auto failure = readRawLines(project.rawFile(), lines))
        return failure;
    QHash<QString, qsizetype> deletions;
    QHash<QString, QString> timeStamps;
    DeletionReader reader;
    qsizetype lastConversion = -1;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (lines[line].startsWith(QLatin1String(reprocessedNote)))
            lastConversion = line;
        if (const auto stored = StoredNote::read(lines[line].toUtf8()))
            timeStamps[stored->point] = stored->timeStamp;
        if (reader.read(lines[line]))
            deletions[fieldOf(lines[line], 1)] = line;
    }
    QStringList unconverted;
    for (const QString &name : names) {
        const qsizetype line = deletions.value(inRecord(name), -1);
        if (line < 0)
            continue;
        if (line < lastConversion)
            unconverted << name;
        lines[line] = editedComment(lines[line]);
        // A step that was taken back has a note of it above.
        const auto note = line > 0 ? ReplayNote::read(lines[line - 1].toUtf8()) : std::nullopt;
        if (note && note->kind == ReplayNote::TakeBack)
            lines[line - 1] = editedComment(lines[line - 1]);
    }
    if (!project.job().orientation.GetOccupiedPoint())
        lines << ReplayNote{ReplayNote::EndSetup}.line();

    // A correction that waits for its recomputing goes on waiting.
    const bool wasEdited = hasEditMark(project.place());
    auto failure = editMarked(project, [&lines](CTDSRaw &records) { return records.BackupFile(lines); });
    if (!failure && !unconverted.isEmpty())
        failure = convertLikeOthers(project, unconverted, lines, lastConversion);
    const QString nextName = project.nextPointId().GetNextPointIdString();
    if (!failure)
        failure = project.Replay(ReplayMode::RecomputeMissing);
    QStringList timed = names;
    timed.removeIf([&](const QString &name) {
        return !project.points().PointExists(name) || timeStamps.value(inRecord(name)).isEmpty();
    });
    if (!failure && !timed.isEmpty())
        failure = project.points().EditPoints(
            timed, [&](CgPointQM &point) { point.setTimeStamp(timeStamps[inRecord(point.getName())]); });
    project.nextPointId().SetNextPointIdText(nextName);
    if (!failure && !wasEdited)
        clearEditMark(project.place());
    return failure;
}
