#pragma once

#include "gnss/drivers/g2base.h"
#include "project/baserecords.h"

#include <QDate>

#include <map>

class IniStore;

/// Where the base stands: known by its project, its point and its place.
struct BasePlace {
    enum Origin {
        Known, ///< a position on the earth
        Averaged, ///< reckoned down from its antenna, so a wrong height moves the mark
        OnGrid, ///< given in the project's coordinates, typed or those of its point, so it follows them
    };
    GeodeticPosition mark = {}; ///< its height in metres
    Origin origin = Known;
    std::optional<Pnt> point = {}; ///< as it was when the base got this place
    std::optional<PntXYZ> typed = {}; ///< OnGrid without a point
    QString tiedTo = {}; ///< the known point over which an averaged base stands; the site is to fit it

    // The course sees to these.
    QString project = {}; ///< its folder
    QDate day = {}; ///< on which it was set up
    bool isAverage = false; ///< the mark has the place of one average, perhaps an earlier one
    double antennaHeight = undefined; ///< as the project's records have it, to the phase centre, metres
    bool isElevation = false; ///< without a geoid it was told its elevation in place of its height
    /// What a project's records say of it, and what they are still to say, since another one was open.
    struct Said {
        BaseReference last = {};
        std::vector<BaseWord> owed = {}; ///< two at most
    };
    std::map<QString, Said> projects = {}; ///< by their folders; all that have heard it
    std::optional<GeodeticPosition> declined = {}; ///< the project's later position, which it does not follow
};

/// What the settings keep of a base for the next run of the program.
struct KeptBase {
    QString profile = {}; ///< of its receiver
    std::optional<BasePlace> place = {};
    std::optional<G2GivenPosition> sent = {}; ///< what it may still send
    std::optional<double> toldOff = {}; ///< by how much that is off, as the surveyor was told; metres
};
void writeBase(IniStore &settings, const KeptBase &base);
KeptBase readBase(IniStore &settings);
