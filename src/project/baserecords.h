#pragma once

#include "foundation/failure.h"
#include "job/replay/gnssbases.h"

#include <QString>

#include <vector>

class CQuillmarkDoc;
class RawRecords;
struct JobState;

/// The GNSS bases in the records of the open project. BP records say what a base has sent, so they stay as they are; a
/// correction is a new record at the end of the file. All that was measured from the base moves with it.
class BaseRecords {
public:
    explicit BaseRecords(CQuillmarkDoc &project) : m_project(project) { }

    /// Reads the present state of every set-up of a base, ready to be corrected. The last set-up comes last.
    [[nodiscard]] std::optional<Failure> bases(std::vector<RecordedBase> &found) const;
    /// Finds the last set-up on this point; `found` is nullopt if there was none.
    [[nodiscard]] std::optional<Failure> findOn(const QString &point, std::optional<RecordedBase> &found) const;
    /// Reads the edited text of a BP record, or of the antenna height (AH) of a base, as a correction of that base. The
    /// record itself must stay, since it tells what rovers have received. `base` stays nullopt for other records.
    /// `line` counts from 1.
    [[nodiscard]] std::optional<Failure> readCorrection(
        qint64 line, const QString &text, std::optional<RecordedBase> &base) const;

    [[nodiscard]] std::optional<Failure> record(const RecordedBase &base);
    /// Call this when points lie elsewhere and did so from the beginning. Corrects the bases that stand on them, and
    /// adjusts the points by `records`, which may be empty, in the same step.
    [[nodiscard]] std::optional<Failure> followPoints(const std::vector<Pnt> &points, const RawRecords &records);
    /// Call this when another geoid or local transformation, that in `after`, is about to come into force. Adds records
    /// of the bases that were given in project coordinates: they keep these coordinates, so their positions change.
    /// Those from which the pairs in use were measured keep their positions.
    [[nodiscard]] std::optional<Failure> followBasis(const JobState &after, RawRecords &records) const;

private:
    [[nodiscard]] std::optional<Failure> correct(const std::vector<RecordedBase> &corrections, RawRecords records);

    CQuillmarkDoc &m_project;
};
