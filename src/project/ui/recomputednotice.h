#pragma once

#include "foundation/failure.h"
#include "text_project_records.h"

#include <optional>
#include <vector>

class CQuillmarkDoc;
class CSvPnts;
class QString;
struct PointEvent;

/// Says what became of the points that were just computed anew, or why they were not. True where they were.
bool showRecomputed(CQuillmarkDoc &project, const QString &title, const std::optional<Failure> &failure,
    int whereNoneMoved = text::NoPointHasMoved);
/// Names what was measured from points that were given another place by hand, and does not follow them.
void showUnmovedPoints(CSvPnts &points, const std::vector<PointEvent> &events);
