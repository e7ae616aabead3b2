#include "survey/control/traverse.h"

#include "job/notes/computednote.h"
#include "job/notes/traversenotes.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "survey/control/traverseadjustment.h"

#include <QSet>

#include <algorithm>

namespace {

constexpr double negligibleAngle = 0.75 / 3600;

} // namespace

double TraverseClosing::azimuth() const
{
    if (kind == OnAzimuth)
        return typedAzimuth;
    return station && backsight && dist(*station, *backsight) > 0 ? azm(*station, *backsight) : undefined;
}

void TraverseClosing::pointRenamed(const QString &oldName, const QString &newName)
{
    std::vector<QString *> names{&lastShot, &proposedStation, &proposedBacksight, &proposedLastShot};
    for (std::optional<Pnt> *point : {&station, &backsight}) {
        if (*point)
            names.push_back(&(*point)->name);
    }
    for (QString *name : names)
        *name = *name == oldName ? newName : *name;
    azimuthFrom.pointRenamed(oldName, newName);
}

Traverse::Traverse(std::vector<Pnt> points, const TraverseClosing &closing, bool isEndAdjusted)
    : m_points(std::move(points)),
      m_isEndAdjusted(isEndAdjusted)
{
    if (m_points.size() < 2)
        return;
    const bool endsOnStation = closing.station && closing.kind != TraverseClosing::OnForesight;
    const std::size_t end = m_points.size() - (endsOnStation ? 2 : 1);
    m_legs = m_points.size() > 2 ? int(end) : 0; // a single shot is no traverse yet
    m_computed = m_points[end];
    const Pnt known = endsOnStation ? *closing.station : closing.backsight.value_or(Pnt());
    const auto isOwn
        = [this](const Pnt &point, std::size_t at) { return !point.name.isEmpty() && point.name == m_points[at].name; };
    if (isOwn(known, end))
        m_ownEnd = known.name;
    else if (m_legs > 0)
        m_known = known;
    if (m_legs > 0 && closing.station && !isOwn(closing.backsight.value_or(Pnt()), m_points.size() - 1))
        m_closingAzimuth = closing.azimuth();
}

double Traverse::length() const
{
    double sum = 0;
    for (std::size_t leg = 0; leg < std::size_t(m_legs); ++leg)
        sum += dist(m_points[leg], m_points[leg + 1]);
    return sum;
}

double Traverse::angularMisclosure() const
{
    if (!isDefined(m_closingAzimuth))
        return undefined;
    const double misclosure = difazm(m_closingAzimuth, azm(m_points[m_points.size() - 2], m_points.back()));
    return std::abs(misclosure) < negligibleAngle ? 0 : misclosure;
}

std::vector<Pnt> Traverse::spreadByLength(const PntXYZ &correction) const
{
    const double total = length();
    if (!(total > 0) || !isDefined(correction.x + correction.y + correction.z))
        return {};
    std::vector<Pnt> adjusted;
    double walked = 0;
    const std::size_t legs = std::size_t(m_legs), shots = m_isEndAdjusted ? m_points.size() - 1 : legs;
    for (std::size_t leg = 0; leg < shots; ++leg) {
        walked += leg < legs ? dist(m_points[leg], m_points[leg + 1]) : 0;
        Pnt &point = adjusted.emplace_back(m_points[leg + 1]);
        point.x += correction.x * walked / total;
        point.y += correction.y * walked / total;
        point.z += correction.z * walked / total;
    }
    return adjusted;
}

/// Bowditch's rule: the misclosure is spread by the length of the legs.
std::vector<Pnt> Traverse::adjustedByCompassRule() const
{
    return spreadByLength({m_known.x - m_computed.x, m_known.y - m_computed.y, 0});
}

std::vector<Pnt> Traverse::adjustedElevations() const { return spreadByLength({0, 0, verticalMisclosure()}); }

/// Each angle takes an equal share of the angular misclosure.
std::vector<Pnt> Traverse::adjustedByAngles() const
{
    const double misclosure = angularMisclosure();
    if (!(length() > 0) || !isDefined(misclosure))
        return {};
    const std::size_t angles = m_points.size() - 1; // one at each station, whatever the first was turned from
    std::vector<Pnt> adjusted;
    PntXYZ from = m_points.front();
    for (std::size_t shot = 1; shot <= angles; ++shot) {
        const Pnt &start = m_points[shot - 1], &end = m_points[shot];
        const double azimuth
            = shot == angles ? m_closingAzimuth : azm(start, end) - misclosure * double(shot) / double(angles);
        from = traversed(from, azimuth, dist(start, end));
        Pnt &point = adjusted.emplace_back(end);
        point.x = from.x;
        point.y = from.y;
    }
    return adjusted;
}

namespace {

/// Where the present points come from, as far as their roles don't tell.
class Sources {
public:
    explicit Sources(CSvPnts &points) : m_points(points)
    {
        m_isRead = !points.raw().readRecords(
            [this](qint64 line, QByteArrayView record, bool) { readComment(record, line); });
    }
    bool isOther(const QString &name);
    const QSet<QString> &closedOn() const { return m_closedOn; }

private:
    void readComment(QByteArrayView record, qint64 line);
    void readNote(const ReplayNote &note);

