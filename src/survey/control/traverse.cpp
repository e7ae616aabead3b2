#include "survey/control/traverse.h"

#include "job/notes/computednote.h"
#include "job/notes/traversenotes.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "survey/control/traverseadjustment.h"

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
    std::vector<QString *> names{&lastShot, &lastLeg};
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

/// Adjusted and averaged points may rest on the traverse itself.
static bool isOfTotalStation(const CgPointQM &point)
{
    using Role = EnumSurveyRoleType;
    const auto role = point.getRole();
    return role == Role::calculated
        || ((role == Role::measured || role == Role::storedDuringStakeOut) && !point.hasGeodetic());
}

std::optional<Pnt> FindNearestOtherPoint(CSvPnts &points, const Pnt &reference, double limit)
{
    std::optional<Pnt> nearest;
    for (Pnt point; points.NextPointRecord(point);) {
        const double away = dist(reference, point);
        if (away <= limit && point.name != reference.name && !isOfTotalStation(*points.FindPoint(point.name))
            && (!nearest || away < dist(reference, *nearest)))
            nearest = point;
    }
    return nearest;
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
