#pragma once

#include "foundation/failure.h"
#include "job/footing/consequences.h"
#include "job/raw/measuredheight.h"

#include <QStringList>

#include <optional>
#include <vector>

class CTDSRaw;

/// Records that were made with a wrong height, and the right one. What stands between them keeps its own, and so does
/// the next shot.
struct HeightCorrection {
    MeasuredHeight::Of of = MeasuredHeight::Target;
    double height = 0;
    std::vector<qsizetype> lines = {}; ///< of shots, positions and set-ups, counted from 0 and in their order

    bool includes(qsizetype line) const;
};

/// What has the height that is in force there, with this height: the shot or the position itself, or of its set-up the
/// backsight or all that was measured. Without lines when there is none.
HeightCorrection heightAt(const QStringList &lines, qsizetype line, MeasuredHeight::Of of);
/// From which it was measured. The set-up on a free station comes after the sights by which that was found; -1 when
/// none does.
qsizetype setupOf(const QStringList &lines, qsizetype sight);
/// Of each prism by which the free station of this set-up was found. That on the backsight is not among them.
std::vector<HeightCorrection> heightsOfStation(const QStringList &lines, qsizetype setup);
/// What the record, which somebody looks at, was measured with; editOfHeights() says what remarks are about. Nothing
/// for heights that nothing was measured with.
std::optional<HeightCorrection> heightOfRecord(const QStringList &lines, qsizetype line);

/// A shot or a position and those after it that have the same height because no other one was set.
struct SharedHeight {
    std::vector<qsizetype> lines = {};
    decltype(RecordChange::alike) alike = {}; ///< it was set again later, and may be right there
};
SharedHeight sharingHeight(const QStringList &lines, qsizetype line, MeasuredHeight::Of of);

/// A set-up that was made before this raw data file began, and is only told again here.
struct FormerSetup {
    QString file = {}; ///< that has it; empty where nobody noted that
    bool isOver = false; ///< nothing was measured from it here, and nothing will be
};
/// Nothing for heights of this file.
std::optional<FormerSetup> formerSetupOf(const QStringList &lines, const HeightCorrection &height);

/// Of these records, those that give a point or a stake, unless it was deleted or measured anew since.
qsizetype countMeasured(const QStringList &lines, const std::vector<qsizetype> &measured);
/// Nothing was measured after these.
bool includesLatest(const QStringList &lines, const HeightCorrection &correction);

/// Lines that are others afterwards, and records of heights to be inserted above them.
RecordChange withRightHeight(const QStringList &lines, const HeightCorrection &correction);

/// Writes the new file whole, with comments that tell of each change. The old one stays as a backup.
[[nodiscard]] std::optional<Failure> applyHeightCorrection(
    CTDSRaw &raw, const HeightCorrection &correction, bool endsSetup = false);
