#pragma once

#include "job/points/nextpointid.h"
#include "job/points/pointentry.h"

#include <QStringList>

#include <functional>
#include <memory>

class PositionConverter;

/// What a point has besides name, place and code, for the window that edits it.
struct PointAttributes {
    QString timeStamp; // empty for a new point
    int role = 0;
    int dtmAttribute = 0;
    int surveyKind = 0;
    int geometry = 0;
    int zone = 0;
};

/// The ways from the point windows into the rest of the program, which sets them. Where one is missing, its button is
/// missing too.
struct PointTools {
    /// The list steps aside and comes back.
    std::function<void(const QStringList &names)> showOnMap;
    // With the points chosen in the list. The list closes before.
    std::function<void(const QString &name)> stakeOut;
    std::function<void(const QString &name)> offsetFrom;
    /// The list stays and shows the moved points.
    std::function<void(const QStringList &names)> rotateAndShift;
    /// The list stays and shows the new point.
    std::function<void(const QStringList &names)> average;

    // Feature codes
    /// The code of the next point, which the topo bar shows: a new point begins with it, and leaves its own there. One
    /// that does not join the line being drawn does neither.
    std::function<QString(PointOrigin origin)> nextCode;
    std::function<void(const QString &code)> setNextCode;
    std::function<QStringList()> codes; // proposed while typing
    std::function<bool(const QString &code)> isCode;
    /// None when the surveyor leaves the list without a choice.
    std::function<std::optional<QString>(const QString &code)> chooseCode;
    std::function<bool(const QString &code)> addCode;
    std::function<int(const QString &code)> zoneOfCode;
    /// The entry of a point has ended: attribute values that were not stored are forgotten.
    std::function<void()> resetAttributes;
    std::function<void(const QString &point, const QString &code)> editAttributes;
    /// Before the point is stored: its attribute values go with it.
    std::function<void(const QString &point, const QString &code)> prepareAttributes;
    std::function<bool(PointAttributes &attributes)> editAdvanced;

    // Figures. The commands are those of LineCommand.
    std::function<int()> figureCommand;
    std::function<void(int command)> setFigureCommand;
    std::function<bool()> canEndArc;
    /// Before the point is stored: the line that it joins changes in the same step. Afterwards with command 0.
    std::function<void(const Pnt &point, int command)> joinFigure;

    /// What lines lose when these points are deleted; empty for nothing.
    std::function<QString(const QStringList &names)> warningOfDeletion;
    /// Which lines would run through a point that takes this one's place; empty for none.
    std::function<QString(const QString &name)> warningOfReplacement;

    /// Another antenna height was typed. Returns by how much that lifts the point, in metres.
    std::function<double(double heightMetres)> setAntennaHeight;
    /// The target's height comes from the instrument's profile and is not typed.
    std::function<bool()> hasTargetProfile;
    /// The surveyor allowed letters in point names: a setting of the program.
    std::function<void()> allowLetters;
    /// GNSS positions into project coordinates; none without a coordinate system.
    std::function<std::unique_ptr<PositionConverter>()> positions;
};

/// All that the point windows work with. Job, points and next name are borrowed from the project.
struct PointDesk {
    JobState &job;
    CSvPnts &points;
    NextPointId &nextName;
    PointNameRules names = {};
    bool asksForNewCodes = true;
    QString folder = {}; // where files are looked for at first
    PointHabits habits = {};
    PointTools tools = {};
};
