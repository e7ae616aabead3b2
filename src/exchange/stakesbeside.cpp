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
#include <optional>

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

QStringList stakesBeside(CSvPnts &points, const CSurveyUtility &units, const std::vector<Pnt> &coming)
{
    constexpr double reachMetres = 3, sameMetres = 0.0015;
    const double reach = units.ConvertDistance(reachMetres, unit::Metre, unit::Display),
                 same = units.ConvertDistance(sameMetres, unit::Metre, unit::Display);
    FootingNotes notes;
    if (coming.empty() || readFooting(points.raw(), notes))
        return {};
    PointCells<const Pnt *> beside(reach);
    for (const Pnt &point : coming)
        beside.add(point, &point);
    // Of a deleted point nobody knows the code.
    const auto distanceTo = [&](const PntXYZ &design, const std::optional<QString> &code) {
        double nearest = std::numeric_limits<double>::infinity();
        beside.eachNear(design, [&](const Pnt *point, double away) {
            if (!code || isSameCode(point->code, *code))
                nearest = std::min(nearest, away);
        });
        return nearest;
    };
    QStringList stakes;
    for (const StakedNote &stake : notes.stakedPoints()) {
        const QStringList designs = stake.linePoints.isEmpty() ? QStringList(stake.design) : stake.linePoints;
        const bool isOff = std::ranges::any_of(designs, [&](const QString &name) {
            const CgPointQM *point = points.FindPoint(points.nameInRecords(name));
            if (point && !mayBeOfDesign(point->getRole()))
                return false;
            const PntXYZ design = point ? PntXYZ(point->NewPnt()) : recordedDesign(stake);
            const double away = distanceTo(design, point ? std::optional(point->getCode()) : std::nullopt);
            return away > same && std::isfinite(away);
        });
        const QString name = points.nameInRecords(stake.stake.isEmpty() ? stake.design : stake.stake);
        if (isOff && !name.isEmpty())
            stakes << name;
    }
    stakes.removeDuplicates();
    sortNames(stakes);
    return stakes;
}
