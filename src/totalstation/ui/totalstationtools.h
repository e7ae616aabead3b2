#pragma once

#include "totalstation/t2.h"

#include <QTimer>

#include <atomic>
#include <map>
#include <span>

class ConnectedStation;
class IniStore;
class InstrumentTools;
class TotalStationInstrument;
class TypedInstrument;
struct InstrumentKindEntry;
struct Reading;
struct Want;
struct Workbench;
enum class InstrumentKind;

/// An entry of the total station's menus. Its place says in which of the two it stands, and where.
struct StationTask {
    enum Place {
        MakePage,
        Targets,
        GuideLight,
        LaserPointer,
        TargetRecognition,
        Follow,
        Level,
        SetAngle,
        Joystick,
        Information,
        EdmPage,
        TolerancePage,
        SearchPage,
        SettingsTree,
        PointCheck,
        Disconnect,
    };
    Place place;
    std::function<QString()> caption;
    QString icon;
    std::function<bool()> isOffered; // always, when it is left out
    std::function<void()> run;
};

/// The total station in the running program: the device and the typed-in instrument, which share the targets.
class TotalStationTools : public QObject {
    Q_OBJECT
public:
    /// Both outlive this object.
    TotalStationTools(Workbench &bench, InstrumentTools &instruments);
    ~TotalStationTools() override;

    Workbench &bench() const { return m_bench; }
    InstrumentTools &instruments() const { return m_instruments; }
    /// While readings are typed it has the targets and a profile, but no connection.
    T2 &station() { return m_station; }
    InstrumentClock &clock() { return m_clock; }
    /// The device, or the typed-in instrument while that is chosen.
    TotalStationInstrument &instrument() const;
    /// What a number of the handheld's ports stands for in the working profile.
    QString deviceOf(int port) { return m_station.GetProfile().Devices.lookup(m_legacyDevices)(port); }
    bool isTyped() const { return m_isTyped; }
    /// One of the two is the instrument in use, and connected.
    bool isInUse() const;

    /// Makes one request of the station and returns its number.
    using Request = std::function<int(T2::Done done)>;
    /// Shows what the instrument does, with Cancel, until the request has ended.
    T2Result wait(const QString &title, const Request &request);
    /// Waits, and tells the surveyor of a failure.
    bool run(const QString &title, const Request &request);

    /// Asks for what the profile lacks, and shows the level afterwards. False: the surveyor was told, or cancelled.
    bool Connect();
    void Disconnect();

    void addTask(StationTask task);
    void ShowConfigurationMenu();
    void ShowInstrumentMenu();
    /// Opened from the page of make and model; without it that has no such button.
    std::function<void()> showRadioPage;

    void ChooseEDMMode();
    /// False for a mode that the model lacks, or that does not suit the present target.
    bool SetEDMMode(int mode);
    /// The target manager for the present sight.
    void OnTarget();
    void ShowTargetManager(bool isForBacksight);
    /// Of the target in use for that sight, in the project's unit.
    void setTargetHeight(T2::Sight sight, double height);
    /// Asks for a prism's height that nobody has given. False: the surveyor has cancelled, and nothing is measured.
    bool ensureTargetHeight();
    void ShowLevel();
    /// Searches the prism, or lets a locked one go; pressed twice, it searches for another.
    void OnSearch();
    void OnTrack();
    bool isTrackOn() const;
    void toggleAtr();
    void toggleLaser();
    void toggleGuideLight();

    /// A shot that is typed in place of a measurement, with the present target's height.
    std::optional<Reading> EnterManualShot();

    /// Into the targets file; the surveyor is told when that fails.
    void saveTargets(const CTargetCollection &targets);
    /// Which targets are in use, into the settings file.
    void saveChoiceOfTargets();

signals:
    void connectionChanged();
    /// Also while a receiver is in use.
    void targetHeightChanged();

private:
    void readSettings(IniStore &file);
    void writeSettings(IniStore &file);
    void loadTargets();
    void keepTargets();
    void offerDevice();
    void offerTyped();
    InstrumentKindEntry commonKindEntry(InstrumentKind kind, int caption, const QString &icon);
    void chooseProfileOf(bool isTyped);
    void showConnectionFailure(const T2Result &result);
    void showFailure(const T2Result &result);
    void followStation();
    void showRequiredUnit();
    void noteMeasured(const Reading &reading);
    void showReadout();
    std::optional<Shot> typeShot(const Want &want, const Shot &proposed);

    void addOwnTasks();
    void bindKeys();
    const StationTask *chooseTask(int title, const QString &helpPage, std::span<const StationTask::Place> places);
    void showInformation();
    void toggleFollowing();
    void search(t2::SearchKind kind);
    void releaseLock();

    Workbench &m_bench;
    InstrumentTools &m_instruments;
    InstrumentClock m_clock;
    std::shared_ptr<std::atomic<bool>> m_isTraced = std::make_shared<std::atomic<bool>>();
    DevicePorts::Lookup m_legacyDevices;
    T2 m_station;
    std::unique_ptr<ConnectedStation> m_device;
    std::unique_ptr<TypedInstrument> m_typed;
    std::map<StationTask::Place, StationTask> m_tasks;
    bool m_isTyped = false;
    bool m_wasConnected = false;
    int m_shownUnit = 0; // that the connected instrument must have been set to
    std::vector<CTarget> m_savedTargets;
    QString m_notedEdmMode; // in the open project's raw data file
    Shot m_lastShot; // these three in the project's unit
    Shot m_lastTyped;
    std::optional<Shot> m_shownTypedShot;
    t2::SearchKind m_nextSearch = t2::SearchKind::Search;
    QTimer m_secondPress;
};

TotalStationTools &installTotalStationTools(Workbench &bench, InstrumentTools &instruments);
