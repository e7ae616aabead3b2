#pragma once

#include "foundation/failure.h"
#include "text_project_records.h"

#include <optional>
#include <vector>

class CQuillmarkDoc;
class CSvPnts;
class QString;
struct PointEvent;

/// Tells the surveyor what a recomputation did to the points, or why it failed. Returns whether it succeeded.
bool showRecomputed(CQuillmarkDoc &project, const QString &title, const std::optional<Failure> &failure,
    int whereNoneMoved = text::NoPointHasMoved);
/// Tells the surveyor which points were measured from points that he has given another place, and do not follow them.
void showUnmovedPoints(CSvPnts &points, const std::vector<PointEvent> &events);
