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

/// A background file or a surface set of the map, with the text in which its manager keeps its state.
struct ProjectLayer {
    QString file;
    QString state;
    /// Surface sets and other layers share one list.
    bool isSurfaceSet() const { return file.endsWith(QLatin1String(".nvb"), Qt::CaseInsensitive); }
};

/// What a project remembers beside its points: the file named after it in its folder.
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
        QString shown; // which others are switched on, and how
        QString staked; // the one that points and lines are staked to in place of their own elevations; empty for none
    };

    QString automapSource; // path of the feature-code list that the project's own one was copied from
    QString featureLibrary; // path, or empty
    QString rawFile; // path; always in the project folder
    RawMode rawMode = RawMode::NotChosen;
    std::array<QString, 8> jobTexts; // crew, instrument, serial number, temperature, pressure, ppm, two notes

    // Codes of the survey utility; nothing where the file says nothing.
    std::optional<int> lengthUnit;
    std::optional<int> lengthDecimals;
    std::optional<int> angleUnit;
    std::optional<int> angleDecimals;
    Grid grid;
    Surfaces surfaces;
    double mapRotation = undefined; // as the surveyor last had it in this project
    QString datumShift; // how the project's old datum is tied to WGS 84; empty for most coordinate systems
    bool fixesSiteScale = false; // when the local transformation is fitted to point pairs, as the next one
    bool shiftsSiteHeightsOnly = false;
    QString nextCode; // these three stand in the bar: what the next point gets, with the number of its line, 0 for none
    int lineButton = 0;
    int activeLine = 0;
    std::vector<ProjectLayer> layers;
};

/// Where a project lies: its folder is named after it, and so are the files in it.
struct ProjectPlace {
    QString projectsFolder; // these two end with a separator
    QString folder;
    QString name;

    static ProjectPlace of(const QString &projectFolder);
    /// The project's own file of this ending: ".ini", ".dbf", "_figures.dbf".
    QString file(const QString &ending) const { return folder + name + ending; }
};

[[nodiscard]] std::optional<Failure> loadProjectSettings(
    const ProjectPlace &place, const QString &programProjectsFolder, ProjectSettings &settings);
/// What these settings make of a new file.
QString textOfProjectSettings(const ProjectPlace &place, const ProjectSettings &settings);
/// Replaces the file as a whole; what nobody here knows is kept.
[[nodiscard]] std::optional<Failure> saveProjectSettings(const ProjectPlace &place, const ProjectSettings &settings);
