#include "foundation/files/overwriteguard.h"

#include "foundation/text.h"
#include "text_foundation.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

constexpr qint64 pieceSize = 1 << 20;
constexpr qint64 smallSize = 64 * 1024;

std::vector<OverwriteGuard *> &overwriteGuards()
{
    static std::vector<OverwriteGuard *> folders;
    return folders;
}

quint64 contentHash(QByteArrayView piece, quint64 before)
{
    return qHashBits(piece.data(), size_t(piece.size()), size_t(before));
}

QString wholePath(const QString &path) { return QDir::cleanPath(QDir::current().absoluteFilePath(path)); }

} // namespace

OverwriteGuard::OverwriteGuard(const QString &folder, std::function<std::optional<Failure>()> find)
    : m_folder(wholePath(folder) + u'/'),
      m_find(std::move(find))
{
    overwriteGuards().push_back(this);
}

OverwriteGuard::~OverwriteGuard() { std::erase(overwriteGuards(), this); }

OverwriteGuard *OverwriteGuard::of(const QString &path)
{
    const auto &folders = overwriteGuards();
    const QString whole = folders.empty() ? QString() : wholePath(path);
    const auto found = std::ranges::find_if(
        folders, [&whole](const OverwriteGuard *each) { return whole.startsWith(each->m_folder); });
    return found == folders.end() ? nullptr : *found;
}

OverwriteGuard::Content OverwriteGuard::contentOf(const QString &path)
{
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    Content content{FileState::of(file.handle()), 0};
    for (QByteArray piece = file.read(pieceSize); !piece.isEmpty(); piece = file.read(pieceSize))
        content.hash = contentHash(piece, *content.hash);
    return content;
}

std::optional<Failure> OverwriteGuard::check(const QString &path)
{
    if (auto lost = find())
        return lost;
    const auto held = m_guardedFiles.find(wholePath(path));
    QFile file(path);
    if (held == m_guardedFiles.end() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    // Small files are always compared, because their content is more reliable than a time.
    if (file.size() > smallSize && FileState::of(file.handle()) == held->state)
        return std::nullopt;
    const Content present = contentOf(path);
    if (present.hash != held->hash)
        return Failure{CLoadStr(text::FileChangedElsewhere).arg(path)};
    *held = present; // the file was only copied or touched
    return std::nullopt;
}

bool OverwriteGuard::isLastWritten(const QString &path, QByteArrayView bytes) const
{
    const auto held = m_guardedFiles.find(wholePath(path));
    if (held == m_guardedFiles.end() || !held->hash || !QFileInfo::exists(path))
        return false;
    quint64 hash = 0;
    for (; !bytes.isEmpty(); bytes = bytes.sliced(std::min<qsizetype>(pieceSize, bytes.size())))
        hash = contentHash(bytes.first(std::min<qsizetype>(pieceSize, bytes.size())), hash);
    return hash == held->hash;
}

void OverwriteGuard::protect(const QString &path) { m_guardedFiles[wholePath(path)] = contentOf(path); }

bool OverwriteGuard::isUnchangedByOthers()
{
    const QStringList paths = m_guardedFiles.keys();
    return std::ranges::none_of(paths, [this](const QString &path) { return check(path).has_value(); });
}

void OverwriteGuard::noteWritten(const QString &path)
{
    if (m_guardedFiles.contains(wholePath(path)))
        protect(path);
}

void guardFile(const QString &path)
{
    if (OverwriteGuard *folder = OverwriteGuard::of(path))
        folder->protect(path);
}
