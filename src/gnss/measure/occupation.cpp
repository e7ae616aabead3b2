#include "gnss/measure/occupation.h"

#include "coordsys/gpsposition.h"
#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "units/surveyutility.h"
#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr size_t maxEpochs = 30;
constexpr double degree = M_PI / 180;

struct Vector3 {
    double x = undefined;
    double y = undefined;
    double z = undefined;
};

Vector3 earthCentred(double latitude, double longitude, double height)
{
    Vector3 v;
    CGPSPosition::LatLonHeightToXyz(latitude, longitude, height, &v.x, &v.y, &v.z);
    return v;
}

bool isDifferential(int solution)
{
    return solution == SOLUTION_DGPS || solution == SOLUTION_FLOAT || solution == SOLUTION_FIXED;
}

bool isPreciseEnough(const G2DataPosGeod &position, const structToleranceG2 &tolerance)
{
    return position.SigmaLatitude <= tolerance.StdDevHorz && position.SigmaLongitude <= tolerance.StdDevHorz
        && position.SigmaHeight <= tolerance.StdDevVert;
}

/// The weighted mean in one direction. Each value has the weight 1 / sigma².
struct Mean {
    double weight = 0;
    double sum = 0;
    void add(double value, double sigma)
    {
        weight += 1 / (sigma * sigma);
        sum += value / (sigma * sigma);
    }
    double value() const { return sum / weight; }
    double sigma() const { return std::sqrt(1 / weight); }
};

struct MeanPosition {
    Mean north;
    Mean east;
    Mean up;
    void add(const LocalOffset &offset, const G2DataPosGeod &position)
    {
        north.add(offset.north, position.SigmaLatitude);
        east.add(offset.east, position.SigmaLongitude);
        up.add(offset.up, position.SigmaHeight);
    }
    /// Returns the mean position. `factor` enlarges its standard deviations, for epochs that scatter more than they
    /// claim.
    G2DataPosGeod position(double originLatitude, double originLongitude, double factor) const
    {
        G2DataPosGeod mean
            = LocalToGeodetic(originLatitude, originLongitude, {east.value(), north.value(), up.value()});
        mean.SigmaLatitude = north.sigma() * factor;
        mean.SigmaLongitude = east.sigma() * factor;
        mean.SigmaHeight = up.sigma() * factor;
        return mean;
    }
};

} // namespace

int stationNumber(const QString &text)
{
    const double number = CSurveyUtility::TextToDouble(text);
    return number >= 0 && number < std::numeric_limits<int>::max() ? int(number) : -1;
}

LocalOffset GeodeticToLocal(double originLatitude, double originLongitude, const G2DataPosGeod &point)
{
    const Vector3 origin = earthCentred(originLatitude, originLongitude, 0);
    const Vector3 there = earthCentred(point.Latitude, point.Longitude, point.Height);
    const double dx = there.x - origin.x, dy = there.y - origin.y, dz = there.z - origin.z;
    const double sinLat = std::sin(originLatitude * degree), cosLat = std::cos(originLatitude * degree);
    const double sinLon = std::sin(originLongitude * degree), cosLon = std::cos(originLongitude * degree);
    return {-sinLon * dx + cosLon * dy, -sinLat * cosLon * dx - sinLat * sinLon * dy + cosLat * dz,
        cosLat * cosLon * dx + cosLat * sinLon * dy + sinLat * dz};
}

G2DataPosGeod LocalToGeodetic(double originLatitude, double originLongitude, const LocalOffset &offset)
{
    const Vector3 origin = earthCentred(originLatitude, originLongitude, 0);
    const double sinLat = std::sin(originLatitude * degree), cosLat = std::cos(originLatitude * degree);
    const double sinLon = std::sin(originLongitude * degree), cosLon = std::cos(originLongitude * degree);
    const double x = origin.x - sinLon * offset.east - sinLat * cosLon * offset.north + cosLat * cosLon * offset.up;
    const double y = origin.y + cosLon * offset.east - sinLat * sinLon * offset.north + cosLat * sinLon * offset.up;
    const double z = origin.z + cosLat * offset.north + sinLat * offset.up;
    G2DataPosGeod position;
    position.Latitude = position.Longitude = position.Height = undefined;
    CGPSPosition::XyzToLatLonHeight(x, y, z, &position.Latitude, &position.Longitude, &position.Height);
    return position;
}

