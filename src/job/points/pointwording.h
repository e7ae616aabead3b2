#pragma once

#include "job/notes/replaynote.h"
#include "job/raw/rawfile.h"

#include <span>

class CgPoint;

/// What a step does to one point, as far as the raw data file must tell it.
struct PointChange {
    Pnt point;
    std::optional<GnssPosition> position = std::nullopt;
    bool isNew = true;
    bool keepsPlace = false;
    bool keepsPosition = false; // the one it had, or none
    int role = 0;
    int formerRole = 0;
    PointTraits traits = {};
    PointTraits formerTraits = {};
};

/// The staking list is in no record. Points that are or were on it have the role toStakeOut here, and a replay gives
/// them the one from before.
PointTraits traitsOf(const CgPoint &point);

/// The point has another name from now on. What its records tell stays its own.
void writeRename(RawRecords &records, const QString &oldName, const Pnt &renamed);

/// Makes the records from this byte on replay to the changed points: a note goes before each record that replaces a
/// point, and a point that no record gives gets its SP (EP and GS when it has a position). `work` hears how far it is.
void completeRecords(
    RawRecords &records, qsizetype from, std::span<const PointChange> changes, Progress::Part *work = nullptr);
