#pragma once

/// Options for the video stream of an imaging instrument. They are not sent to any instrument yet.
struct CVideoOpt {
    enum Camera { Overview = 0, OnAxis = 1 };
    static constexpr int minQuality = 2;
    static constexpr int maxQuality = 31;

    Camera camera = Overview;
    int frameRate = 5; // 3, 5 or 10 frames per second
    int quality = 15;
};
