#include "gnss/data/g2data.h"

#include <algorithm>
#include <tuple>

QString G2DataSatellite::GetSystemName(int system)
{
    return QHash<int, QString>{{SYSTEM_GPS, "GPS"}, {SYSTEM_GLONASS, "GLONASS"}, {SYSTEM_GALILEO, "Galileo"},
        {SYSTEM_BDS, "BDS"}, {SYSTEM_SBAS, "SBAS"}}
        .value(system, "Unknown");
}

void G2DataSatelliteList::Copy(const G2DataSatelliteList &source, bool entriesOnly)
{
    if (entriesOnly)
        List = source.List;
    else
        *this = source;
}

const G2DataSatellite *G2DataSatelliteList::GetSatelliteAt(int index) const
{
    return index >= 0 && index < GetCount() ? &List[size_t(index)] : nullptr;
}

void G2DataSatelliteList::ClearUsedFlags()
{
    for (G2DataSatellite &satellite : List)
        satellite.Used = 0;
}

void G2DataSatelliteList::SetUsedFlag(int number, int used)
{
    for (G2DataSatellite &satellite : List)
        if (satellite.Number == number)
            satellite.Used = used;
}

void G2DataSatelliteList::AssignSystemsByNumber()
{
    for (G2DataSatellite &satellite : List) {
        const int number = satellite.Number;
        if (number >= 1 && number <= 32) {
            satellite.System = SYSTEM_GPS;
        } else if (number >= 33 && number <= 64) {
            satellite.System = SYSTEM_SBAS;
            satellite.Number = number + 87;
        } else if (number >= 65 && number <= 96) {
            satellite.System = SYSTEM_GLONASS;
            satellite.Number = number - 64;
        } else {
            satellite.System = SYSTEM_UNKNOWN;
        }
    }
}

void G2DataSatelliteList::SortBySystemAndPrn()
{
    std::stable_sort(List.begin(), List.end(), [](const auto &a, const auto &b) {
        return std::tuple(unsigned(a.System), a.Number) < std::tuple(unsigned(b.System), b.Number);
    });
}

void G2DataStatistics::Clear()
{
    G2DataStatistics cleared;
    cleared.Geodetic = Geodetic;
    cleared.Grid = Grid;
    cleared.Cartesian = Cartesian;
    cleared.Correction = Correction;
    *this = cleared;
}

void G2Data::ResetSolution()
{
    Position.SolutionType = SOLUTION_NONE;
    Position.ReceiverSolutionCode = -1;
    Satellites.PDOP = Satellites.HDOP = Satellites.VDOP = 0;
    Satellites.SatellitesUsed = 0;
    Satellites.FigureOfMerit = 0;
}

int G2Data::ApplyCorrectionAgeLimit(int requiredSolution, double largestAge, bool exemptServices, bool exemptPrecise)
{
    constexpr int leftAlone = 1;
    int &solution = Position.SolutionType;
    if (!(Correction.CorrectionAge > largestAge))
        return 0;
    const bool needsCorrections
        = requiredSolution == SOLUTION_DGPS || requiredSolution == SOLUTION_FLOAT || requiredSolution == SOLUTION_FIXED;
    if (solution == SOLUTION_NONE || !needsCorrections)
        return leftAlone;
    if (exemptServices
        && (solution == SOLUTION_SERVICE1 || solution == SOLUTION_SERVICE2 || solution == SOLUTION_SERVICE3))
        return leftAlone;
    if (exemptPrecise
        && (solution == SOLUTION_PRECISE1 || solution == SOLUTION_PRECISE2 || solution == SOLUTION_PRECISE3))
        return leftAlone;
    solution = SOLUTION_AGED;
    return SOLUTION_AGED;
}

G2DataStatistics G2Data::ToStatistics() const
{
    G2DataStatistics statistics;
    statistics.Obs = 1;
    statistics.Geodetic = Position.Geodetic;
    statistics.AntennaHeight = Position.AntennaHeight;
    statistics.AntennaHeightType = Position.AntennaHeightType;
    if (Position.HasVector()) {
        statistics.VectorValid = 1;
        statistics.Vector = Position.Vector;
        statistics.VectorCovariance = Position.VectorCovariance;
    }
    statistics.PDOP = Satellites.PositionDilution();
    statistics.HDOP = Satellites.HDOP;
    statistics.VDOP = Satellites.VDOP;
    statistics.SatellitesUsed = Satellites.SatellitesUsed;
    statistics.SolutionType = Position.SolutionType;
    statistics.ReceiverSolutionCode = Position.ReceiverSolutionCode;
    statistics.Correction = Correction;
    statistics.StartTime = statistics.StopTime = Position.Time;
    statistics.RealTimeActive = 1;
    return statistics;
}
