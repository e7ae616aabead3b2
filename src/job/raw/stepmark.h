#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>

#include <optional>

/// A step of the point store whose records may be in the raw data file while its change is not in the table.
struct StepInDoubt {
    qint64 begin = 0; // of its records in the raw data file
    qint64 end = 0;
    /// The table takes a step whole or not at all, so one point that the step changes tells which it was.
    QString witness = {};
    std::optional<Pnt> before = std::nullopt; // nothing when the point is new

    /// The witness is as it was before the step.
    bool isUnchanged(const std::optional<Pnt> &present) const;

    /// A comment that stands behind the records until the table has the step. So records and mark reach the disk
    /// together, and one wait will do.
    QString mark() const;
    /// Nothing from any other record.
    static std::optional<StepInDoubt> fromMark(QByteArrayView record);
};
