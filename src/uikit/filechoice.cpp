#include "uikit/filechoice.h"

#include "foundation/text.h"
#include "kit/table/openfile.h"
#include "text_uikit.h"

#include <QDir>
#include <QLocale>
#include <QStorageInfo>

#include <algorithm>

static constexpr int longestName = 255; // bytes of UTF-8, the limit of all common file systems

QStringList filechoice::patternsOf(const QString &patternList)
{
    QStringList patterns;
    for (const QString &pattern : patternList.split(QLatin1Char(','), Qt::SkipEmptyParts))
        patterns << (pattern.trimmed() == QLatin1String("*.*") ? QStringLiteral("*") : pattern.trimmed());
    return patterns.isEmpty() ? QStringList{QStringLiteral("*")} : patterns;
}

QList<QFileInfo> filechoice::filesIn(const QString &folder, const QString &patternList)
{
    QStringList wanted, unwanted;
    for (const QString &pattern : patternsOf(patternList))
        pattern.startsWith(u'!') ? unwanted << pattern.sliced(1) : wanted << pattern;
    QList<QFileInfo> files = QDir(folder).entryInfoList(wanted, QDir::Files, QDir::NoSort);
    files.removeIf([&unwanted](const QFileInfo &file) { return QDir::match(unwanted, file.fileName()); });
    std::sort(files.begin(), files.end(), [](const QFileInfo &a, const QFileInfo &b) {
        return a.fileName().compare(b.fileName(), Qt::CaseInsensitive) < 0;
    });
    return files;
}

static bool isRemovable(const QString &mountPoint)
{
    return mountPoint.startsWith(QLatin1String("/media/")) || mountPoint.startsWith(QLatin1String("/run/media/"))
        || mountPoint.startsWith(QLatin1String("/mnt/"));
}

QList<filechoice::Place> filechoice::places(const QString &projectsFolder)
{
    QList<Place> found;
    const auto add = [&](const QString &name, const QString &folder, const char *icon = nullptr) {
        if (!folder.isEmpty() && QFileInfo(folder).isDir() && !QDir(folder).isRoot())
            found.append({name, QDir(folder).absolutePath() + QLatin1Char('/'), icon});
    };
    for (const QStorageInfo &volume : QStorageInfo::mountedVolumes())
        if (volume.isReady() && isRemovable(volume.rootPath()))
            add(volume.name().isEmpty() ? QDir(volume.rootPath()).dirName() : volume.name(), volume.rootPath(),
                "usb-drive");
    add(CLoadStr(text::PlaceProjects), projectsFolder);
    add(CLoadStr(text::PlaceHome), QDir::homePath());
    found.append({CLoadStr(text::StorageRoot), QDir::rootPath(), "tablet"});
    return found;
}

QString filechoice::sizeText(qint64 bytes)
{
    constexpr double kilo = 1024;
    const double size = double(bytes);
    if (size < kilo)
        return QStringLiteral("%1 bytes").arg(bytes);
    return size < kilo * kilo ? QStringLiteral("%1 KB").arg(size / kilo, 0, 'f', 0)
                              : QStringLiteral("%1 MB").arg(size / (kilo * kilo), 0, 'f', 0);
}

QString filechoice::dateText(const QDateTime &time)
{
    const QLocale locale;
    const QString hours = locale.timeFormat(QLocale::ShortFormat).remove(QStringLiteral(":ss"));
    return locale.toString(time.date(), QLocale::ShortFormat) + QLatin1Char(' ') + locale.toString(time.time(), hours);
}

