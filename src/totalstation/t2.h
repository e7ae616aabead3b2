#pragma once

#include "link/instrumentthread.h"
#include "totalstation/driver/driver.h"
#include "totalstation/profile/profilelist.h"
#include "totalstation/profile/videoopt.h"
#include "totalstation/targets/targetcollection.h"
#include <QHash>
#include <QObject>

/// How a request to the total station ended.
struct T2Result {
    t2::Outcome error;
    QString message = {}; // for the surveyor; empty after success and after a cancel
    Shot shot = {}; // of a measurement: degrees and metres, with the prism constant in it

    bool isGood() const { return !error; }
    bool isCancelled() const { return error && error->status == t2::Status::Cancelled; }
    t2::Question question() const { return error ? error->question : t2::Question::None; }
};

/// The total station for the window's thread: its profiles, its targets, and requests to its driver. A request returns
/// at once with its number; `done` is called later and exactly once, when state() already shows the effect.
/// Degrees and metres throughout.
class T2 : public QObject {
    Q_OBJECT

public:
    using Done = std::function<void(const T2Result &)>;
    enum Sight { Foresight = 1, Backsight = 2, OtherSight = 3 };

    static inline const QString traceFileName = QStringLiteral("TraceTS.txt");

    explicit T2(t2::DriverSetup setup, QObject *parent = nullptr);
    ~T2() override;

    /// Disconnects, and forgets all profiles and the surveyor's targets.
    void InitState();

    // Settings. Each request takes them as they are at that moment.
    T2ProfileList &profiles() { return m_profiles; }
    CProfileT2 &GetProfile() { return m_profiles.working(); }
    const CProfileT2 &GetProfile() const { return m_profiles.working(); }
    CVideoOpt &videoOptions() { return m_videoOptions; }
    /// False for a model without a record. With reset, ports, EDM mode, guide light and search suit the model.
    bool SelectModel(t2::ModelId id, bool reset);
    /// What the connected instrument can do; without a connection, what the profile's model can.
    const t2::ModelRecord &model() const;
    t2::GeoComFamily GetGeoComFamily() const { return t2::GetGeoComFamily(model().id); }
    /// False for a level that the model's guide light lacks.
    bool SetEGLLevel(int level);
    /// Only an oriented instrument begins to track when a tracking mode is chosen.
    void setOriented(bool isOriented);
    /// Whether disconnecting switches the computer's Bluetooth off.
    void SetBluetoothOff(bool whenDisconnected) { m_switchesBluetoothOff = whenDisconnected; }
    void setLengthUnit(int unit) { m_lengthUnit = unit; }
    /// While a read-out is shown, the idle instrument is asked for angles and tilts.
    void SetTrackReading(bool on);
    bool GetTrackReading() const { return m_readsForDisplay; }

    // Targets
    CTargetCollection &targets() { return m_targets; }
    /// The other sight has the target of the sight before it. Null only without any targets.
    CTarget *GetCurrentTarget(Sight sight);
    /// That of the present sight, with its constant as the instrument counts it.
    CTarget targetInUse() const;
    /// The prism sighted now has a height that nobody has given. It is to be asked for before its first distance, as it
    /// would shift all elevations.
    bool lacksTargetHeight() const { return m_sight != OtherSight && targetInUse().lacksHeight(); }
    /// Also takes over its EDM mode, when it is that of the present sight.
    void SetCurrentTarget(Sight sight, int index);
    /// Every profile stays on its targets; one that had this target gets the first that suits.
    bool RemoveTarget(int index);
    /// Replaces current targets that do not suit the make, and checks their EDM modes.
    void SelectForModel();
    /// Takes over the EDM mode of the sight's target. The other sight is the foresight with the temporary height.
    void SetSight(Sight sight);
    void RestoreSight() { SetSight(m_targetSight); }
    Sight GetSight() const { return m_sight; }
    double GetTargetHeight() const { return settings().targetHeightMetres; }
    /// What the program adds to a distance now; 0 where the instrument applies the constant.
    double GetPrismOffset() const { return settings().GetPrismOffset(model()); }

    // EDM mode. It reaches the instrument with the next distance, or with SendEDMMode.
    int GetEDMModeIndex() const { return m_edmMode; }
    void SetEDMMode(int mode);
    void ApplyTargetEDMMode();
    /// The line for the raw data file that names the present mode; empty for a model without modes.
    QString edmModeNote() const;

    // What the instrument does
    const t2::DriverState &state() const { return m_state; }
    bool IsConnected() const { return m_state.isConnected; }
    bool isBusy() const { return m_openRequests > 0; }
    /// The tracked prism; nothing while it is not locked, or the reading is old.
    std::optional<Shot> liveShot() const;
    /// For the read-out: the tracked prism, the running measurement, or the last shot. Values may be missing.
    Shot displayedShot() const;
    T2LevelReading GetLevelReading() const { return m_state.level; }
    bool ShowLevelInToolbar() const { return model().showsLevelInToolbar && !m_state.isTracking; }
    /// The texts that GetInstrumentInfo fetched, aligned at their colons.
    QString infoText() const;

    // Requests
    /// After success the window shows the level, if the model has one.
    int Connect(Done done = {});
    /// Cancels all other requests.
    int Disconnect(Done done = {});
    void Cancel(int request);
    /// Writes a note among the bytes that are exchanged with the instrument, while those are traced.
    void TraceText(const QString &text);
    /// Sends the EDM mode and the prism of the present sight first.
    int Measure(t2::MeasureKind kind, Done done);
    int SendEDMMode(Done done = {});
    int SendPrismDefinition(Done done = {});
    /// Tracking: the distance to a locked prism is measured continuously.
    int SetContinuousMeasure(bool on, Done done = {});
    /// The running measurement: one reflectorless shot follows the other.
    int SetMeasureRunning(bool on, Done done = {});
    int ReadRunningMeasurement(Done done);
    int SetHorizontalAngle(double angle, Done done);
    int TurnToAngles(double horizontal, double zenith, bool isPrecise, Done done);
    int TurnByAngles(double horizontal, double zenith, bool isPrecise, Done done);
    /// The speed is 0 (stop) to 5.
    int Joystick(t2::Direction direction, int speed, Done done = {});
    /// Turns ever faster until it is stopped; see CRotator.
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
    /// After each request, at each poll, and when sight, target or EDM mode change.
    void changed();
    void progress(int request, const QString &text);
    /// Such as: a prism was defined on the instrument.
    void notice(const QString &caption, const QString &text);
    /// A distance meter gets its reading confirmed only while something is connected to this.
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
    Sight m_targetSight = Foresight; // the last one that was not the other sight
    int m_edmMode = 0;
    int m_lengthUnit = 1;
    bool m_isOriented = false;
    bool m_readsForDisplay = false;
    bool m_switchesBluetoothOff = false;
    t2::DriverState m_state;
    CTarget m_sentTarget;
    int m_openRequests = 0;
    QList<int> m_steering; // the requests of the joystick since its last stop
    std::unique_ptr<InstrumentThread<t2::Driver>> m_thread;
};
