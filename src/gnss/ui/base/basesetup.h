#pragma once

#include "gnss/base/baseposition.h"
#include "gnss/ui/gnssdesk.h"

struct Workbench;

/// Makes a known point and a position on the earth the project's local transformation.
using TieToPoint = std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)>;

/// The steps that both ways of setting up a base end with. Each tells the surveyor when it fails.
struct BaseSetup {
    Workbench &bench;
    GnssDesk &desk;
    TieToPoint tie;

    /// The antenna's dimensions are known and the coordinate system suits the place; both may ask the surveyor.
    bool isReady(const GeodeticPosition &position);
    /// With the base's records in the same step. Nothing when the surveyor stores none.
    std::optional<Pnt> storePoint(const KnownPosition &position, const QString &title);
    /// The base's records alone; a point that it stands on stays as it is.
    bool record(const GeodeticPosition &position, const std::optional<Pnt> &point);
    /// For a base that is started again where it stands: its point has not changed.
    bool recordAgain(const BaseSite &site);
    /// Gives the profile the position and opens the page on which the base is started.
    void start(const BaseSite &site);

    /// Of a stored point; it is not whole when it cannot be converted.
    KnownPosition positionOfPoint(const QString &name) const;
    QString antennaHeightText() const;
};
