#pragma once

#include "gnss/base/basecheck.h"

class IniStore;

/// What a base may still send, since its connection or the program ended while it did.
struct LeftBase {
    QString profile;
    G2GivenPosition given;
    std::optional<BaseSite> site;
    std::optional<GeodeticPosition> told; // the project's later position, of which the surveyor knows
};
/// It was started with the working profile, or with one that was deleted and of which this is a copy: so a profile gets
/// another name.
bool isBaseOf(const LeftBase &left, const CGPSConfig &config);
/// The settings keep it, for the next run of the program.
void writeLeftBase(IniStore &settings, const std::optional<LeftBase> &left);
std::optional<LeftBase> readLeftBase(IniStore &settings);
