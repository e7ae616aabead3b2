#pragma once

#include "project/heightsystem.h"
#include "project/settings/projectsettings.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/surfaces/surfaceqm.h"
#include "survey/surfaces/surfacereports.h"

#include <QHash>
#include <QObject>
#include <QTimer>

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <span>
#include <variant>

class DrawnDesign;
class EarlierGround;
class VolumeGround;
struct GroundCounted;
struct StakedGround;

/// The surfaces of the open project, known by name: that of its points, those of its design, and those of the surface
/// files that were opened in it. It is made when the project has opened and dies when it closes.
///
/// The surface of the points follows every change to points, figures and codes. It is built beside the window's thread,
/// which goes on working, or at once when it is asked for something.
class ProjectSurfaces : public QObject {
    Q_OBJECT

public:
    /// All borrowed.
    ProjectSurfaces(CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions);
    ~ProjectSurfaces() override;

    const std::vector<SurfacesQM> &sets() const { return m_sets; }
    /// The surface of the project's points.
    const SurfaceQM &ofPoints() const { return *m_sets.front().surfaces.front(); }
    const SurfaceQM *find(const QString &name) const { return surface(name); }
    /// Of the surfaces that are switched on, which are those that can be worked with.
    QStringList names() const;
    /// The surface to stake to; empty when there is none.
    QString selected() const { return names().contains(m_selected) ? m_selected : QString(); }
    /// The one that was staked last, whatever was selected for a volume or looked at since. It may be gone.
    QString toStakeAgain() const { return m_staked.isEmpty() ? selected() : m_staked; }
    void select(const QString &name);
    /// Selects it, too. The surveyor is asked and told about former ground first.
    void selectForStaking(const QString &name);
    /// The surface that points and lines are staked to in place of their own elevations, as the settings have it; empty
    /// when there is none.
    QString forPoints() const;
    void useForPoints(const QString &name);

    /// Surfaces in other files that hold the same points by name, such as before they were raised.
    QStringList othersOfItsPoints(const QString &name) const;

    /// Undefined off the surface by more than a peg, and when it is gone. That of the points has none while it is
    /// switched off.
    double elevationAt(const QString &name, double easting, double northing);
    /// Surfaces are being built in a progress window, and answer nobody. changed() follows.
    bool isWorking() const;
    /// Names of the three points between which the place lies: fewer where the surface has another corner there, such
    /// as on a curve, and none where it is not that of the project's points.
    QStringList pointsAround(const QString &name, double easting, double northing);
    /// Of these, each once; see groundKind().
    QStringList kindsOf(const QStringList &points) const;
    /// Tells whether the ground at a place is another one than that on which a peg was set there: the
    /// next layer, the bottom of a pit, or what was built on a design of typed points. Lines, corrections and what was
    /// measured in the same hour leave it the same. It is asked about many places, while nothing changes.
    std::function<bool(const StakedGround &ground, const PntXYZ &place)> newGround();
    /// What lies at a place of the surface on which a peg was set, where the surveyor has chosen other points since:
    /// that follows its points and what joins them. Undefined where it ends beside the place, and on the next layer;
    /// nothing where its points are still in the present one.
    std::function<std::optional<double>(const StakedGround &ground, const PntXYZ &place)> earlierGround();
    /// So far the points from which a surface file was saved lie higher at a place by now; 0 where they have stayed,
    /// and for other surfaces. It is asked about many places, while nothing changes.
    std::function<double(const QString &name, const PntXYZ &place)> riseSinceSaved();
    /// elevationAt() as a function, which may outlive the project.
    std::function<double(double easting, double northing)> elevationFunction(const QString &name);

    /// Hears of the share that is done, and ends the work by returning false.
    using Progress = std::function<bool(double done)>;
    /// Gives the length in coordinates of one unit on the ground, where the project counts with another one.
    void setOtherScale(std::function<double(const PntXYZ &)> otherScaleAt) { m_otherScaleAt = std::move(otherScaleAt); }
    void setDrawings(std::function<DrawnDesign()> drawnNow) { m_drawnNow = std::move(drawnNow); }
    /// One is made for each piece of work that the surveyor asks for, and dies at its end.
    void setProgress(std::function<Progress()> make);
    /// With a combination of SurfaceQM::Display. The surveyor is told what was left out, or why it failed.
    void setDisplay(const QString &name, int display);
    /// Switches all displays on and selects the surface, or switches it off when any is on.
    void toggle(const QString &name);
    /// Keeps them with the project and builds every surface anew. A contour interval that is too small is refused with
    /// a message.
    void applySettings(const ProjectSettings::Surfaces &settings);

    /// Opens a surface file as a set and remembers it with the project. A file that is open already is read again.
    [[nodiscard]] std::optional<Failure> AddSurfaceSet(const QString &path);
    /// The file itself stays.
    void RemoveSurfaceSet(const QString &path);
    /// A Failure without a text: cancelled.
    [[nodiscard]] std::optional<Failure> write(const QString &name, const QString &path, const QString &newName);
    /// Names of the project's points that a surface file has and this surface has not. Written over, it loses them.
    QStringList pointsLostFrom(const QString &path, const QString &name);

