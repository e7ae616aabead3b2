#include "job/replay/keptheights.h"

#include "job/footing/consequences.h"
#include "job/jobstate.h"
#include "job/notes/keptelevation.h"
#include "job/points/pointstore.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "job/replay/replaypoints.h"

#include <algorithm>

namespace {

/// Follows these points through the records.
class KeptHeights {
public:
    explicit KeptHeights(RawReplay &replay) : m_replay(replay) { }
    void read(qint64 line, QByteArrayView record);

    struct Kept {
        qint64 line = 0;
        double elevation = undefined;
        std::optional<GnssPosition> position = {};
        QString station = {};
    };
    const QHash<QString, Kept> &found() const { return m_found; }

private:
    void expect(const QString &name);

    RawReplay &m_replay;
    QHash<QString, Kept> m_found;
    QString m_name; // of the next point, if it keeps its elevation
    Kept m_next;
};

/// The records that come take from the replay what it knows of the observation.
void KeptHeights::expect(const QString &name)
{
    const ReplayResult &soFar = m_replay.soFar();
    const auto position = soFar.positions.constFind(name);
    const auto sight = soFar.sights.constFind(name);
    m_name = name;
    if (position != soFar.positions.cend())
        m_next = position->isLevelled ? Kept() : Kept{.position = *position};
    else if (sight != soFar.sights.cend())
        m_next = {.station = sight->station};
    else
        m_next = m_found.value(name); // it is placed once more
}

void KeptHeights::read(qint64 line, QByteArrayView record)
{
    if (const QString kept = keptElevationIn(record); !kept.isEmpty())
        expect(m_replay.points().nameInRecords(kept));
    m_replay.read(record);
    if (const auto note = ReplayNote::read(record); note && note->kind == ReplayNote::Rename) {
        const QString before = m_replay.points().nameInRecords(note->name);
        if (m_found.contains(before))
            m_found.insert(note->text, m_found.take(before));
    }
    if (m_name.isEmpty() || record.startsWith("--") || record.startsWith("JB,"))
        return;
    const QString name = std::exchange(m_name, {});
    double elevation = undefined;
    const bool isKnown = m_next.position || !m_next.station.isEmpty();
    if (!isKnown || !RawFields(record).number(4, "EL", elevation)
        || (isDefined(m_next.elevation) && !isAtElevation({0, 0, m_next.elevation}, {0, 0, elevation}))) {
        m_found.remove(name);
        return;
    }
    m_next.line = line;
    m_next.elevation = elevation;
    m_found.insert(name, m_next);
}

/// Most jobs have none, and need not be replayed for them.
std::optional<Failure> search(const CTDSRaw &raw, bool &isAny)
{
    return readAllFiles(
        raw, [&isAny](qint64, QByteArrayView record, bool) { isAny = isAny || !keptElevationIn(record).isEmpty(); });
}

} // namespace

std::optional<Failure> readKeptHeights(CSvPnts &points, PositionConverter &positions, std::vector<KeptHeight> &kept)
{
    bool isAny = false;
    if (auto failure = search(points.raw(), isAny); failure || !isAny)
        return failure;
    RawReplay replay = points.raw().newReplay(ReplayMode::RestoreState, &positions);
    replay.keepSights();
    replay.beginPass();
    KeptHeights heights(replay);
    const auto read = [&](qint64 line, QByteArrayView record, bool isDamaged) {
        isDamaged ? replay.passOver(record) : heights.read(line, record);
    };
    if (auto failure = readAllFiles(points.raw(), read))
        return failure;
    const ReplayResult result = replay.finish();
    std::vector<std::pair<qint64, KeptHeight>> found;
    for (const auto &[name, height] : heights.found().asKeyValueRange()) {
        const auto point = points.pointRecord(name);
        const bool isMeasuredAnew = result.positions.contains(name) || result.sights.contains(name);
        if (!point || isMeasuredAnew || !isAtElevation(*point, {0, 0, height.elevation}))
            continue;
        KeptHeight now{.point = name, .station = height.station};
        if (height.position) {
            const GnssPosition position = result.bases.carried(*height.position, result.state.units);
            const double metres = result.state.units.ConvertDistance(position.height, unit::Display, unit::Metre);
            now.measured = positions.toProject(position.latitude, position.longitude, metres).value_or(PntXYZ()).z;
        }
        found.emplace_back(height.line, now);
    }
    std::ranges::sort(found, {}, [](const auto &each) { return each.first; });
    for (const auto &[line, height] : found)
        kept.push_back(height);
    return std::nullopt;
}
