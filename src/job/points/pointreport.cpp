#include "job/points/pointreport.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "text_job_ui.h"
#include "units/shownunits.h"

#include <cmath>

namespace {

QString line(const QString &label, const QString &value) { return label.leftJustified(22) + value + QLatin1Char('\n'); }
QString line(int label, const QString &value) { return line(CLoadStr(label), value); }

QString coordinateLines(const PntXYZ &point, const CSurveyUtility &units)
{
    QString text;
    for (int which = 0; which < 3; ++which)
        text += line(units.GetCoordinateLabel(which), units.FormatCoordinate(point, which));
    return text;
}

} // namespace

ShownLength shownLength(double length, const CSurveyUtility &units)
{
    QString number = units.FormatDistance(length);
    const QString unit = lengthUnitName(units.GetDistanceUnits());
    if (unit.isEmpty())
        return {number, {}};
    while (!number.isEmpty() && !number.back().isDigit())
        number.chop(1);
    return {number, unit};
}

QString describeObservation(const Shot &shot, const PntXYZ &point, const CSurveyUtility &units)
{
    return line(text::InfoHorizontalAngle, units.FormatAngle(shot.horizontal))
        + line(text::InfoVerticalAngle, units.FormatAngle(shot.zenith))
        + line(text::InfoSlopeDistance, units.FormatDistance(shot.slope))
        + line(text::InfoHorizontalDistance, units.FormatDistance(hdist(shot)))
        + line(text::InfoVerticalDifference, units.FormatDistance(vdist(shot))) + QLatin1Char('\n')
        + coordinateLines(point, units);
}

QString describePosition(const GnssPointRecord &position, const PntXYZ &point, const CSurveyUtility &units)
{
    const auto length = [&](double metres) { return units.FormatDistance(metres, false, unit::Metre, unit::Display); };
    const auto plain = [](double value) { return QString::number(value, 'f', 2); };
    const GnssPointRecord::RealTime live = position.realTime.value_or(GnssPointRecord::RealTime());
    return line(text::InfoLatitude, units.FormatAngle(position.latitude, false, unit::Degrees, unit::Latitude))
        + line(text::InfoLongitude, units.FormatAngle(position.longitude, false, unit::Degrees, unit::Longitude))
        + line(text::InfoHeight, length(position.height)) + QLatin1Char('\n') + coordinateLines(point, units)
        + QLatin1Char('\n') + line(text::InfoNorthPrecision, length(position.northDeviation))
        + line(text::InfoEastPrecision, length(position.eastDeviation))
        + line(text::InfoHeightPrecision, length(position.verticalDeviation)) + line(text::InfoSolution, live.solution)
        + line(text::InfoSatellites, QString::number(position.satellites))
        + line(text::InfoEpochs, QString::number(live.epochs)) + line(text::InfoPdop, plain(live.pdopMax))
        + line(text::InfoHdop, plain(position.hdop)) + line(text::InfoVdop, plain(position.vdop));
}
