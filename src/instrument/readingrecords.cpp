#include "instrument/readingrecords.h"

#include "job/jobstate.h"
#include "job/raw/rawwriter.h"

namespace {

double fromMetres(double metres, const CSurveyUtility &units) { return units.fromMetres(metres); }

} // namespace

void writeReading(RawWriter &records, const JobState &job, const Pnt &point, const Reading &reading, bool isTraverse)
{
    const std::optional<Pnt> station = job.orientation.GetOccupiedPoint();
    if (reading.gnss)
        records.WriteGnssStatistics(
            point, fromMetres(reading.gnss->record.antennaHeight, job.units), reading.gnss->record);
    else if (!reading.shot || !station)
        records.WriteStorePoint(point);
    else if (isTraverse)
        records.WriteTraverse(*station, point, *reading.shot, true);
    else
        records.WriteSideshot(*station, point, *reading.shot);
}

std::optional<GnssPosition> positionOf(const Reading &reading, const CSurveyUtility &units)
{
    if (!reading.gnss)
        return std::nullopt;
    const GnssReading &gnss = *reading.gnss;
    return GnssPosition{.latitude = gnss.latitude,
        .longitude = gnss.longitude,
        .height = fromMetres(gnss.height, units),
        .northDeviation = fromMetres(gnss.record.northDeviation, units),
        .eastDeviation = fromMetres(gnss.record.eastDeviation, units),
        .verticalDeviation = fromMetres(gnss.record.verticalDeviation, units)};
}

Reading withAntennaHeight(Reading reading, double measured, double toPhaseCentre, const CSurveyUtility &units)
{
    GnssReading &gnss = *reading.gnss;
    // The antenna stays where it was, and the point below it moves.
    const double lift = gnss.record.antennaHeight - toPhaseCentre;
    gnss.record.antennaHeight = toPhaseCentre;
    gnss.record.measuredAntennaHeight = measured;
    gnss.record.height += lift;
    gnss.height += lift;
    reading.place.z += fromMetres(lift, units);
    return reading;
}
