#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>

/// The files that belong to one point of a project: its photo and its voice note, named after it.
class PointFiles {
public:
    explicit PointFiles(const QString &projectFolder = {}) : m_folder(projectFolder) { }

    /// Empty when no file of the project can have this name.
    QString photo(const QString &pointName) const;
    QString voiceNote(const QString &pointName) const;

    void remove(const QString &pointName) const;
    /// Nobody finds them any more, but all that were set aside can come back.
    void setAside(const QString &pointName) const;
    void restoreFiles() const;
    void deleteFiles() const;
    /// They follow their point. A file that cannot be renamed stays, and the failure names it.
    [[nodiscard]] std::optional<Failure> rename(const QString &oldName, const QString &newName) const;

    /// For a point that is not stored yet, whatever its name will be: its voice note waits in a file of its own.
    PointFiles ofNewPoint() const;
    [[nodiscard]] std::optional<Failure> assignNewVoiceNote(const QString &pointName) const;
    void dropNewVoiceNote() const;

private:
    QString path(QString fileName) const;
    QStringList aside() const;

    QString m_folder; // ends with a separator
    bool m_isOfNewPoint = false;
};

/// A name that records and tables carry unchanged, and that can name a file: no separators of fields, no backslashes,
/// no control characters, no blanks around it.
bool isSafePointName(const QString &name);
