#pragma once

#include <QString>

#include <vector>

class CQuillmarkDoc;
class CgPointQM;
class ProjectCoding;
struct JobState;

// What the surveyor reads of an import or export: how much is in the file, in which unit and coordinate system, and
// what is not.

/// What a format has room for, besides points with their codes. Roads never have any.
struct FormatCapabilities {
    bool notes = true;
    bool lines = true;
    bool arcs = true; // as such, or as short straight pieces
    bool attributes = false;
    bool measurements = true; // only named where the format's name promises them
    bool contours = false; // for the surfaces
};

/// Texts such as ExchangePoints, each with its number; those of 0 are left out.
using Counts = std::vector<std::pair<int, int>>;
QString contentsText(const JobState &job, const Counts &counts);
/// Empty when the file has all of the project.
QString leftOutText(CQuillmarkDoc &project, ProjectCoding &coding, const FormatCapabilities &room);
