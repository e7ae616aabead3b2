#pragma once

#include "totalstation/driver/driverstate.h"
#include <QPoint>

class T2;

/// Computes the bubbles and texts of the electronic level, and whether the instrument is level. The x axis shows the
/// length tilt, the y axis the cross tilt.
class CLevelBubbleLogic {
public:
    struct Display {
        double circleRange = 0.15; // degrees at which the round bubble reaches the rim
        double vialFactor = 1.0 / 15;
        int circleRadius = 45; // pixels
        int vialDivision = 5;
        bool roundsToHalfSeconds = true;
    };
    /// The positions of the bubbles, in pixels from the centre.
    struct Bubbles {
        QPoint circle;
        QPoint vials;
    };

    void SetDisplay(const Display &display) { m_display = display; }
    void SetInverted(bool on) { m_isInverted = on; }
    bool GetInverted() const { return m_isInverted; }

    void ReadLevel(const T2LevelReading &reading) { m_reading = reading; }
    bool IsValid() const { return m_reading.HasTilts(); }
    bool HasLevelData() const { return IsValid() && m_reading.status != t2::Status::NotLevel; }

    /// Returns nullopt if a tilt is missing.
    std::optional<Bubbles> ComputeBubble(int secondsPerDivision) const;
    bool CheckTolerance(double minutes);
    bool IsOutOfToleranceX() const { return m_isOutX; }
    bool IsOutOfToleranceY() const { return m_isOutY; }
    /// Returns the tilts along x and along y as texts, or for both the reason why they are missing.
    std::pair<QString, QString> GetTiltTexts() const;
    QString FormatTilt(double degrees) const;

    /// Takes over the station's last tilts. Returns why the instrument is not level within the profile's tolerance;
    /// nullopt if it is, or if the model has no level.
    [[nodiscard]] std::optional<Failure> Update(const T2 &station);

private:
    T2LevelReading m_reading;
    Display m_display;
    bool m_isInverted = false;
    bool m_isOutX = false;
    bool m_isOutY = false;
};
