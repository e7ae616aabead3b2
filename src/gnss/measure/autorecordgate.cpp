#include "gnss/measure/autorecordgate.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include <cmath>

namespace {

double distanceBetween(const GridPosition &from, const GridPosition &to)
{
    return std::hypot(to.north - from.north, to.east - from.east);
}

} // namespace

void AutoRecordGate::SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace)
{
    m_tolerance = tolerance;
    m_pace = pace;
}

AutoRecordGate::Decision AutoRecordGate::CheckAutoRecord(
    const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid)
{
    if (const QString refusal = epochRejectionReason(data, m_tolerance, conditions); !refusal.isEmpty())
        return {.isHeld = true, .message = refusal};
    const G2DataPosGeod &geodetic = data.Position.Geodetic;
    const Place here{toGrid(geodetic.Latitude, geodetic.Longitude, geodetic.Height), conditions.nowMs};
    if (here.position.result == PositionFailed)
        return {.isHeld = true, .message = CLoadStr(text::PositionNotConverted)};

    if (m_lastPoint && m_pace.AutoRecordMode) {
        const double left = m_pace.AutoRecordDistance - distanceBetween(m_lastPoint->position, here.position);
        if (left > 0)
            return {.message = CLoadStr(text::DistanceToGo).arg(left, 0, 'f', 2)};
    } else if (m_lastPoint) {
        const double left = m_pace.AutoRecordTime - (here.ms - m_lastPoint->ms) * 0.001;
        if (left > 0)
            return {.message = CLoadStr(text::SecondsToGo).arg(left, 0, 'f', 1)};
    }
    m_lastPoint = here;
    return {.records = true, .position = here.position, .message = CLoadStr(text::RecordsNow)};
}
