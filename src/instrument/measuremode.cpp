#include "instrument/measuremode.h"

#include <algorithm>
#include <iterator>

using enum MeasureMode;

namespace {

enum class Kind {
    Plain, // selected again when a method has ended
    Method, // lasts until the surveyor ends it
    Other, // with a page or a bar that handles the keys itself
};

/// Returns the kind of a mode. There is no default case, so that the compiler reports modes that are missing here.
Kind kindOf(MeasureMode mode)
{
    switch (mode) {
    case ShowOnly:
    case StoreAtOnce:
    case StorePoint:
    case DistanceOffset:
    case ManualDistance:
    case ManualShot:
    case Idle:
        return Kind::Plain;
    case MultiSet:
    case Resection:
    case AngleOffset:
    case RemoteHeight:
    case LineIntersection:
    case LineAngleOffset:
    case LineDistanceOffset:
    case LinePerpendicular:
    case Trilateration:
    case StakeOut:
    case Backsight:
    case OccupyRoom:
    case Benchmark:
    case CheckBacksight:
    case CheckShot:
    case MoveInstrument:
        return Kind::Method;
    case PlanarProjection:
    case AnglesOnly:
    case PointScanning:
    case Invert:
    case Baseline:
    case ReferenceLine:
    case GnssTopo:
    case GnssAutoRecord:
    case GnssOffset:
    case LocalizationPair:
    case BaseKnown:
    case BaseAverage:
    case BaseAverageWithPoint:
        return Kind::Other;
    }
    return Kind::Other;
}

} // namespace

bool isPlainMode(MeasureMode mode) { return kindOf(mode) == Kind::Plain; }

bool IsStoreMode(MeasureMode mode) { return kindOf(mode) == Kind::Method; }

bool makesSetup(MeasureMode mode)
{
    return mode == Backsight || mode == MultiSet || mode == Resection || mode == OccupyRoom || mode == ReferenceLine;
}

int rankInList(MeasureMode mode)
{
    constexpr MeasureMode order[] = {GnssTopo, GnssOffset, GnssAutoRecord, LocalizationPair, BaseKnown, BaseAverage,
        BaseAverageWithPoint, ShowOnly, Backsight, StorePoint, StoreAtOnce, MultiSet, Resection, CheckShot,
        CheckBacksight, AngleOffset, RemoteHeight, DistanceOffset, ManualDistance, ManualShot, LineIntersection,
        LineAngleOffset, LineDistanceOffset, LinePerpendicular, Trilateration, Benchmark, Invert, Baseline,
        PlanarProjection, PointScanning};
    return int(std::ranges::find(order, mode) - std::begin(order));
}
