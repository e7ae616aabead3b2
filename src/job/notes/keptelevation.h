#pragma once

#include "job/raw/rawlines.h"

#include <QString>

/// A comment record: the next record of the point only places it in plan, as a registry's list does that has no
/// heights. Its elevation is the one that was measured, and follows a correction of that: "--KeptElevation,PN57".
inline QString keptElevationNote(const QString &point) { return QStringLiteral("--KeptElevation,PN") + point; }
/// The point's name; empty for another record.
inline QString keptElevationIn(QByteArrayView record)
{
    constexpr QByteArrayView beginning = "--KeptElevation,PN";
    return record.startsWith(beginning) ? recordText(record.sliced(beginning.size())).trimmed() : QString();
}
