#pragma once

#include "foundation/failure.h"

#include <QString>

#include <optional>

class CQuillmarkDoc;

struct TargetHeight {
    QString target; // its name in the handheld's list
    double metres = 0;
    bool operator==(const TargetHeight &) const = default;
};

/// The heights that a project was last measured with. Targets and their heights belong to the handheld, and a project
/// may go on on another one.
struct SetupHeights {
    QString handheld;
    TargetHeight foresight;
    TargetHeight backsight;
    QString instrument = {}; // that was set up, as this handheld names it; empty in older files
    bool operator==(const SetupHeights &) const = default;
};

/// Whose height holds when a set-up goes on.
enum class HeightFrom {
    Handheld, // it was typed here last, for whatever project
    Project, // it was typed on another handheld, where this target has none yet
    Surveyor // the target may stand on another pole: it is another one, or has a height of its own on this handheld
};
/// For one sight: `then` was in use with the project, `now` is.
HeightFrom heightFrom(bool isSameHandheld, const TargetHeight &then, const TargetHeight &now);
bool isSameHeight(const TargetHeight &one, const TargetHeight &other);

/// Names the handheld for its projects. The id lies beside its targets; a copy of both on another device is another.
QString handheldName(const QString &id);

/// From the project's settings file; nothing where no set-up has left any.
std::optional<SetupHeights> readSetupHeights(const CQuillmarkDoc &project);
/// All else in the file stays.
[[nodiscard]] std::optional<Failure> writeSetupHeights(CQuillmarkDoc &project, const SetupHeights &heights);
