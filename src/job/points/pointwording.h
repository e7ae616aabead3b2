#pragma once

#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"

#include <span>

class CgPoint;

/// What a step changes in one point, as far as the raw data file must tell.
struct PointChange {
    Pnt point;
    std::optional<GnssPosition> position = std::nullopt;
    bool isNew = true;
    bool keepsPlace = false;
    bool keepsPosition = false; // its GNSS position has not changed, or it has none as before
    int role = 0;
    int formerRole = 0;
    PointTraits traits = {};
    PointTraits formerTraits = {};
};

/// Returns the attributes of a point for its records. No record has the staking list: points that are or were in it
/// have the role toStakeOut here, and a replay keeps their former role.
PointTraits traitsOf(const CgPoint &point);

/// Records that the point has another name from now on. It keeps everything that was recorded of it.
void writeRename(RawRecords &records, const QString &oldName, const Pnt &renamed);

/// Completes the records from this byte on so that a replay gives the changed points: puts a note above each record
/// that replaces a point, and adds an SP for a point without a record (EP and GS if its GNSS position is new).
void completeRecords(
    RawRecords &records, qsizetype from, std::span<const PointChange> changes, Progress::Part *work = nullptr);
