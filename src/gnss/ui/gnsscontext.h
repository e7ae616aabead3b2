#pragma once

#include "gnss/base/basecontroller.h"
#include "gnss/g2.h"
#include "gnss/services/terminal.h"
#include "job/raw/rawfilestate.h"

/// What the GNSS windows work with. Borrows the receiver, the host and the base. The program sets the functions.
struct GnssContext {
    G2 &gnss;
    GnssHost &host;
    BaseController &base;

    /// Returns whether the surveyor may change tolerances and profiles. If not, tells him that only the administrator
    /// can.
    std::function<bool()> isAdministrator = [] { return true; };
    /// Lets the surveyor enter only name and code of a point, for the receiver's log. Returns false if he cancels.
    std::function<bool(Pnt &point)> namePoint = [](Pnt &) { return false; };
    /// Lets the surveyor choose another coordinate system for the project.
    std::function<void()> chooseSystem = [] {};
    /// Returns whether measured heights are ellipsoidal, because nothing relates them to the elevations of the site.
    std::function<bool()> hasEllipsoidalHeights = [] { return false; };
    /// Returns whether the check of a known point can be offered among the receiver's tasks.
    std::function<bool()> offersPointCheck = [] { return false; };
    std::function<void()> beginPointCheck = [] {};
    /// Called when the surveyor no longer wants to be told that a base needs its position.
    std::function<void()> stopBaseNotice = [] {};
    /// Computes the project's local transformation from a known point and the position of the base over it.
    std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)> tieBase
        = [](const QString &, const GeodeticPosition &) { return std::nullopt; };
    QString baseTitle = {}; // title of the window that sets up the base, for the questions that follow
    struct ChosenPoint {
        PntXYZ place;
        std::optional<GnssPosition> measured;
    };
    /// Lets the surveyor choose from the project's point list. Returns nullopt if he chooses no point.
    std::function<std::optional<ChosenPoint>()> choosePoint = [] { return std::nullopt; };
    bool isLinkPageOpen = false;
    TerminalMemory terminal = {};
};
