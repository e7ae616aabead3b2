#pragma once

#include "foundation/failure.h"
#include "job/raw/stepmark.h"

#include <vector>

/// The record that one point is to have in one attribute table.
struct AttributeChange {
    QString table;
    QString point;
    QByteArray record = {}; // empty to delete the record
};

/// Changes that the attribute tables have not taken yet. The journal is on the disk before the points change, so that
/// the next opening can finish the work if the program ends in between.
struct AttributeJournal {
    std::vector<AttributeChange> pending = {}; // from earlier steps; the disk has refused them so far
    std::vector<AttributeChange> coming = {}; // only to be written if the points took the step
    StepInDoubt step = {}; // its witness point shows whether they did; without a witness, `coming` is always written

    [[nodiscard]] std::optional<Failure> write(const QString &path) const;
    /// Reads a journal. Returns an empty one if the file is damaged, and nullopt if it cannot be read.
    static std::optional<AttributeJournal> read(const QString &path);
};
