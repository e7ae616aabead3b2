#pragma once

#include "gnss/base/baseposition.h"
#include "gnss/ui/gnssdesk.h"

struct Workbench;

/// What both ways of setting up a base share.
struct BaseSetup {
    Workbench &bench;
    GnssDesk &desk;

    /// Asks for it if need be, before anything is entered or averaged for a position that goes with it.
    bool knowsAntenna();
    /// The antenna's dimensions are known and the coordinate system suits the place; both may ask the surveyor.
    bool isReady(const GeodeticPosition &position);
    /// False: the surveyor steps back, or was told why. The title is that of the window which asks.
    bool setUp(const BasePlace &place, const QString &title);

    /// Of a stored point; it is not whole when it cannot be converted.
    KnownPosition positionOfPoint(const QString &name) const;
    QString antennaHeightText() const;
};
