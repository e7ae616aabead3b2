#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>

#include <optional>

class RawFields;

/// Where a stake stood beside its line. The records carry it, so that its station and offset can follow a corrected
/// record.
struct LineStakePosition {
    PntXYZ place = {};
    double forward = undefined; ///< azimuth of the line there
    double curvature = 0; ///< of the line; above 0 it bends to the right
    double scale = 1; ///< grid lengths of one unit of station or offset
    QString line = {}; ///< its name, where no other record of the stake has it

    /// A comment record, and back. Nothing for any other record.
    QString comment() const;
    static std::optional<LineStakePosition> read(const RawFields &record);
};

/// Behind "--", before each record of a stake that marks a line as a whole: "--Line:CF,ST12.000,...".
inline constexpr QLatin1StringView lineStakeMark("Line:");
/// What stands behind the mark; empty for any other record.
QByteArrayView recordOfLineStake(QByteArrayView record);
