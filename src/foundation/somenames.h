#pragma once

#include <QStringList>

inline constexpr qsizetype maxNames = 8;
inline constexpr qsizetype maxListed = 30; // on a page that scrolls

/// In the order of the point list, where 2 comes before 10.
void sortNames(QStringList &names);

/// As many of the names as a message has room for.
inline QString joinFirstNames(const QStringList &names)
{
    return names.mid(0, maxNames).join(QStringLiteral(", "))
        + (names.size() > maxNames ? QStringLiteral(", …") : QString());
}

/// The entries parted by commas; of very many only the first, and how many more there are.
QString shortList(const QStringList &entries, qsizetype most = maxListed);

/// Such as "point 18" and "points 18, 19 and 5 more": a bare 18 behind a colon reads like a number of points.
QString namedPoints(const QStringList &names, qsizetype most = maxNames);
