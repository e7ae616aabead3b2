#include "gnss/measure/gnssreading.h"

#include "gnss/data/solutiontext.h"
#include "gnss/drivers/common/gpstime.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

double clockNumber(const QTime &time) { return time.hour() * 10000 + time.minute() * 100 + time.second(); }

GnssPointRecord recordOf(const G2DataStatistics &s, const CGPSConfig &config, const CSurveyUtility &units)
{
    GnssPointRecord record;
    record.toleranceNotes = config.GetToleranceText(units);
    if (s.RealTimeActive)
        record.realTime = GnssPointRecord::RealTime{s.Obs, GetSolutionText(s.SolutionType, config.Model, true),
            s.ReceiverSolutionCode, s.PDOP, s.SatellitesUsed};
    if (s.SolutionType == SOLUTION_DGPS || s.SolutionType == SOLUTION_FLOAT || s.SolutionType == SOLUTION_FIXED) {
        const G2DataPosGeod &base = s.Correction.ReferencePosition;
        GnssPointRecord::Reference reference;
        reference.station = s.Correction.ReferenceId;
        reference.format = s.Correction.CorrectionType;
        if (base != G2DataPosGeod()) { // many receivers do not report the position of their base
            reference.latitude = base.Latitude;
            reference.longitude = base.Longitude;
            reference.height = base.Height;
        }
        record.reference = reference;
    }
    if (s.LogActive) {
        record.logging = GnssPointRecord::Logging{s.LogFile, double(s.LogMilliseconds), s.LogSatellitesMin};
        const GpsTime start = gpsTimeOf(s.StartTime), stop = gpsTimeOf(s.StopTime);
        record.loggingTime
            = GnssPointRecord::LoggingTime{start.week, double(start.seconds), stop.week, double(stop.seconds)};
    }
    record.antenna = antennaNote(config);
    record.measuredAntennaHeight = config.GetAntennaHeight(HeightAsMeasured);
    record.antennaHeight = config.GetAntennaHeight(HeightToPhaseCentre);

    record.time = clockNumber(s.StopTime.time());
    record.latitude = s.Geodetic.Latitude;
    record.longitude = s.Geodetic.Longitude;
    record.height = s.Geodetic.Height;
    record.northDeviation = s.Geodetic.SigmaLatitude;
    record.eastDeviation = s.Geodetic.SigmaLongitude;
    record.verticalDeviation = s.Geodetic.SigmaHeight;
    record.hdop = s.HDOP;
    record.vdop = s.VDOP;
    record.quality = SolutionToQualityCode(s.SolutionType, config.Model);
    record.satellites = s.SatellitesUsed;
    record.baseline = s.Vector;
    const auto &c = s.VectorCovariance;
    record.covariance = {c[0], c[1], c[2], c[4], c[5], c[8]};
    return record;
}

} // namespace

std::optional<AntennaNote> antennaNote(const CGPSConfig &config)
{
    const auto antenna = config.CurrentAntenna();
    const G2AntennaOffset *point = antenna ? antenna->GetOffsetAt(config.Profile.Antenna.AntModelOffset) : nullptr;
    if (!point)
        return std::nullopt;
    AntennaNote note;
    note.description = antenna->Name;
    note.ngsName = antenna->NgsRecord.left(20);
    note.referenceVertical = point->Vertical;
    note.referenceHorizontal = point->Horizontal;
    note.phaseCentreL1 = antenna->PhaseCentreL1;
    note.phaseCentreL2 = antenna->PhaseCentreL2;
    return note;
}

ProjectPositions positionsOf(const GnssHost &host)
{
    return {host.Converter(), host.Localization(), CSurveyUtility::GetUnitCode(host.Units().GetDistanceUnits())};
}

std::optional<Reading> readingOf(const G2DataStatistics &statistics, const CGPSConfig &config, const GnssHost &host)
{
    const G2DataPosGeod &position = statistics.Geodetic;
    const auto place = positionsOf(host).toProject(position.Latitude, position.Longitude, position.Height);
    if (place.result == PositionFailed)
        return std::nullopt;
    const double deviation = std::max(position.SigmaLatitude, position.SigmaLongitude);
    return Reading{.place = place.point,
        .gnss = GnssReading{.latitude = position.Latitude,
            .longitude = position.Longitude,
            .height = position.Height,
            .record = recordOf(statistics, config, host.Units())},
        .accuracy = host.Units().fromMetres(deviation)};
}

double courseInProject(const G2DataPosition &position, const GnssHost &host)
{
    constexpr double step = 1e-5; // degrees, about a metre
    const G2DataPosGeod &here = position.Geodetic;
    const double course = degToRad(position.Course);
    const ProjectPositions positions = positionsOf(host);
    const auto from = positions.toProject(here.Latitude, here.Longitude, here.Height),
               to = positions.toProject(here.Latitude + step * std::cos(course),
                   here.Longitude + step * std::sin(course) / std::cos(degToRad(here.Latitude)), here.Height);
    const bool isKnown
        = position.Course != unknownSpeed && from.result != PositionFailed && to.result != PositionFailed;
    return isKnown ? azm(from.point, to.point) : undefined;
}

std::optional<Reading> withOffset(Reading reading, const GnssOffset &offset, const GnssHost &host)
{
    const double run = offset.horizontalDistance, rise = offset.verticalDifference;
    if (run == 0 && rise == 0)
        return reading;
    const double elevation = reading.place.z + rise;
    reading.place = traversed(reading.place, offset.azimuth, run, host.Scale().cogoCalc_getScaleFactor());
    reading.place.z = elevation;
    const GeodeticPosition there = positionsOf(host).toWgs84(reading.place);
    if (there.result == PositionFailed)
        return std::nullopt;
    GnssReading &gnss = *reading.gnss;
    gnss.latitude = there.latitude;
    gnss.longitude = there.longitude;
    gnss.height = there.height;
    gnss.record.offset = GnssPointRecord::Offset{
        .azimuth = offset.azimuth, .zenith = 90 - cogo_radToDeg(std::atan2(rise, run)), .slope = std::hypot(run, rise)};
    return reading;
}
