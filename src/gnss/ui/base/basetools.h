#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

#include <functional>
#include <optional>

class InstrumentTools;
struct Workbench;

/// Computes the project's local transformation from a known point and the position of the base over it.
using TieToPoint = std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)>;

/// Adds the three ways of setting up a base as modes of the measuring bar. Must be called after installGnssTools().
void installBaseTools(Workbench &bench, InstrumentTools &instruments, TieToPoint tie);
