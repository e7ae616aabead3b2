#pragma once

#include "foundation/failure.h"
#include "project/settings/projectsettings.h"

#include <QString>

/// Returns the path of the file with the results of the project's calculations, one below the other. It is a text file,
/// which the office can read, too.
QString cogoHistoryFile(const ProjectPlace &project);

/// Appends a report. Its first line becomes the heading.
[[nodiscard]] std::optional<Failure> AppendCogoHistory(const ProjectPlace &project, const QString &report);

/// Returns the whole file; empty if nothing was calculated yet.
QString readCogoHistory(const ProjectPlace &project);
