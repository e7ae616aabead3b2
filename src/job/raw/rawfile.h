#pragma once

#include "foundation/progress.h"
#include "job/raw/appendfile.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/raw/stepmark.h"
#include "job/replay/replaymode.h"

#include <QStringList>

#include <functional>
#include <limits>

class PointSource;
class PositionConverter;
class QFile;
class RawReplay;
struct ReplayResult;

/// Formatted records that belong together and are not yet in the file. Code that changes a point passes them to the
/// point store, which saves point and records as one step.
class RawRecords : public RawWriter {
public:
    RawRecords(const JobState &job, const RawFileState &memory) : RawWriter(job, memory) { }

    /// Returns the records as lines of a plain file, each with its line break.
    const QByteArray &lines() const { return m_lines; }
    bool isEmpty() const { return m_lines.isEmpty(); }
    const RawFileState &memory() const { return m_memory; }
    /// Removes the lines from this byte on and returns them. putLine() can put them back with others between them.
    QList<QByteArray> takeLines(qsizetype from);
    void reserve(qsizetype bytes) { m_lines.reserve(bytes); }
    /// Frees the memory of records that are in the file.
    void release() { m_lines.clear(); }
    void putLine(const QByteArray &line) { WriteAscii(line); }

protected:
    void WriteRecord(const QString &line) override { m_lines += RawLines::plain(line); }
    void WriteAscii(const QByteArray &line) override { m_lines.append(line).append('\n'); }

private:
    QByteArray m_lines;
};

/// The job's raw data file: one record for every event of the survey. It only grows, and a record that was accepted is
/// on the medium. The functions of RawWriter, called on this object, append their records at once.
class CTDSRaw : public RawWriter {
public:
    /// Borrows both; they must outlive this object.
    CTDSRaw(JobState &job, const PointSource &points);

    /// Called when records could not be written by a function that does not return a Failure.
    std::function<void(const Failure &)> failed;
    /// The progress of reading the file, and of large steps of the point store.
    Progress &progress() const { return m_progress; }

    /// Sets the format of the file that is opened next: plain, or enciphered with the surveyor's key.
    void SetEnciphered(bool enciphered, const QByteArray &key = {});
    bool isEnciphered() const { return m_lines.isEnciphered(); }
    /// Opens the file for appending; creates it if it does not exist. An incomplete record at its end, as a power cut
    /// leaves it, becomes a comment.
    [[nodiscard]] std::optional<Failure> OpenFile(const QString &path);
    bool IsOpen() const { return m_file.isOpen(); }
    /// Returns false if the file was moved, replaced or written by somebody else, or if its medium was removed.
    bool isInPlace() const { return m_file.isInPlace(); }
    /// If the file is no longer in place, opens it again where it is back; otherwise returns a Failure that says what
    /// to do. Call this before reading or writing another file of the open project, too: the card in the device may be
    /// another one, with a project of the same name.
    [[nodiscard]] std::optional<Failure> reopenIfReplaced() const
    {
        return IsOpen() ? m_file.reopenIfReplaced() : std::nullopt;
    }
    const QString &fileName() const { return m_path; }
    void Close();

    /// Returns an empty set of records that continues from the last record of the file.
    RawRecords records() const { return RawRecords(m_job, m_memory); }
    /// Writes all of the records or, if that fails, none.
    [[nodiscard]] std::optional<Failure> Append(const RawRecords &records);

    /// Call this after opening the file. If the last session ended after recording a step, but before saving it in the
    /// point table, the step's records become comments. Returns the name of a point of that step, or nullopt if there
    /// was none.
    std::optional<QString> rollBackInterruptedStep();
    /// Keeps the records of an interrupted step and removes its mark. For use instead of rollBackInterruptedStep() when
    /// the points are recomputed or another raw data file was chosen.
    void acceptInterruptedStep();
    [[nodiscard]] std::optional<Failure> beginStep(const RawRecords &records, StepInDoubt step);
    /// Removes the mark of the step, without a flush: a mark that comes back after a power cut does no harm.
    void endStep();
    /// Removes the records of the last step, whose change was not made.
    void UndoStep();
    /// A step of the file, and what the writers had written last before it.
    struct Step {
        StepInDoubt inFile = {};
        RawFileState before = {};
    };
    const Step &lastStep() const { return m_step; }
    /// Returns whether nothing was recorded after the step.
    bool endsWith(const Step &step) const { return m_file.size() == step.inFile.end; }
    /// Marks the last step of the file as in doubt again, before it is undone.
    [[nodiscard]] std::optional<Failure> reopenStep(const Step &step);

