#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>

#include <optional>

/// A step of the point store whose records may be in the raw data file although its change is not in the point table.
struct StepInDoubt {
    qint64 begin = 0; // where its records begin and end in the raw data file, in bytes
    qint64 end = 0;
    /// The name of one point that the step changes. The table takes a step whole or not at all, so this point shows
    /// whether the table has it.
    QString witness = {};
    std::optional<Pnt> before = std::nullopt; // the witness before the step; nullopt if it is a new point

    /// Returns whether the witness, which the table now has as `present`, is as it was before the step.
    bool isUnchanged(const std::optional<Pnt> &present) const;

    /// Returns a comment record that marks the step until the table has its change, too. It is written together with
    /// the step's records, so that one flush is enough; a large step has it in a separate file.
    QString mark() const;
    /// Returns nullopt if the record is no valid mark.
    static std::optional<StepInDoubt> fromMark(QByteArrayView record);
};
