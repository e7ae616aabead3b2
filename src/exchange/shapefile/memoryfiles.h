#pragma once

#include <QByteArray>

#include <shapefil.h>

#include <map>

/// Files in memory for shapelib. It does not report a write that the disk refused, and cannot read a shapefile without
/// its index; so it never touches the disk, and its callers check what they read and write themselves.
///
/// Shapelib's hooks carry no context: they find the newest object of this class on their thread.
class MemoryFiles {
public:
    /// What shapelib is told to open; the files are then found by their extensions, in lower case.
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
