#pragma once

#include "foundation/geometry/cogorecords.h"
#include "totalstation/driver/outcome.h"
#include "totalstation/models/modelrecord.h"
#include "totalstation/profile/profilet2.h"
#include "totalstation/targets/target.h"

/// Degrees, with their signs.
struct T2LevelReading {
    t2::Status status = t2::Status::Good;
    double crossTilt = undefined;
    double lengthTilt = undefined;

    bool HasTilts() const { return isDefined(crossTilt) && isDefined(lengthTilt); }
};

/// The atmosphere and the options that some instruments keep themselves.
struct T2EDMConfig {
    double temperatureCelsius = 0;
    double pressureHectopascals = 0;
    double ppm = 0;
    /// By the number that the instrument's block has for them, from 6 to 13; those below are the three above.
    std::array<int, 14> words{};
    enum Word { AverageCount = 6, Reticle, Plummet, Contrast, AtmosphereMode = 11, Compensator, Refraction };
};

/// What a distance meter sent by itself.
struct T2DistoReading {
    double distanceMetres = undefined;
    double direction = undefined;
    int directionIndex = 0;
    QString deviceName;
};

namespace t2 {

enum class Lock { None, Locked, Lost };

/// What the driver knows of its instrument; windows get copies. Degrees and metres, and distances as the instrument
/// reported them.
struct DriverState {
    ModelRecord record;
    bool isOpen = false;
    bool isConnected = false; // open and talking
    bool isSilent = false; // since a command that it did not answer

    // What parsers write
    std::optional<Status> status; // of the waiting command; none while what it awaits has not come
    int statusDetail = 0;
    Shot single;
    Shot tracking;
    qint64 trackingMs = 0; // when it came
    bool isTrackingNew = false; // the read-out is to take it
    T2LevelReading level;
    bool isLevelled = true; // by the instrument's own check
    Lock lock = Lock::None;
    std::array<QString, 6> info; // model, serial number and further lines
    int plummetPercent = -1;
    T2EDMConfig edmConfig;
    T2DistoReading disto;
    std::optional<int> newSearchMode; // for the profile, because the instrument lacks the chosen one

    // What was switched
    bool isLaserOn = false;
    bool isGuideLightOn = false;
    bool isAtrOn = false;
    bool isLockWanted = false;
    bool isTracking = false; // the distance to a locked prism is measured continuously
    bool isMeasureRunning = false; // one reflectorless shot follows the other
    bool isLevelPolled = false;
    bool isSearching = false;
    bool isSteered = false; // the joystick moves the telescope, or its stop was not taken
    bool isPollingPaused = false;

    // What polling found
    std::optional<Shot> live; // of the tracked prism: complete, fresh and locked
    std::optional<Shot> displayed; // for the read-out
    Shot running;
    std::optional<CTarget> targetOnInstrument; // whose constant a GeoCOM instrument applies now

    void track(const Shot &shot, qint64 nowMs, bool isNew)
    {
        tracking = shot;
        trackingMs = nowMs;
        isTrackingNew |= isNew;
    }
    bool appliesConstantOf(const CTarget &target) const
    {
        return targetOnInstrument && targetOnInstrument->GetPrismConstant() == target.GetPrismConstant();
    }
};

/// What the surveyor has chosen. Every request brings the driver a copy.
struct DriverSettings {
    CProfileT2 profile;
    CTarget target; // of the present sight
    double targetHeightMetres = 0;
    int edmMode = 0;
    bool isOriented = false;
    bool readsForDisplay = false; // a read-out is shown, so the idle instrument is asked for its angles
    bool switchesBluetoothOff = false; // when disconnecting
    bool isDistoAwaited = false; // a window takes the readings of a distance meter
    int lengthUnit = 1; // the project's, for instruments that do not name theirs

    /// What the program adds to a distance.
    double GetPrismOffset(const ModelRecord &model) const
    {
        if (isGeoCom(model.id))
            return 0;
        return model.IsReflectorlessEDMMode(edmMode) ? profile.PrismOffsetRL : target.GetPrismConstant() / 1000;
    }
    /// The instrument's shot with the prism constant, once, and the target's height.
    Shot completed(Shot shot, const ModelRecord &model) const
    {
        shot.slope += GetPrismOffset(model);
        shot.targetHeight = targetHeightMetres;
        return shot;
    }
};

enum class MeasureKind { AnglesAndDistance = 1, AnglesOnly = 2 };
enum class SearchKind { Search, LockFirst, WithoutLock };
enum class LevelKind { StartPolling = 1, StopPolling = 2, Check = 3 };
enum class Direction { None, Left, Up, Right, Down };

/// Something that the surveyor should know, although nothing failed.
struct Notice {
    QString caption;
    QString text;
};

} // namespace t2
