#include "project/projectfolder.h"

#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <filesystem>

namespace {

const QString renamedSuffix = QStringLiteral(".ignored");

} // namespace

bool copyFile(const QString &from, const QString &to)
{
    QFile file(from);
    if (!QFileInfo(from).isFile() || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray bytes = file.readAll();
    return bytes.size() == file.size() && !writeWholeFile(to, bytes);
}

QStringList irregularFiles(const QString &folder)
{
    namespace fs = std::filesystem;
    QStringList paths;
    std::error_code error;
    fs::recursive_directory_iterator entry(
        QFile::encodeName(folder).toStdString(), fs::directory_options::skip_permission_denied, error);
    for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
        std::error_code unknown;
        const fs::file_status status = entry->symlink_status(unknown);
        const QString path = QFile::decodeName(entry->path().c_str());
        if (!fs::is_regular_file(status) && !fs::is_directory(status) && !path.endsWith(renamedSuffix))
            paths << path;
    }
    paths.sort();
    return paths;
}

bool setAside(const QStringList &irregular)
{
    return std::ranges::all_of(irregular, [](const QString &path) {
        const QFileInfo file(path);
        const QString aside = freeName(file.path() + QLatin1Char('/'), file.fileName() + renamedSuffix);
        return std::rename(QFile::encodeName(path).constData(), QFile::encodeName(aside).constData()) == 0;
    });
}
