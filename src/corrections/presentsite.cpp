#include "corrections/presentsite.h"

#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "job/notes/replaynote.h"

#include <QHash>

#include <algorithm>

namespace {

constexpr int benchmarkField = 2; // of RE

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

/// What was measured from stations that were deleted since, by their names.
QHash<QString, QStringList> shotsFromDeleted(const QStringList &lines)
{
    QHash<QString, QStringList> shots;
    for (const QString &record : lines)
        if (isRecord(record, "DP"))
            shots[fieldOf(record, 1).trimmed()];
    for (const QString &record : shots.isEmpty() ? QStringList() : lines)
        if (const auto from = isRecord(record, {"SS", "TR"}) ? shots.find(fieldOf(record, 1).trimmed()) : shots.end();
            from != shots.end())
            *from << fieldOf(record, 2).trimmed();
    return shots;
}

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
    m_hasMoved
        = std::ranges::any_of(recorded, [](const QString &record) { return record.startsWith(u"--QM:Remember,"); });
    if (!m_hasMoved)
        return;
    const RecordsAhead ahead(recorded);
    const QHash<QString, QStringList> shots = shotsFromDeleted(recorded);
    MovesSince moves;
    for (qsizetype line = recorded.size() - 1; line >= 0; --line) {
        const QString &record = recorded[line];
        const QString point = fieldOf(record, 1).trimmed();
        if (const auto note = record.startsWith(u"--QM:") ? ReplayNote::read(record.toUtf8()) : std::nullopt) {
            moves.read(*note);
        } else if (isRecord(record, "DP")) {
            moves.endStation(point, shots[point]);
        } else if (isRecord(record, "RE")) {
            const QString benchmark = ahead.benchmarkBehind(line);
            m_moves.emplace(line, moves.of(point));
            m_rises.emplace(line, moves.of(benchmark.isEmpty() ? point : benchmark).rise);
            m_lines[line] = raised(record, benchmarkField, m_rises[line]);
        } else if (isRecord(record, "AP") && (ahead.isPuttingBack(line) || isMovedWithSite(recorded, line))) {
            leaveOut(line, point);
        } else if (isRecord(record, {"SP", "GS", "GK", "AP", "OC"})) {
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
