#pragma once

#include "coding/path.h"

#include <optional>

class CFigures;
class CSvPnts;
struct figure_rec;
struct RecordedStake;

/// What has become of a line of the project since it was chosen: its points may have moved, and vertices come and gone
/// between its ends. Nothing when it is no line any more: it was deleted or cut, or a point of a line without a figure
/// is gone.
std::optional<Path> presentLine(const Path &chosen, const CFigures &figures, const CSvPnts &points);

/// From one vertex to another; the kinds of its segments are right also where it runs against the figure. The vertices
/// of a closed one are counted on behind its end.
Path partOf(const figure_rec &figure, std::size_t from, std::size_t to);

/// The first station of the line, as its stakes have it: that of the last one. Nothing where it has none. `scale` is
/// that of the ground.
std::optional<double> firstStationOf(const Path &line, const std::vector<RecordedStake> &stakes, double scale = 1);
