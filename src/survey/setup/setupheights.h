#pragma once

#include "foundation/failure.h"

#include <QString>

#include <optional>

/// The heights of the targets that go with a project's set-up, in metres. The targets themselves belong to the
/// handheld, and another one has other heights.
struct SetupHeights {
    double foresight;
    double backsight;
    bool operator==(const SetupHeights &) const = default;
};

/// From the project's settings file; nothing where no set-up has left any.
std::optional<SetupHeights> readSetupHeights(const QString &settingsFile);
/// All else in the file stays.
[[nodiscard]] std::optional<Failure> writeSetupHeights(const QString &settingsFile, const SetupHeights &heights);
