#pragma once

#include <QString>

#include <vector>

class CQuillmarkDoc;
class CTDSRaw;
class CgPointQM;
class ProjectCoding;

/// What goes into a file for the office, besides points with their codes. Roads and surfaces never do.
struct FormatRoom {
    bool notes = true;
    bool lines = true;
    bool arcs = true; // as such, and not as short straight pieces
    bool arcsAsPoints = false; // marked as such, which many programs pass over
    bool smoothCurves = true;
    bool attributes = false;
    bool measurements = true; // only named where the format's name promises them
    bool contours = false; // as far as there are any, for the surfaces
    bool roadsFollow = false; // offered in a file of their own
};

inline constexpr FormatRoom roomOfCoordinateList{.lines = false};

/// Those that the map shows.
int surfacesInUse(CQuillmarkDoc &project);

/// For the report of an export: how much is in the file.
QString remarkOnContents(int points, int lines, int contourLines = 0);

/// For the report of an export: what the project has and the file has not, and whether its heights belong together.
/// Empty when nothing is lost. Without `written` all points are in the file.
QString remarkOnRoom(CQuillmarkDoc &project, ProjectCoding &coding, const FormatRoom &room,
    const std::vector<const CgPointQM *> *written = nullptr);
