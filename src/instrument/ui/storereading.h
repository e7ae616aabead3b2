#pragma once

#include "instrument/reading.h"
#include "job/points/pointentry.h"

class Instrument;
class TopoState;
struct PointContext;

/// How a reading becomes a point.
struct StoreOptions {
    PointOrigin origin;
    bool isQuick = false; // without the point dialog
    bool isInSeries = false; // which goes on while nobody looks, so nothing is asked
    QString name = {}; // empty: the reading's own, or else the next name
    QString code = {}; // empty: the reading's own, or else the next one
    QString subtitle = {}; // of the dialog
    /// For the dialog. A tool that moved the place away from its shot adds HasFixedHeight; one that can go on from the
    /// new point leaves out HidesTraverseButton, and the surveyor may then store a traverse leg.
    int flags = PointEntry::HidesTraverseButton;
    /// Words the records in place of writeReading(), which it may call. The reading has the height as it was typed.
    std::function<void(RawWriter &records, const Pnt &point, const Reading &reading, bool isTraverse)> writeRecords
        = {};
};

/// What the point will be called and coded, unless the surveyor changes it.
Pnt proposedPoint(const Reading &reading, const StoreOptions &options, const TopoState &topo);

struct StoredReading {
    Pnt point;
    Reading reading; // with the height as it was typed
    bool isTraverse = false;
};

/// Stores a reading of any instrument as one step: the point, its records and its place in the figure being drawn. The
/// next name moves on. Nothing when the surveyor cancelled, or was told why it failed.
std::optional<StoredReading> storeReading(
    PointContext &context, Instrument &instrument, const Reading &reading, const StoreOptions &options);
