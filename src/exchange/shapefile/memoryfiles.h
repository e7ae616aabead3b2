#pragma once

#include <QByteArray>

#include <shapefil.h>

#include <map>

/// Files in memory for shapelib, which does not report a failed write to the disk and cannot read a shapefile without
/// its index. So it works only on these files, and its callers read and write the real ones themselves.
///
/// Shapelib's hooks have no context parameter. They use the newest object of this class on their thread.
class MemoryFiles {
public:
    /// The file name to pass to shapelib. The files are told apart only by their extensions, in lower case.
    static constexpr char name[] = "shapes";

    MemoryFiles();
    ~MemoryFiles();
    MemoryFiles(const MemoryFiles &) = delete;
    MemoryFiles &operator=(const MemoryFiles &) = delete;

    SAHooks *hooks() { return &m_hooks; }
    std::map<QByteArray, QByteArray> byExtension;

private:
    SAHooks m_hooks{};
    MemoryFiles *m_outer;
};
