#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>
#include <optional>

struct TscStat;

/// A notice with one button.
struct SurveyNotice {
    QString title;
    QString message;
    QString helpPage; // empty for none
};

/// What typed values and points need from the program around them: the open project and a way to show notices. Tests
/// provide their own.
class SurveyContext {
public:
    virtual ~SurveyContext() = default;

    /// Returns the project's point with exactly this name, or nullopt.
    virtual std::optional<Pnt> FindPoint(const QString &name) const = 0;
    virtual void ShowNotice(const SurveyNotice &notice) = 0;

    /// Returns the current set-up, whose angle formats follow the project's units; nullptr if there is none.
    virtual TscStat *GetCurrentStation() { return nullptr; }

    /// Returns the length on the grid of one unit on the ground.
    virtual double GetScaleFactor() const { return 1; }

    /// Returns whether coordinates grow towards south and west, so that an azimuth of 0 leads south.
    virtual bool AxesPointSouth() const { return false; }

    /// Returns the manufacturer of the device, DeviceName() its model; empty if the platform does not tell them.
    virtual QString DeviceManufacturer() const { return {}; }
    virtual QString DeviceName() const { return {}; }
};
