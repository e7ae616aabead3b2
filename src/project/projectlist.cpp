#include "project/projectlist.h"

#include "foundation/files/spelling.h"
#include "project/settings/projectsettings.h"
#include "text_app.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

/// Tries the lock that an open project holds on its point table, and so tells whether another program has the project
/// open.
class TableLock {
public:
    explicit TableLock(const QString &table)
        : m_file(::open(QFile::encodeName(table).constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK))
    {
        m_isElsewhere = m_file >= 0 && ::flock(m_file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    }
    ~TableLock()
    {
        if (m_file >= 0)
            ::close(m_file);
    }
    TableLock(const TableLock &) = delete;
    TableLock &operator=(const TableLock &) = delete;
    bool isElsewhere() const { return m_isElsewhere; }

private:
    int m_file;
    bool m_isElsewhere = false;
};

} // namespace

/// Returns when the project was last changed. Its settings are only written when it closes, but points and observations
/// at once.
static QDateTime lastChange(const ProjectPlace &place)
{
    QDateTime newest;
    for (const char *ending : {".ini", ".dbf", ".raw"})
        if (const QFileInfo file(place.file(ending)); file.isFile())
            newest = newest.isValid() ? std::max(newest, file.lastModified()) : file.lastModified();
    return newest;
}

/// Removes a folder with all that is in it. Of a link, only the link is removed, never what it points to.
static bool removeFolder(const QString &path)
{
    return QFileInfo(path).isSymLink() ? QFile::remove(path) : QDir(path).removeRecursively();
}

std::vector<ProjectEntry> projectsIn(const QString &projectsFolder)
{
    std::vector<ProjectEntry> projects;
    for (const QFileInfo &folder : QDir(projectsFolder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const ProjectPlace place = ProjectPlace::of(folder.filePath());
        if (QFileInfo(place.file(".ini")).isFile())
            projects.push_back({folder.fileName(), lastChange(place)});
    }
    std::stable_sort(projects.begin(), projects.end(),
        [](const ProjectEntry &a, const ProjectEntry &b) { return a.changed > b.changed; });
    return projects;
}

std::optional<Failure> checkProjectName(const QString &projectsFolder, const QString &name)
{
    if (name.trimmed().isEmpty())
        return Failure{CLoadStr(text::ProjectNameEmpty)};
    constexpr QLatin1StringView refused(",.*?\\/:\"'<>|");
    const bool isUnsafe = std::any_of(name.begin(), name.end(),
        [&](QChar c) { return refused.contains(c) || c.unicode() < ' ' || c.unicode() == 0x7F; });
    if (isUnsafe)
        return Failure{CLoadStr(text::ProjectNameUnsafe)};
    // The longest file name of a project is the project's name with 21 more characters.
    if (name.toUtf8().size() > 200)
        return Failure{CLoadStr(text::ProjectNameTooLong)};
    if (QFileInfo::exists(asSpelledOnDisk(QDir(projectsFolder).filePath(name))))
        return Failure{CLoadStr(text::ProjectExists).arg(name)};
    return std::nullopt;
}

std::optional<Failure> deleteProject(const QString &projectsFolder, const QString &name)
{
    const Failure failure{CLoadStr(text::ProjectNotDeleted).arg(QDir(projectsFolder).filePath(name))};
    if (name.isEmpty() || name.contains('/') || name.startsWith('.'))
        return failure;
    const TableLock lock(ProjectPlace::of(projectsFolder + '/' + name).file(QStringLiteral(".dbf")));
    if (lock.isElsewhere())
        return Failure{CLoadStr(text::ProjectOpenElsewhere).arg(name)};
    // The project leaves the list in one step, so that an interruption never leaves half a project that looks complete.
    QDir projects(projectsFolder);
    const QString doomed = QStringLiteral(".%1.deleted").arg(name);
    removeFolder(projects.filePath(doomed));
    if (!projects.rename(name, doomed))
        return failure;
    return removeFolder(projects.filePath(doomed)) ? std::nullopt : std::optional(failure);
}
