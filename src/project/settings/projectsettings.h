#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"

#include <QList>
#include <QString>

#include <array>
#include <optional>
#include <vector>

/// How the lines of a project's raw data file are written.
enum class RawMode { NotChosen = 1, Enciphered = 2, Plain = 3 };

/// A background file or a surface set on the map. `state` is the text in which its owner keeps its settings.
struct ProjectLayer {
    QString file;
    QString state;
    /// Returns whether the layer is a surface set. These and background files share one list.
    bool isSurfaceSet() const { return file.endsWith(QLatin1String(".nvb"), Qt::CaseInsensitive); }
};

/// A project's settings, which are in a file of its name in its folder.
struct ProjectSettings {
    struct Grid { // the map's grid; undefined where not set
        double originX = undefined;
        double originY = undefined;
        double originZ = undefined;
        double lengthX = undefined;
        double lengthY = undefined;
        double intervalX = undefined;
        double intervalY = undefined;
    };
    struct Surfaces {
        double contourInterval = 1;
        double minimumElevation = undefined; // no minimum
        double gridSize = 5;
        double maximumSide = 0; // no limit
        bool usesGrid = false;
        int pointsDisplay = 0; // how the map shows the surface of the points; 0 while it is switched off
        QString shown; // which other surfaces are shown, and how
        QString staked; // the surface that gives staked points and lines their elevations; empty for their own
    };

    QString automapSource; // path of the feature-code list that the project's own one was copied from
    QString featureLibrary; // path, or empty
    QString rawFile; // path; always in the project folder
    RawMode rawMode = RawMode::NotChosen;
    std::array<QString, 8> jobTexts; // crew, instrument, serial number, temperature, pressure, ppm, two notes

    // The units are codes of CSurveyUtility; nullopt if the file has none.
    std::optional<int> lengthUnit;
    std::optional<int> lengthDecimals;
    std::optional<int> angleUnit;
    std::optional<int> angleDecimals;
    Grid grid;
    Surfaces surfaces;
    double mapRotation = undefined; // as the surveyor last set it in this project
    QString datumShift; // how the project's old datum is tied to WGS 84; empty for most coordinate systems
    bool fixesSiteScale = false; // these two are options for fitting the local transformation to its point pairs
    bool shiftsSiteHeightsOnly = false;
    QString nextCode; // this and the next two: code, line button and line of the next point (0 for none)
    int lineButton = 0;
    int activeLine = 0;
    std::vector<ProjectLayer> layers;
};

/// Where a project is stored. Its folder and the files in it are named after it.
struct ProjectPlace {
    QString projectsFolder; // these two paths end with a separator
    QString folder;
    QString name;

    static ProjectPlace of(const QString &projectFolder);
    /// Returns the path of the project's file with this ending, such as ".ini", ".dbf" or "_figures.dbf".
    QString file(const QString &ending) const { return folder + name + ending; }
};

[[nodiscard]] std::optional<Failure> loadProjectSettings(
    const ProjectPlace &place, const QString &programProjectsFolder, ProjectSettings &settings);
/// Returns the text of a new file with these settings.
QString textOfProjectSettings(const ProjectPlace &place, const ProjectSettings &settings);
/// Replaces the whole file. Groups and keys that this program does not know are kept.
[[nodiscard]] std::optional<Failure> saveProjectSettings(const ProjectPlace &place, const ProjectSettings &settings);
