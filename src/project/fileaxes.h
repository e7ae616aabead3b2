#pragma once

#include "kit/scene/geometry3d.h"

/// How a file counts where nothing in it says so. Land registries write coordinates that grow towards south and west as
/// positive numbers, and some have the northing first.
struct FileAxes {
    bool isExchanged = false; ///< northing and easting
    bool hasOtherSigns = false; ///< both of them

    bool operator==(const FileAxes &) const = default;

    scene::Point inProject(const scene::Point &written) const
    {
        const double sign = hasOtherSigns ? -1 : 1;
        return {sign * (isExchanged ? written.y : written.x), sign * (isExchanged ? written.x : written.y), written.z};
    }
    scene::Box inProject(const scene::Box &written) const
    {
        scene::Box area;
        area.add(inProject(written.low));
        area.add(inProject(written.high));
        return area;
    }
};
