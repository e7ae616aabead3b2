#include "uikit/pathtests.h"

#include <QDir>
#include <QFileInfo>

// Settings written on other devices hold backslashes.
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
