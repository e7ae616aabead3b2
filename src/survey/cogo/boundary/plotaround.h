#pragma once

#include "coding/path.h"

#include <span>

/// The plot around a place where its sides belong to several lines, which meet at their corners. It ends where it
/// begins; empty where the lines leave a gap.
Path plotAround(const PntXYZ &place, std::span<const Path> lines);
