#include "survey/localization/pointmove.h"

#include "coordsys/localtransformation.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "job/orientate.h"
#include "job/raw/recordnumbers.h"
#include "shell/report.h"
#include "text_localization.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double minRotation = 1e-5;
constexpr double minShift = 1e-6;
constexpr double minScaling = 1e-8;
constexpr double maxScale = 1e4;

bool isShift(const PntXYZ &vector)
{
    return std::max({std::abs(vector.x), std::abs(vector.y), std::abs(vector.z)}) > minShift;
}

void turnAndScale(std::vector<Pnt> &points, const PntXYZ &centre, double rotation, double scale)
{
    const LocalTransformation similarity{centre.x, centre.y, centre.x, centre.y, rotation, scale};
    for (Pnt &point : points) {
        if (isDefined(point.x + point.y))
            static_cast<PntXYZ &>(point) = TransformPoint(similarity, point);
    }
}

void shift(std::vector<Pnt> &points, const PntXYZ &vector)
{
    for (Pnt &point : points) {
        point.x += vector.x;
        point.y += vector.y;
        point.z += vector.z;
    }
}

} // namespace

bool isUsableScale(double scale) { return scale > 1 / maxScale && scale < maxScale; }

double PointMove::rotation() const
{
    return rotatesByAzimuths ? std::remainder(secondAzimuth - firstAzimuth, 360) : angle;
}

bool PointMove::hasRotation() const { return std::abs(rotation()) > minRotation; }
bool PointMove::hasTranslation() const { return translatesByPoints() || isShift(typedVector(1)); }
bool PointMove::hasScaling() const { return std::abs(1 - scale) > minScaling; }

PntXYZ PointMove::typedVector(double groundToGrid) const
{
    const PntXYZ typed{zeroIfUndefined(offset.x), zeroIfUndefined(offset.y), zeroIfUndefined(offset.z)};
    return isDefined(polarAzimuth + polarDistance) ? traversed(typed, polarAzimuth, polarDistance, groundToGrid)
                                                   : typed;
}

QStringList PointMove::description(const CSurveyUtility &units) const
{
    QStringList lines{CLoadStr(text::MoveNote)};
    const auto add = [&lines](int words, const QString &value) { lines << CLoadStr(words) + value; };
    if (!pivot.isEmpty()) {
        add(text::MoveNotePivot, pivot);
        if (rotatesByAzimuths) {
            add(text::MoveNoteFirstAzimuth, directionText(units, firstAzimuth));
            add(text::MoveNoteSecondAzimuth, directionText(units, secondAzimuth));
        } else {
            add(text::MoveNoteRotation, units.FormatAngle(angle));
        }
    }
    if (!from.isEmpty() && !to.isEmpty()) {
        add(text::MoveNoteFrom, from);
        add(text::MoveNoteTo, to);
    }
    if (const PntXYZ typed{zeroIfUndefined(offset.x), zeroIfUndefined(offset.y), zeroIfUndefined(offset.z)};
        isShift(typed)) {
        int which = 0;
        for (const int words : {text::MoveNoteFirstOffset, text::MoveNoteSecondOffset, text::MoveNoteThirdOffset}) {
            add(words,
                units.GetCoordinateLabel(which, CSurveyUtility::LongLabel, true) + u' '
                    + units.FormatCoordinate(typed, which));
            ++which;
        }
    }
    if (zeroIfUndefined(polarDistance) != 0) {
        add(text::MoveNotePolarAzimuth, directionText(units, polarAzimuth));
        add(text::MoveNotePolarDistance, units.FormatDistance(polarDistance));
    }
    if (!base.isEmpty())
        add(text::MoveNoteBase, base);
    if (!base.isEmpty())
        add(text::MoveNoteScale, QString::number(scale, 'f', QLocale::FloatingPointShortest));
    return lines;
}

std::vector<Pnt> movedPoints(
    std::vector<Pnt> points, const PointMove &move, const PointSource &project, double groundToGrid)
{
    const auto placeOf = [&](const QString &name) -> PntXYZ {
        const auto moved = std::find_if(points.begin(), points.end(), [&](const Pnt &p) { return p.name == name; });
        return moved != points.end() ? *moved : project.pointRecord(name).value_or(Pnt());
    };
    if (move.rotates())
        turnAndScale(points, placeOf(move.pivot), move.rotation(), 1);
    if (move.translatesByPoints()) {
        const PntXYZ from = placeOf(move.from);
        const PntXYZ to = placeOf(move.to);
        shift(points, {zeroIfUndefined(to.x - from.x), zeroIfUndefined(to.y - from.y), 0});
    }
    if (const PntXYZ typed = move.typedVector(groundToGrid); isShift(typed))
        shift(points, typed);
    if (move.scales())
        turnAndScale(points, placeOf(move.base), 0, move.scale);
    return points;
}
