#pragma once

#include <memory>

class CgPoints;
class LXDocQM;

// Roads may run through survey points, which the project keeps in their own table. Its design file holds a copy of
// these: other programs and other projects know no such table, or have other points under these names.

/// Null when there are none.
std::unique_ptr<CgPoints> copyOfReferredPoints(const LXDocQM &design);
/// Whoever reads such a file drops the copies, or has them stay as points of the design.
void dropReferredPoints(LXDocQM &file);
void keepReferredPoints(LXDocQM &file);
