#include "instrument/measuremode.h"

#include <algorithm>
#include <iterator>

using enum MeasureMode;

bool isPlainMode(MeasureMode mode)
{
    constexpr MeasureMode plain[]
        = {ShowOnly, StoreChecked, StorePoint, DistanceOffset, ManualDistance, ManualShot, Idle};
    return std::ranges::count(plain, mode) > 0;
}

bool IsStoreMode(MeasureMode mode)
{
    return mode >= MultiSet && mode <= MoveInstrument && !isPlainMode(mode) && mode != PlanarProjection
        && mode != AnglesOnly;
}

bool makesSetup(MeasureMode mode)
{
    return mode == Backsight || mode == MultiSet || mode == Resection || mode == OccupyRoom || mode == ReferenceLine;
}

int rankInList(MeasureMode mode)
{
    constexpr MeasureMode order[] = {GnssTopo, GnssOffset, GnssAutoRecord, LocalizationPair, BaseKnown, BaseAverage,
        BaseAverageWithPoint, ShowOnly, Backsight, StorePoint, StoreChecked, MultiSet, Resection, CheckShot,
        CheckBacksight, AngleOffset, RemoteHeight, DistanceOffset, ManualDistance, ManualShot, LineIntersection,
        LineAngleOffset, LineDistanceOffset, LinePerpendicular, Trilateration, Benchmark, Invert, Baseline,
        PlanarProjection, PointScanning};
    return int(std::ranges::find(order, mode) - std::begin(order));
}
