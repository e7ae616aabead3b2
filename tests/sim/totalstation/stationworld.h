#pragma once

#include <optional>
#include <random>
#include <vector>

/// The true surroundings of a simulated total station, whatever protocol it speaks. Lengths are metres and angles
/// degrees.
struct StationWorld {
    struct Place {
        double east = 0;
        double north = 0;
        double up = 0;
    };
    struct Prism {
        Place centre;
        double constantMm = roundPrismMm; // to be added to the path of the light to get the distance to the centre
        bool isVisible = true;
    };
    struct Wall {
        Place point;
        Place normal;
    };
    /// The largest errors of each pointing at a prism and of each distance, since no real measurement repeats itself
    /// exactly.
    struct Noise {
        double seconds = 1;
        double millimetres = 1;
    };
    /// The errors on face 1 of an instrument that was not adjusted lately. They affect each pointing at a prism.
    struct Misadjustment {
        double collimationSeconds = 0;
        double indexSeconds = 0;
    };
    enum class Lock { None, Following, Lost };

    static constexpr double roundPrismMm = -34.4;
    static constexpr double prism360Mm = -11.3;
    static constexpr double beamDegrees = 0.05; // a prism further off the line of sight reflects no light
    static constexpr double fieldOfViewDegrees = 0.75; // within this angle, the instrument centres on a prism by itself
    static constexpr double compensatorDegrees = 0.15;

    Place mark{1000, 2000, 100};
    double height = 1.5; // of the tilting axis above the mark
    double circleZero = 45; // the azimuth at which the circle reads 0
    double crossTilt = 0;
    double lengthTilt = 0;
    Noise noise;
    Misadjustment misadjustment;
    std::vector<Prism> prisms;
    std::vector<Wall> walls;

    // The telescope. On face 2, the zenith angle is above 180 and the line of sight is opposite to the azimuth.
    double azimuth = 45;
    double zenith = 90;
    double azimuthPerSecond = 0;
    double zenithPerSecond = 0;
    Lock lock = Lock::None;

    /// Switches the noise off, for tests that check arithmetic or a protocol to the last digit.
    void measureExactly() { noise = {.seconds = 0, .millimetres = 0}; }

    double circle() const;
    void setCircle(double reading);
    void turnTo(double circleReading, double zenithAngle);
    void aimAt(Place place, int face = 1);
    /// Returns the end point of a sight from the instrument.
    Place placeAt(double circleReading, double zenithAngle, double slope) const;
    /// Replaces all prisms by one at the end of this sight, and aims at it.
    void sightPrism(double circleReading, double zenithAngle, double slope, double constantMm = roundPrismMm);
    /// Adds a wall at right angles to this sight, and aims at it.
    void sightWall(double circleReading, double zenithAngle, double slope);

    bool isLevel() const;
    /// Returns the length of the light's path to the prism in the beam, without any constant, or nullopt if there is
    /// none.
    std::optional<double> pathToPrism() const;
    std::optional<double> distanceToWall() const;

    struct Window {
        double circle = 0; // circle reading at the centre
        double zenith = 90;
        double width = 360;
        double height = 40;
        double nearest = 0;
        double farthest = 1e9;
    };
    Window around(double width, double height) const;
    /// Turns to the visible prism in the window that is nearest to its centre. Returns false if there is none.
    bool search(const Window &window);
    bool centreOnPrism();
    bool lockOn();
    /// Advances the time: the motors run, and a locked telescope follows its prism or loses it.
    void advance(double seconds);

private:
    Place axis() const;
    double upTo(double most) const { return std::uniform_real_distribution(-most, most)(m_random); }
    int face() const { return zenith > 180 ? 2 : 1; }
    std::optional<std::size_t> prismWithin(double degrees) const;

    std::size_t m_followed = 0;
    mutable std::minstd_rand m_random; // starts with the same seed in each world
};
