#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>

/// The files in the project folder that belong to one point and are named after it: its photo and its voice note.
class PointFiles {
public:
    explicit PointFiles(const QString &projectFolder = {}) : m_folder(projectFolder) { }

    /// Returns the path of the photo. Empty if no file of the project can have this name, or if a background picture
    /// has it.
    QString photo(const QString &pointName) const;
    QString voiceNote(const QString &pointName) const;

    void remove(const QString &pointName) const;
    /// Renames the point's files so that they are no longer found. restoreFiles() brings back all files that were set
    /// aside; deleteFiles() deletes them.
    void setAside(const QString &pointName) const;
    void restoreFiles() const;
    void deleteFiles() const;
    /// Renames the files with their point. A file that cannot be renamed stays, and the failure names it.
    [[nodiscard]] std::optional<Failure> rename(const QString &oldName, const QString &newName) const;

    /// Returns the files of a point that is not stored yet. Its voice note has a fixed name until assignNewVoiceNote().
    PointFiles ofNewPoint() const;
    [[nodiscard]] std::optional<Failure> assignNewVoiceNote(const QString &pointName) const;
    void dropNewVoiceNote() const;

private:
    QString path(QString fileName) const;
    QStringList aside() const;

    QString m_folder; // ends with a separator
    bool m_isOfNewPoint = false;
};

/// Returns whether records and tables can hold the name unchanged, and a file can be named after it: no commas, no
/// backslashes, no control characters, no blanks at its ends.
bool isSafePointName(const QString &name);
