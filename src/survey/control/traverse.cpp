#include "survey/control/traverse.h"

#include "job/jobstate.h"
#include "job/points/pointstore.h"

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

Traverse::Traverse(std::vector<Pnt> points, const TraverseClosing &closing, bool isEndAdjusted)
    : m_points(std::move(points)),
      m_isEndAdjusted(isEndAdjusted)
{
    if (m_points.size() < 2)
        return;
    const bool endsOnStation = closing.station && closing.kind != TraverseClosing::OnForesight;
    const std::size_t end = m_points.size() - (endsOnStation ? 2 : 1);
    m_legs = m_points.size() > 2 ? int(end) : 0; // a single shot is no leg yet
    m_computed = m_points[end];
    const Pnt known = endsOnStation ? *closing.station : closing.backsight.value_or(Pnt());
    const auto isOwn
        = [this](const Pnt &point, std::size_t at) { return !point.name.isEmpty() && point.name == m_points[at].name; };
    if (isOwn(known, end))
        m_sharedEndName = known.name;
    else
        m_known = known;
    if (closing.station && !isOwn(closing.backsight.value_or(Pnt()), m_points.size() - 1))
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

/// Bowditch's rule: distributes the misclosure in proportion to the lengths of the legs.
std::vector<Pnt> Traverse::adjustedByCompassRule() const
{
    return spreadByLength({m_known.x - m_computed.x, m_known.y - m_computed.y, 0});
}

std::vector<Pnt> Traverse::adjustedElevations() const { return spreadByLength({0, 0, verticalMisclosure()}); }

/// Gives each angle an equal share of the angular misclosure.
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

std::optional<Pnt> FindNearestOtherPoint(CSvPnts &points, const Pnt &reference, double limit)
{
    std::optional<Pnt> nearest;
    for (Pnt point; points.NextPointRecord(point);) {
        const double away = dist(reference, point);
        if (away <= limit && point.name != reference.name && (!nearest || away < dist(reference, *nearest)))
            nearest = point;
    }
    return nearest;
}

QStringList traverseOf(const RecordedState &job)
{
    QStringList names;
    for (const TraverseStation &station : job.traverse) {
        if (station.kind != TraverseStation::StartBacksight)
            names << station.point.name;
    }
    const QString &end = job.station.traverse.travForesight.name;
    return names.isEmpty() || end.isEmpty() ? QStringList() : names << end;
}

std::vector<Pnt> pointsOf(const QStringList &traverse, const PointSource &points)
{
    std::vector<Pnt> found;
    for (const QString &name : traverse)
        found.emplace_back(points.pointRecord(name).value_or(Pnt())).name = name;
    return found;
}
