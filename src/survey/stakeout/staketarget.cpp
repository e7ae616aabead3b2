#include "survey/stakeout/staketarget.h"

#include "foundation/text.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

#include <cmath>

QString heightWords(double ofPoint, double elevation, const CSurveyUtility &units)
{
    if (!isDefined(elevation) || units.FormatDistance(elevation) == units.FormatDistance(ofPoint))
        return {};
    if (!isDefined(ofPoint))
        return CLoadStr(text::StkTypedElevation);
    return CLoadStr(elevation > ofPoint ? text::StkHigher : text::StkLower)
        .arg(units.FormatDistance(std::abs(elevation - ofPoint)));
}

QString offsetWords(const PointOffset &offset, const CSurveyUtility &units)
{
    // "90°" in place of "90°00'00\"".
    const QString direction = units.FormatAngle(units.ApplyDirectionType(offset.direction), true)
                                  .replace(QStringLiteral("°00'00\""), QStringLiteral("°"));
    return CLoadStr(text::StkAside).arg(units.FormatDistance(offset.distance), direction);
}

StakeTarget StakeTarget::ofPoint(const Pnt &design)
{
    return {.design = design, .recipe = design.name.isEmpty() ? QString() : PointPlace().recipe()};
}

StakeTarget StakeTarget::besidePoint(
    const Pnt &point, const PointPlace &place, const CSurveyUtility &units, double scale)
{
    StakeTarget target = ofPoint(point);
    static_cast<PntXYZ &>(target.design) = place.beside(point, scale);
    QStringList words{point.code};
    if (place.distance != 0)
        words << offsetWords({place.direction, place.distance}, units);
    words << heightWords(point.z, target.design.z, units);
    words.removeAll(QString());
    target.design.code = words.join(QStringLiteral(", "));
    if (!target.design.IsNear(point, 1e-7))
        std::tie(target.design.id, target.besideId) = std::pair(0, point.id);
    PointPlace told = place;
    if (place.elevation && isDefined(*place.elevation + point.z))
        told.above = *place.elevation - point.z;
    if (place.distance == 0)
        told.givers = {};
    if (!point.name.isEmpty())
        target.recipe = told.recipe();
    if (const QStringList givers = told.givers.points(); !givers.isEmpty())
        target.linePoints = [givers](double) { return givers; };
    return target;
}

std::optional<StakeTarget> StakeTarget::onLine(const StakeLine &line, double station, double offset)
{
    const auto place = line.PointAtStation(station, offset);
    if (!place)
        return std::nullopt;
    return StakeTarget{.design = Pnt(*place), .line = line, .station = station, .offset = offset};
}

StakeTarget StakeTarget::ofLine(const StakeLine &line) { return {.kind = Line, .line = line}; }

StakeTarget StakeTarget::ofSlope(const StakeLine &line, double station, const SlopeDesign &slope)
{
    return {.kind = Line,
        .line = line,
        .station = station,
        .offset = line.offsetAt(station, slope.hinge),
        .slope = slope,
        .isRoad = true};
}

StakeTarget StakeTarget::ofSurface(const QString &name, ElevationAt elevationAt)
{
    return {.kind = Surface, .surface = std::move(elevationAt), .surfaceName = name};
}

StakeTarget StakeTarget::ofElevation(double elevation, const QString &point, double above)
{
    StakeTarget target{.kind = Elevation, .design = Pnt(undefined, undefined, elevation)};
    if (point.isEmpty())
        return target;
    target.linePoints = [point](double) { return QStringList(point); };
    target.recipe = (above == 0 ? PointPlace() : PointPlace{.elevation = elevation, .above = above}).recipe();
    return target;
}
