#pragma once

/// A bar of round length.
struct ScaleBar {
    double length = 0;
    int decimals = 0; // that its label needs
};

/// The bar for a place that would hold this length; an empty one when there is no such length.
ScaleBar scaleBarFor(double target);
