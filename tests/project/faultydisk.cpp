// These functions replace those of the C library, for Qt as well.
#include "faultydisk.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

namespace {

thread_local std::function<bool()> judge;

bool isAllowed()
{
    // The callback may use files itself.
    auto asked = std::exchange(judge, {});
    const bool allows = !asked || asked();
    judge = std::move(asked);
    if (!allows)
        errno = ENOSPC;
    return allows;
}

template <typename... Arguments> int call(long number, Arguments... arguments)
{
    return isAllowed() ? static_cast<int>(syscall(number, arguments...)) : -1;
}

} // namespace

FaultyDisk::FaultyDisk(std::function<bool()> mayWrite) { judge = std::move(mayWrite); }
FaultyDisk::~FaultyDisk() { judge = {}; }

extern "C" {

ssize_t write(int file, const void *bytes, size_t size) { return call(SYS_write, file, bytes, size); }
ssize_t pwrite(int file, const void *bytes, size_t size, off_t at) { return call(SYS_pwrite64, file, bytes, size, at); }
int ftruncate(int file, off_t size) noexcept { return call(SYS_ftruncate, file, size); }
int fsync(int) { return isAllowed() ? 0 : -1; }
int fdatasync(int) { return isAllowed() ? 0 : -1; }
int unlink(const char *path) noexcept { return call(SYS_unlinkat, AT_FDCWD, path, 0); }
int rename(const char *from, const char *to) noexcept { return call(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0); }
int renameat2(int fromFolder, const char *from, int toFolder, const char *to, unsigned flags) noexcept
{
    return call(SYS_renameat2, fromFolder, from, toFolder, to, flags);
}
}