    /// Asks about points that were measured before the ground changed there. Whoever is about to use the present ground
    /// calls this; what the surveyor keeps is not asked about again.
    [[nodiscard]] std::optional<Failure> settleFormerGround();
    /// Whoever hands the present ground on says this, too: which points may be former ground though nobody was asked.
    /// Empty where none lies off the later ground by more than a contour interval.
    QString remarkOnFormerGround();

    QString infoText(const QString &name);
    /// What was asked last. Its boundary follows points that get another name.
    VolumeQuestion &lastVolume() { return m_lastVolume; }
    /// Over a restart.
    void keepLastVolume();
    /// The one that was the top last, or else the measured ground: a design is what that is compared with.
    QString topOfVolume() const;
    /// The report, which also goes into the project's history of calculations. A Failure without a text: cancelled.
    std::variant<QString, Failure> volumeReport(const VolumeQuestion &question);
    /// Names of the points that the last volume left out, though its surface has them.
    const QStringList &leftOutOfVolume() const { return m_leftOutOfVolume; }
    /// Why the volume is wrong: its heights don't belong together, or its boundary was revised.
    QStringList faultsOf(const VolumeQuestion &question) const { return doubtsOf(question).faults; }
    /// These, with what may be wrong, or what to know of its heights.
    QStringList remarksOf(const VolumeQuestion &question) const;
    /// Whether the question may leave out what lies outside its boundary: see VolumeQuestion::usesInsideAlone.
    bool canUseInsideAlone(const VolumeQuestion &question) const;
    /// The boundary of a volume, its corners where they are now; empty when one of them is gone.
    std::vector<PntXYZ> ringOf(const Path &corners) const;
    /// As it was tapped just now.
    void setBoundary(VolumeQuestion &question, const Path &corners) const;

signals:
    /// Surfaces came, went, were switched or built anew, or another one was selected.
    void changed();
    /// A surface file was opened, or was written over and is another one now.
    void fileRead();
    /// The surface of the points has other triangles since the project was opened, and is up to date.
    void groundChanged();
    /// Points came or went that the surface was made of before others were chosen.
    void earlierGroundChanged();
    /// Something went wrong while the surface of the points followed a change.
    void noticed(const QString &text);

private:
    class Host;
    class Work;

