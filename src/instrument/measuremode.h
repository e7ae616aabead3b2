#pragma once

/// The measuring modes, which decide what the large button of the measuring bar does. Settings files store some of the
/// numbers.
enum class MeasureMode {
    ShowOnly = 0,
    StoreAtOnce = 1,
    StorePoint = 2,
    MultiSet = 3,
    Resection = 4,
    AngleOffset = 5,
    RemoteHeight = 6,
    DistanceOffset = 7,
    ManualDistance = 8,
    ManualShot = 9,
    PlanarProjection = 10,
    LineIntersection = 11,
    LineAngleOffset = 12,
    LineDistanceOffset = 13,
    LinePerpendicular = 14,
    Trilateration = 15,
    AnglesOnly = 16,
    StakeOut = 17,
    Backsight = 18,
    OccupyRoom = 19,
    Benchmark = 21,
    CheckBacksight = 22,
    CheckShot = 23,
    MoveInstrument = 24,
    PointScanning = 25,
    Invert = 26,
    Baseline = 27,
    ReferenceLine = 28,
    GnssTopo = 29,
    GnssAutoRecord = 30,
    GnssOffset = 31,
    LocalizationPair = 32,
    BaseKnown = 33,
    BaseAverage = 34,
    BaseAverageWithPoint = 35,
    Idle = 36,
};

/// Returns whether the measuring bar returns to this mode when a method has ended.
bool isPlainMode(MeasureMode mode);
/// Returns whether the mode is a method, which other keys must not interrupt.
bool IsStoreMode(MeasureMode mode);
/// Returns whether the mode measures a new set-up.
bool makesSetup(MeasureMode mode);
/// Returns the position of a mode in the list that the surveyor chooses from.
int rankInList(MeasureMode mode);
