#pragma once

#include "gnss/profile/g2config.h"

struct G2DataLBandConfig;

/// A value that no page has, because it is agreed once with a maker or a service. It is asked for where it is needed.
struct MissingValue {
    QString title;
    QString question;
    QString *value = nullptr;
    bool isSecret = false;
};

/// What the working profile's correction link lacks; after it could not be set up, also what may be wrong.
std::vector<MissingValue> missingForLink(CGPSConfig &config, bool hasFailed);
/// What a correction service lacks with these settings; after it could not be set up, also what may be wrong.
std::vector<MissingValue> missingForService(CGPSConfig &config, const G2DataLBandConfig &settings, bool hasFailed);
/// The path of the maker's program, unless there is one.
std::vector<MissingValue> missingForUtility(CGPSConfig &config);