std::optional<G2DataPosGeod> GnssOccupation::AverageEpochs(const G2Data &data, std::vector<G2DataPosGeod> &epochs)
{
    const G2DataPosGeod &position = data.Position.Geodetic;
    if (data.Position.SolutionType < SOLUTION_AUTONOMOUS || !(position.SigmaLatitude > 0)
        || !(position.SigmaLongitude > 0) || !(position.SigmaHeight > 0))
        return std::nullopt;

    epochs.push_back(position);
    const double latitude = position.Latitude, longitude = position.Longitude;
    std::vector<LocalOffset> offsets;
    MeanPosition mean;
    for (const G2DataPosGeod &epoch : epochs) {
        offsets.push_back(GeodeticToLocal(latitude, longitude, epoch));
        mean.add(offsets.back(), epoch);
    }
    double misfits = 0;
    for (size_t i = 0; i < epochs.size(); ++i) {
        const auto part = [](double misfit, double sigma) { return misfit * misfit / (sigma * sigma); };
        misfits += part(offsets[i].north - mean.north.value(), epochs[i].SigmaLatitude)
            + part(offsets[i].east - mean.east.value(), epochs[i].SigmaLongitude)
            + part(offsets[i].up - mean.up.value(), epochs[i].SigmaHeight);
    }
    // Each epoch contributes three misfits but counts once here, so the result errs on the cautious side for epochs
    // that scatter as they claim. This is intended: errors persist from epoch to epoch, which no formula for
    // independent epochs accounts for.
    const double variance = epochs.size() > 1 ? misfits / double(epochs.size() - 1) : 1;
    const G2DataPosGeod average = mean.position(latitude, longitude, variance >= 1 ? std::sqrt(variance) : 1);
    if (!isDefined(average.Latitude) || !isDefined(average.Height) || !isDefined(average.SigmaHeight)) {
        epochs.pop_back();
        return std::nullopt;
    }
    if (epochs.size() >= maxEpochs) {
        // Replace the two oldest epochs by their weighted mean, which has the weight of both.
        MeanPosition oldest;
        oldest.add(offsets[0], epochs[0]);
        oldest.add(offsets[1], epochs[1]);
        epochs[1] = oldest.position(latitude, longitude, 1);
        epochs.erase(epochs.begin());
    }
    return average;
}

void GnssOccupation::describe(const G2Data &epoch, const G2DataPosGeod &mean, const GridPosition &grid, bool isFirst)
{
    G2DataStatistics &s = m_statistics;
    const G2DataSatelliteList &satellites = epoch.Satellites;
    s.Geodetic = mean;
    s.Grid.X = grid.east;
    s.Grid.Y = grid.north;
    s.Grid.Z = grid.elevation;
    s.AntennaHeight = epoch.Position.AntennaHeight;
    s.AntennaHeightType = epoch.Position.AntennaHeightType;
    if (isFirst) {
        s.SolutionType = epoch.Position.SolutionType;
        s.ReceiverSolutionCode = epoch.Position.ReceiverSolutionCode;
        s.SatellitesUsed = satellites.SatellitesUsed;
        s.PDOP = s.HDOP = s.VDOP = 0;
        s.VectorValid = 0;
    }
    s.SolutionType = std::min(s.SolutionType, epoch.Position.SolutionType);
    s.SatellitesUsed = std::min(s.SatellitesUsed, satellites.SatellitesUsed);
    s.PDOP = std::max(s.PDOP, satellites.PositionDilution());
    s.HDOP = std::max(s.HDOP, satellites.HDOP);
    s.VDOP = std::max(s.VDOP, satellites.VDOP);
    if (epoch.Position.HasVector()) {
        const auto join = [count = s.VectorValid](auto &means, const auto &values) {
            for (size_t i = 0; i < means.size(); ++i)
                means[i] = (means[i] * count + values[i]) / (count + 1);
        };
        join(s.Vector, epoch.Position.Vector);
        join(s.VectorCovariance, epoch.Position.VectorCovariance);
        ++s.VectorValid;
    }
    s.Correction = epoch.Correction;
}

