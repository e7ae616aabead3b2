#pragma once

#include "gnss/ui/gnssdesk.h"
#include "instrument/ui/instprofdlg.h"
#include "kit/device/deviceports.h"
#include "shell/ui/positiontrack.h"

#include <QTimer>

class CMainFrame;
class CObservationToolbar;
class CQuillmarkDoc;
class CT2DialogBar;
class CViewControlDlg;
class IniStore;
class KeyMap;
class NDCView;
class ProgramMapHost;
class ProjectCoordSys;
class ProjectQuestions;
class TopoState;
struct PointDesk;
struct ProgramSettings;

/// What the GNSS tools work with. All borrowed; it outlives them.
struct GnssSurroundings {
    CQuillmarkDoc &project;
    ProjectCoordSys &coordSys;
    PointDesk &points;
    TopoState &topo;
    ProgramSettings &settings;
    ProjectQuestions &questions;
    CMainFrame &frame;
    CViewControlDlg &viewBar;
    NDCView &map;
    ProgramMapHost &mapHost;
    KeyMap &keys;
    QString dataFolder; // for traces and the surveyor's own demo recording
    std::function<void()> saveSettings;
    std::function<void(int event)> playSound;
};

/// GNSS in the running program: the receiver, the measuring bar and the read-out beside the map, the position on it,
/// and the way of measured points into the project.
class GnssTools : public QObject, public GnssHost {
    Q_OBJECT
public:
    explicit GnssTools(const GnssSurroundings &around);
    ~GnssTools() override;

    // The program's settings file
    void readSettings(IniStore &settings);
    void writeSettings(IniStore &settings);

    /// Lets the surveyor choose and connect an instrument.
    void ChooseInstrument();
    /// After a project was opened, unless one is connected already.
    void OfferInstrument();
    G2 &gnss() { return m_gnss; }

    // GnssHost
    bool ApplyProjectSystem() override;
    std::shared_ptr<const ProjectConverter> Converter() const override;
    const TscStat::Localization &Localization() const override;
    const CSurveyUtility &Units() const override;
    QString GetNextPointId() const override;
    const CogoScale &Scale() const override;
    QString GetTopoDescription() const override;
    [[nodiscard]] std::optional<Failure> StorePoint(const GnssPoint &point) override;
    void WriteLine(const QString &note) override;
    void SaveSettings() override { m_around.saveSettings(); }
    void PlaySoundEvent(int event) override { m_around.playSound(event); }

private:
    void buildDesk();
    void buildBars();
    void bindKeys();
    void watchReceiver();
    void takePlaces();
    InstrumentOffer gnssKind(InstrumentKind type, int caption, const QString &icon);
    void setInstrumentType(InstrumentKind type);
    void showReadout(bool isShown);
    void showPosition();
    void hidePosition();
    void tell(const QString &title, const QString &text, bool isAboutSystem);
    bool enterPoint(GnssMeasure &measure, const GnssPoint &measured);
    bool enterName(Pnt &point);
    double setAntennaHeight(double metres);

    GnssSurroundings m_around;
    DevicePorts m_ports;
    G2 m_gnss{*this};
    GnssDesk m_desk{m_gnss, *this};
    InstrumentKind m_instrumentType = InstrumentKind::None;

    CT2DialogBar *m_bar = nullptr; // both the frame's
    CObservationToolbar *m_readout = nullptr;
    PositionTrack m_track;
    std::optional<G2Data> m_latest; // not shown yet
    struct Marker {
        PntXYZ place;
        double speed = 0;
        double course = 0;
    };
    std::optional<Marker> m_marker; // likewise
    QTimer m_showTimer;
    bool m_isFirstPosition = false; // of a connection: the map goes there
    struct Notice {
        QString title, text;
        bool isAboutSystem = false;
        bool operator==(const Notice &) const = default;
    };
    QList<Notice> m_notices; // to be told one after the other
    bool m_isTelling = false;
};

struct Workbench;
void installGnssTools(Workbench &bench);
