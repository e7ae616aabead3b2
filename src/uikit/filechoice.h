#pragma once

#include <QAbstractTableModel>
#include <QDateTime>
#include <QFileInfo>
#include <QString>
#include <QStringList>

#include <optional>

class QFileInfo;

/// Rules for choosing a file, independent of the window that shows them.
namespace filechoice {

/// Splits a list of patterns such as "*.csv,*.txt". Both "*.*" and an empty list become "*".
QStringList patternsOf(const QString &patternList);

/// Returns the files in `folder` that match, sorted by name without regard to case. A pattern such as "!*.jpg" excludes
/// files.
QList<QFileInfo> filesIn(const QString &folder, const QString &patternList);

struct Place {
    QString name;
    QString folder; ///< path, with a slash at its end
    const char *icon = nullptr; ///< name of its icon; nullptr for an ordinary folder
};
/// Returns the places where people keep files: first the mounted cards and sticks, which somebody has plugged in for a
/// reason, then the projects folder, the home folder and the whole device.
QList<Place> places(const QString &projectsFolder);

/// Returns a file size as text: 1023 bytes, 2 KB, 3 MB.
QString sizeText(qint64 bytes);
/// Returns date and time in the short form of the default locale, without seconds.
QString dateText(const QDateTime &time);

/// Returns `name`, with the extension of the first pattern if it has no suitable one.
QString withExtension(const QString &name, const QString &patternList);

/// Returns why `name` cannot be used as a file name; nullopt if it can.
std::optional<QString> refusal(const QString &name);

/// Creates the folder `name` in the folder `within`; an existing one counts as success. Returns why it could not be
/// created, or nullopt.
std::optional<QString> makeFolder(const QString &name, const QString &within);

} // namespace filechoice

/// Tests whether a folder or file exists, and remembers its absolute path.
class PathTests {
public:
    /// `path` may end with a slash or not; foundFolder() always does.
    bool FolderExists(const QString &path);
    bool FileExists(const QString &path);

    /// Returns the folder that the last FolderExists() found; empty if it returned false.
    QString foundFolder() const { return m_foundFolder; }
    QString foundFile() const { return m_foundFile; }

private:
    QString m_foundFolder;
    QString m_foundFile;
};

/// The files of a folder as a table of name, size and date of the last change. Size and date are read only for rows
/// that are shown, so that a folder of many thousand files opens at once.
class FileModel : public QAbstractTableModel {
    Q_OBJECT
public:
    using QAbstractTableModel::QAbstractTableModel;

    void setColumns(bool hasSize, bool hasDate);
    void setFolder(const QString &folder, const QString &patternList);
    QString name(int row) const { return m_files.value(row).fileName(); }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_files.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(m_columns.size());
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    enum Column { Name, Size, Date };
    QList<Column> m_columns{Name};
    QList<QFileInfo> m_files;
};
