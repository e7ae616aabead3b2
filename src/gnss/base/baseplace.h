#pragma once

#include "gnss/drivers/g2base.h"
#include "project/baserecords.h"

class IniStore;

/// Where the base stands.
struct BasePlace {
    enum Origin {
        Known, ///< a position on the earth
        Averaged, ///< reckoned down from its antenna, so a wrong height moves the mark
        OnGrid, ///< given in the project's coordinates, typed or those of its point
    };
    GeodeticPosition mark = {}; ///< its height in metres
    Origin origin = Known;
    QString point = {}; ///< of the project, that it stands on; empty for none
    QString tiedTo = {}; ///< the known point over which an averaged base stands; the site is to fit it

    // The course sees to these.
    QString project = {}; ///< its folder
    double antennaHeight = undefined; ///< as the project's records have it, to the phase centre, metres
    BaseReference said = {}; ///< what they say of it
};

/// What the settings keep of a base for the next run of the program.
struct KeptBase {
    QString profile = {}; ///< of its receiver
    std::optional<BasePlace> place = {};
    std::optional<G2GivenPosition> sent = {}; ///< what it may still send
};
void writeBase(IniStore &settings, const KeptBase &base);
KeptBase readBase(IniStore &settings);
