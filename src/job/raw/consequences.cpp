#include "job/raw/consequences.h"

#include "job/raw/footingnotes.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawreplay.h"

#include <QSet>

namespace {

/// The line of the first record that begins there in the file, or behind.
[[nodiscard]] std::optional<Failure> findLine(const CTDSRaw &raw, qint64 place, qint64 &line)
{
    return raw.readRecords([&](qint64 at, QByteArrayView, bool) { line = line ? line : at; }, place);
}

[[nodiscard]] std::optional<Failure> read(const CTDSRaw &raw, FootingNotes &notes)
{
    RawReplay replay = raw.newReplay(ReplayMode::RestoreState);
    replay.footing() = std::move(notes);
    auto failure = raw.readInto(replay);
    notes = std::move(replay.footing());
    return failure;
}

} // namespace

std::optional<Failure> readFooting(const CTDSRaw &raw, FootingNotes &notes)
{
    notes.keep(FootingNotes::InUse);
    return read(raw, notes);
}

std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const QStringList &points, Consequences &found, std::optional<qint64> since)
{
    qint64 line = 0;
    if (auto failure = since ? findLine(raw, *since, line) : std::nullopt)
        return failure;
    FootingNotes notes;
    notes.keep(FootingNotes::InUse, line);
    if (auto failure = read(raw, notes))
        return failure;
    std::vector<Footing::Value> changed;
    for (const QString &name : points) {
        if (const Footing::Value point = notes.namedBefore().find(name); point != 0)
            changed.push_back(point);
    }
    const Footing::Fates fates = notes.footing().fatesAfter(changed);
    found.behind = notes.names(fates, {Footing::Follows});
    const QSet<QString> themselves(points.begin(), points.end());
    found.behind.removeIf([&](const QString &name) { return themselves.contains(name); });
    found.ofFit = fates.contains(notes.inForce(FootingNotes::Fit));
    return std::nullopt;
}
