#pragma once

#include "foundation/failure.h"
#include "job/raw/consequences.h"

#include <QStringList>

#include <optional>
#include <vector>

class CTDSRaw;

/// Records that were made with a wrong height, and the right one. What stands between them keeps its own, and so does
/// the next shot.
struct HeightCorrection {
    enum Of { Target, Antenna, Instrument };
    Of of = Target;
    double height = 0; ///< the antenna's as it is measured
    std::vector<qsizetype> lines; ///< of shots and positions, counted from 0 and in their order

    bool includes(qsizetype line) const;
};

/// The line and those after it that have the same height because no other one was set.
struct SharedHeight {
    std::vector<qsizetype> lines;
    decltype(RecordChange::alike) alike = {}; ///< it was set again later, and may be right there
};
SharedHeight sharingHeight(const QStringList &lines, qsizetype line, HeightCorrection::Of of);
/// Where the instrument was set up for this shot.
qsizetype setupOfShot(const QStringList &lines, qsizetype line);

/// As it is in the records; NaN where they have none.
double heightAt(const QStringList &lines, qsizetype line, HeightCorrection::Of of);
/// Of these records, those that give a point or a stake.
qsizetype countMeasured(const QStringList &lines, const std::vector<qsizetype> &measured);
/// Nothing was measured after these.
bool includesLatest(const QStringList &lines, const HeightCorrection &correction);

/// Lines that are others afterwards, and records of heights to be inserted above them.
RecordChange withRightHeight(const QStringList &lines, const HeightCorrection &correction);

/// Writes the new file whole, with comments that tell of each change. The old one stays as a backup.
[[nodiscard]] std::optional<Failure> applyHeightCorrection(
    CTDSRaw &raw, const HeightCorrection &correction, bool endsSetup = false);
