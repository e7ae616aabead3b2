#pragma once

#include "link/instrumentthread.h"
#include "totalstation/driver/driver.h"
#include "totalstation/profile/profilelist.h"
#include "totalstation/profile/videoopt.h"
#include "totalstation/targets/targetcollection.h"
#include <QHash>
#include <QObject>

/// The result of a request to the total station.
struct T2Result {
    t2::Outcome error;
    QString message = {}; // for the surveyor; empty after success and after a cancel
    Shot shot = {}; // of a measurement: degrees and metres, prism constant included

    bool isGood() const { return !error; }
    bool isCancelled() const { return error && error->status == t2::Status::Cancelled; }
    t2::Question question() const { return error ? error->question : t2::Question::None; }
};

/// The total station as the window's thread uses it: its profiles, its targets, and requests to its driver. A request
/// returns its number at once; `done` is called later, exactly once, after state() was updated. Angles are in degrees,
/// lengths in metres.
class T2 : public QObject {
    Q_OBJECT

public:
    using Done = std::function<void(const T2Result &)>;
    enum Sight { Foresight = 1, Backsight = 2, OtherSight = 3 };

    static inline const QString traceFileName = QStringLiteral("TraceTS.txt");

    explicit T2(t2::DriverSetup setup, QObject *parent = nullptr);
    ~T2() override;

    /// Disconnects, removes all profiles and resets the targets to the built-in ones.
    void InitState();

    // Settings. Each request passes them to the driver as they are at that moment.
    T2ProfileList &profiles() { return m_profiles; }
    CProfileT2 &GetProfile() { return m_profiles.working(); }
    const CProfileT2 &GetProfile() const { return m_profiles.working(); }
    CVideoOpt &videoOptions() { return m_videoOptions; }
    /// Sets the model of the working profile. With `reset`, the ports, EDM mode, guide light and search mode get the
    /// model's defaults. Returns false if the model is unknown.
    bool SelectModel(t2::ModelId id, bool reset);
    /// Returns the record of the connected instrument, adapted to what it reported; without a connection, that of the
    /// profile's model.
    const t2::ModelRecord &model() const;
    t2::GeoComFamily GetGeoComFamily() const { return t2::GetGeoComFamily(model().id); }
    /// Sets the brightness of the guide light, 1 to 3. Returns false if the model does not have this level.
    bool SetEGLLevel(int level);
    /// Sets whether the instrument is set up. Only then does choosing a tracking mode also start tracking.
    void setOriented(bool isOriented);
    /// Sets whether disconnecting also switches the computer's Bluetooth off.
    void SetBluetoothOff(bool whenDisconnected) { m_switchesBluetoothOff = whenDisconnected; }
    void setLengthUnit(int unit) { m_lengthUnit = unit; }
    /// Sets whether a read-out is shown. Meanwhile the idle driver polls the instrument for its angles.
    void SetTrackReading(bool on);
    bool GetTrackReading() const { return m_readsForDisplay; }

    // Targets
    CTargetCollection &targets() { return m_targets; }
    /// Returns the target of a sight; nullptr if there are no targets. OtherSight uses the target of the sight before
    /// it.
    CTarget *GetCurrentTarget(Sight sight);
    /// Returns the target of the current sight, with its prism constant converted for the instrument in use.
    CTarget targetInUse() const;
    /// Returns whether the current prism still needs its height. Ask for the height before the first distance, because
    /// a wrong one would shift all elevations.
    bool lacksTargetHeight() const { return m_sight != OtherSight && targetInUse().lacksHeight(); }
    /// Selects the target of a sight. If that sight is in use, its EDM mode is applied, too.
    void SetCurrentTarget(Sight sight, int index);
    /// Removes a target. All profiles keep their other targets; where this one was current, the first target takes its
    /// place, or in the working profile the first that suits the instrument.
    bool RemoveTarget(int index);
    /// Replaces the current targets if they do not suit the instrument's make, and corrects their EDM modes.
    void SelectForModel();
    /// Selects a sight and the EDM mode of its target. OtherSight keeps the target of the sight before it, but uses the
    /// temporary target height.
    void SetSight(Sight sight);
    void RestoreSight() { SetSight(m_targetSight); }
    Sight GetSight() const { return m_sight; }
    double GetTargetHeight() const { return settings().targetHeightMetres; }
    /// Returns the metres that the program now adds to a measured distance; 0 if the instrument applies the prism
    /// constant.
    double GetPrismOffset() const { return settings().GetPrismOffset(model()); }

    // EDM mode. It is sent to the instrument with the next distance, or by SendEDMMode().
    int GetEDMModeIndex() const { return m_edmMode; }
    void SetEDMMode(int mode);
    void ApplyTargetEDMMode();
    /// Returns the line for the raw data file that names the current EDM mode; empty if the model has no EDM modes.
    QString edmModeNote() const;

