#pragma once

#include "totalstation/models/modelids.h"
#include <QByteArray>
#include <QList>
#include <QString>
#include <array>
#include <vector>

namespace t2 {

enum class Family {
    None,
    GeoCom,
    Gsi,
    Gsi8,
    Disto,
    Robotic,
    NonRobotic,
    Set,
    Srx,
    SetBasic,
    Robot5600,
    Plain5600,
    Basic,
    Trigger,
    Series,
    Elta,
    Impulse,
    Nts,
    Rts,
};

/// One thing that a model can be told to do, with the command for it.
struct Slot {
    enum Use {
        Off, // not available; an answer of the instrument may switch it on, and then uses `text`
        Send,
        // Available without a fixed text to send: the command is composed, or the instrument sends the data by itself.
        Unsent,
    };
    Use use = Off;
    QByteArray text;
    int timeoutSeconds = 0; // 0: the model's default
    bool isResent = false; // repeated until the answer arrives
    double delaySeconds = 0;
    // Only in init and secondPortInit
    int settleSeconds = 0;
    int attempts = 0;
    int breakSeconds = 0;

    bool exists() const { return use != Off; }
    bool isSent() const { return use == Send; }
    void set(const QByteArray &newText, Use newUse = Send)
    {
        text = newText;
        use = newUse;
    }
};

struct EDMEntry {
    QString name;
    QString shortName;
    Slot command; // Slot::Unsent marks a tracking mode
    bool isReflectorless = false;
};

/// The commands and properties of an instrument model. Each connection works on a copy, which the instrument's answers
/// may change.
struct ModelRecord {
    static constexpr int edmModeCount = 15;

    ModelId id = model::None;
    QString name;
    Family family = Family::None;
    int baud = 9600;
    int dataBits = 8;
    int stopBits = 1;
    int parity = 0;
    int framing = 2;
    char separator = 0; // ends each part of a command; 0: commands are not split
    QByteArray terminators;
    int timeoutSeconds = 1;
    int retries = 0;

    Slot init, secondPortInit, afterConnect, secondPortStart, exit, secondPortExit, info;
    Slot levelCheck, levelRead, levelStart, levelStop;
    Slot angles, beforeDistance, distance, afterDistance, completeObservation;
    Slot laserOff, laserOn, guideLightOff, guideLight1, guideLight2, guideLight3;
    Slot search, searchEnd, secondPortSearch, secondPortSearchEnd;
    Slot lockOff, lockOn, status, atrOff, atrOn, lockQuery, fineAdjust, turn, setAngle;
    Slot continuousStop, continuousStart, continuousRead, edmRead, prismEDM, reflectorlessEDM;
    Slot prismConstant; // zeroes the instrument's own constant
    std::array<EDMEntry, edmModeCount> edm;

    int searchModes = 0;
    bool isDistanceOnly = false;
    bool hasJoystick = false;
    bool hasCamera = false;
    bool hasPlummetControl = false;
    bool showsLevelInToolbar = false;
    bool sendsEDMModeEveryTime = false;
    bool zeroesConstantOnlyAtConnect = false;
    bool hasConstantInNote = false;

    bool IsMotorised() const { return turn.exists(); }
    bool CanSetHorizontalAngle() const { return setAngle.exists(); }
    bool CanSearch() const { return search.exists(); }
    bool SupportsSearchMode(int mode) const { return (searchModes & mode) != 0; }
    bool HasATR() const { return atrOn.exists() || atrOff.exists() || fineAdjust.exists(); }
    bool HasLaserPointer() const { return laserOn.exists() || laserOff.exists(); }
    bool HasEGL() const;
    bool HasContinuousMeasure() const { return continuousStart.exists() || continuousStop.exists(); }
    bool HasInstrumentInfo() const { return info.isSent(); }
    bool HasJoystick() const { return hasJoystick; }
    bool HasCameraSettings() const { return hasCamera; }
    bool HasLevel() const { return levelRead.exists(); }
    bool HasLevelCheck() const { return levelCheck.exists(); }
    bool HasPlummetControl() const { return hasPlummetControl; }
    bool IsRangefinder() const { return isDistanceOnly; }
    /// Returns whether the instrument reports the unit of its distances. If not, they are taken to be in the project's
    /// unit.
    bool reportsUnit() const;
    bool HasRunningMeasurement() const { return isGeoComRobot(id) || id == model::Srx || id == model::Disto3D; }
    int GetPlummetIntensityMax() const { return isGeoCom(id) ? 100 : -1; }
    int GetMeasureTimeOut() const;
    /// Returns the slot for a brightness of 1 to 3; for any other level, the one that switches the guide light off.
    const Slot &guideLight(int level) const;
    void removeGuideLight();

    /// Returns nullptr if the model does not offer `mode`, also for an invalid number.
    const EDMEntry *edmMode(int mode) const;
    QString GetEDMModeName(int mode) const;
    QString GetEDMModeShortName(int mode) const;
    static bool IsValidEDMMode(int mode) { return mode >= 0 && mode < edmModeCount; }
    bool IsTrackingEDMMode(int mode) const;
    bool IsReflectorlessEDMMode(int mode) const;
    bool IsTapeEDMMode(int mode) const;
    /// Returns whether shots in this mode also serve as live readings, although the instrument does not track.
    bool IsPolledEDMMode(int mode) const;
    bool HasReflectorlessEDMMode() const;
    /// Returns the numbers of the EDM modes to choose from. The list ends before the first mode that the model does not
    /// offer.
    QList<int> listEDMModes(bool withPrism = true, bool withReflectorless = true) const;
};

/// Returns all models, in the order of resources/totalstation/models.tsv.
const QList<ModelRecord> &modelTable();
/// Returns nullptr if no model has this id.
const ModelRecord *findModel(ModelId id);
QString GetModelName(ModelId id);
QString GetMakeName(ModelId id);
/// Returns the makes, as ids without a model, in the order in which they are offered.
std::vector<ModelId> makes();

inline constexpr ModelId noFurtherModel = 0xFFFFFFFF;
/// Returns the next larger id of the same make, or noFurtherModel.
ModelId GetNextModelId(ModelId id);

} // namespace t2
