#pragma once

#include "foundation/failure.h"
#include "kit/table/openfile.h"

#include <QHash>

#include <functional>
#include <optional>

/// Protects the files in the folder of an open project. While this object exists, writeWholeFile() and the other
/// functions that write whole files ask it before they change a file in the folder.
///
/// Some files are read into memory and later written as a whole, such as codes, roads and settings. If somebody else
/// has changed such a file since this program last read or wrote it, it is not overwritten.
class OverwriteGuard {
public:
    /// `find` returns a Failure if another folder is in the place of this one, for example on another memory card.
    OverwriteGuard(const QString &folder, std::function<std::optional<Failure>()> find);
    ~OverwriteGuard();
    OverwriteGuard(const OverwriteGuard &) = delete;
    OverwriteGuard &operator=(const OverwriteGuard &) = delete;

    /// Returns nullptr for a file outside of open projects.
    static OverwriteGuard *of(const QString &path);
    /// Returns nullopt if the folder is in its place.
    [[nodiscard]] std::optional<Failure> find() const { return m_find(); }
    /// Returns nullopt if the file may be written or removed.
    [[nodiscard]] std::optional<Failure> check(const QString &path);
    /// Returns whether the protected file already has this content, so that it need not be written again.
    bool isLastWritten(const QString &path, QByteArrayView bytes) const;
    void protect(const QString &path);
    /// Returns whether nobody else has changed a protected file.
    bool isUnchangedByOthers();
    void noteWritten(const QString &path);

private:
    struct Content {
        FileState state;
        std::optional<quint64> hash = std::nullopt; // a hash of the content; nullopt if there is no file
    };
    static Content contentOf(const QString &path);

    QString m_folder; // ends with a separator
    std::function<std::optional<Failure>()> m_find;
    QHash<QString, Content> m_guardedFiles;
};

/// Protects a file that will later be written as a whole. Call before reading it. Does nothing for files outside of
/// open projects.
void guardFile(const QString &path);
