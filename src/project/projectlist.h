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

/// Newest first.
std::vector<ProjectEntry> projectsIn(const QString &projectsFolder);

/// Why a new project cannot have this name; nothing when it can.
[[nodiscard]] std::optional<Failure> checkProjectName(const QString &projectsFolder, const QString &name);

/// Deletes the project with everything in its folder, or nothing of it.
[[nodiscard]] std::optional<Failure> deleteProject(const QString &projectsFolder, const QString &name);
