#include "gnss/measure/autorecordgate.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include <cmath>

void AutoRecordGate::SetAutoRecordParameters(const structToleranceG2 &tolerance, const structAutoRecordG2 &pace)
{
    m_tolerance = tolerance;
    m_pace = pace;
}

void AutoRecordGate::ForgetLastPoint()
{
    m_lastPosition.reset();
    m_lastMs.reset();
}

AutoRecordGate::Decision AutoRecordGate::CheckAutoRecord(
    const G2Data &data, const OccupationTerms &terms, const ToGrid &toGrid)
{
    if (const QString refusal = epochRefusal(data, m_tolerance, terms); !refusal.isEmpty())
        return {.isHeld = true, .message = refusal};
    const G2DataPosGeod &place = data.Position.Geodetic;
    const GridPosition position = toGrid(place.Latitude, place.Longitude, place.Height);
    if (position.result == PositionFailed)
        return {.isHeld = true, .message = CLoadStr(text::PositionNotConverted)};

    if (m_pace.AutoRecordMode && m_lastPosition) {
        const double distance
            = std::hypot(position.north - m_lastPosition->north, position.east - m_lastPosition->east);
        if (!(distance >= m_pace.AutoRecordDistance))
            return {.message = CLoadStr(text::DistanceToGo).arg(m_pace.AutoRecordDistance - distance, 0, 'f', 2)};
    }
    if (!m_pace.AutoRecordMode && m_lastMs) {
        const double seconds = (terms.nowMs - *m_lastMs) * 0.001;
        if (seconds < m_pace.AutoRecordTime)
            return {.message = CLoadStr(text::SecondsToGo).arg(m_pace.AutoRecordTime - seconds, 0, 'f', 1)};
    }
    m_lastPosition = position;
    m_lastMs = terms.nowMs;
    return {.records = true, .position = position, .message = CLoadStr(text::RecordsNow)};
}
