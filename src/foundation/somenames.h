#pragma once

#include <QStringList>

/// As many of the names as a message has room for.
inline QString someNames(const QStringList &names)
{
    constexpr qsizetype most = 8;
    return names.mid(0, most).join(QStringLiteral(", ")) + (names.size() > most ? QStringLiteral(", …") : QString());
}
