#include "exchange/shapefile/memoryfiles.h"

#include <cstdio>
#include <cstring>
#include <utility>

namespace {

thread_local MemoryFiles *current = nullptr;

struct OpenFile {
    QByteArray &bytes;
    qsizetype position = 0;
};

OpenFile &opened(SAFile file) { return *reinterpret_cast<OpenFile *>(file); }

SAFile openFile(const char *name, const char *access)
{
    const QByteArray extension = QByteArray(name).right(3).toLower();
    if (access[0] == 'w')
        current->byExtension[extension].clear();
    const auto found = current->byExtension.find(extension);
    return found == current->byExtension.end() ? nullptr : reinterpret_cast<SAFile>(new OpenFile{found->second});
}

SAOffset readFile(void *into, SAOffset size, SAOffset count, SAFile handle)
{
    OpenFile &file = opened(handle);
    const auto left = SAOffset(std::max<qsizetype>(file.bytes.size() - file.position, 0));
    const SAOffset whole = size ? std::min(count, left / size) : 0;
    if (whole)
        std::memcpy(into, file.bytes.constData() + file.position, whole * size);
    file.position += qsizetype(whole * size);
    return whole;
}

SAOffset writeFile(void *from, SAOffset size, SAOffset count, SAFile handle)
{
    OpenFile &file = opened(handle);
    const qsizetype end = file.position + qsizetype(size * count);
    if (end > file.bytes.size())
        file.bytes.append(end - file.bytes.size(), '\0');
    std::copy_n(static_cast<const char *>(from), size * count, file.bytes.data() + std::exchange(file.position, end));
    return count;
}

SAOffset seekFile(SAFile handle, SAOffset offset, int whence)
{
    OpenFile &file = opened(handle);
    const qsizetype base = whence == SEEK_END ? file.bytes.size() : whence == SEEK_CUR ? file.position : 0;
    file.position = std::max<qsizetype>(base + qsizetype(offset), 0);
    return 0;
}

} // namespace

MemoryFiles::MemoryFiles() : m_outer(std::exchange(current, this))
{
    SASetupDefaultHooks(&m_hooks);
    m_hooks.FOpen = openFile;
    m_hooks.FRead = readFile;
    m_hooks.FWrite = writeFile;
    m_hooks.FSeek = seekFile;
    m_hooks.FTell = [](SAFile file) { return SAOffset(opened(file).position); };
    m_hooks.FFlush = [](SAFile) { return 0; };
    m_hooks.FClose = [](SAFile file) {
        delete &opened(file);
        return 0;
    };
    m_hooks.Remove = [](const char *) { return 0; };
    m_hooks.Error = [](const char *) {};
}

MemoryFiles::~MemoryFiles() { current = m_outer; }
