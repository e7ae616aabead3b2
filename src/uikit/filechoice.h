#pragma once

#include <QAbstractTableModel>
#include <QDateTime>
#include <QFileInfo>
#include <QString>
#include <QStringList>

#include <optional>

class QFileInfo;

/// The rules of choosing a file, apart from the window that shows them.
namespace filechoice {

/// Patterns such as "*.xml" or "*.csv,*.txt".
QStringList patternsOf(const QString &patternList);

/// The files of a folder that match, sorted by name without regard to case. A pattern such as "!*.jpg" leaves files
/// out.
QList<QFileInfo> filesIn(const QString &folder, const QString &patternList);

struct Place {
    QString name;
    QString folder; ///< with a slash at its end
    const char *icon = nullptr; ///< none for a folder like others
};
/// Where people keep files: mounted cards and sticks, which are there for a reason; the projects, their home; last, the
/// whole device.
QList<Place> places(const QString &projectsFolder);

/// 1023 bytes, 2 KB, 3 MB.
QString sizeText(qint64 bytes);
/// Short date and time in the surveyor's form.
QString dateText(const QDateTime &time);

/// A name without an extension that fits gets that of the first pattern.
QString withExtension(const QString &name, const QString &patternList);

/// Why a typed name cannot be a file's name; nullopt when it can.
std::optional<QString> refusal(const QString &name);

/// Makes a folder in another one. One that is there already will do. Answers why it could not be made.
std::optional<QString> makeFolder(const QString &name, const QString &within);

} // namespace filechoice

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

/// The files of a folder as a table of name, size and last change. Size and date are looked up only for rows that are
/// shown, so that a folder of many thousand files opens at once.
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
