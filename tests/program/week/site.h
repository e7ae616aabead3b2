#pragma once

#include "gnss/receiverworld.h"
#include "program/program.h"

namespace week {

/// A true place: metres on the ground, east, north and up from the site's first station.
struct Spot {
    double east = 0;
    double north = 0;
    double up = 0;

    Spot operator+(const Spot &by) const { return {east + by.east, north + by.north, up + by.up}; }
    Spot operator-(const Spot &by) const { return {east - by.east, north - by.north, up - by.up}; }
    Spot operator*(double factor) const { return {east * factor, north * factor, up * factor}; }
    double length() const { return std::hypot(east, north); }
    /// Returns the azimuth in degrees, like all angles here.
    double azimuth() const { return qRadiansToDegrees(std::atan2(east, north)); }
    Spot turnedRight(double angle) const;
};

/// Returns a spot on the ground, which is a tilted plane.
constexpr Spot ground(double east, double north) { return {east, north, 0.01 * east + 0.02 * north}; }

struct Mark {
    const char *name;
    Spot spot;
};

namespace marks {

constexpr Mark control[]
    = {{"C1", ground(-80, -60)}, {"C2", ground(130, -70)}, {"C3", ground(140, 110)}, {"C4", ground(-70, 120)}};
constexpr Mark kerb[] = {{"101", ground(0, -30)}, {"102", ground(15, -31)}, {"103", ground(30, -30)},
    {"104", ground(45, -27)}, {"105", ground(60, -22)}};
constexpr Mark nails[] = {{"N1", ground(-40, 60)}, {"N2", ground(65, 80)}, {"N3", ground(-30, -40)}};
/// A heap in the form of a pyramid, of 600 cubic metres.
constexpr Mark toe[]
    = {{"201", ground(20, 20)}, {"202", ground(40, 20)}, {"203", ground(40, 40)}, {"204", ground(20, 40)}};
constexpr Mark heapTop{"TOP", {30, 30, ground(30, 30).up + 4.5}};
constexpr Mark stations[] = {{"S", ground(0, 0)}, {"T1", ground(55, 5)}, {"T2", ground(58, 55)}};
/// The corners of the plot in the office's drawing.
constexpr Mark plot[]
    = {{"501", ground(70, -10)}, {"502", ground(110, -10)}, {"503", ground(120, 50)}, {"504", ground(70, 50)}};
constexpr Spot roadStart{-20, -50, -3};

} // namespace marks

/// Where the site lies on the earth and in the project, and where the project lies on the disk. Uses no code of the
/// program.
class Site {
public:
    static inline const QString projectName = QStringLiteral("Mill Lane");
    static constexpr double toleranceMetres = 0.002;

    Site(ProjectKind trial, const QString &home);

    bool isPlain() const { return trial == ProjectKind::Plain; }
    PntXYZ inProject(const Spot &spot) const;
    Spot spotOf(const PntXYZ &place) const;
    WorldPlace onEarth(const Spot &spot) const;
    /// Returns a position relative to the start of the road, in the project's coordinates.
    PntXYZ byRoad(double east, double north, double up) const;

    QString officeFile(const QString &name) const { return home + "/Office/" + name; }
    QString projectFolder() const { return home + "/Projects/" + projectName + '/'; }
    QString projectFile(const QString &ending) const { return projectFolder() + projectName + ending; }

    const ProjectKind trial;
    const QString home;
    const double metresPerUnit;
    const double scale;

private:
    const PntXYZ m_origin;
};

} // namespace week