    struct Doubts {
        QStringList faults, perhaps;
    };
    Doubts doubtsOf(const VolumeQuestion &question) const;
    SurfaceQM *surface(const QString &name) const;
    std::vector<SurfaceQM *> surfaces() const;
    /// Before points are staked to this surface.
    void tellOfFormerGround(const QString &name);
    /// Null for one that is in no surface file.
    const SurfaceQM *savedSurface(const QString &name) const;
    /// Empty unless its heights rest on another geoid than the project's.
    QString remarkOnHeights(const QString &name, const SurfaceQM::CommonPoints &common) const;
    /// What has become of the points of a surface file since it was saved; empty where they have stayed.
    QString remarkOnSaved(const QString &name) const;
    /// For whoever uses a surface: what may be former in it. Empty where nothing is.
    QString remarkOn(const QString &name);
    QString remarkOnSteps(const QString &name);
    /// Not twice in a row.
    void tellInDoubt(const QString &remark);
    /// The office may have written over a surface file since it was read, or its card has been put in.
    void readReplacedFiles();
    void leaveOutLines(const std::vector<std::array<QString, 2>> &pieces);
    void takeSettings();
    void leaveLostSurface();
    /// Less than that beside an edge, a peg stands on it.
    double pegWidth() const;
    void takeDesign();
    void showAsBefore();
    QString freeName(const QString &name, const QString &setName) const;
    int lengthUnit() const;
    std::optional<std::array<PntXYZ, 3>> cornersAround(const QString &name, double easting, double northing);
    bool isMeasured(const CgPoint &point) const;
    /// Whether it was measured on other ground than these points, between which a peg was set at that time.
    bool isOnOtherGround(
        const CgPoint &point, const QStringList &points, const QString &time, bool isSameSurface) const;
    bool isEarlierGround(const std::vector<PointNews> &news) const;
    void tellOfRecoded(const std::vector<PointNews> &news);
    struct EarlierSurface;
    const EarlierSurface &earlierSurface(std::size_t number, const EarlierGround &ground);
    void tellOfGround();
    [[nodiscard]] std::optional<Failure> LoadSurfaceFile(const QString &path);
    void removeSets(const std::function<bool(const SurfacesQM &)> &areGone);
    void forgetFile(const QString &path);
    void build(SurfaceQM &surface, bool force);
    bool isReady(SurfaceQM &surface);
    HeightKinds heightKinds(const VolumeQuestion &question) const;
    std::vector<PntXYZ> boundaryOf(const VolumeQuestion &question) const;
    GroundCounted countedFor(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary) const;
    [[nodiscard]] std::optional<Failure> settleCorners(const VolumeQuestion &question);
    QStringList otherVolumes(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
        const GroundCounted &counted, const Volumes &shown) const;
    /// What the volume is if only the later points count where the ground was measured again, and with the points that
    /// the surveyor has left out. Nothing where that is about the same.
    QStringList volumesOfOtherPoints(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
        const GroundCounted &counted, const Volumes &shown, const SurfaceQM::Unsure &unsure) const;
    bool isBorneOut(
        const std::variant<Volumes, Failure> &other, const Volumes &shown, const SurfaceQM::Unsure &unsure) const;
    SurfaceQM::Unsure unsureOf(
        const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const VolumeGround &ground) const;
    double leastUnsure(const VolumeQuestion &question, const SurfaceQM::Unsure &unsure, const Volumes &shown) const;
    /// Empty where it is about nothing, and so is the next one.
    QString remarkIfUnsure(const VolumeQuestion &question, const SurfaceQM::Unsure &unsure, const Volumes &shown,
        const QString &laterOnly) const;
    QString remarkIfWasUnsure(const SurfaceQM &saved, const VolumeQuestion &question,
        const std::vector<PntXYZ> &boundary, const nv_surface &counted, const Volumes &shown) const;
    /// What it is with the codes that nobody has ticked since they came, such as those of a pit's edge and bottom.
    QString volumeWithPassedOver(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
        const GroundCounted &counted, const Volumes &shown) const;
    /// What it is without the buildings that stand in it.
    QString volumeWithoutBuildings(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
        const VolumeGround &ground, const Volumes &shown) const;
    static constexpr double notablePart = 0.01;
    /// Empty where it is about the same as the one that is shown.
    QString remarkOnOther(int wording, const std::variant<Volumes, Failure> &other, const Volumes &shown,
        const OtherGround &points, const std::vector<PntXYZ> &boundary, double notable = notablePart) const;
    QString volumeOnGround(const SurfaceQM &top, const std::vector<PntXYZ> &boundary, const Volumes &volumes) const;
    bool isLaterThan(const SurfaceQM &surface, const SurfaceQM &saved) const;
    const SurfaceQM &latestOf(const SurfaceQM &top, const SurfaceQM *second) const;
    QStringList remarksOnSurface(const SurfaceQM &used, const VolumeQuestion &question,
        const std::vector<PntXYZ> &boundary, const std::shared_ptr<const Triangulation> &counted) const;
    QDateTime timeOf(const QString &point) const;
    std::vector<Pnt> groundBefore(const Path &foot, std::vector<Pnt> low) const;
    /// Those of its points that are older than the measurement of its foot.
    std::vector<Pnt> measuredBefore(const Path &foot, const std::vector<Pnt> &points) const;
    /// The remarks get what was left out of it.
    std::variant<Volumes, Failure> volumeOnFoot(
        const Path &corners, const std::vector<PntXYZ> &foot, QStringList &remarks);
    QString handOutContours(const std::function<void(double, const std::vector<PntXYZ> &)> &receive);
    void markStale();
    quint64 state() const;
    /// Answers are never those of an older state.
    void catchUp();
    void catchUpBeside();
    void takeFromBeside(quint64 state);
    void tellMessages(const QStringList &messages);

    std::unique_ptr<Host> m_host;
    std::unique_ptr<SurfaceModule> m_module;
    SurfaceSources m_sources;
    std::vector<SurfacesQM> m_sets; // the points' first
    QHash<QString, int> m_displays; // of surfaces whose design or file is not there: it comes again, or a newer version
    QString m_selected, m_staked;
    VolumeQuestion m_lastVolume;
    QStringList m_leftOutOfVolume;
    struct EarlierSurface {
        quint64 state = 0;
        std::size_t checksum = 0; // of what it was built from
        std::shared_ptr<const Triangulation> built = {};
        std::map<std::pair<double, double>, QString> measured = {}; // names of its measured points, by their places
    };
    std::map<std::size_t, EarlierSurface> m_earlierSurfaces; // in the order of the settings
    HeightWatch m_heights;
    std::function<double(const PntXYZ &)> m_otherScaleAt = [](const PntXYZ &) { return undefined; };
    std::function<DrawnDesign()> m_drawnNow;
    QTimer m_catchUpTimer;
    quint64 m_otherChanges = 0; // than to points
    quint64 m_builtState = 0; // of the points' surface
    std::size_t m_toldGround = 0; // the checksum of its triangles
    bool m_awaitsGround = false; // as the project was left
    std::pair<quint64, QString> m_inDoubt; // the last state with its remark
    QString m_toldInDoubt;
    std::pair<quint64, int> m_settled; // the last state, with the hour of what was kept, that left nothing to ask
    struct Collecting {
        quint64 state = 0;
        SurfaceQM::GroundSoFar ground = {};
    };
    std::optional<Collecting> m_collecting;
    struct Beside {
        quint64 state = 0;
        SurfacePicture::Look look = {};
        std::stop_source stop = {};
        std::future<BuiltSurface> built = {};
    };
    std::optional<Beside> m_beside; // being built
};
