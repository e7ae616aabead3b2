#pragma once

#include "project/fileaxes.h"

#include <QString>

#include <optional>

class ProjectCoordSys;

/// What lies there may go into the project: as it stands, or counted in the way in which it fits. Asks only in doubt;
/// nothing when the surveyor leaves it out. A file that names its coordinate system says so in `stated`.
std::optional<FileAxes> askForAxes(
    ProjectCoordSys &system, const QString &title, const scene::Box &area, const QByteArray &stated = {});
