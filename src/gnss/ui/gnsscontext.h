#pragma once

#include "gnss/base/basecontroller.h"
#include "gnss/g2.h"
#include "gnss/services/terminal.h"
#include "job/raw/rawfilestate.h"

/// All that the GNSS windows work with. The manager and its host are borrowed; the program sets the rest.
struct GnssContext {
    G2 &gnss;
    GnssHost &host;
    BaseController &base;

    /// Tolerances and profiles are the administrator's. Tells the surveyor when he is not.
    std::function<bool()> isAdministrator = [] { return true; };
    /// Name and description alone, for the receiver's log. False: cancelled.
    std::function<bool(Pnt &point)> namePoint = [](Pnt &) { return false; };
    /// Another coordinate system for the project.
    std::function<void()> chooseSystem = [] {};
    /// Measured heights are no elevations, as nothing leads from them to those of the site.
    std::function<bool()> hasEllipsoidalHeights = [] { return false; };
    /// The check of a known point, for whoever looks for it among the receiver's tasks.
    std::function<bool()> offersPointCheck = [] { return false; };
    std::function<void()> beginPointCheck = [] {};
    /// The surveyor no longer wants to be told that a base needs its position.
    std::function<void()> stopBaseNotice = [] {};
    /// Makes a known point and the position of a base over it the project's local transformation.
    std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)> tieBase
        = [](const QString &, const GeodeticPosition &) { return std::nullopt; };
    QString baseTitle = {}; // of the window that a base's questions are asked from
    struct ChosenPoint {
        PntXYZ place;
        std::optional<GnssPosition> measured;
    };
    /// From the project's point list; nothing when the surveyor leaves it.
    std::function<std::optional<ChosenPoint>()> choosePoint = [] { return std::nullopt; };
    bool isLinkPageOpen = false;
    TerminalMemory terminal = {};
};
