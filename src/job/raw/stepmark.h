#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "kit/table/openfile.h"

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
};

/// Remembers the step in progress in a file beside the raw data file. The file exists while a project is open, and
/// afterwards for as long as a step is in doubt.
class StepMark {
public:
    StepMark() = default;
    ~StepMark();
    StepMark(const StepMark &) = delete;
    StepMark &operator=(const StepMark &) = delete;

    /// Returns the step that the last session did not finish; it stays marked until end().
    std::optional<StepInDoubt> open(const QString &path);
    /// The mark is on the disk on return. Without a file there is no mark and no failure.
    [[nodiscard]] std::optional<Failure> begin(const StepInDoubt &step);
    /// The table has the step. A mark that outlives this through a power cut does no harm, so nobody waits for it.
    void end();
    /// The step's records are gone. Others will take their place, so the mark must be off the disk first.
    bool cancel();
    /// The end of an orderly session. A mark that is still set stays for the next one.
    void close();

private:
    bool write(const QByteArray &bytes);
    void findAgain();

    QString m_path;
    int m_file = -1;
    bool m_isSet = false;
    bool m_isMediumGone = false;
    FileState m_left;
};
