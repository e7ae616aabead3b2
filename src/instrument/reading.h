#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/raw/gnsspointrecord.h"

#include <optional>

/// The part of a reading that only receivers have. Lengths are in metres.
struct GnssReading {
    // The position of the reading's place. After an offset it differs from that in the record, which is where the pole
    // stood.
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined; // above the ellipsoid
    GnssPointRecord record = {};
};

/// A shot, an occupation or a live epoch. Lengths are in the project's unit and angles in degrees.
struct Reading {
    /// The ground mark in the project's coordinates. Undefined for angles only, and without a set-up.
    PntXYZ place = {};
    std::optional<Shot> shot = {}; // from a total station; includes the prism constant
    std::optional<GnssReading> gnss = {};

    // Only if the instrument reports them
    double accuracy = undefined; // horizontal
    double speed = undefined; // metres a second
    double course = undefined;
    bool isCoarse = false; // a receiver's solution does not reach its tolerances

    // Only if the surveyor named the point before measuring it
    QString name = {};
    QString code = {};
};

/// What a tool asks an instrument to measure.
struct Want {
    enum Quantity {
        Place, // coordinates, from any instrument; a total station must be set up
        AnglesAndDistance, // a total station's shot
        AnglesOnly,
    };
    enum Sight { Foresight, Backsight };
    /// What a shot must contain at least if the surveyor types it: all values, both angles, or only the circle reading.
    enum MinimumEntry { Distance, ZenithAngle, CircleReading };

    Quantity quantity = Place;
    Sight sight = Foresight; // determines the target and the EDM mode
    MinimumEntry least = Distance;
    bool needsSetup = false; // for a shot, too; a place always needs a set-up
    // One reading after another, at the intervals of the instrument's profile, until the measurement is cancelled.
    bool isSeries = false;
    bool isForStaking = false; // a receiver then checks its real-time tolerances
    bool isForScan = false; // one of very many shots, for which questions are not repeated
    QString acceptCaption = {}; // caption of the button that ends an occupation; "Store" if empty
    QString title = {}; // title of an occupation; the next point's name if empty
};
