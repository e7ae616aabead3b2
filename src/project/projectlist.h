#pragma once

#include "foundation/failure.h"

#include <QDateTime>
#include <QString>

#include <optional>
#include <vector>

/// A project in the projects folder: a folder that holds a settings file of its own name.
struct ProjectEntry {
    QString name;
    QDateTime changed; // local time; invalid when unknown
};

/// Returns the projects in the folder, newest first.
std::vector<ProjectEntry> projectsIn(const QString &projectsFolder);

/// Returns why a new project cannot have this name, or nullopt if it can.
[[nodiscard]] std::optional<Failure> checkProjectName(const QString &projectsFolder, const QString &name);

/// Deletes the project with everything in its folder. If that fails, the project is still complete, or no longer in the
/// list.
[[nodiscard]] std::optional<Failure> deleteProject(const QString &projectsFolder, const QString &name);
