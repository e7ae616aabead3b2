#include "survey/stakeout/stakedplace.h"

#include "job/raw/rawfields.h"

StakedPlace StakedPlace::beside(const StakeLine &line, double station, const PntXYZ &place)
{
    return {.place = place,
        .forward = line.forwardAt(station),
        .curvature = line.curvatureAt(station),
        .scale = line.scale()};
}

QString StakedPlace::comment() const
{
    const auto fixed = [](double value, int decimals) { return QString::number(toStored(value), 'f', decimals); };
    return QStringLiteral("LP,N %1,E %2,AZ%3,CV%4,SC%5,HN%6,HE%7")
        .arg(fixed(place.y, 4), fixed(place.x, 4), fixed(forward, 8), fixed(curvature, 10), fixed(scale, 10),
            fixed(hinge.y, 4), fixed(hinge.x, 4));
}

std::optional<StakedPlace> StakedPlace::read(const RawFields &record)
{
    if (!record.isComment())
        return std::nullopt;
    const RawFields fields(record.comment());
    StakedPlace read;
    const bool isPlace = fields.is("LP") && fields.number(1, "N ", read.place.y) && fields.number(2, "E ", read.place.x)
        && fields.number(3, "AZ", read.forward) && fields.number(4, "CV", read.curvature)
        && fields.number(5, "SC", read.scale) && fields.number(6, "HN", read.hinge.y)
        && fields.number(7, "HE", read.hinge.x);
    read.hinge.x = fromStored(read.hinge.x);
    read.hinge.y = fromStored(read.hinge.y);
    return isPlace && read.scale > 0 ? std::optional(read) : std::nullopt;
}

StationOffset StakedPlace::moveTo(const PntXYZ &now, double offset) const
{
    const StationOffset move = seenFrom(place, forward, now);
    const double right = offset * scale + move.offset;
    if (curvature == 0)
        return {move.station / scale, right / scale};
    // Seen from the middle of the circle on which the line runs here.
    const double ahead = curvature * move.station, inwards = 1 - curvature * right;
    return {std::atan2(ahead, inwards) / curvature / scale, (1 - std::hypot(ahead, inwards)) / curvature / scale};
}
