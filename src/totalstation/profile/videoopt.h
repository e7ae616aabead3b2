#pragma once

/// How an imaging instrument would stream its pictures. No instrument is sent these yet.
struct CVideoOpt {
    enum Camera { Overview = 0, OnAxis = 1 };
    static constexpr int lowestQuality = 2;
    static constexpr int highestQuality = 31;

    Camera camera = Overview;
    int frameRate = 5; // 3, 5 or 10 a second
    int quality = 15;
};
