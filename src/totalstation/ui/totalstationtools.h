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

/// An entry of the total station's menus. `place` decides in which menus it stands, and where.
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
    std::function<bool()> isOffered; // always, if left empty
    std::function<void()> run;
};

/// The total station in the running program: a device, and an instrument whose readings are typed. Both share the
/// targets.
class TotalStationTools : public QObject {
    Q_OBJECT
public:
    /// Borrows both arguments, which must outlive this object.
    TotalStationTools(Workbench &bench, InstrumentTools &instruments);
    ~TotalStationTools() override;

    Workbench &bench() const { return m_bench; }
    InstrumentTools &instruments() const { return m_instruments; }
    /// Returns the driver. While readings are typed, it has targets and a profile, but no connection.
    T2 &station() { return m_station; }
    InstrumentClock &clock() { return m_clock; }
    /// Returns the device, or the instrument with typed readings while that is chosen.
    TotalStationInstrument &instrument() const;
    /// Returns the device path or network address that a port number stands for in the working profile.
    QString deviceOf(int port) { return m_station.GetProfile().Devices.lookup(m_legacyDevices)(port); }
    bool isTyped() const { return m_isTyped; }
    /// Returns whether the total station, with or without typed readings, is the instrument in use and connected.
    bool isInUse() const;

    /// Makes a request to the station and returns its number.
    using Request = std::function<int(T2::Done done)>;
    /// Runs a request and waits until it has ended. Meanwhile shows its progress with a Cancel button.
    T2Result wait(const QString &title, const Request &request);
    /// Like wait(), but also tells the surveyor about a failure. Returns whether the request succeeded.
    bool run(const QString &title, const Request &request);

    /// Connects, and then shows the level if the model has one. Asks for a model or a Bluetooth device that the profile
    /// lacks. Returns false if the surveyor cancelled or was told about a failure.
    bool Connect();
    void Disconnect();

    void addTask(StationTask task);
    void ShowConfigurationMenu();
    void ShowInstrumentMenu();
    /// Opens the radio page from the page of make and model. If left empty, that page has no button for it.
    std::function<void()> showRadioPage;

    void ChooseEDMMode();
    /// Sets the EDM mode of the current target. Returns false if the model lacks the mode or it does not suit the
    /// target.
    bool SetEDMMode(int mode);
    /// Opens the target manager for the current sight.
    void OnTarget();
    void ShowTargetManager(bool isForBacksight);
    /// Sets the height of the current target of `sight`, in the project's unit.
    void setTargetHeight(T2::Sight sight, double height);
    /// Asks for the height of the current prism if it has not been entered yet. Returns false if the surveyor cancels;
    /// then do not measure.
    bool ensureTargetHeight();
    void ShowLevel();
    /// Searches for the prism, or releases a locked one. In power search modes, pressing twice on a locked prism offers
    /// to search for another.
    void OnSearch();
    void OnTrack();
    bool isTrackOn() const;
    void toggleAtr();
    void toggleLaser();
    void toggleGuideLight();

    /// Asks for a shot to use in place of a measurement, with the current target's height. Returns nullopt if the
    /// surveyor cancels.
    std::optional<Reading> EnterManualShot();

    /// Writes the targets file, and tells the surveyor if that fails.
    void saveTargets(const CTargetCollection &targets);
    /// Saves in the settings file which targets are current.
    void saveChoiceOfTargets();

signals:
    void connectionChanged();
    /// The target height was changed by the surveyor. Also emitted while a receiver is in use.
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
    int m_shownUnit = 0; // the unit that the surveyor was told to set on the connected instrument
    std::vector<CTarget> m_savedTargets;
    QString m_notedEdmMode; // the EDM mode last noted in the open project's raw data file
    Shot m_lastShot; // this and the next two are in the project's unit
    Shot m_lastTyped;
    std::optional<Shot> m_shownTypedShot;
    t2::SearchKind m_nextSearch = t2::SearchKind::Search;
    QTimer m_secondPress;
};

TotalStationTools &installTotalStationTools(Workbench &bench, InstrumentTools &instruments);