    /// If off, records are not flushed one by one; call flush() after a batch.
    void SetFlushEachLine(bool on);
    [[nodiscard]] std::optional<Failure> flush() { return m_file.flush(); }

    /// Replays the whole file, as if it ended with the records in `coming`. Changes nothing but `result`.
    [[nodiscard]] std::optional<Failure> Replay(ReplayMode mode, ReplayResult &result,
        PositionConverter *positions = nullptr, const RawRecords *coming = nullptr) const;
    /// Replays only the records from byte `from` on, continuing from the present state of the job.
    [[nodiscard]] std::optional<Failure> ReplayEnd(qint64 from, ReplayResult &result) const;
    void applyReplay(const ReplayResult &result);
    /// For callers that need more of a replay than its result: newReplay() returns one that has read nothing yet, and
    /// readInto() passes it the file, as many times as it needs.
    RawReplay newReplay(ReplayMode mode, PositionConverter *positions = nullptr) const;
    [[nodiscard]] std::optional<Failure> readInto(RawReplay &replay, const RawRecords *coming = nullptr) const;

    /// Receives a record with its line, counted from 1. A damaged record comes as it stands in the file.
    using Reader = std::function<void(qint64 line, QByteArrayView record, bool isDamaged)>;
    /// Passes the records to the reader that begin between the bytes `from` and `to`.
    [[nodiscard]] std::optional<Failure> readRecords(
        const Reader &reader, qint64 from = 0, qint64 to = std::numeric_limits<qint64>::max()) const;
    qint64 size() const { return m_file.size(); }

    /// Copies the file to name_bak1 (or the next free number) and then replaces its content with these records.
    /// `backup` receives the path of the copy.
    [[nodiscard]] std::optional<Failure> BackupFile(const QStringList &records, QString *backup = nullptr);

protected:
    void WriteRecord(const QString &line) override;

private:
    [[nodiscard]] std::optional<Failure> repairEnd();
    [[nodiscard]] std::optional<Failure> replaceEnd(qint64 begin, QByteArrayView rest);
    [[nodiscard]] std::optional<Failure> append(const QByteArray &bytes);
    [[nodiscard]] std::optional<Failure> openToRead(QFile &file) const;
    [[nodiscard]] std::optional<Failure> load(QByteArray &bytes) const;
    /// Passes the file to `use` in pieces of whole records, each with its position in the file. A record must begin at
    /// byte `from`.
    [[nodiscard]] std::optional<Failure> readPieces(
        const std::function<void(QByteArrayView, qint64)> &use, qint64 from = 0) const;
    void readPiece(RawReplay &replay, QByteArrayView piece, qint64 rest) const;
    QByteArray encode(const RawRecords &records) const;
    QString stepPath() const { return m_path + QStringLiteral(".step"); }
    std::optional<StepInDoubt> largeStepInDoubt() const;
    std::optional<StepInDoubt> stepInDoubt() const;
    [[nodiscard]] std::optional<Failure> replace(
        const QString &path, const QByteArray &present, const QStringList &records, QString &backup) const;
    static QString backupName(const QString &path, int number);
    static int countBackups(const QString &path);

    const PointSource &m_points;
    mutable Progress m_progress;
    QString m_path;
    mutable AppendFile m_file; // mutable, since readers also reopen it after its medium was removed
    RawLines m_lines;
    bool m_flushEachLine = true;
    std::optional<StepInDoubt> m_interrupted; // the step that the last session left unfinished
    Step m_step; // the last step
    bool m_hasStepFile = false; // the last step has its mark in a separate file
};
