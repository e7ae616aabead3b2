#pragma once

#include <functional>

/// While this object exists, `mayWrite` is asked before each call by which this process changes a file. If it returns
/// false, the call fails as on a full or removed disk. Flushes are asked about, too, but do not wait for the disk.
class FaultyDisk {
public:
    explicit FaultyDisk(std::function<bool()> mayWrite);
    ~FaultyDisk();
    FaultyDisk(const FaultyDisk &) = delete;
    FaultyDisk &operator=(const FaultyDisk &) = delete;
};
