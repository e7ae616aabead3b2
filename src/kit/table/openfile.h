#pragma once

#include <QByteArray>
#include <QString>

#include <sys/types.h>

class QSaveFile;

/// What a file was when this program last wrote it. When it is no longer that, somebody else may have written: then
/// what it holds tells whether it is still ours. Cheap enough to ask before each write.
class FileState {
public:
    /// Of an open file; noted after each write, before anything else can come between.
    static FileState of(int file);
    bool operator==(const FileState &) const = default;
    qint64 size() const { return m_size; }
    /// As long as the other, with the same beginning and end. It may have been moved or copied meanwhile.
    bool hasSameEnds(const FileState &other) const { return m_size == other.m_size && m_ends == other.m_ends; }

private:
    dev_t m_device = 0;
    ino_t m_number = 0;
    qint64 m_size = -1;
    qint64 m_written = 0; // nanoseconds
    qint64 m_changed = 0; // also nanoseconds; nobody can set it back
    QByteArray m_ends;
};

/// The open file is still the one that has this name. False after it was moved away, or its medium was taken out.
bool isStillAtPath(int file, const QString &path);
/// And nobody else has written it.
bool isUnchangedByOthers(int file, const QString &path, const FileState &left);
/// After a failed call: errno says that the medium itself is gone.
bool isMediumGone();
/// After a failed call: the file is there, but may not be changed, as on a card whose write protection is on.
bool isProtected();
/// Makes the name of a file durable that was created, renamed or removed. False when the medium refuses.
bool syncFolderOf(const QString &path);
/// Gives a file that was written beside its place its name. On return it is on the medium, under that name.
bool commitDurably(QSaveFile &file);
