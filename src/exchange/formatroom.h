#pragma once

#include <QString>

class CQuillmarkDoc;
class ProjectCoding;

/// What a format of the office has room for, besides points with their codes. None of them holds surfaces.
struct FormatRoom {
    bool notes = true;
    bool lines = true;
    bool arcs = true; // as such, and not as short straight pieces
    bool smoothCurves = true;
    bool attributes = false;
};

inline constexpr FormatRoom roomOfCoordinateList{.lines = false};

/// For the report of an export: what the project has and the format has no room for. Empty when nothing is lost.
QString remarkOnRoom(CQuillmarkDoc &project, ProjectCoding &coding, const FormatRoom &room);
