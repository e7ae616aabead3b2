#pragma once

#include "job/raw/rawfile.h"

#include <QDateTime>

#include <vector>

/// Whether the file in use tells again all that the project's other raw data files know, as one does that was begun
/// last. Whoever asks what rests on what needs none of these then.
bool tellsAll(const CTDSRaw &raw);
/// The names of the file in use and of those that go on from one another with it, in their order.
QStringList filesOfProject(const CTDSRaw &raw);

/// When a session began, as texts of one length that are in order; empty for another record.
QString timeOf(QByteArrayView record);

/// When the file in use was begun; invalid where it does not tell.
QDateTime beginningOfFile(const CTDSRaw &raw);

/// Which of the lines are those of the file in use.
struct LinesInUse {
    qint64 first = 1;
    qint64 last = std::numeric_limits<qint64>::max();
    bool contains(qint64 line) const { return line >= first && line <= last; }
};
/// Hands over the records of the file in use where that tells all, else those of all files, with the lines counted on.
[[nodiscard]] std::optional<Failure> readProject(
    const CTDSRaw &raw, const CTDSRaw::Reader &reader, LinesInUse *inUse = nullptr);
/// Whether any of them tells of what was measured without becoming a point: a known one that was checked, or a stake of
/// which only the results were kept. A file that was begun later does not tell from where.
bool tellOfMeasuredAside(const CTDSRaw &raw);
/// As often as the replay needs.
[[nodiscard]] std::optional<Failure> readProjectInto(const CTDSRaw &raw, RawReplay &replay);
/// Those of all files in any case.
[[nodiscard]] std::optional<Failure> readAllFiles(
    const CTDSRaw &raw, const CTDSRaw::Reader &reader, LinesInUse *inUse = nullptr);

/// The raw data files of a project in their order, read as one: each that was begun later tells again what the ones
/// before it knew.
struct FilesAsOne {
    /// With `former` as if the file in use had gone on from there just now.
    [[nodiscard]] std::optional<Failure> read(const CTDSRaw &raw, const QString &former = {});

    struct File {
        QString path;
        qsizetype begin = 0; ///< its first line
    };
    std::vector<File> files = {};
    QStringList lines = {};
    qsizetype begin = 0; ///< of the file in use
    QStringList inUse() const; ///< its lines
    QStringList linesOf(std::size_t file) const;
    qsizetype end() const; ///< of the file in use
    /// Room for records that are to come at its end, without a text. Answers the first of these lines.
    qsizetype expectAtEnd(qsizetype count);
    /// Its lines from this one on come last, as the newest that they are. Answers the first of them.
    qsizetype putLast(qsizetype line);
};
