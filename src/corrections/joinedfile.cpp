#include "corrections/joinedfile.h"

#include "coordsys/localtransformation.h"
#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "foundation/files/wholefile.h"
#include "job/notes/formerfilenote.h"
#include "job/raw/rawfields.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include <set>

namespace {

/// The crew has worked in a copy of the project, from which it knows the bases until then.
bool isOfCopy(const RawFiles &files)
{
    const auto begin = files.lines.begin() + files.begin;
    const auto session
        = std::find_if(begin, files.lines.end(), [](const QString &line) { return isRecord(line, "JB"); });
    const auto goesOnFromOurs = [&files](const QString &line) {
        const auto former = readFormerFile(line);
        return former && std::ranges::any_of(files.files, [&](const auto &file) {
            return file.begin < files.begin && QFileInfo(file.path).fileName() == *former;
        });
    };
    return (session != files.lines.end() && std::find(files.lines.begin(), begin, *session) != begin)
        || std::any_of(begin, files.lines.end(), goesOnFromOurs);
}

/// The file counts from now on, whenever it was written. One that has gone on from another file of that crew goes on
/// from ours.
void addNote(RawFiles &files, const CTDSRaw &raw, const QString &former)
{
    const bool tellsBasesAgain = isOfCopy(files);
    constexpr qsizetype beginning = 20; // where others look for it
    for (qsizetype i = std::min(files.begin + beginning, files.lines.size()) - 1; i >= files.begin; --i) {
        if (readFormerFile(files.lines[i]))
            files.lines.removeAt(i);
    }
    RawRecords records = raw.records();
    records.WriteJob(false);
    files.lines.insert(files.begin, QString::fromUtf8(records.lines()).trimmed());
    files.lines.insert(files.begin + 1, QString::fromUtf8(joinedFileNote(former)));
    if (tellsBasesAgain)
        files.lines.insert(files.begin + 2, QString::fromLatin1(siteOfProjectNote));
}

std::map<QString, Pnt> placesIn(const CTDSRaw &raw, const RawFiles &files, PositionConverter *positions)
{
    std::map<QString, Pnt> places;
    for (const ReplayedPoint &point : files.replay(raw, ReplayMode::RecomputeAll, positions).points)
        places.emplace(point.record.name, point.record);
    return places;
}

/// The points of this file that lie elsewhere in the project than all files together have them, or have another code.
/// With them those that have taken the place of ours: a record without a note would only tell ours again, and follow
/// it.
class Apart {
public:
    Apart(const CTDSRaw &raw, const RawFiles &files, const PointSource &project, PositionConverter *positions);
    /// The files before this one give points that the project does not have: the surveyor has only looked at them.
    bool isAfterOthers() const { return m_isAfterOthers; }
    bool isEmpty() const { return !m_isAnyApart && !m_isAnyGone; }
    Correction settled(const RawFiles &files) const;

private:
    struct Point {
        QString code;
        bool isOurs = false; // the file says something else of it, or only tells it again
        bool hasOtherCode = false;
    };
    const PointSource &m_project;
    std::map<QString, Point> m_points;
    bool m_isAfterOthers = false, m_isAnyApart = false, m_isAnyGone = false;
};

Apart::Apart(const CTDSRaw &raw, const RawFiles &files, const PointSource &project, PositionConverter *positions)
    : m_project(project)
{
    constexpr double asGoodAsSame = 0.002; // records and table round differently
    RawFiles former = files;
    former.files.pop_back(); // the one that is to be joined is the last one
    former.lines = files.lines.first(files.begin);
    const auto before = placesIn(raw, former, positions), own = placesIn(raw, RawFiles(files.inUse()), positions),
               together = placesIn(raw, files, positions);
    for (const auto &[name, place] : before) {
        m_isAfterOthers |= !project.pointRecord(name);
        m_isAnyGone |= !together.contains(name); // that crew has deleted it
    }
    for (const auto &[name, place] : own) {
        const auto stored = project.pointRecord(name);
        const auto found = together.find(name);
        if (!stored || found == together.end())
            continue;
        const bool hasOtherCode = stored->code != found->second.code;
        const auto ours = before.find(name);
        const bool isOurs = !isAtPlace(*stored, place) || (ours != before.end() && isAtPlace(*stored, ours->second));
        const bool isApart = hasOtherCode || !isAtPlace(*stored, found->second),
                   takesPlace = ours != before.end() && !isAtPlace(*stored, ours->second);
        m_isAnyApart |= hasOtherCode || !stored->IsNear(found->second, asGoodAsSame);
        if (isApart || takesPlace)
            m_points[name] = {stored->code, isOurs, hasOtherCode};
    }
}

/// Notes above the first record of each: either it only tells our point again, or it has given another one.
Correction Apart::settled(const RawFiles &files) const
{
    Correction correction;
    RecordedPoints points;
    std::set<QString> known; // before this file
    std::set<QString> settled;
    for (qsizetype line = 0; line < files.lines.size(); ++line) {
        const QByteArray record = files.lines[line].toUtf8();
        const auto told = points.read(RawFields(record), record);
        const QString name = told ? m_project.nameInRecords(told->name) : QString();
        const auto point = m_points.find(name);
        if (point == m_points.end())
            continue;
        if (line < files.begin) {
            known.insert(name);
            continue;
        }
        if (!known.contains(name) || !settled.insert(name).second)
            continue;
        const auto &[code, isOurs, hasOtherCode] = point->second;
        correction.inserted.emplace_back(
            line, ReplayNote{isOurs ? ReplayNote::Keep : ReplayNote::Replace, name}.line());
        if (!isOurs)
            correction.given.emplace(line, files.lines[line]);
        if (hasOtherCode)
            correction.inserted.emplace_back(line + 1, ReplayNote{ReplayNote::Code, name, code}.line());
    }
    return correction;
}

/// What came was placed by what its rovers heard of their base. Where that is one of the project, and was corrected
/// since, it goes where it lies by now. False where nothing moves.
bool followBases(const CTDSRaw &raw, const QStringList &lines, qsizetype begin, qsizetype end,
    PositionConverter *positions, QStringList &now)
{
    const ReplayResult told = RawFiles(lines).replay(raw, ReplayMode::RestoreState, positions);
    const BaseSites &bases = told.bases;
    if (!bases.isAnyCorrected() || !IsIdentity(told.state.station.localization)) // a fit has taken up their errors
        return false;
    Correction correction{.bases = Correction::Bases{bases.asSaid(), bases}};
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const bool hasCome = line >= begin && line < end;
        if (!hasCome && !isRecord(lines[line], {"SS", "TR"}))
            correction.given.emplace(line, lines[line]); // it has followed already
    }
    const RecordChange change = correct(raw, lines, correction, positions).change();
    now = withOldRecords(
        {.before = change.before.mid(begin, end - begin), .after = change.after.mid(begin, end - begin)}, {});
    return now.size() != end - begin;
}