    CSvPnts &m_points;
    bool m_isRead = false;
    QHash<QString, QStringList> m_bases; // of computed points
    QSet<QString> m_announced; // computed ones whose records come next
    Sights m_former; // of the raw data files before
    QSet<QString> m_closedOn;
    QHash<QString, bool> m_answers;
};

void Sources::readComment(QByteArrayView record, qint64 line)
{
    if (!record.startsWith("--") || readSightNote(record, m_points, line, &m_former))
        return;
    if (const auto note = ReplayNote::read(record))
        return readNote(*note);
    for (const QString &name : closedOnIn(record))
        m_closedOn << m_points.nameInRecords(name);
    const auto computed = ComputedNote::read(record);
    if (!computed || computed->point.isEmpty())
        return;
    const QString name = m_points.nameInRecords(computed->point);
    if (!m_announced.contains(name))
        m_bases.remove(name);
    m_announced << name;
    for (const QString &base : computed->bases + computed->backsights)
        m_bases[name] << m_points.nameInRecords(base);
}

void Sources::readNote(const ReplayNote &note)
{
    const QString name = m_points.nameInRecords(note.name), newName = m_points.nameInRecords(note.text);
    if (note.kind == ReplayNote::Replace) {
        m_former.remove(name);
        if (!m_announced.remove(name))
            m_bases.remove(name);
    } else if (note.kind == ReplayNote::Rename) {
        if (m_bases.contains(name))
            m_bases.insert(newName, m_bases.take(name));
        for (QStringList &bases : m_bases)
            std::ranges::replace(bases, name, newName);
        if (m_closedOn.remove(name))
            m_closedOn << newName;
    }
}

/// A mean of known points is known, also where it has taken the place of one of them.
bool Sources::isOther(const QString &name)
{
    const CgPointQM *point = m_points.FindPoint(name);
    if (!point)
        return false;
    switch (point->getRole()) {
    case EnumSurveyRoleType::measured:
    case EnumSurveyRoleType::storedDuringStakeOut:
        return point->hasGeodetic();
    case EnumSurveyRoleType::calculated:
        break;
    default:
        return true;
    }
    if (const auto answer = m_answers.constFind(name); answer != m_answers.cend())
        return *answer;
    m_answers[name] = true; // two means may have replaced each other
    const QStringList bases = m_isRead && !m_former.contains(name) ? m_bases.value(name) : QStringList();
    return m_answers[name]
        = !bases.isEmpty() && std::ranges::all_of(bases, [this](const QString &base) { return isOther(base); });
}

} // namespace

ClosingPoints::ClosingPoints(CSvPnts &points, double limit) : m_limit(limit)
{
    Sources sources(points);
    for (Pnt point; points.NextPointRecord(point);) {
        if (crds_xyDefined(point) && sources.isOther(point.name))
            m_points.push_back(point);
    }
    std::ranges::sort(m_points, {}, &Pnt::x);
    m_closedOn = sources.closedOn();
}

std::optional<Pnt> ClosingPoints::FindNearestOtherPoint(const Pnt &reference) const
{
    if (!crds_xyDefined(reference))
        return std::nullopt;
    const auto rank
        = [&](const Pnt &point) { return std::pair(!m_closedOn.contains(point.name), dist(reference, point)); };
    std::optional<Pnt> nearest;
    const auto end = std::ranges::upper_bound(m_points, reference.x + m_limit, {}, &Pnt::x);
    for (auto point = std::ranges::lower_bound(m_points, reference.x - m_limit, {}, &Pnt::x); point != end; ++point) {
        const bool isTooFar = !(dist(reference, *point) <= m_limit) || std::abs(point->z - reference.z) > m_limit;
        if (!isTooFar && point->name != reference.name && (!nearest || rank(*point) < rank(*nearest)))
            nearest = *point;
    }
    return nearest;
}

bool isSameSight(const Pnt &from, const Pnt &to, const Pnt &knownFrom, const Pnt &knownTo, double limit)
{
    // Both ends miss their points alike, but for what the last angles add.
    const double allowed = limit / 30 + dist(from, to) / 1000;
    return std::hypot(to.x - from.x - knownTo.x + knownFrom.x, to.y - from.y - knownTo.y + knownFrom.y) <= allowed;
}

QStringList traverseTo(const QString &end, const Sights &sights)
{
    QStringList names;
    qint64 ledOn = 0;
    for (QString name = end; !names.contains(name);) {
        const auto sight = sights.constFind(name);
        if (sight != sights.cend() || !names.isEmpty())
            names.prepend(name);
        if (sight == sights.cend() || (sight->adjusted != 0 && sight->adjusted < ledOn))
            break;
        ledOn = sight->line;
        name = sight->station;
    }
    return names.size() > 1 ? names : QStringList(); // a damaged record may have both ends alike
}

