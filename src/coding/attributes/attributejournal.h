#pragma once

#include "foundation/failure.h"
#include "job/raw/stepmark.h"

#include <vector>

/// What one point is to have in one attribute table.
struct AttributeChange {
    QString table;
    QString point;
    QByteArray record = {}; // empty: none
};

/// What the attribute tables are still to take. It is on the disk before the points take their step, so that the next
/// opening can finish the work if the program ends in between.
struct AttributeJournal {
    std::vector<AttributeChange> pending = {}; // of earlier steps, which the disk has refused so far
    std::vector<AttributeChange> coming = {}; // only if the points took the step,
    StepInDoubt step = {}; // which its witness tells; without one the points stayed as they were either way

    [[nodiscard]] std::optional<Failure> write(const QString &path) const;
    /// A spoiled one is empty. Nothing when the file cannot be read.
    static std::optional<AttributeJournal> read(const QString &path);
};
