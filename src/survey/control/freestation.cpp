#include "survey/control/freestation.h"

#include "corrections/resection.h"
#include "foundation/text.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "survey/control/lastingnames.h"
#include "survey/control/rawedit.h"
#include "survey/control/recordedsight.h"
#include "survey/control/recordline.h"
#include "survey/control/toldplaces.h"
#include "text_control.h"

namespace {

constexpr int circleField = 2, zenithField = 3, distanceField = 4; // of RS

Pnt placeIn(const QString &line)
{
    Pnt place(numberIn(line, eastField), numberIn(line, northField), numberIn(line, elevationField));
    place.name = fieldOf(line, 1).trimmed();
    return place;
}

std::vector<FreeStation> freeStations(const QStringList &lines)
{
    std::vector<FreeStation> stations;
    std::vector<qsizetype> sights;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (isRecord(lines[line], "RS")) {
            sights.push_back(line);
        } else if (!sights.empty() && !isRemark(lines[line]) && !isRecord(lines[line], "LS")) {
            if (isRecord(lines[line], "SP"))
                stations.push_back({.sights = sights, .given = line});
            sights.clear();
        }
    }
    for (FreeStation &station : stations) {
        QStringList wanted;
        for (const qsizetype sight : station.sights)
            wanted << fieldOf(lines[sight], 1).trimmed();
        for (qsizetype line = station.sights.front() - 1; line >= 0 && !wanted.isEmpty(); --line) {
            if (isRecord(lines[line], "SP") && wanted.removeAll(fieldOf(lines[line], 1).trimmed()) > 0)
                station.known.push_back(line);
            else if (!isRemark(lines[line]) && !isRecord(lines[line], {"SP", "LS"}))
                break;
        }
    }
    return stations;
}

} // namespace

/// As they were before the change, or are after it.
class FreeStations::Records {
public:
    Records(const CTDSRaw &raw, const QStringList &lines, const decltype(RecordChange::inserted) &inserted,
        PositionConverter *positions)
        : m_lines(lines),
          m_inserted(inserted),
          m_places(toldPlaces(raw, lines, inserted, positions))
    {
    }
    /// The points where these records put them by now.
    std::vector<Pnt> known(const FreeStation &station) const;
    /// As they are written there: where they lay when the station was found.
    std::vector<Pnt> writtenKnown(const FreeStation &station) const;
    /// Nothing where they do not fix it.
    std::optional<CResection> resection(const FreeStation &station, const std::vector<Pnt> &known) const;

private:
    ResectionObs sightAt(qsizetype line, const CSurveyUtility &units) const;

    const QStringList &m_lines;
    const decltype(RecordChange::inserted) m_inserted;
    QHash<qint64, PntXYZ> m_places;
};

std::vector<Pnt> FreeStations::Records::writtenKnown(const FreeStation &station) const
{
    std::vector<Pnt> known;
    for (const qsizetype line : station.known)
        known.push_back(placeIn(m_lines[line]));
    return known;
}

std::vector<Pnt> FreeStations::Records::known(const FreeStation &station) const
{
    std::vector<Pnt> known = writtenKnown(station);
    for (std::size_t i = 0; i < known.size(); ++i)
        static_cast<PntXYZ &>(known[i]) = m_places.value(station.known[i] + 1, known[i]);
    return known;
}

ResectionObs FreeStations::Records::sightAt(qsizetype line, const CSurveyUtility &units) const
{
    const QString &record = m_lines[line];
    const auto angle = [&](int field) { return recordedAngle(numberIn(record, field), units); };
    ResectionObs sight{.shot = {.horizontal = angle(circleField),
                           .targetHeight = numberIn(heightsAt(m_lines, m_inserted, line), targetField)}};
    if (isDefined(numberIn(record, distanceField))) {
        sight.shot.zenith = angle(zenithField);
        sight.shot.slope = numberIn(record, distanceField);
    }
    while (--line >= 0 && (isRemark(m_lines[line]) || isRecord(m_lines[line], "LS"))) {
        for (const int uses : {0, 1, 2, 3}) {
            const ResectionObs other{.useForPosition = (uses & 1) != 0, .useForElevation = (uses & 2) != 0};
            if (m_lines[line] != QStringLiteral("--") + other.useInWords())
                continue;
            sight.useForPosition = other.useForPosition;
            sight.useForElevation = other.useForElevation;
            return sight;
        }
    }
    return sight;
}

