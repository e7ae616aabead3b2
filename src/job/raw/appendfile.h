#pragma once

#include "foundation/failure.h"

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

    [[nodiscard]] std::optional<Failure> append(QByteArrayView bytes, bool waitForMedium = true);
    [[nodiscard]] std::optional<Failure> flush();
    qint64 size() const;
    /// Takes back what was appended after the file had this size. Where that fails, the bytes no longer count and
    /// nothing is appended until they are gone.
    bool shorten(qint64 size);
    /// Tries once more what shorten() could not do. True when nothing is left over.
    bool dropLeftOver() { return !m_wantedSize || shorten(*m_wantedSize); }

private:
    Failure failure() const;
    bool isStillThere() const;

    QString m_path;
    int m_file = -1;
    std::optional<qint64> m_wantedSize;
};

/// Makes a created, renamed or removed entry of the folder durable.
void syncFolder(const QString &folder);