/// As the raw data file keeps them beside it.
QString copyOf(const QFileInfo &file, int number)
{
    return file.dir().filePath(file.completeBaseName() + QStringLiteral("_bak%1.").arg(number) + file.suffix());
}

/// What the project has taken over of a file, and kept as it was.
struct TakenOver {
    QString file = {}; ///< of the project
    QString copy = {};
    qsizetype size = 0;
};

/// The newest, of which the file that comes now is longer by what was measured since.
TakenOver findTakenOver(const CTDSRaw &raw, const QByteArray &incoming)
{
    TakenOver found;
    const QDir folder = QFileInfo(raw.fileName()).dir();
    for (const QString &name : filesOfProject(raw)) {
        constexpr qsizetype beginning = 20;
        QStringList first;
        const QFileInfo file(folder.filePath(name));
        if (raw.readOther(file.filePath(), first, beginning)
            || std::ranges::none_of(first, [](const QString &line) { return isJoinedFileNote(line.toUtf8()); }))
            continue;
        for (int number = 1; QFile::exists(copyOf(file, number)); ++number) {
            QFile copy(copyOf(file, number));
            if (copy.size() > found.size && copy.size() <= incoming.size() && copy.open(QIODevice::ReadOnly)
                && incoming.startsWith(copy.readAll()))
                found = {file.filePath(), copy.fileName(), copy.size()};
        }
    }
    return found;
}

/// Whether the records need nothing that was in force before them. The project's file may have gone on otherwise.
bool beginAnew(const QStringList &records)
{
    bool hasSetup = false, hasHeights = false, hasAntenna = false;
    return std::ranges::all_of(records, [&](const QString &record) {
        hasSetup |= isRecord(record, "BK");
        hasHeights |= isRecord(record, "LS");
        hasAntenna |= record.startsWith(u"AH,DC2");
        return isRecord(record, "EP")                          ? hasAntenna
            : isRecord(record, {"SS", "TR", "SK", "OB", "RE"}) ? hasSetup && hasHeights
                                                               : true;
    });
}

