#pragma once

#include "foundation/failure.h"
#include "project/settings/projectsettings.h"

#include <QString>

/// The results of a project's calculations, one below the other. The office may read the file, too.
QString cogoHistoryFile(const ProjectPlace &project);

/// The report's first line becomes its heading.
[[nodiscard]] std::optional<Failure> AppendCogoHistory(const ProjectPlace &project, const QString &report);

/// Empty when nothing was calculated yet.
QString readCogoHistory(const ProjectPlace &project);