void GnssOccupation::SetAveragingParameters(const structToleranceG2 &tolerance)
{
    m_tolerance = tolerance;
    m_statistics = {};
    m_realTimeEpochs.clear();
    m_loggingEpochs.clear();
    m_isLoggingTimed = false;
}

bool GnssOccupation::UpdateOccupation(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid)
{
    if (m_tolerance.RealTime && !m_statistics.RealTimeActive)
        updateRealTime(data, conditions, toGrid);
    if (m_tolerance.PostProcess)
        updateLogging(data, conditions, toGrid);
    return (m_tolerance.RealTime && m_statistics.RealTimeActive) || (m_tolerance.PostProcess && m_statistics.LogActive);
}

QString epochRejectionReason(const G2Data &data, const structToleranceG2 &tolerance, const EpochConditions &conditions)
{
    constexpr int withoutCorrections = SOLUTION_AUTONOMOUS | SOLUTION_SBAS | SOLUTION_CDGPS | SOLUTION_SERVICE1
        | SOLUTION_SERVICE2 | SOLUTION_SERVICE3 | SOLUTION_PRECISE1 | SOLUTION_PRECISE2 | SOLUTION_PRECISE3;
    const G2DataPosition &position = data.Position;
    if (data.Satellites.SatellitesUsed < tolerance.SVs)
        return CLoadStr(text::TooFewSatellites);
    if (data.Correction.CorrectionAge > conditions.largestCorrectionAge && !(tolerance.Solution & withoutCorrections))
        return CLoadStr(text::CorrectionsTooOld);
    if (!conditions.isReference && conditions.referenceId != -1 && !data.Correction.ReferenceId.isEmpty()
        && stationNumber(data.Correction.ReferenceId) != conditions.referenceId
        && isDifferential(position.SolutionType))
        return CLoadStr(text::ReferenceStationWrong);
    if (position.SolutionType < std::max<int>(tolerance.Solution, SOLUTION_MANUAL))
        return CLoadStr(text::SolutionTooPoor);
    if (!(data.Satellites.PositionDilution() > 0))
        return CLoadStr(text::DilutionUnknown);
    if (!(data.Satellites.PositionDilution() <= tolerance.PDOP))
        return CLoadStr(text::PdopTooHigh);
    // These limits apply to averaging only; they are not shown when only raw data are logged.
    if (tolerance.RealTime && !isPreciseEnough(position.Geodetic, tolerance))
        return CLoadStr(text::PrecisionTooPoor);
    if (tolerance.Solution == SOLUTION_SERVICE3 && position.SolutionType == SOLUTION_SERVICE3) {
        const auto &stations = data.LBand.BeamTable[0];
        for (const int wanted : conditions.serviceStations)
            if (wanted && std::find(stations.begin(), stations.end(), wanted) == stations.end())
                return CLoadStr(text::ReferenceStationWrong);
    }
    return {};
}

