#pragma once

#include "foundation/failure.h"
#include "kit/table/openfile.h"

#include <QHash>

#include <functional>
#include <optional>

/// The folder of an open project. While this object lives, whoever writes a whole file into the folder asks it first,
/// without knowing it: writeWholeFile() and its siblings do.
///
/// What the program has read into memory and writes anew as a whole (codes, roads, settings) is held: such a file is
/// what it was when we last read or wrote it, or somebody else has written, and then it stays as it is.
class OverwriteGuard {
public:
    /// `find` fails while another folder stands in this one's place, as on another memory card.
    OverwriteGuard(const QString &folder, std::function<std::optional<Failure>()> find);
    ~OverwriteGuard();
    OverwriteGuard(const OverwriteGuard &) = delete;
    OverwriteGuard &operator=(const OverwriteGuard &) = delete;

    /// Null for a file elsewhere.
    static OverwriteGuard *of(const QString &path);
    /// Nothing while it is in its place.
    [[nodiscard]] std::optional<Failure> find() const { return m_find(); }
    /// Nothing when the file may be written or removed.
    [[nodiscard]] std::optional<Failure> check(const QString &path);
    /// These bytes are what we last read or wrote, so there is nothing new to write.
    bool isLastWritten(const QString &path, QByteArrayView bytes) const;
    void hold(const QString &path);
    /// Somebody else has written none of the files that are held.
    bool isUnchangedByOthers();
    void noteWritten(const QString &path);

private:
    struct Content {
        FileState state;
        std::optional<quint64> print = std::nullopt; // nothing where there is no file
    };
    static Content contentOf(const QString &path);

    QString m_folder; // ends with a separator
    std::function<std::optional<Failure>()> m_find;
    QHash<QString, Content> m_guardedFiles;
};

/// To be called before the file is read into memory, from where it will be written anew. Outside an open project's
/// folder it does nothing.
void guardFile(const QString &path);
