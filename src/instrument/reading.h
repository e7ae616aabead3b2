#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/raw/gnsspointrecord.h"

#include <optional>

/// What a receiver knows of a reading. Lengths are metres.
struct GnssReading {
    // Of the reading's place. After an offset they differ from those of the record, which tell where the pole stood.
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined; // above the ellipsoid
    double antennaHeight = 0; // up to the phase centre
    GnssPointRecord record = {};
};

/// One shot, one occupation, or one live epoch. Lengths are in the project's unit and angles in degrees.
struct Reading {
    /// Of the ground mark, in the project's coordinates. Undefined for angles only, and without a set-up.
    PntXYZ place = {};
    std::optional<Shot> shot = {}; // of a total station; the prism constant is in it, once
    std::optional<GnssReading> gnss = {};

    // Where the instrument knows them
    double accuracy = undefined; // horizontal
    double speed = undefined; // metres a second
    double course = undefined;
    bool isCoarse = false; // a receiver's solution is poorer than its tolerances ask for

    // Where the surveyor named the point before it was measured
    QString name = {};
    QString code = {};
};

/// What a tool asks an instrument to measure.
struct Want {
    enum Quantity {
        Place, // any instrument gives it; a total station must be set up
        AnglesAndDistance, // a total station's shot
        AnglesOnly,
    };
    enum Sight { Foresight, Backsight };
    /// The least that serves, where the surveyor types what he has read.
    enum MinimumEntry { Distance, ZenithAngle, CircleReading };

    Quantity quantity = Place;
    Sight sight = Foresight; // chooses target and EDM mode
    MinimumEntry least = Distance;
    bool needsSetup = false; // also for a shot; a place always does
    bool isSeries = false; // one reading after the other, as the instrument's profile says, until it is cancelled
    bool isForStaking = false; // a receiver must then check its real-time tolerances
    bool isForScan = false; // one of very many: what was asked before the first is not asked again
    QString acceptCaption = {}; // of the button that ends an occupation; "Store" when empty
    QString title = {}; // over an occupation; the next point's name when empty
};
