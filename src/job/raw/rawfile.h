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

/// Records that belong together, worded but not written yet. Whoever changes a point hands them to the point store,
/// which writes point and records as one step.
class RawRecords : public RawWriter {
public:
    RawRecords(const JobState &job, const RawFileState &memory) : RawWriter(job, memory) { }

    /// As a plain file has them.
    const QByteArray &lines() const { return m_lines; }
    bool isEmpty() const { return m_lines.isEmpty(); }
    const RawFileState &memory() const { return m_memory; }
    /// Removes the lines from this byte on and returns them, for putLine() to put back with others between them.
    QList<QByteArray> takeLines(qsizetype from);
    void reserve(qsizetype bytes) { m_lines.reserve(bytes); }
    /// Gives back the memory of records that are written.
    void release() { m_lines.clear(); }
    void putLine(const QByteArray &line) { WriteAscii(line); }

protected:
    void WriteRecord(const QString &line) override { m_lines += RawLines::plain(line); }
    void WriteAscii(const QByteArray &line) override { m_lines.append(line).append('\n'); }

private:
    QByteArray m_lines;
};

/// The job's raw data file: one record for every event of the survey. It only grows, and a record that was accepted
/// is on the medium. The writers of RawWriter, called on this object, append their records at once.
class CTDSRaw : public RawWriter {
public:
    /// The job and the points are the project's and outlive this object.
    CTDSRaw(JobState &job, const PointSource &points);

    /// Told whenever a record of the writers could not be written.
    std::function<void(const Failure &)> failed;
    /// Of what is read from the file, and of large steps of the point store.
    Progress &progress() const { return m_progress; }

    /// Lines of the file opened next: plain, or enciphered with the key that the surveyor chose.
    void SetEnciphered(bool enciphered, const QByteArray &key = {});
    bool isEnciphered() const { return m_lines.isEnciphered(); }
    /// Opens the file for appending and creates it when it is missing. An incomplete record at its end, as a power
    /// cut leaves it, becomes a comment.
    [[nodiscard]] std::optional<Failure> OpenFile(const QString &path);
    bool IsOpen() const { return m_file.isOpen(); }
    /// False after it was moved or replaced, or its medium was taken out.
    bool isInPlace() const { return m_file.isInPlace(); }
    /// Then opens it anew where it is back, and else says what to do. Whoever reads or writes another file of the open
    /// project asks this first: the card in the device may be another one, with a project of the same name.
    [[nodiscard]] std::optional<Failure> reopenIfReplaced() const
    {
        return IsOpen() ? m_file.reopenIfReplaced() : std::nullopt;
    }
    const QString &fileName() const { return m_path; }
    void Close();

    /// An empty set of records that continues what the file says.
    RawRecords records() const { return RawRecords(m_job, m_memory); }
    /// Writes all of them or none.
    [[nodiscard]] std::optional<Failure> Append(const RawRecords &records);

    // A step of the point store: its records are marked as in doubt until the table has the change too.
    /// Where the last session was cut off between records and table, the step's records become comments. Returns the
    /// name of a point of that step.
    std::optional<QString> rollBackInterruptedStep();
    /// In its place when the points are computed anew, or the raw data file is another one.
    void acceptInterruptedStep();
    [[nodiscard]] std::optional<Failure> beginStep(const RawRecords &records, StepInDoubt step);
    /// The mark goes. One that outlives this through a power cut does no harm, so nobody waits for it.
    void endStep();
    /// Takes the records of the step back, because what they tell of did not happen.
    void UndoStep();
    /// A step's records, and what the writers knew before them.
    struct Step {
        StepInDoubt inFile = {};
        RawFileState before = {};
    };
    const Step &lastStep() const { return m_step; }
    /// Nothing was recorded since.
    bool endsWith(const Step &step) const { return m_file.size() == step.inFile.end; }
    /// The step that the file ends with is taken back: its records are in doubt again.
    [[nodiscard]] std::optional<Failure> reopenStep(const Step &step);

    /// Off: records wait for flush(), once for a batch.
    void SetFlushEachLine(bool on);
    [[nodiscard]] std::optional<Failure> flush() { return m_file.flush(); }

    /// Reads the file from first to last and changes nothing; applyReplay() puts the result in force. Records that are
    /// `coming` count as if they stood at its end.
    [[nodiscard]] std::optional<Failure> Replay(ReplayMode mode, ReplayResult &result,
        PositionConverter *positions = nullptr, const RawRecords *coming = nullptr) const;
    /// Reads only what begins there or behind, and goes on from the present state of the job.
    [[nodiscard]] std::optional<Failure> ReplayEnd(qint64 from, ReplayResult &result) const;
    void applyReplay(const ReplayResult &result);
    /// For whoever wants more of a replay than its result: one that has read nothing yet, and what reads the file into
    /// it, as often as it needs.
    RawReplay newReplay(ReplayMode mode, PositionConverter *positions = nullptr) const;
    [[nodiscard]] std::optional<Failure> readInto(RawReplay &replay, const RawRecords *coming = nullptr) const;

    /// Hands every record to the reader, with its line counted from 1; a damaged one as it is. `from` passes over the
    /// records that begin before that place in the file.
    using Reader = std::function<void(qint64 line, QByteArrayView record, bool isDamaged)>;
    [[nodiscard]] std::optional<Failure> readRecords(const Reader &reader, qint64 from = 0) const;
    qint64 size() const { return m_file.size(); }

    /// Keeps the file as name_bak1 (or the next free number) and puts these records in its place. Answers the copy's
    /// path in `backup`.
    [[nodiscard]] std::optional<Failure> BackupFile(const QStringList &records, QString *backup = nullptr);

protected:
    void WriteRecord(const QString &line) override;

private:
    [[nodiscard]] std::optional<Failure> repairEnd();
    [[nodiscard]] std::optional<Failure> replaceEnd(qint64 begin, QByteArrayView rest);
    [[nodiscard]] std::optional<Failure> append(const QByteArray &bytes);
    [[nodiscard]] std::optional<Failure> openToRead(QFile &file) const;
    [[nodiscard]] std::optional<Failure> load(QByteArray &bytes) const;
    /// The file in pieces of whole records, each with its place in the file; from the record that begins there.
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
    mutable AppendFile m_file; // opened anew after its medium was away, also by a reader
    RawLines m_lines;
    bool m_flushEachLine = true;
    std::optional<StepInDoubt> m_interrupted; // in the last session
    Step m_step; // the last one
    bool m_hasStepFile = false; // with its mark
};
