#include "gnss/measure/autorecordgate.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include <cmath>

namespace {

double distanceBetween(const GridPosition &from, const GridPosition &to)
{
    return std::hypot(to.north - from.north, to.east - from.east);
}

double secondsBetween(qint64 fromMs, qint64 toMs) { return (toMs - fromMs) * 0.001; }

} // namespace

void AutoRecordGate::SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace)
{
    m_tolerance = tolerance;
    m_pace = pace;
}

void AutoRecordGate::ForgetLastPoint()
{
    m_lastPoint.reset();
    m_lastGood.reset();
    m_isHeld = false;
}

AutoRecordGate::Decision AutoRecordGate::hold(const QString &reason)
{
    m_isHeld = true;
    return {.isHeld = true, .message = reason};
}

bool AutoRecordGate::isPaceBetween(const Place &before, const Place &now) const
{
    return m_pace.AutoRecordMode ? distanceBetween(before.position, now.position) >= m_pace.AutoRecordDistance
                                 : secondsBetween(before.ms, now.ms) >= m_pace.AutoRecordTime;
}

AutoRecordGate::Decision AutoRecordGate::CheckAutoRecord(
    const G2Data &data, const OccupationTerms &terms, const ToGrid &toGrid)
{
    if (const QString refusal = epochRefusal(data, m_tolerance, terms); !refusal.isEmpty())
        return hold(refusal);
    const G2DataPosGeod &geodetic = data.Position.Geodetic;
    const Place here{toGrid(geodetic.Latitude, geodetic.Longitude, geodetic.Height), terms.nowMs};
    if (here.position.result == PositionFailed)
        return hold(CLoadStr(text::PositionNotConverted));

    m_isWayUnknown |= std::exchange(m_isHeld, false) && m_lastGood && isPaceBetween(*m_lastGood, here);
    m_lastGood = here;
    if (m_lastPoint && !isPaceBetween(*m_lastPoint, here)) {
        const double distance = distanceBetween(m_lastPoint->position, here.position);
        const double seconds = secondsBetween(m_lastPoint->ms, here.ms);
        return {.message = m_pace.AutoRecordMode
                ? CLoadStr(text::DistanceToGo).arg(m_pace.AutoRecordDistance - distance, 0, 'f', 2)
                : CLoadStr(text::SecondsToGo).arg(m_pace.AutoRecordTime - seconds, 0, 'f', 1)};
    }
    m_lastPoint = here;
    return {.records = true,
        .isWayUnknown = std::exchange(m_isWayUnknown, false),
        .position = here.position,
        .message = CLoadStr(text::RecordsNow)};
}