std::optional<CResection> FreeStations::Records::resection(
    const FreeStation &station, const std::vector<Pnt> &known) const
{
    const RecordedRules rules(m_lines, station.given);
    CResection resection;
    for (const qsizetype line : station.sights) {
        if (!isRecord(m_lines[line], "RS"))
            continue; // taken out
        const auto point = std::ranges::find(known, fieldOf(m_lines[line], 1).trimmed(), &Pnt::name);
        if (point == known.end())
            return std::nullopt;
        resection.observations.push_back(sightAt(line, rules.units));
        resection.observations.back().point = *point;
        resection.instrumentHeight = numberIn(heightsAt(m_lines, m_inserted, line), instrumentField);
    }
    const bool isSolved = resection.Compute(rules.reduction());
    return isSolved ? std::optional(resection) : std::nullopt;
}

/// The comment that tells it.
static void followPrecision(QStringList &lines, const FreeStation &station, const CResection &resection)
{
    const QString begin = QStringLiteral("--") + CLoadStr(text::ResectionPrecisionNote).section(u'%', 0, 0);
    for (qsizetype line = station.sights.back() + 1; line < station.given; ++line) {
        if (lines[line].startsWith(begin))
            lines[line] = QStringLiteral("--") + resection.precisionInWords(unitsAt(lines, line));
    }
}

FreeStations::FreeStations(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions)
    : m_raw(raw),
      m_change(change),
      m_positions(positions),
      m_stations(freeStations(change.before))
{
    std::ranges::reverse(m_stations);
}

FreeStations::~FreeStations() = default;

void FreeStations::readAgain() { m_now.reset(); }

// One may rest on another, through points that were measured from there. A job has hundreds of them, so all are
// computed before the records are read again.
QStringList FreeStations::followUpTo(qsizetype line)
{
    std::vector<FreeStation> stations;
    for (; !m_stations.empty() && m_stations.back().given <= line; m_stations.pop_back()) {
        const qsizetype given = m_stations.back().given;
        if (m_change.after[given] == m_change.before[given])
            stations.push_back(std::move(m_stations.back()));
    }
    std::vector<qsizetype> held;
    bool hasMoved = true;
    for (std::size_t round = 0; hasMoved && round <= stations.size(); ++round) {
        hasMoved = false;
        held.clear();
        for (FreeStation &station : stations) {
            const Outcome outcome = compute(station);
            hasMoved = hasMoved || outcome == Moves;
            if (outcome == Held)
                held.push_back(station.given);
        }
        if (hasMoved)
            readAgain();
    }
    QStringList names;
    const LastingNames lasting(held.empty() ? QStringList() : m_change.before);
    for (const qsizetype station : held)
        names << lasting.now(fieldOf(lasting.lines()[station], 1).trimmed());
    return names;
}

FreeStations::Outcome FreeStations::compute(FreeStation &station)
{
    constexpr double rounding = 0.01; // of angles alone, too
    if (!m_before)
        m_before = std::make_unique<Records>(m_raw, m_change.before, decltype(RecordChange::inserted)(), m_positions);
    if (!m_now)
        m_now = std::make_unique<Records>(m_raw, m_change.after, m_change.inserted, m_positions);
    QStringList &lines = m_change.after;
    const auto found = m_before->resection(station, m_before->writtenKnown(station)),
               was = m_before->resection(station, m_before->known(station)),
               is = m_now->resection(station, m_now->known(station));
    const std::optional<PntXYZ> last = station.place || !was ? station.place : was->GetStationPoint();
    const bool isSame = !last || (is && is->GetStationPoint().IsNear(*last, recordedPrecision));
    if (!found || !is || !found->GetStationPoint().IsNear(placeIn(m_change.before[station.given]), rounding))
        return isSame ? Stays : Held;
    m_change.adjusted.insert(station.given);
    if (isSame)
        return Stays;
    const std::vector<Pnt> written = m_now->writtenKnown(station), known = m_now->known(station);
    for (std::size_t i = 0; i < known.size(); ++i)
        followPlace(lines[station.known[i]], written[i], known[i]);
    followPrecision(lines, station, *is);
    moveStation(lines, station.given, station.place.value_or(found->GetStationPoint()), is->GetStationPoint());
    station.place = is->GetStationPoint();
    return Moves;
}
