#include "corrections/presentsite.h"

#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "job/notes/replaynote.h"

#include <QHash>

#include <algorithm>
#include <set>

namespace {

/// With the decimals of a point, so that a mark has the same elevation in all records.
QString raised(const QString &record, int field, double rise)
{
    const double elevation = numberIn(record, field) + rise;
    QStringList fields = record.split(u',');
    if (rise == 0 || !isDefined(elevation))
        return record;
    fields[field] = fields[field].left(2) + QString::number(elevation, 'f', 4);
    return fields.join(u',');
}

/// The moves of the site since the record that is being read, from the last one up.
class MovesSince {
public:
    void read(const ReplayNote &note)
    {
        if (note.kind == ReplayNote::Rename) {
            m_moves.insert(note.name, m_moves.take(note.text));
            m_undone.insert(note.name, m_undone.take(note.text));
        } else if (note.kind == ReplayNote::Restore) {
            ++m_undone[note.name];
        } else if (note.kind == ReplayNote::Remember) {
            int &undone = m_undone[note.name];
            const auto move = undone > 0 ? std::nullopt : SiteMove::fromText(note.text);
            undone = std::max(undone - 1, 0);
            if (std::optional<SiteMove> &since = m_moves[note.name]; move)
                since = since ? move->followedBy(*since) : move;
        }
    }
    /// The station was deleted, and the site may have been moved without it: what was measured from there went along.
    void endStation(const QString &station, const QStringList &shots)
    {
        const auto hasMoved = [this](const QString &point) { return m_moves.value(point).has_value(); };
        if (const auto shot = std::ranges::find_if(shots, hasMoved); shot != shots.end())
            m_moves[station] = m_moves.value(*shot);
    }
    SiteMove of(const QString &point) const { return m_moves.value(point).value_or(SiteMove()); }

private:
    QHash<QString, std::optional<SiteMove>> m_moves;
    QHash<QString, int> m_undone;
};

/// Those whose places count: others may be a million. By any name that they have had.
class StationsAndMarks {
public:
    StationsAndMarks(const QStringList &lines, const RecordsAhead &ahead)
    {
        for (qsizetype line = 0; line < lines.size(); ++line) {
            const QString &record = lines[line];
            if (isRecord(record, {"OC", "RE"}))
                m_names.insert(fieldOf(record, 1).trimmed());
            else if (isRecord(record, "DP"))
                m_shotsFromDeleted[fieldOf(record, 1).trimmed()];
            if (isRecord(record, "RE"))
                m_names.insert(ahead.benchmarkBehind(line));
            else if (const auto rename = renameIn(record))
                m_names.insert({rename->name, rename->text});
        }
        for (const QString &record : m_shotsFromDeleted.empty() ? QStringList() : lines) {
            const auto station = isRecord(record, {"SS", "TR"}) ? m_shotsFromDeleted.find(fieldIn(record, 1).trimmed())
                                                                : m_shotsFromDeleted.end();
            if (station == m_shotsFromDeleted.end())
                continue;
            station->second << fieldOf(record, 2).trimmed();
            m_names.insert(station->second.last());
        }
    }
    bool contains(QStringView name) const { return m_names.contains(name); }
    QStringList shotsFromDeleted(const QString &station) const
    {
        const auto found = m_shotsFromDeleted.find(station);
        return found == m_shotsFromDeleted.end() ? QStringList() : found->second;
    }

private:
    std::set<QString, std::less<>> m_names;
    std::map<QString, QStringList, std::less<>> m_shotsFromDeleted;
};

/// The point that a record of a place or a note is about.
QStringView pointIn(const QString &record) { return fieldIn(record, 1).trimmed(); }

bool isNoteOf(const QString &record, const QString &point)
{
    const auto note = record.startsWith(u"--QM:") ? ReplayNote::read(record.toUtf8()) : std::nullopt;
    return note && note->name == point;
}

} // namespace

bool isMovedWithSite(const QStringList &lines, qsizetype line)
{
    if (!isRecord(lines[line], "AP"))
        return false;
    const QString point = fieldOf(lines[line], 1).trimmed();
    while (--line >= 0 && isRemark(lines[line])) {
        if (lines[line].startsWith(u"--QM:Remember,") && isNoteOf(lines[line], point))
            return true;
    }
    return false;
}

PresentSite::PresentSite(const QStringList &recorded) : m_recorded(recorded), m_lines(recorded)
{
    const auto isSight = [](const QString &record) { return isRecord(record, "RE"); };
    const auto isMove = [](const QString &record) { return record.startsWith(u"--QM:Remember,"); };
    m_hasMoved = std::ranges::any_of(recorded, isSight) && std::ranges::any_of(recorded, isMove);
    if (!m_hasMoved)
        return;
    const RecordsAhead ahead(recorded);
    const StationsAndMarks known(recorded, ahead);
    MovesSince moves;
    for (qsizetype line = recorded.size() - 1; line >= 0; --line) {
        const QString &record = recorded[line];
        const bool isNote = isMove(record) || record.startsWith(u"--QM:Restore,") || record.startsWith(u"--QM:Rename,");
        if ((!isNote && !isRecord(record, {"RE", "AP", "SP", "GS", "GK", "OC", "DP"}))
            || !known.contains(pointIn(record)))
            continue;
        const QString point = pointIn(record).toString();
        if (isNote) {
            if (const auto note = ReplayNote::read(record.toUtf8()))
                moves.read(*note);
        } else if (isRecord(record, "DP")) {
            moves.endStation(point, known.shotsFromDeleted(point));
        } else if (isRecord(record, "RE")) {
            const QString benchmark = ahead.benchmarkBehind(line);
            m_moves.emplace(line, moves.of(point));
            m_rises.emplace(line, moves.of(benchmark.isEmpty() ? point : benchmark).rise);
            m_lines[line] = raised(record, benchmarkField, m_rises[line]);
        } else if (isRecord(record, "AP") && (ahead.isPuttingBack(line) || isMovedWithSite(recorded, line))) {
            leaveOut(line, point);
        } else {
            m_lines[line] = raised(record, elevationField, moves.of(point).rise);
        }
    }
}

/// With its notes.
void PresentSite::leaveOut(qsizetype line, const QString &point)
{
    const QString nothing = QStringLiteral("--");
    m_lines[line] = nothing;
    while (--line >= 0 && isRemark(m_lines[line]))
        m_lines[line] = isNoteOf(m_lines[line], point) ? nothing : m_lines[line];
}

PntXYZ PresentSite::placeNow(qsizetype sight, const PntXYZ &place) const
{
    const auto move = m_moves.find(sight);
    return move == m_moves.end() ? place : move->second.placeAfter(place);
}

double PresentSite::riseSince(qsizetype sight) const
{
    const auto rise = m_rises.find(sight);
    return rise == m_rises.end() ? 0 : rise->second;
}
