#pragma once

#include <QStringList>

inline constexpr qsizetype mostNames = 8;

/// As many of the names as a message has room for.
inline QString someNames(const QStringList &names)
{
    return names.mid(0, mostNames).join(QStringLiteral(", "))
        + (names.size() > mostNames ? QStringLiteral(", …") : QString());
}
