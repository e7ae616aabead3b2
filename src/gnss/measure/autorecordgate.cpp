#include "gnss/measure/autorecordgate.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include <cmath>

void AutoRecordGate::SetAutoRecordParameters(const Parameters &parameters)
{
    m_parameters = parameters;
    m_lastPosition.reset();
    m_lastMs.reset();
}

AutoRecordGate::Decision AutoRecordGate::CheckAutoRecord(
    const G2Data &data, int referenceId, const ToGrid &toGrid, qint64 nowMs)
{
    const int solution = data.Position.SolutionType;
    const auto notNow = [](const QString &why) { return Decision{false, {}, why}; };
    if (data.Satellites.SatellitesUsed < m_parameters.satellites)
        return notNow(CLoadStr(text::TooFewSatellites));
    if (referenceId != -1 && !data.Correction.ReferenceId.isEmpty()
        && stationNumber(data.Correction.ReferenceId) != referenceId && solution != SOLUTION_AUTONOMOUS
        && solution != SOLUTION_SBAS)
        return notNow(CLoadStr(text::ReferenceStationWrong));
    if (solution < m_parameters.solution)
        return notNow(CLoadStr(text::SolutionTooPoor));
    if (!(data.Satellites.PDOP <= m_parameters.pdop))
        return notNow(CLoadStr(text::PdopTooHigh));
    const G2DataPosGeod &place = data.Position.Geodetic;
    const GridPosition position = toGrid(place.Latitude, place.Longitude, place.Height);
    if (position.result == PositionFailed)
        return notNow({});

    if (m_parameters.byDistance && m_lastPosition) {
        const double distance
            = std::hypot(position.north - m_lastPosition->north, position.east - m_lastPosition->east);
        if (!(distance >= m_parameters.distance))
            return notNow(CLoadStr(text::DistanceToGo).arg(m_parameters.distance - distance, 0, 'f', 2));
    }
    if (!m_parameters.byDistance && m_lastMs) {
        const double seconds = (nowMs - *m_lastMs) * 0.001;
        if (seconds < m_parameters.time)
            return notNow(CLoadStr(text::SecondsToGo).arg(m_parameters.time - seconds, 0, 'f', 1));
    }
    m_lastPosition = position;
    m_lastMs = nowMs;
    return {true, position, CLoadStr(text::RecordsNow)};
}
