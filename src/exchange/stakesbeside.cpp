#include "exchange/stakesbeside.h"

#include "datamodel/samecode.h"
#include "exchange/pointcells.h"
#include "foundation/somenames.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/replay/designednotes.h"
#include "units/surveyutility.h"

#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <ranges>

namespace {

/// Where the stake was to stand, as long as its point was there.
PntXYZ recordedDesign(const StakedNote &stake)
{
    PntXYZ design;
    for (const QByteArray &record : stake.records.split('\n')) {
        const RawFields fields(record);
        if (fields.is("DE") && fields.number(2, "N ", design.y) && fields.number(3, "E ", design.x))
            break;
    }
    return design;
}

} // namespace

StakesBeside stakesBeside(CSvPnts &points, const CSurveyUtility &units, const std::vector<Pnt> &coming)
{
    constexpr double reachMetres = 3, sameMetres = 0.0015;
    const double reach = units.ConvertDistance(reachMetres, unit::Metre, unit::Display),
                 same = units.ConvertDistance(sameMetres, unit::Metre, unit::Display);
    FootingNotes footing;
    if (coming.empty() || readFooting(points.raw(), footing))
        return {};
    PointCells<const Pnt *> beside(reach);
    for (const Pnt &point : coming)
        beside.add(point, &point);
    // Of a deleted point nobody knows the code.
    const auto nearestTo = [&](const PntXYZ &design, const std::optional<QString> &code) {
        std::pair<double, const Pnt *> nearest(std::numeric_limits<double>::infinity(), nullptr);
        beside.eachNear(design, [&](const Pnt *point, double away) {
            if (!code || isSameCode(point->code, *code))
                nearest = std::min(nearest, {away, point});
        });
        return nearest;
    };
    QHash<QString, DesignNote> designs;
    if (readDesigns(points, designs))
        return {};
    std::map<QString, DesignNote> found; // by points: some have many stakes
    const auto remember = [&](const CgPointQM &point, const QString &recipe) {
        const auto before = designs.constFind(point.getName());
        const bool isKnown = before != designs.cend(), isOfOther = isKnown && !PointRecipe::read(before->recipe);
        if (!isOfOther && (isKnown || !recipe.isEmpty())) // a drawing tells more
            found[point.getName()] = {inRecord(point.getName()), point.NewPnt(), recipe};
    };
    QStringList stakes;
    for (const StakedNote &stake : footing.stakedPoints()) {
        const QStringList ofStake = stake.linePoints.isEmpty() ? QStringList(stake.design) : stake.linePoints;
        const auto isOff = [&](const QString &name) {
            const CgPointQM *point = points.FindPoint(points.nameInRecords(name));
            if (point && !mayBeOfDesign(point->getRole()))
                return false;
            const PntXYZ design = point ? PntXYZ(point->NewPnt()) : recordedDesign(stake);
            const auto [away, nearest] = nearestTo(design, point ? std::optional(point->getCode()) : std::nullopt);
            if (point && nearest)
                remember(*point, away > same ? PointRecipe{inRecord(nearest->name), true}.text() : QString());
            return nearest && away > same;
        };
        const QString name = points.nameInRecords(stake.stake.isEmpty() ? stake.design : stake.stake);
        if (std::ranges::count_if(ofStake, isOff) > 0 && !name.isEmpty())
            stakes << name;
    }
    stakes.removeDuplicates();
    sortNames(stakes);
    const auto notes = std::views::values(found);
    return {stakes, {notes.begin(), notes.end()}};
}
