#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <optional>

class CFigures;
class CSurveyUtility;
class CSvPnts;
struct SiteMove;

/// What gave the direction or the distance to a stake, where it was not typed: two points of the project each, whose
/// names these are. It follows them.
struct OffsetGivers {
    QStringList ofDirection = {}, ofDistance = {};
    double turn = 0; ///< from their direction, as in "5..12+90"
    double share = 1; ///< of their distance, as in "5..12/2"

    /// A direction that was typed turns with two neighbours of a list only where a third point turned with them, as the
    /// corners of a house do. One that was moved out of a row, or its neighbour, turns nothing.
    struct Third {
        QString name;
        double turn = 0; ///< as that of the two
        double distance = 0, side = 0; ///< from the first point to the third and to the second
    };
    std::optional<Third> third = {};

    /// Values that were taken between two points. The direction may have the third beside them; any other number gives
    /// none.
    static OffsetGivers of(double direction, const QStringList &ofDirection, double distance,
        const QStringList &ofDistance, const CSvPnts &points, double scale);
    QStringList points() const; ///< each once
    /// By where they lie now.
    void renew(double &direction, double &distance, const CSvPnts &points, double scale) const;

private:
    bool haveTurnedAsOne(const PntXYZ &from, const PntXYZ &to, const CSvPnts &points) const;
};

/// The ends of a side at this corner, of which a typed direction runs along, square to or half way between: it was read
/// off the plan of a building, say, and turns with that. Where the corner has no line, its neighbours of the list have
/// the next corners, and a third of them tells whether all have turned. Empty for any other direction.
QStringList sideBy(double direction, const QString &corner, const CFigures &figures, const CSvPnts &points);

/// Where a stake was to stand beside a point of the project, and how high. With the point it is the whole design of a
/// stake, wherever that lies by now.
struct PointPlace {
    double direction = 0; ///< azimuth
    double distance = 0; ///< on the ground
    std::optional<double> elevation = {}; ///< as it was typed; without it the point's own
    double above = undefined; ///< the point as that lay when it was typed, such as a sight rail over its pipe
    OffsetGivers givers = {};
    bool isForNone = false; ///< the point had no elevation when it was typed

    /// Nothing for any other recipe. The records of a stake tell its givers beside it.
    static std::optional<PointPlace> read(const QString &recipe, const QStringList &told = {});
    /// Stakes of an earlier version have no recipe: the code of their design says it in words.
    static PointPlace inWords(const QString &recordedCode, double elevation, const CSurveyUtility &units);
    QString recipe() const;
    /// The same for all that are as far to the same side, however high; empty at the point itself.
    QString side() const;
    PntXYZ beside(const PntXYZ &point, double scale) const;
    /// The point has got its first elevation since, or was corrected to about what was typed for it: from then on its
    /// own counts.
    bool isMetBy(double elevationOfPoint) const;
    /// The site was turned, and its stakes with it.
    PointPlace after(const SiteMove &move) const;
};