void GnssOccupation::updateRealTime(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid)
{
    G2DataStatistics &s = m_statistics;
    if (const QString why = epochRejectionReason(data, m_tolerance, conditions); !why.isEmpty()) {
        if (why == CLoadStr(text::PrecisionTooPoor)) { // shows the surveyor how much is missing
            s.Geodetic.SigmaLatitude = data.Position.Geodetic.SigmaLatitude;
            s.Geodetic.SigmaLongitude = data.Position.Geodetic.SigmaLongitude;
            s.Geodetic.SigmaHeight = data.Position.Geodetic.SigmaHeight;
        }
        s.Message = why;
        ++s.AverageCount;
        return;
    }
    if (s.AverageCount < 5)
        s.AverageCount = 0;
    std::vector<G2DataPosGeod> epochs = m_realTimeEpochs;
    const auto average = AverageEpochs(data, epochs);
    if (!average) {
        s.Message = CLoadStr(text::EpochNotAveraged);
        return;
    }
    const GridPosition grid = toGrid(average->Latitude, average->Longitude, average->Height);
    if (grid.result == PositionFailed) {
        s.Message = CLoadStr(text::PositionNotConverted);
        return;
    }
    m_realTimeEpochs = std::move(epochs);
    describe(data, *average, grid, s.Obs == 0);
    ++s.Obs;
    if (s.Obs < m_tolerance.Observations) {
        s.Message = CLoadStr(text::EpochsNeeded).arg(m_tolerance.Observations - s.Obs);
    } else if (isPreciseEnough(s.Geodetic, m_tolerance)) {
        s.Message = CLoadStr(text::OccupationComplete);
        s.RealTimeActive = 1;
    } else {
        s.Message = CLoadStr(text::PrecisionTooPoor);
    }
}

bool GnssOccupation::isLoggingWanted(const EpochConditions &conditions)
{
    switch (m_tolerance.PPUsage) {
    case LogAlways:
        return true;
    case LogIfAveragingFails:
        if (!m_tolerance.RealTime || m_statistics.AverageCount > 5)
            return true;
        m_statistics.Message2 = QStringLiteral("Not Required");
        return false;
    case LogStartedByHand:
        if (conditions.isStartedByHand)
            return true;
        m_statistics.Message2 = QStringLiteral("Waiting to start");
        return false;
    default:
        return false;
    }
}

int GnssOccupation::minutesToLog() const
{
    const structToleranceG2 &t = m_tolerance;
    const int minutes[] = {t.PPTime4SV, t.PPTime5SV, t.PPTime6SV, t.PPTime7SV, t.PPTime8SV};
    return minutes[std::clamp(m_statistics.LogSatellitesMin, 4, 8) - 4];
}

void GnssOccupation::updateLogging(const G2Data &data, const EpochConditions &conditions, const ToGrid &toGrid)
{
    G2DataStatistics &s = m_statistics;
    const bool isWanted = isLoggingWanted(conditions);
    s.AverageState = isWanted && conditions.isLogging;
    if (isWanted && !conditions.isLogging) {
        s.Message2 = CLoadStr(text::ReceiverNotLogging);
        m_isLoggingTimed = false; // data from before the gap do not count
    }
    if (!s.AverageState)
        return;
    const auto average = AverageEpochs(data, m_loggingEpochs);
    timeLogging(data.Satellites.SatellitesUsed, conditions);
    // Epochs for post-processing need not meet any limits. Their mean is used only while there is no real-time average,
    // or once logging is complete before that average is.
    if (average && !s.RealTimeActive && (s.LogActive || s.Obs == 0))
        describe(data, *average, toGrid(average->Latitude, average->Longitude, average->Height),
            m_loggingEpochs.size() == 1);
}

void GnssOccupation::timeLogging(int satellites, const EpochConditions &conditions)
{
    G2DataStatistics &s = m_statistics;
    s.LogSatellitesMin = m_isLoggingTimed ? std::min(s.LogSatellitesMin, satellites) : satellites;
    if (!m_isLoggingTimed)
        s.LogStartTick = conditions.nowMs;
    m_isLoggingTimed = true;
    s.LogMilliseconds = conditions.nowMs - s.LogStartTick;
    s.LogFile = conditions.logFile;
    if (satellites < 4) {
        s.LogStartTick = conditions.nowMs; // too few satellites: restart the timing
        s.Message2 = CLoadStr(text::TooFewSatellites);
        return;
    }
    const double left = minutesToLog() * 60 - (conditions.nowMs - s.LogStartTick) * 0.001;
    if (left < 0) {
        s.Message2 = CLoadStr(text::OccupationComplete);
        s.LogActive = 1;
        return;
    }
    s.Message2 = QStringLiteral("%1 Remain")
                     .arg(left < 60 ? QString::asprintf("%.0f sec", left) : QString::asprintf("%.0f min", left / 60));
}