/// What is said of bases tells them by their numbers. The project's file may have said more of those before.
QStringList withBasesCounted(QStringList records, const QStringList &before, const QStringList &now)
{
    static const QRegularExpression number(QStringLiteral("^(--(?:Base|Heard),.*\\bNR)(\\d+)"));
    const auto count = [](const QStringList &lines) {
        return int(std::ranges::count_if(lines, [](const QString &line) { return isRecord(line, "BP"); }));
    };
    const int known = count(before), more = count(now) - known;
    for (QString &record : records) {
        const auto found = number.match(record);
        if (const int said = found.captured(2).toInt(); found.hasMatch() && said >= known)
            record.replace(
                found.capturedStart(), found.capturedLength(), found.captured(1) + QString::number(said + more));
    }
    return records;
}

/// Nothing that the project has becomes another point by them.
bool addOnly(const CTDSRaw &raw, const RawFiles &files, std::size_t file, const QStringList &records,
    const PointSource &project, PositionConverter *positions)
{
    constexpr double samePlace = 0.002;
    RawFiles with = files;
    const qsizetype end = file + 1 < files.files.size() ? files.files[file + 1].begin : files.lines.size();
    with.lines = files.lines.first(end) + records + files.lines.sliced(end);
    for (std::size_t later = file + 1; later < with.files.size(); ++later)
        with.files[later].begin += records.size();
    with.begin += files.begin >= end ? records.size() : 0;
    const auto before = placesIn(raw, files, positions), after = placesIn(raw, with, positions);
    const bool isSame = std::ranges::all_of(before, [&](const auto &point) {
        const auto now = after.find(point.first);
        return now != after.end() && now->second.IsNear(point.second, samePlace)
            && now->second.code == point.second.code;
    });
    RecordedPoints points;
    return isSame && std::ranges::all_of(records, [&](const QString &line) {
        const QByteArray record = line.toUtf8();
        const auto told = points.read(RawFields(record), record);
        return !told || after.contains(project.nameInRecords(told->name));
    });
}

} // namespace

std::optional<Failure> extendJoinedFile(
    CTDSRaw &raw, const QString &incoming, const PointSource &project, PositionConverter *positions, QString &extended)
{
    extended.clear();
    QFile file(incoming);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt; // whoever joins it tells why
    const QByteArray whole = file.readAll();
    const TakenOver taken = findTakenOver(raw, whole);
    if (taken.size == 0)
        return std::nullopt;
    QStringList before, records;
    RawFiles files;
    for (auto failure : {raw.readOther(taken.copy, before), raw.readOther(incoming, records), files.read(raw)}) {
        if (failure)
            return failure;
    }
    records = records.mid(before.size());
    const auto there = std::ranges::find(files.files, taken.file, &FilesAsOne::File::path);
    const std::size_t which = std::size_t(there - files.files.begin());
    if (there == files.files.end())
        return std::nullopt;
    records = withBasesCounted(records, before, files.linesOf(which));
    if (!beginAnew(records) || !addOnly(raw, files, which, records, project, positions))
        return std::nullopt;
    if (!records.isEmpty()) {
        const qsizetype end = there->begin + files.linesOf(which).size();
        const QStringList with = files.lines.first(end) + records + files.lines.sliced(end);
        if (QStringList moved; followBases(raw, with, end, end + records.size(), positions, moved))
            records = moved;
        const QStringList now = files.linesOf(which) + records;
        const bool isInUse = there->begin == files.begin;
        if (auto failure = isInUse ? raw.BackupFile(now) : raw.backupOther(taken.file, now))
            return failure;
        int number = 1;
        while (QFile::exists(copyOf(QFileInfo(taken.file), number)))
            ++number;
        if (auto failure = writeWholeFile(copyOf(QFileInfo(taken.file), number), whole))
            return failure;
    }
    extended = taken.file;
    return std::nullopt;
}

std::optional<Failure> joinRawFile(CTDSRaw &raw, const QString &former, const PointSource &project,
    PositionConverter *positions, bool &staysApart, bool &movesPoints)
{
    movesPoints = false;
    const Progress::Part work(raw.progress());
    RawFiles files;
    if (auto failure = files.read(raw, former))
        return failure;
    addNote(files, raw, former);
    const Apart apart(raw, files, project, positions);
    staysApart = false;
    if (apart.isAfterOthers())
        return std::nullopt;
    staysApart = !apart.isEmpty();
    if (const Correction settled = apart.settled(files); !settled.inserted.empty()) {
        const QStringList before = files.lines.first(files.begin);
        files.lines = withOldRecords(correct(raw, files.lines, settled, positions).change(), {});
        staysApart = files.lines.first(files.begin) != before || !Apart(raw, files, project, positions).isEmpty();
    }
    if (staysApart)
        return std::nullopt;
    QStringList now;
    movesPoints = followBases(raw, files.lines, files.begin, files.end(), positions, now);
    return raw.BackupFile(movesPoints ? now : files.inUse());
}
