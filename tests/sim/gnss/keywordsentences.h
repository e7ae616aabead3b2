#pragma once

#include "receiverworld.h"
#include <cmath>

/// Returns latitude and longitude in the form of sentences: "ddmm.mmmmmmmm,N,dddmm.mmmmmmmm,W".
inline QString sentencePlace(const WorldPlace &place)
{
    const auto angle = [](double degrees, int width, const char *letters) {
        const double size = std::abs(degrees);
        return QString::asprintf("%0*d%011.8f,%c", width, int(size), (size - int(size)) * 60, letters[degrees < 0]);
    };
    return angle(place.latitude, 2, "NS") + ',' + angle(place.longitude, 3, "EW");
}

inline QString sentenceTime(const ReceiverWorld &world) { return world.utc.toString("hhmmss") + ".00"; }
