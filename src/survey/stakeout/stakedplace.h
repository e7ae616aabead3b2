#pragma once

#include "survey/stakeout/stakeline.h"

#include <QString>

class RawFields;

/// Where a stake stood beside its line. The records carry it, so that the figures of the stake can follow its point
/// when that is corrected later.
struct StakedPlace {
    PntXYZ place = {};
    double forward = undefined; ///< azimuth of the line there
    double curvature = 0; ///< of the line; above 0 it bends to the right
    double scale = 1; ///< grid lengths of one unit of station or offset
    bool isOnGround = false; ///< the scale is the project's, which may be corrected later; a road takes none
    PntXYZ hinge = {}; ///< only of slope stakes
    double reach = 0; ///< so many grid lengths along the line it runs on like that
    PntXYZ designPerScale = {0, 0, 0}; ///< so far the staked place itself moves for each 1 that the scale grows by
    double otherSlope = undefined; ///< designed where a slope stake would be in fill and not in cut, or the other way
    QString line = {}; ///< its name, where no other record of the stake has it

    /// At a bend the place may count from the leg that holds the design's station.
    static StakedPlace beside(
        const StakeLine &line, double station, const PntXYZ &place, double designStation = undefined);
    /// A comment record, and back. Nothing for any other record.
    QString comment() const;
    static std::optional<StakedPlace> read(const RawFields &record);

    /// How much farther along the line the point lies now, and its offset, which was `offset`. Nothing where the line
    /// may run otherwise.
    std::optional<StationOffset> moveTo(const PntXYZ &now, double offset) const;
    /// Of the hinge, as `offset` is that of the stake. The side slope runs square to the road.
    double hingeOffset(double offset) const;
};

/// Where a stake stood whose design elevation is that of a surface. The records carry it likewise.
struct SurfacePlace {
    PntXYZ place = {}; ///< on the surface
    QString surface = {};
    /// The points between which it lies there, by their numbers among those that the records tell; none for a surface
    /// that is not made of the project's points.
    std::vector<int> corners = {};
    QStringList kinds = {}; ///< of these points then, see StakedGround

    QString comment() const;
    static std::optional<SurfacePlace> read(const RawFields &record);
};

/// Behind "--", before each record of a stake that marks a line as a whole: "--Line:CF,ST12.000,...".
inline constexpr QLatin1StringView lineStakeMark("Line:");
/// What stands behind the mark; empty for any other record.
QByteArrayView recordOfLineStake(QByteArrayView record);

/// From what the project makes a stake's design anew, in the records likewise; empty for any other record.
QString recipeComment(const QString &recipe);
QString readRecipe(const RawFields &record);
