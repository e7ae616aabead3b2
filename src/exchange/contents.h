#pragma once

#include <QString>

#include <vector>

class CQuillmarkDoc;
class CgPointQM;
class ProjectCoding;
struct JobState;

// Texts for the notices after imports and exports: what the file contains, in which unit and coordinate system, and
// what it lacks.

/// What a file format can hold besides points with their codes. Exports never contain roads.
struct FormatCapabilities {
    bool notes = true;
    bool lines = true;
    bool arcs = true; // false only if arcs are lost; short chords count as arcs
    bool attributes = false;
    // This is false only for formats that are expected to hold measurements. Other exports need not mention them.
    bool measurements = true;
    bool contours = false; // contours of the surfaces
};

/// The numbers of texts such as ExchangePoints, each with the count that is put into it. Counts of 0 are left out.
using Counts = std::vector<std::pair<int, int>>;
QString contentsText(const JobState &job, const Counts &counts);
/// Returns a sentence that lists what the project has but the file does not; empty if nothing is missing.
QString leftOutText(CQuillmarkDoc &project, ProjectCoding &coding, const FormatCapabilities &room);
