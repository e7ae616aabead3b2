#pragma once

#include <QByteArray>
#include <QString>

#include <sys/types.h>

class QSaveFile;

/// The state of a file when this program last wrote it: its identity, size and times. If the state has changed,
/// somebody else may have written the file, and only its contents show whether it is still ours. The check is fast
/// enough for each write.
class FileState {
public:
    /// Returns the state of an open file. Call directly after each write.
    static FileState of(int file);
    bool operator==(const FileState &) const = default;
    qint64 size() const { return m_size; }
    /// Returns whether both files have the same size, beginning and end. The file may have been moved or copied.
    bool hasSameEnds(const FileState &other) const { return m_size == other.m_size && m_ends == other.m_ends; }

private:
    dev_t m_device = 0;
    ino_t m_number = 0;
    qint64 m_size = -1;
    qint64 m_written = 0; // nanoseconds
    qint64 m_changed = 0; // nanoseconds; unlike `m_written`, nobody can set it back
    QByteArray m_ends;
};

/// Returns whether the open file is still the one at this path. Returns false if it was moved or its medium was
/// removed.
bool isStillAtPath(int file, const QString &path);
/// Returns whether the file is still at its path and nobody else has written it since `left`.
bool isUnchangedByOthers(int file, const QString &path, const FileState &left);
/// Call after a failed system call. Returns whether errno means that the medium is gone.
bool isMediumGone();
/// Call after a failed system call. Returns whether errno means that the file must not be changed, as on a
/// write-protected card.
bool isProtected();
/// Makes the creation, renaming or removal of a file durable. Returns false if the medium refuses.
bool syncFolderOf(const QString &path);
/// Moves a file that was written beside its place to its final name. On success, it is on the medium under that name.
bool commitDurably(QSaveFile &file);
