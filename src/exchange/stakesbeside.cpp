#include "exchange/stakesbeside.h"

#include "datamodel/samecode.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/replay/designednotes.h"
#include "units/surveyutility.h"

#include <QHash>

#include <cmath>
#include <limits>
#include <optional>

namespace {

/// The new points, to be found by their places.
class Coming {
public:
    Coming(const std::vector<Pnt> &points, double reach) : m_reach(reach)
    {
        for (const Pnt &point : points) {
            if (crds_xyDefined(point))
                m_cells[cellOf(point)].push_back(&point);
        }
    }
    /// Infinite where none of this code is within reach. Of a deleted point nobody knows the code.
    double distanceTo(const PntXYZ &design, const std::optional<QString> &code) const
    {
        double nearest = std::numeric_limits<double>::infinity();
        if (!crds_xyDefined(design))
            return nearest;
        const auto [column, row] = cellOf(design);
        for (const qint64 east : {column - 1, column, column + 1}) {
            for (const qint64 north : {row - 1, row, row + 1}) {
                for (const Pnt *point : m_cells.value({east, north})) {
                    if (!code || isSameCode(point->code, *code))
                        nearest = std::min(nearest, dist(*point, design));
                }
            }
        }
        return nearest <= m_reach ? nearest : std::numeric_limits<double>::infinity();
    }

private:
    std::pair<qint64, qint64> cellOf(const PntXYZ &point) const
    {
        return {std::llround(point.x / m_reach), std::llround(point.y / m_reach)};
    }

    double m_reach;
    QHash<std::pair<qint64, qint64>, std::vector<const Pnt *>> m_cells;
};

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
    const Coming beside(coming, reach);
    QStringList stakes;
    for (const StakedNote &stake : notes.stakedPoints()) {
        const QStringList designs = stake.linePoints.isEmpty() ? QStringList(stake.design) : stake.linePoints;
        const bool isOff = std::ranges::any_of(designs, [&](const QString &name) {
            const CgPointQM *point = points.FindPoint(points.nameInRecords(name));
            if (point && !mayBeOfDesign(point->getRole()))
                return false;
            const PntXYZ design = point ? PntXYZ(point->NewPnt()) : recordedDesign(stake);
            const double away = beside.distanceTo(design, point ? std::optional(point->getCode()) : std::nullopt);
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
