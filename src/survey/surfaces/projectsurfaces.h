#pragma once

#include "foundation/progress.h"
#include "project/settings/projectsettings.h"
#include "survey/surfaces/surfaceqm.h"
#include "survey/surfaces/surfacereports.h"

#include <QHash>
#include <QObject>
#include <QTimer>

#include <functional>
#include <future>
#include <variant>

/// The surfaces of the open project, by name: that of its points, those of its design, and those of the surface files
/// that were opened in it. Created when the project has opened, and destroyed when it closes.
///
/// The surface of the points follows every change to points, figures and codes. It is rebuilt in the background, or at
/// once if it is needed before that.
class ProjectSurfaces : public QObject {
    Q_OBJECT

public:
    /// Borrows all of them.
    ProjectSurfaces(CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions);
    ~ProjectSurfaces() override;

    const std::vector<SurfacesQM> &sets() const { return m_sets; }
    /// Returns the surface of the project's points.
    const SurfaceQM &ofPoints() const { return *m_sets.front().surfaces.front(); }
    const SurfaceQM *find(const QString &name) const { return surface(name); }
    /// Returns the surfaces that are switched on. Volumes and information are available for these only.
    QStringList names() const;
    /// Returns the surface to stake; an empty text if none is selected or it was switched off.
    QString selected() const { return names().contains(m_selected) ? m_selected : QString(); }
    void select(const QString &name);
    /// Returns the surface to which points and lines are staked instead of their own elevations, as the settings have
    /// it. It may be switched off on the map. Returns an empty text if there is none.
    QString stakingSurface() const;
    void setStakingSurface(const QString &name);

    /// Returns undefined outside the surface, if it no longer exists, and while other work on surfaces is running. The
    /// surface may be switched off.
    double elevationAt(const QString &name, double easting, double northing);
    /// Returns elevationAt() as a function, which may outlive the project.
    std::function<double(double easting, double northing)> elevationFunction(const QString &name);

    /// `make` is called for each piece of work that the surveyor starts. Its result is destroyed when the work ends.
    void setProgress(std::function<PercentCallback()> make);
    /// `display` is a combination of SurfaceQM::Display. Tells the surveyor what was left out, or why the surface could
    /// not be built.
    void setDisplay(const QString &name, int display);
    /// Switches on all displays and selects the surface; if any display is on, switches the surface off.
    void toggle(const QString &name);
    /// Stores the settings with the project and rebuilds every surface. A contour interval that is too small is refused
    /// with a message.
    void applySettings(const ProjectSettings::Surfaces &settings);

    /// Opens a surface file and remembers it with the project. Reads the file again if it is already open.
    [[nodiscard]] std::optional<Failure> AddSurfaceSet(const QString &path);
    /// Removes a surface file from the project. The file itself stays.
    void RemoveSurfaceSet(const QString &path);
    /// Saves a surface as `newName`. Returns a Failure without a text if cancelled.
    [[nodiscard]] std::optional<Failure> write(const QString &name, const QString &path, const QString &newName);

    QString infoText(const QString &name);
    /// Returns the last question about a volume, with which the dialog starts.
    VolumeQuestion &lastVolume() { return m_lastVolume; }
    /// Computes a volume. Returns the report, which is also added to the project's history of calculations, or a
    /// Failure, which has no text if cancelled.
    std::variant<QString, Failure> volumeReport(const VolumeQuestion &question);
    /// Returns the boundary of a volume with its corners where they are now, and arcs as chords. Returns an empty list
    /// if a corner was deleted.
    std::vector<PntXYZ> ringOf(const Path &corners) const;
    /// Returns the scale factor of the project's coordinate system at a place; undefined without one. Set by the owner.
    std::function<double(const PntXYZ &place)> scaleAt = [](const PntXYZ &) { return undefined; };

signals:
    /// Surfaces were added, removed, switched on or off, or rebuilt, or another one was selected.
    void changed();
    /// A message came up while the surface of the points was brought up to date.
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
    /// Returns the scale factor of the project, and that in the middle of the surface.
    QString scaleLineOf(const QString &surface) const;
    QStringList missingCorners(const Path &boundary) const;
    std::variant<Volumes, Failure> volumesOf(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary);
    QStringList exportContours(const std::function<void(double, const std::vector<PntXYZ> &)> &receive);
    void markStale();
    quint64 state() const;
    /// Rebuilds the surface of the points if it is out of date, so that nothing is answered from an older state.
    void ensureUpToDate();
    void rebuildInBackground();
    void takeBackgroundResult(quint64 state);
    void showMessages(const QStringList &messages);

    std::unique_ptr<Host> m_host;
    std::unique_ptr<SurfaceModule> m_module;
    SurfaceSources m_sources;
    std::vector<SurfacesQM> m_sets; // that of the points comes first
    // displays of the other surfaces by name, also while their design or file is missing
    QHash<QString, int> m_displays;
    QString m_selected;
    VolumeQuestion m_lastVolume;
    QTimer m_rebuildTimer;
    quint64 m_otherChanges = 0; // number of changes to figures and codes
    quint64 m_builtState = 0; // the state() from which the surface of the points was built
    struct Collecting {
        quint64 state = 0;
        SurfaceQM::PartialGround ground = {};
    };
    std::optional<Collecting> m_collecting;
    struct BackgroundBuild {
        quint64 state = 0;
        SurfacePicture::Look look = {};
        std::stop_source stop = {};
        std::future<BuiltSurface> built = {};
    };
    std::optional<BackgroundBuild> m_backgroundBuild; // the build that is running in the background
};
