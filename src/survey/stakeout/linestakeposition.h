#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>

#include <optional>

class RawFields;

/// Where a stake stands beside its line. It is recorded, so that station and offset can be updated when a measurement
/// is corrected.
struct LineStakePosition {
    PntXYZ place = {};
    double forward = undefined; ///< azimuth of the line at the stake
    double curvature = 0; ///< 1 / radius of the line at the stake; positive where it bends to the right
    double scale = 1; ///< grid length of one unit of station or offset
    QString line = {}; ///< name of the line, if no other record of the stake has it
    double offset = undefined; ///< from the line, positive to the right; missing for slope stakes and in older files

    /// Returns the text of a comment record that holds the position. read() parses the record, and returns nullopt for
    /// any other.
    QString comment() const;
    static std::optional<LineStakePosition> read(const RawFields &record);
};

/// Follows "--" in each record of a stake that marks a line as a whole: "--Line:CF,ST12.000,...".
inline constexpr QLatin1StringView lineStakeMark("Line:");
/// Returns the record that follows this mark; empty for any other record.
QByteArrayView recordOfLineStake(QByteArrayView record);
