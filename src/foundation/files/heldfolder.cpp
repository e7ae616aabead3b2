#include "foundation/files/heldfolder.h"

#include "foundation/text.h"
#include "text_foundation.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

constexpr qint64 pieceSize = 1 << 20;
constexpr qint64 smallSize = 64 * 1024;

std::vector<HeldFolder *> &heldFolders()
{
    static std::vector<HeldFolder *> folders;
    return folders;
}

quint64 printOf(QByteArrayView piece, quint64 before)
{
    return qHashBits(piece.data(), size_t(piece.size()), size_t(before));
}

QString wholePath(const QString &path) { return QDir::cleanPath(QDir::current().absoluteFilePath(path)); }

} // namespace

HeldFolder::HeldFolder(const QString &folder, std::function<std::optional<Failure>()> find)
    : m_folder(wholePath(folder) + u'/'),
      m_find(std::move(find))
{
    heldFolders().push_back(this);
}

HeldFolder::~HeldFolder() { std::erase(heldFolders(), this); }

HeldFolder *HeldFolder::of(const QString &path)
{
    const auto &folders = heldFolders();
    const QString whole = folders.empty() ? QString() : wholePath(path);
    const auto found
        = std::ranges::find_if(folders, [&whole](const HeldFolder *each) { return whole.startsWith(each->m_folder); });
    return found == folders.end() ? nullptr : *found;
}

HeldFolder::Content HeldFolder::contentOf(const QString &path)
{
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    Content content{FileState::of(file.handle()), 0};
    for (QByteArray piece = file.read(pieceSize); !piece.isEmpty(); piece = file.read(pieceSize))
        content.print = printOf(piece, *content.print);
    return content;
}

std::optional<Failure> HeldFolder::check(const QString &path)
{
    if (auto lost = find())
        return lost;
    const auto held = m_held.find(wholePath(path));
    QFile file(path);
    if (held == m_held.end() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    // Small files are read at once: that is surer than any time.
    if (file.size() > smallSize && FileState::of(file.handle()) == held->state)
        return std::nullopt;
    const Content present = contentOf(path);
    if (present.print != held->print)
        return Failure{CLoadStr(text::FileChangedElsewhere).arg(path)};
    *held = present; // only copied or touched
    return std::nullopt;
}

bool HeldFolder::isLastWritten(const QString &path, QByteArrayView bytes) const
{
    const auto held = m_held.find(wholePath(path));
    if (held == m_held.end() || !held->print || !QFileInfo::exists(path))
        return false;
    quint64 print = 0;
    for (; !bytes.isEmpty(); bytes = bytes.sliced(std::min<qsizetype>(pieceSize, bytes.size())))
        print = printOf(bytes.first(std::min<qsizetype>(pieceSize, bytes.size())), print);
    return print == held->print;
}

void HeldFolder::hold(const QString &path) { m_held[wholePath(path)] = contentOf(path); }

bool HeldFolder::isAsLeft()
{
    const QStringList paths = m_held.keys();
    return std::ranges::none_of(paths, [this](const QString &path) { return check(path).has_value(); });
}

void HeldFolder::noteWritten(const QString &path)
{
    if (m_held.contains(wholePath(path)))
        hold(path);
}

void holdFile(const QString &path)
{
    if (HeldFolder *folder = HeldFolder::of(path))
        folder->hold(path);
}
