#pragma once

#include "foundation/failure.h"
#include "kit/table/openfile.h"

#include <QByteArray>
#include <QString>

#include <optional>

/// A file that only grows. What append() took is on the medium, unless it was told not to wait for it; what it
/// refused has left no trace.
class AppendFile {
public:
    AppendFile() = default;
    ~AppendFile();
    AppendFile(const AppendFile &) = delete;
    AppendFile &operator=(const AppendFile &) = delete;

    [[nodiscard]] std::optional<Failure> open(const QString &path);
    bool isOpen() const { return m_file >= 0; }
    void close();

    /// False after it was moved, replaced or written by somebody else, or its medium was taken out.
    bool isInPlace() const;
    /// Then opens what is in its place, if it still holds the same. Else it says what to do.
    [[nodiscard]] std::optional<Failure> reopenIfReplaced();
    [[nodiscard]] std::optional<Failure> append(QByteArrayView bytes, bool waitForMedium = true);
    [[nodiscard]] std::optional<Failure> flush();
    qint64 size() const;
    /// What it ends with, up to a few thousand bytes.
    QByteArrayView end() const { return m_end.bytes; }
    /// Takes back what was appended after the file had this size. Where that fails, the bytes no longer count and
    /// nothing is appended until they are gone.
    bool shorten(qint64 size, bool waitForMedium = true);
    /// Tries once more what shorten() could not do. True when nothing is left over.
    bool retryTruncation() { return !m_wantedSize || shorten(*m_wantedSize); }

private:
    /// What the file ended with at a size that it had, by which it is known again.
    struct End {
        QByteArray bytes;
        qint64 at = 0;
    };
    Failure failure() const;
    void noteWritten() { m_left = FileState::of(m_file); }
    End endAt(qint64 size) const;

    QString m_path;
    int m_file = -1;
    std::optional<qint64> m_wantedSize;
    bool m_isMediumGone = false;
    FileState m_left;
    End m_end;
    End m_endBefore; // before the last append()
};
