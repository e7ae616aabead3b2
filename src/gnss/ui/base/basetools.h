#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

#include <functional>
#include <optional>

class InstrumentTools;
struct Workbench;

/// Makes a known point and a position on the earth the project's local transformation.
using TieToPoint = std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)>;

/// The three ways in which a base gets its position, as modes of the measuring bar. After installGnssTools.
void installBaseTools(Workbench &bench, InstrumentTools &instruments, TieToPoint tie);