/// Returns whether `name` has an extension that can stay. For lists, this is the surveyor's choice: csv, txt, asc. All
/// other files need their own one, because "Ground.xml" must contain XML. A number or several words after a dot are no
/// extension, as in "Heap 1.5m" and "Lot 4 St. Mary".
static bool hasFittingExtension(const QString &name, const QStringList &patterns)
{
    static const QStringList lists{"*.csv", "*.txt"};
    static const QStringList formats{"dwg", "dxf", "dgn", "xml", "nvb", "pdf", "svg", "shp", "dbf", "jpg", "jpeg",
        "png", "tif", "tiff", "zip", "xls", "xlsx", "ods", "doc", "docx", "odt"};
    const QString ending = name.section(u'.', -1).toLower();
    const bool isNumber = !ending.isEmpty() && ending.front().isDigit();
    const bool isExtension = name.contains(u'.') && !isNumber && !ending.contains(u' ');
    return QDir::match(patterns, name)
        || (isExtension && lists.contains(patterns.first()) && !formats.contains(ending));
}

QString filechoice::withExtension(const QString &name, const QString &patternList)
{
    const QStringList patterns = patternsOf(patternList);
    const QString extension = QString(patterns.first()).remove(QLatin1Char('*'));
    const bool isMissing
        = extension.startsWith(QLatin1Char('.')) && extension.size() > 1 && !hasFittingExtension(name, patterns);
    return isMissing ? name + extension : name;
}

std::optional<QString> filechoice::refusal(const QString &name)
{
    static const QString forbidden = QStringLiteral("*?\\/:\"'<>|");
    const bool isUnsafe = std::any_of(name.begin(), name.end(),
        [](QChar character) { return forbidden.contains(character) || character.unicode() < 32; });
    if (isUnsafe || name == QLatin1String(".") || name == QLatin1String("..") || name.trimmed().isEmpty())
        return CLoadStr(text::FileNameUnsafe);
    if (name.toUtf8().size() > longestName)
        return CLoadStr(text::FileNameTooLong).arg(longestName);
    return std::nullopt;
}

std::optional<QString> filechoice::makeFolder(const QString &name, const QString &within)
{
    if (auto problem = refusal(name))
        return problem;
    const QString path = QDir(within).filePath(name);
    if (QFileInfo(path).isDir())
        return std::nullopt;
    if (QFileInfo::exists(path))
        return CLoadStr(text::FileExistsAlready).arg(name);
    return QDir(within).mkdir(name) && syncFolderOf(path) ? std::nullopt
                                                          : std::optional(CLoadStr(text::FolderReadOnly).arg(within));
}

// Accepts backslashes in `path`, which settings written on other devices contain.
static QFileInfo entry(const QString &path)
{
    const QString clean = QDir::cleanPath(QString(path).replace(QLatin1Char('\\'), QLatin1Char('/')));
    return path.isEmpty() ? QFileInfo() : QFileInfo(clean);
}

bool PathTests::FolderExists(const QString &path)
{
    const QFileInfo found = entry(path);
    const bool exists = !path.isEmpty() && found.isDir();
    m_foundFolder = exists ? found.absoluteFilePath() : QString();
    if (exists && !m_foundFolder.endsWith(QLatin1Char('/')))
        m_foundFolder += QLatin1Char('/');
    return exists;
}

bool PathTests::FileExists(const QString &path)
{
    const QFileInfo found = entry(path);
    const bool exists = !path.isEmpty() && found.exists() && !found.isDir();
    m_foundFile = exists ? found.absoluteFilePath() : QString();
    return exists;
}

void FileModel::setColumns(bool hasSize, bool hasDate)
{
    beginResetModel();
    m_columns = {Name};
    if (hasSize)
        m_columns << Size;
    if (hasDate)
        m_columns << Date;
    endResetModel();
}

void FileModel::setFolder(const QString &folder, const QString &patternList)
{
    beginResetModel();
    m_files = filechoice::filesIn(folder, patternList);
    endResetModel();
}

QVariant FileModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || role != Qt::DisplayRole)
        return {};
    const QFileInfo &file = m_files[index.row()];
    switch (m_columns[index.column()]) {
    case Name:
        return file.fileName();
    case Size:
        return filechoice::sizeText(file.size());
    case Date:
        return filechoice::dateText(file.lastModified());
    }
    return {};
}

QVariant FileModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    const Column column = m_columns.value(section);
    return CLoadStr(column == Name ? text::FileNameColumn
            : column == Size       ? text::FileSizeColumn
                                   : text::FileDateColumn);
}
