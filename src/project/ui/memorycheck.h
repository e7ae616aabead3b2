#pragma once

#include "foundation/freememory.h"

#include <QObject>

#include <functional>

class CQuillmarkDoc;

/// Warns the surveyor when memory runs out while a project is read or large data are loaded. He can switch this off
/// until the program ends.
class MemoryCheck : public QObject {
public:
    explicit MemoryCheck(CQuillmarkDoc &project);

    /// Returns false if less memory is free. With `asks`, the surveyor is also told.
    bool CheckMemoryForImage(qint64 kilobytes, bool asks);
    /// Warns if memory is low, for work that continues in any case.
    void warnWhenLow();

    std::function<qint64()> freeBytes = freeMemory;

private:
    void warnLater();

    bool m_isOn = true;
    bool m_isWarningDue = false;
};
