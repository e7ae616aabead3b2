#pragma once

#include "survey/stakeout/stakereport.h"

class RawWriter;
struct Pnt;

/// Behind the record of a point that was stored where a road or a drawing has its design:
/// "--PD,PN57,N 2010.0000,E 1006.0000,EL100.8000,--{...}". The point stays there when that is revised.
void writeDesignNote(RawWriter &records, const Pnt &point, const QString &recipe);

struct LeftPoint {
    QString name;
    double by = 0; ///< in plan, or in height where it is only lifted
};
/// Those that nobody has moved since, though their design lies elsewhere now.
[[nodiscard]] std::optional<Failure> readLeftPoints(
    CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left);
