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

/// What typed values and points need of the program around them. The program answers with its open project and its
/// prompt box, a test with values of its own.
class SurveyContext {
public:
    virtual ~SurveyContext() = default;

    /// The project's point of exactly this name.
    virtual std::optional<Pnt> FindPoint(const QString &name) const = 0;
    virtual void ShowNotice(const SurveyNotice &notice) = 0;

    /// The current set-up, kept in step with the project's units; null when there is none.
    virtual TscStat *GetCurrentStation() { return nullptr; }

    /// The grid length of one unit on the ground.
    virtual double GetScaleFactor() const { return 1; }

    /// Coordinates grow towards south and west, so an azimuth of 0 leads south.
    virtual bool AxesPointSouth() const { return false; }

    /// Who made the device and how it is called, where the platform tells.
    virtual QString DeviceManufacturer() const { return {}; }
    virtual QString DeviceName() const { return {}; }
};