    // State of the instrument
    const t2::DriverState &state() const { return m_state; }
    bool IsConnected() const { return m_state.isConnected; }
    bool isBusy() const { return m_openRequests > 0; }
    /// Returns the latest shot to the tracked prism; nullopt if the prism is not locked, or the shot is too old or does
    /// not fit the current target and EDM mode.
    std::optional<Shot> liveShot() const;
    /// Returns what the read-out shows: the running measurement, the tracked prism, or the last shot. Values may be
    /// undefined.
    Shot displayedShot() const;
    T2LevelReading GetLevelReading() const { return m_state.level; }
    bool ShowLevelInToolbar() const { return model().showsLevelInToolbar && !m_state.isTracking; }
    /// Returns the lines that GetInstrumentInfo() has read, aligned at their colons.
    QString infoText() const;

    // Requests
    /// Connects the instrument of the working profile.
    int Connect(Done done = {});
    /// Cancels all other requests and disconnects.
    int Disconnect(Done done = {});
    void Cancel(int request);
    /// Writes a note into the trace of the bytes exchanged with the instrument. Does nothing while there is no
    /// connection or no trace.
    void TraceText(const QString &text);
    /// Takes a measurement. A distance is preceded by sending the EDM mode and the prism of the current sight.
    int Measure(t2::MeasureKind kind, Done done);
    int SendEDMMode(Done done = {});
    int SendPrismDefinition(Done done = {});
    /// Switches tracking on or off: the continuous measurement of the distance to a locked prism.
    int SetContinuousMeasure(bool on, Done done = {});
    /// Switches the running measurement on or off: the instrument then takes one shot after another.
    int SetMeasureRunning(bool on, Done done = {});
    int ReadRunningMeasurement(Done done);
    int SetHorizontalAngle(double angle, Done done);
    int TurnToAngles(double horizontal, double zenith, bool isPrecise, Done done);
    int TurnByAngles(double horizontal, double zenith, bool isPrecise, Done done);
    /// Turns the telescope at a speed of 1 to 5; 0 stops it and cancels earlier moves.
    int Joystick(t2::Direction direction, int speed, Done done = {});
    /// Turns the telescope, faster and faster, until stopRotator() is called. CRotator::RequestStart explains
    /// `startCount`.
    int startRotator(t2::Direction direction, int startCount);
    int stopRotator();
    int SearchPrism(t2::SearchKind kind, Done done);
    int SetLockMode(bool on, Done done = {});
    int SetATR(bool on, Done done = {});
    int SetLaserPointer(bool on, Done done = {});
    int SetGuideLight(bool on, Done done = {});
    int LevelMode(t2::LevelKind kind, Done done = {});
    int ReadLevelOnce(Done done);
    int ReadPlummetIntensity(Done done);
    int SetPlummetIntensity(int percent, Done done = {});
    int GetInstrumentInfo(Done done);
    int GetEDMConfig(Done done);
    int SetEDMConfig(const T2EDMConfig &config, Done done = {});

signals:
    /// Emitted after each request and each poll, and when the model, sight, target or EDM mode changes.
    void changed();
    void progress(int request, const QString &text);
    /// A message for the surveyor, for example that a prism was defined on the instrument.
    void notice(const QString &caption, const QString &text);
    /// A handheld distance meter has sent a distance or an arrow key. The driver confirms the reading to the meter only
    /// while a slot is connected to this signal.
    void distoRead(const T2DistoReading &reading, bool isDirection);
    void measureKeyPressed();

private:
    using Operation = std::function<t2::Outcome(t2::Driver &, Shot &)>;

    void connectNotify(const QMetaMethod &signal) override;
    void disconnectNotify(const QMetaMethod &signal) override { connectNotify(signal); }
    int measuringRequest(Operation operation, Done done);
    int request(std::function<t2::Outcome(t2::Driver &)> operation, Done done);
    void startThread();
    t2::DriverSettings settings() const;
    void sendSettings();
    void take(const t2::DriverState &state);
    void markCloned(const CTarget &cloned);
    int targetIndex(Sight sight) const;

    t2::DriverSetup m_setup;
    T2ProfileList m_profiles;
    CTargetCollection m_targets;
    CVideoOpt m_videoOptions;
    Sight m_sight = Foresight;
    Sight m_targetSight = Foresight; // the last sight other than OtherSight
    int m_edmMode = 0;
    int m_lengthUnit = 1;
    bool m_isOriented = false;
    bool m_readsForDisplay = false;
    bool m_switchesBluetoothOff = false;
    t2::DriverState m_state;
    CTarget m_sentTarget;
    int m_openRequests = 0;
    QList<int> m_steering; // the joystick's requests since the last stop
    std::unique_ptr<InstrumentThread<t2::Driver>> m_thread;
};
