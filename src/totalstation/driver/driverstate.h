#pragma once

#include "foundation/geometry/cogorecords.h"
#include "totalstation/driver/outcome.h"
#include "totalstation/models/modelrecord.h"
#include "totalstation/profile/profilet2.h"
#include "totalstation/targets/target.h"

/// A reading of the electronic level. Tilts are signed degrees, undefined if they were not read.
struct T2LevelReading {
    t2::Status status = t2::Status::Good;
    double crossTilt = undefined;
    double lengthTilt = undefined;

    bool HasTilts() const { return isDefined(crossTilt) && isDefined(lengthTilt); }
};

/// The atmospheric values and options that some instruments keep themselves.
struct T2EDMConfig {
    double temperatureCelsius = 0;
    double pressureHectopascals = 0;
    double ppm = 0;
    /// The options, at indexes 6 to 13. Lower indexes are unused.
    std::array<int, 14> words{};
    enum Word { AverageCount = 6, Reticle, Plummet, Contrast, AtmosphereMode = 11, Compensator, Refraction };
};

/// The last distance and the last arrow key that a handheld distance meter has sent. `direction` is in degrees
/// clockwise.
struct T2DistoReading {
    double distanceMetres = undefined;
    double direction = undefined;
    int directionIndex = 0;
    QString deviceName;
};

namespace t2 {

enum class Lock { None, Locked, Lost };

/// The instrument's state as the driver last read or set it; windows get copies. Angles are in degrees and lengths in
/// metres. Distances do not include the prism constant that the program adds.
struct DriverState {
    ModelRecord record;
    bool isOpen = false;
    bool isConnected = false; // open, and the instrument answers
    bool isSilent = false; // a command timed out, and nothing has been received since

    // Set by the parsers
    std::optional<Status> status; // of the current command; nullopt until the measurement that it asks for has arrived
    int statusDetail = 0;
    Shot single;
    Shot tracking;
    qint64 trackingMs = 0; // time of `tracking` on the driver's clock
    bool isTrackingNew = false; // `tracking` holds a new measurement for the read-out
    T2LevelReading level;
    bool isLevelled = true; // result of the instrument's own level check
    Lock lock = Lock::None;
    std::array<QString, 6> info; // model, serial number and further lines
    int plummetPercent = -1;
    T2EDMConfig edmConfig;
    T2DistoReading disto;
    std::optional<int> newSearchMode; // to be stored in the profile, because the instrument may lack the chosen mode

    // Set when the driver switches something
    bool isLaserOn = false;
    bool isGuideLightOn = false;
    bool isAtrOn = false;
    bool isLockWanted = false;
    bool isTracking = false; // the distance to a locked prism is measured continuously
    bool isMeasureRunning = false; // the running measurement: the instrument takes one shot after another
    bool isLevelPolled = false;
    bool isSearching = false;
    bool isSteered = false; // the joystick was used and has not been stopped successfully since
    bool isPollingPaused = false;

    // Results of polling
    std::optional<Shot> live;
    std::optional<Shot> displayed; // the last shot, for the read-out
    Shot running;
    // The target last sent to a GeoCOM instrument, which applies its prism constant itself.
    std::optional<CTarget> targetOnInstrument;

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

/// The settings that the driver works with. Every request passes a current copy to it.
struct DriverSettings {
    CProfileT2 profile;
    CTarget target; // of the current sight
    double targetHeightMetres = 0;
    int edmMode = 0;
    bool isOriented = false;
    bool readsForDisplay = false; // a read-out is open, so the angles are polled while idle
    bool switchesBluetoothOff = false; // when disconnecting
    bool isDistoAwaited = false; // a window is waiting for readings of a handheld distance meter
    int lengthUnit = 1; // the project's unit, for instruments that do not report theirs

    /// Returns the metres that the program adds to a measured distance: the prism constant, or the profile's offset in
    /// reflectorless modes. 0 for GeoCOM instruments, which apply the constant themselves.
    double GetPrismOffset(const ModelRecord &model) const
    {
        if (isGeoCom(model.id))
            return 0;
        return model.IsReflectorlessEDMMode(edmMode) ? profile.PrismOffsetRL : target.GetPrismConstant() / 1000;
    }
    /// Returns the instrument's `shot` with the prism constant added and the target height set.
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

/// A message to the surveyor about something that is no failure of the current request.
struct Notice {
    QString caption;
    QString text;
};

} // namespace t2
