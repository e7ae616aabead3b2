#pragma once

#include <functional>

/// While it lives, it is asked before each call by which this process changes a file; false makes that call fail as on
/// a disk that is full or gone. Flushes are asked about too, but do not wait.
class FaultyDisk {
public:
    explicit FaultyDisk(std::function<bool()> mayWrite);
    ~FaultyDisk();
    FaultyDisk(const FaultyDisk &) = delete;
    FaultyDisk &operator=(const FaultyDisk &) = delete;
};
