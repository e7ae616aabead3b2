#pragma once

#include <QStringList>

inline constexpr qsizetype maxNames = 8;
inline constexpr qsizetype maxListed = 30; // on a page that scrolls

/// Sorts names as in the list of points, where 2 comes before 10.
void sortNames(QStringList &names);

/// Returns the first names, as many as a message has room for.
inline QString joinFirstNames(const QStringList &names)
{
    return names.mid(0, maxNames).join(QStringLiteral(", "))
        + (names.size() > maxNames ? QStringLiteral(", …") : QString());
}

/// Returns the entries separated by commas. If there are more than `maxEntries`, returns only the first ones and the
/// number of the others.
QString shortList(const QStringList &entries, qsizetype maxEntries = maxListed);

/// Returns a text such as "point 18" or "points 18, 19 and 5 more". After a colon, 18 alone could be read as the number
/// of points.
QString namedPoints(const QStringList &names, qsizetype maxEntries = maxNames);
