#pragma once

#include <QString>

/// Tells whether a folder or a file exists, and remembers the path as the file system spells it.
class PathTests {
public:
    /// A slash at the end of the path does not matter; the found path has one.
    bool FolderExists(const QString &path);
    bool FileExists(const QString &path);

    /// Empty after a test that answered false.
    QString foundFolder() const { return m_foundFolder; }
    QString foundFile() const { return m_foundFile; }

private:
    QString m_foundFolder;
    QString m_foundFile;
};
