#pragma once

#include "job/reduction.h"

#include <QString>

#include <map>

class RawWriter;
struct JobState;

/// A frame given by the coordinates of one point and the direction of a line from it, such as a corner and a wall.
struct Room {
    PntXYZ origin{0, 0, 0};
    double baselineAzimuth = 0; // from north
    double instrumentHeight = undefined;
    Shot toOrigin = {};
    Shot toBaseline = {};
};

/// Where the instrument stands. Nothing without both distances, or when two of the three places are one.
std::optional<PntXYZ> stationInRoom(const Room &room, const ReductionRules &rules);

/// Comments that tell from which sights the station of the next set-up has its place.
void writeSights(RawWriter &records, double instrumentHeight, const Shot &toOrigin, const Shot &toBaseline);

/// The comments of such a station in the raw data file, each by its line. The set-up stands below, and above the record
/// that gives the station its place.
struct StationSights {
    const QStringList &lines;
    qsizetype toOrigin = -1;

    static bool isToOrigin(const QString &record);
    static bool isToBaseline(const QString &record);
    /// The first one below; that of the set-up.
    qsizetype recordBelow(const char *kind) const;
    QString station() const;
    /// All that tell the sight to the origin again, such as that to the backsight, and both comments.
    std::vector<qsizetype> toldAgain() const;
    /// The records of the station and its azimuth, once the comments are what these say. Nothing where they do not tell
    /// how it was found.
    std::map<qsizetype, QString> following(const std::map<qsizetype, QString> &right, const JobState &job) const;

private:
    std::optional<PntXYZ> originFrom(qsizetype station) const;
};

/// A line between two marks, which the points A and B divide. Lengths are on the ground.
struct ReferenceLine {
    double lineDirection = undefined; // from north
    double lengthToA = undefined;
    double lengthAB = undefined;
    double lengthFromB = undefined;
    double instrumentHeight = undefined;
    Shot firstShot = {};
    Shot secondShot = {};
};

struct ReferenceLayout {
    PntXYZ firstPoint, pointA, pointB, secondPoint;
    std::optional<PntXYZ> station; // once both marks are measured and the instrument's height is known
    double lineError = undefined; // the three lengths minus the measured one
};

/// The first mark lies at 5000, 5000, 100. Nothing while a length or the direction is missing.
std::optional<ReferenceLayout> layOut(const ReferenceLine &line, const ReductionRules &rules);
