#include "gnss/measure/measuredpoint.h"

#include "datamodel/xml/enumerations.h"
#include "gnss/data/solutiontext.h"
#include "gnss/drivers/messagehelpers.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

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

double clockNumber(const QTime &time) { return time.hour() * 10000 + time.minute() * 100 + time.second(); }

} // namespace

GnssPointRecord gnssPointRecord(const GnssPoint &point, const CGPSConfig &config, const CSurveyUtility &units)
{
    const G2DataStatistics &s = point.statistics;
    GnssPointRecord record;
    record.toleranceNotes = point.toleranceNotes;
    if (s.RealTimeActive)
        record.realTime = GnssPointRecord::RealTime{s.Obs, GetSolutionText(s.SolutionType, config.Model, true),
            s.ReceiverSolutionCode, s.PDOP, s.SatellitesUsed};
    if (s.SolutionType == SOLUTION_DGPS || s.SolutionType == SOLUTION_FLOAT || s.SolutionType == SOLUTION_FIXED) {
        const G2DataPosGeod &base = s.Correction.ReferencePosition;
        GnssPointRecord::Reference reference;
        reference.station = s.Correction.ReferenceId;
        reference.format = s.Correction.CorrectionType;
        if (base != G2DataPosGeod()) { // many receivers do not tell where their base is
            reference.latitude = base.Latitude;
            reference.longitude = base.Longitude;
            reference.height = base.Height;
        }
        record.reference = reference;
    }
    if (s.LogActive) {
        record.logging = GnssPointRecord::Logging{s.LogFile, double(s.LogMilliseconds), s.LogSatellitesMin};
        const GpsTime start = GpsWeekAndSeconds(s.StartTime), stop = GpsWeekAndSeconds(s.StopTime);
        record.loggingTime
            = GnssPointRecord::LoggingTime{start.week, double(start.seconds), stop.week, double(stop.seconds)};
    }
    record.antenna = antennaNote(config);
    record.measuredAntennaHeight = units.ConvertDistance(point.measuredAntennaHeight, unit::Metre, unit::Display);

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
    if (point.offset)
        record.offset
            = GnssPointRecord::Offset{point.offset->azimuth, point.offset->zenith, point.offset->slopeDistance, 0, 0};
    record.staked = point.isStaked;
    return record;
}

PointToStore measuredPoint(const GnssPoint &point, const CSurveyUtility &units, PointToStore how)
{
    const auto length = [&units](double metres) { return units.ConvertDistance(metres, unit::Metre, unit::Display); };
    how.record = point.record;
    how.replace = point.replaces;
    how.role = EnumSurveyRoleType::measured;
    GnssPosition position;
    position.latitude = point.geodetic.Latitude;
    position.longitude = point.geodetic.Longitude;
    position.height = length(point.geodetic.Height);
    position.northDeviation = length(point.geodetic.SigmaLatitude);
    position.eastDeviation = length(point.geodetic.SigmaLongitude);
    position.verticalDeviation = length(point.geodetic.SigmaHeight);
    how.position = position;
    return how;
}

void writeMeasuredPoint(
    RawWriter &records, const GnssPoint &point, const CGPSConfig &config, const CSurveyUtility &units)
{
    const double antennaHeight = units.ConvertDistance(point.antennaHeight, unit::Metre, unit::Display);
    records.WriteGnssStatistics(point.record, antennaHeight, gnssPointRecord(point, config, units));
}

std::optional<Failure> storeMeasuredPoint(
    CSvPnts &points, const GnssPoint &point, const CGPSConfig &config, const CSurveyUtility &units, PointToStore how)
{
    RawRecords records = points.raw().records();
    writeMeasuredPoint(records, point, config, units);
    return points.AddOrReplacePoint(measuredPoint(point, units, std::move(how)), records);
}
