#pragma once

#include "foundation/failure.h"
#include "kit/table/openfile.h"

#include <QByteArray>
#include <QString>

#include <optional>

/// A file that only grows. When append() succeeds, its bytes are on the medium, unless `waitForMedium` was false. When
/// it fails, they are removed again.
class AppendFile {
public:
    AppendFile() = default;
    ~AppendFile();
    AppendFile(const AppendFile &) = delete;
    AppendFile &operator=(const AppendFile &) = delete;

    [[nodiscard]] std::optional<Failure> open(const QString &path);
    bool isOpen() const { return m_file >= 0; }
    void close();

    /// Returns false if the file is closed, was moved, replaced or written by somebody else, or if its medium was
    /// removed.
    bool isInPlace() const;
    /// If the file is no longer in place, opens the one that is there now, provided that it has the same content.
    /// Otherwise returns a Failure that says what to do.
    [[nodiscard]] std::optional<Failure> reopenIfReplaced();
    [[nodiscard]] std::optional<Failure> append(QByteArrayView bytes, bool waitForMedium = true);
    [[nodiscard]] std::optional<Failure> flush();
    qint64 size() const;
    /// Returns the last bytes of the file, up to 4096.
    QByteArrayView end() const { return m_end.bytes; }
    /// Cuts the file off behind its first `size` bytes, to take back what was appended. Returns false if that fails;
    /// size() then ignores the remaining bytes, and append() refuses to write until they are gone.
    bool shorten(qint64 size, bool waitForMedium = true);
    /// Repeats a truncation that failed in shorten(). Returns true if nothing is left to cut off.
    bool retryTruncation() { return !m_wantedSize || shorten(*m_wantedSize); }

private:
    /// The last bytes of the file when its size was `at`. They show whether a file is still the same.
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
    End m_endBefore; // before the last append() or shorten()
};
