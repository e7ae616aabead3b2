#pragma once

#include "instrument/reading.h"
#include "job/points/pointentry.h"

class Instrument;
class TopoState;
struct PointContext;

/// How a reading is stored as a point.
struct StoreOptions {
    PointOrigin origin;
    bool isQuick = false; // stored without the point dialog
    bool isInSeries = false; // one of a series that runs unattended, so nothing is asked
    QString name = {}; // if empty, the name in the reading or the next name
    QString code = {}; // if empty, the code in the reading or the next code
    QString subtitle = {}; // of the point dialog
    /// Flags of the point dialog. A tool that moved the place away from its shot adds HasFixedHeight. One that can
    /// continue from the new point leaves out HidesTraverseButton, so that the surveyor may store a traverse leg.
    int flags = PointEntry::HidesTraverseButton;
    /// Writes the records in place of writeReading(), which it may call. `reading` has the height that the surveyor has
    /// typed.
    std::function<void(RawWriter &records, const Pnt &point, const Reading &reading, bool isTraverse)> writeRecords
        = {};
};

/// Returns the point with the name and code that it gets unless the surveyor changes them.
Pnt proposedPoint(const Reading &reading, const StoreOptions &options, const TopoState &topo);

struct StoredReading {
    Pnt point;
    Reading reading; // with the height that the surveyor has typed
    bool isTraverse = false;
};

/// Stores a reading of any instrument as a point, in one undo step with its records and its place in the line work
/// being drawn. The next name advances. Returns nullopt if the surveyor cancelled, or was told why it failed.
std::optional<StoredReading> storeReading(
    PointContext &context, Instrument &instrument, const Reading &reading, const StoreOptions &options);
