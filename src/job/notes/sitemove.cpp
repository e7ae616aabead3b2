#include "job/notes/sitemove.h"

#include "foundation/geometry/cogocalc.h"

#include <QStringList>

#include <algorithm>
#include <cmath>

static const QString byLengths = QStringLiteral("GL");

PntXYZ SiteMove::placeAfter(const PntXYZ &place) const
{
    if (!crds_xyDefined(place) || !crds_xyDefined(from))
        return place;
    PntXYZ moved = dist(from, place) > 0 ? traversed(to, azm(from, place) + turn, dist(from, place), scale) : to;
    moved.z = place.z + rise;
    return moved;
}

QString SiteMove::text() const
{
    const auto number = [](double value) { return QString::number(value, 'g', 12); };
    QStringList fields{number(turn), number(scale), number(rise)};
    for (const double coordinate :
        crds_xyDefined(from) ? std::vector{from.x, from.y, to.x, to.y} : std::vector<double>())
        fields << QString::number(coordinate, 'f', 5);
    if (lengths != None)
        fields << byLengths + QString::number(lengths);
    return fields.join(u',');
}

std::optional<SiteMove> SiteMove::fromText(const QString &text)
{
    QStringList fields = text.split(u',');
    const int lengths = fields.last().startsWith(byLengths) ? fields.takeLast().sliced(byLengths.size()).toInt() : None;
    const bool hasPlaces = fields.size() == 7;
    if (fields.size() != 3 && !hasPlaces)
        return std::nullopt;
    bool areNumbers = true;
    const auto number = [&](int field) {
        bool isNumber = false;
        const double value = fields[field].toDouble(&isNumber);
        areNumbers = areNumbers && isNumber && std::isfinite(value);
        return value;
    };
    SiteMove move{.turn = number(0),
        .scale = number(1),
        .rise = number(2),
        .lengths = Lengths(std::clamp<int>(lengths, None, OfShift))};
    if (hasPlaces) {
        move.from = {number(3), number(4)};
        move.to = {number(5), number(6)};
    }
    return areNumbers && move.scale > 0 ? std::optional(move) : std::nullopt;
}
