#include "survey/stakeout/pointplace.h"

#include "foundation/geometry/cogocalc.h"
#include "job/notes/recordwords.h"
#include "job/notes/sitemove.h"
#include "units/surveyutility.h"

#include <QJsonDocument>
#include <QJsonObject>

std::optional<PointPlace> PointPlace::read(const QString &recipe)
{
    const QJsonObject read = QJsonDocument::fromJson(recipe.toUtf8()).object();
    const QJsonValue distance = read["besidePoint"], elevation = read["elevation"];
    if (!distance.isDouble())
        return std::nullopt;
    PointPlace place{read["azimuth"].toDouble(), distance.toDouble()};
    if (!elevation.isUndefined())
        place.elevation = elevation.toDouble(undefined);
    place.above = read["above"].toDouble(undefined);
    return place;
}

QString PointPlace::recipe() const
{
    QJsonObject written{{"besidePoint", distance}};
    if (distance != 0)
        written["azimuth"] = direction;
    if (elevation)
        written["elevation"] = isDefined(*elevation) ? QJsonValue(*elevation) : QJsonValue();
    if (isDefined(above))
        written["above"] = above;
    return QString::fromUtf8(QJsonDocument(written).toJson(QJsonDocument::Compact));
}

QString PointPlace::side() const
{
    const auto number = [](double value) { return QString::number(value, 'f', 2); }; // as the code of the design has it
    return distance == 0 ? QString() : number(distance) + u'@' + number(direction);
}

PointPlace PointPlace::inWords(const QString &recordedCode, double elevation, const CSurveyUtility &units)
{
    const auto distanceIn
        = [&units](const QString &words) { return units.RecallDistance(words, 0, 0, false, nullptr, false, false); };
    PointPlace place;
    QStringList words = recordedCode.split(QStringLiteral("; "));
    const auto tellsElevation = [&](const QString &last) {
        return last == recordWords::typedElevation
            || std::ranges::any_of(std::array{recordWords::higher, recordWords::lower},
                [&](QLatin1StringView end) { return last.endsWith(end) && distanceIn(last.chopped(end.size())); });
    };
    if (tellsElevation(words.last())) {
        place.elevation = elevation;
        words.removeLast();
    }
    const QString aside = words.isEmpty() ? QString() : words.last();
    const qsizetype at = aside.lastIndexOf(recordWords::aside);
    const auto distance = at > 0 ? distanceIn(aside.first(at)) : std::nullopt;
    const auto direction = distance
        ? units.RecallDirection(aside.sliced(at + recordWords::aside.size()), 0, 0, false, nullptr, false, false)
        : std::nullopt;
    if (direction)
        std::tie(place.direction, place.distance) = std::pair(*direction, *distance);
    return place;
}

PntXYZ PointPlace::beside(const PntXYZ &point, double scale) const
{
    PntXYZ place = distance == 0 ? point : traversed(point, direction, distance, scale);
    // A design that was corrected to what was typed for it has nothing over it any more.
    constexpr double same = 0.0006;
    const bool isOver = isDefined(above + point.z) && std::abs(point.z - elevation.value_or(point.z)) > same;
    place.z = isOver ? point.z + above : elevation.value_or(point.z);
    return place;
}

PointPlace PointPlace::after(const SiteMove &move) const
{
    PointPlace place{normang(direction + move.turn), distance * move.scale, elevation, above};
    if (place.elevation)
        *place.elevation += move.rise;
    return place;
}