static QSet<QString> stationsOf(const Sights &sights)
{
    QSet<QString> stations;
    for (const ReplayedSight &sight : sights)
        stations.insert(sight.station);
    return stations;
}

/// The last of these that led to the station of the shot, in a traverse to which the backsight belongs. Else the shot
/// turns no angle of it. Empty for none.
static QString legBefore(const ReplayedSight &shot, const QStringList &closing, const Sights &sights)
{
    QString leg;
    for (const QString &end : closing) {
        const qint64 line = sights[end].line;
        const QStringList traverse
            = line < shot.line && line > sights.value(leg).line ? traverseTo(end, sights) : QStringList();
        if (traverse.size() > 2 && traverse.contains(shot.backsight))
            leg = end;
    }
    return leg;
}

void joinClosingStation(Sights &sights, const ClosingPoints &known, const PointSource &points)
{
    const QSet<QString> stations = stationsOf(sights);
    QStringList ends; // of shots from known points that may be the last ones
    QHash<QString, QStringList> closing; // by the known points that these shots closed on
    for (const auto &[end, shot] : sights.asKeyValueRange()) {
        if (sights.contains(shot.station) || shot.backsight.isEmpty() || stations.contains(end))
            continue;
        ends << end;
        closing[shot.station];
    }
    for (auto shot = sights.cbegin(); !ends.isEmpty() && shot != sights.cend(); ++shot) {
        const auto closed = known.FindNearestOtherPoint(points.pointRecord(shot.key()).value_or(Pnt()));
        if (closed && closing.contains(closed->name))
            closing[closed->name] << shot.key();
    }
    QHash<QString, QString> legs;
    for (const QString &end : ends)
        legs[end] = legBefore(sights[end], closing[sights[end].station], sights);
    for (const auto &[end, leg] : legs.asKeyValueRange()) {
        if (!leg.isEmpty())
            sights[end].occupied = std::exchange(sights[end].station, leg);
    }
}

QString findLastShot(
    const QString &lastLeg, const Sights &sights, const ClosingPoints &known, const PointSource &points)
{
    const auto isClosing = [&](const QString &name) {
        return known.FindNearestOtherPoint(points.pointRecord(name).value_or(Pnt())).has_value();
    };
    const auto hasLeg = [&sights](const QString &name) { return traverseTo(name, sights).size() > 2; };
    const QSet<QString> stations = stationsOf(sights);
    const bool isLegLast = sights.contains(lastLeg) && !stations.contains(lastLeg);
    if (isLegLast && isClosing(lastLeg) && hasLeg(lastLeg))
        return lastLeg;
    std::vector<std::pair<qint64, QString>> later;
    for (const auto &[name, sight] : sights.asKeyValueRange()) {
        if (sight.line > sights.value(lastLeg).line && sights.contains(sight.station) && !stations.contains(name))
            later.emplace_back(-sight.line, name);
    }
    std::ranges::sort(later); // the newest first
    for (const auto &[line, name] : later) {
        if (isClosing(name) && hasLeg(name))
            return name;
    }
    const auto newest = std::ranges::find_if(later, [&](const auto &shot) { return hasLeg(shot.second); });
    if (!isLegLast && newest != later.end())
        return newest->second;
    if (hasLeg(lastLeg))
        return lastLeg;
    // It came from a known point, which ends what was measured before.
    QString closed;
    for (const auto &[name, sight] : sights.asKeyValueRange()) {
        if (sight.line > sights.value(closed).line && !stations.contains(name) && isClosing(name) && hasLeg(name))
            closed = name;
    }
    return !closed.isEmpty() ? closed : sights.contains(lastLeg) ? lastLeg : QString();
}

/// Where the shot leads to from the end of the leg that closed at its station, at the angle that it was turned from the
/// backsight. Where nobody knows that angle any more, it is that between the points.
static PntXYZ fromLeg(const Pnt &leg, const Pnt &occupied, const Pnt &backsight, const Pnt &end, double angle)
{
    const double turned = isDefined(angle) ? angle : azm(occupied, end) - azm(occupied, backsight);
    PntXYZ moved = traversed(leg, azm(leg, backsight) + turned, dist(occupied, end));
    moved.z = leg.z + end.z - occupied.z;
    return moved;
}

std::vector<Pnt> pointsOf(const QStringList &traverse, const Sights &sights, const PointSource &points)
{
    const auto find = [&points](const QString &name) {
        Pnt point = points.pointRecord(name).value_or(Pnt());
        point.name = name;
        return point;
    };
    std::vector<Pnt> found;
    for (const QString &name : traverse)
        found.push_back(find(name));
    const ReplayedSight last = traverse.isEmpty() ? ReplayedSight() : sights.value(traverse.last());
    if (!last.occupied.isEmpty() && last.adjusted == 0)
        static_cast<PntXYZ &>(found.back())
            = fromLeg(found[found.size() - 2], find(last.occupied), find(last.backsight), found.back(), last.turned);
    return found;
}
