#pragma once

#include "foundation/freememory.h"

#include <QObject>

#include <functional>

class CQuillmarkDoc;

/// Warns of a memory that runs out while a project is read or large data come in. The surveyor can switch it off until
/// the program ends.
class MemoryCheck : public QObject {
public:
    explicit MemoryCheck(CQuillmarkDoc &project);

    /// False when less is free; the surveyor hears of it if `asks`.
    bool CheckMemoryForImage(qint64 kilobytes, bool asks);
    /// For work that goes on in any case.
    void warnWhenLow();

    std::function<qint64()> freeBytes = freeMemory;

private:
    void warnLater();

    bool m_isOn = true;
    bool m_isWarningDue = false;
};
