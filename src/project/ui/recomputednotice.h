#pragma once

#include "foundation/failure.h"

#include <optional>

class CQuillmarkDoc;
class QString;

/// Says what became of the points that were just computed anew, or why they were not. True where they were.
bool tellRecomputed(CQuillmarkDoc &project, const QString &title, const std::optional<Failure> &failure);
