#pragma once

#include "project/settings/projectsettings.h"
#include "survey/surfaces/surfaceqm.h"
#include "survey/surfaces/surfacereports.h"

#include <QHash>
#include <QObject>
#include <QTimer>

#include <functional>
#include <future>
#include <variant>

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
    void select(const QString &name);
    /// The surface that points and lines are staked to in place of their own elevations, as the settings have it,
    /// whatever the map shows; empty when there is none.
    QString stakingSurface() const;
    void setStakingSurface(const QString &name);

    /// Undefined off the surface, and when it is gone. It need not be switched on.
    double elevationAt(const QString &name, double easting, double northing);
    /// The same as a function, which may outlive the project.
    std::function<double(double easting, double northing)> elevationFunction(const QString &name);

    /// Hears of the share that is done, and ends the work by returning false.
    using Progress = std::function<bool(double done)>;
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

    QString infoText(const QString &name);
    /// What was asked last. Its boundary follows points that get another name.
    VolumeQuestion &lastVolume() { return m_lastVolume; }
    /// The report, which also goes into the project's history of calculations. A Failure without a text: cancelled.
    std::variant<QString, Failure> volumeReport(const VolumeQuestion &question);
    /// The boundary of a volume, its corners where they are now; empty when one of them is gone.
    std::vector<PntXYZ> ringOf(const Path &corners) const;
    /// Of the project's coordinate system; undefined without one.
    std::function<double(const PntXYZ &place)> scaleAt = [](const PntXYZ &) { return undefined; };

signals:
    /// Surfaces came, went, were switched or built anew, or another one was selected.
    void changed();
    /// Something went wrong while the surface of the points followed a change.
    void noticed(const QString &text);

private:
    class Host;
    class Work;

    SurfaceQM *surface(const QString &name) const;
    std::vector<SurfaceQM *> surfaces() const;
    void showAsBefore();
    void keepDisplays();
    void takeSettings();
    void takeDesign();
    QString freeName(const QString &name, const QString &setName) const;
    int lengthUnit() const;
    [[nodiscard]] std::optional<Failure> LoadSurfaceFile(const QString &path);
    void forgetFile(const QString &path);
    void build(SurfaceQM &surface, bool force);
    QStringList missingCorners(const Path &boundary) const;
    std::variant<Volumes, Failure> volumesOf(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary);
    QStringList exportContours(const std::function<void(double, const std::vector<PntXYZ> &)> &receive);
    void markStale();
    quint64 state() const;
    /// Answers are never those of an older state.
    void ensureUpToDate();
    void rebuildInBackground();
    void takeBackgroundResult(quint64 state);
    void showMessages(const QStringList &messages);

    std::unique_ptr<Host> m_host;
    std::unique_ptr<SurfaceModule> m_module;
    SurfaceSources m_sources;
    std::vector<SurfacesQM> m_sets; // the points' first
    QHash<QString, int> m_displays; // of the others by name, also of those whose design or file is not there
    QString m_selected;
    VolumeQuestion m_lastVolume;
    QTimer m_rebuildTimer;
    quint64 m_otherChanges = 0; // than to points
    quint64 m_builtState = 0; // of the points' surface
    struct Collecting {
        quint64 state = 0;
        SurfaceQM::PartialGround ground = {};
    };
    std::optional<Collecting> m_collecting;
    struct Beside {
        quint64 state = 0;
        SurfacePicture::Look look = {};
        std::stop_source stop = {};
        std::future<BuiltSurface> built = {};
    };
    std::optional<Beside> m_backgroundBuild; // being built
};
