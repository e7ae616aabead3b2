#pragma once

#include "corrections/correction.h"
#include "job/raw/measuredheight.h"
#include "job/raw/projectfiles.h"
#include "job/replay/replaymode.h"

struct ReplayResult;

/// The raw data files of a project, to be corrected as one.
struct RawFiles : FilesAsOne {
    RawFiles() = default;
    /// Only these records.
    RawFiles(const QStringList &records) { lines = records; }

    /// To stand at the end of such a file, one record a line.
    std::vector<QByteArray> coming = {};

    /// The number of the first word on a base there.
    int firstBaseIn(std::size_t file, const BaseSites &bases) const;
    /// At its end.
    int lengthUnitIn(std::size_t file, int otherwise) const;

    /// The points as they give them together.
    ReplayResult replay(const CTDSRaw &raw, ReplayMode mode, PositionConverter *positions) const;
    /// Each file that is another one is written whole, with a copy of what it was; the one in use last. `endsSetup` for
    /// that one. Answers its copy, if there is one.
    [[nodiscard]] std::optional<Failure> write(
        CTDSRaw &raw, const Corrected &corrected, const QString &remark, bool endsSetup, QString &backup) const;

private:
    QByteArray wordsOnBases(const CTDSRaw &raw, const Correction::Bases &bases, std::size_t file) const;
};

/// The points as all files of the project give them together, and what is in force as the one in use tells it.
[[nodiscard]] std::optional<Failure> replayFiles(
    const CTDSRaw &raw, ReplayMode mode, ReplayResult &result, PositionConverter *positions);

/// GNSS positions of all files by the present coordinate system and local transformation; with these records at the end
/// of the one in use, which tells the rest.
[[nodiscard]] std::optional<Failure> reprocessFiles(
    const CTDSRaw &raw, ReplayResult &result, PositionConverter *positions, const RawRecords *coming = nullptr);

/// Also of points that were measured before the file in use began. The lines count over all files.
QHash<QString, MeasuredHeight> findHeightsInFiles(const CTDSRaw &raw, const QStringList &points);
