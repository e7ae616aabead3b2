#pragma once

#include <QStringList>

/// Returns the part of a name before the number at its end, which points of one kind have in common: L for L3.
QString withoutTrailingNumber(const QString &name);

/// Finds the next name after a point's name, and compares names so that numbers are sorted by value.
class CPntNames {
public:
    /// Changes PT to PT1, and PT009 to PT10. Returns false and keeps the name if the next one would be too long.
    bool IncrementName(QString &name) const;

    /// The default is 32.
    void SetMaxNameLen(int length);

    /// Returns -1, 0 or 1. Shorter names come first; names of the same length are compared letter by letter.
    int CompareNames(const QString &a, const QString &b) const;

    /// Returns whether a name is in the range, which includes both ends in any order. If the ends differ only in the
    /// number at their end, the names between them have the same beginning and a number between those two.
    bool IsNameInRange(const QString &name, const QString &first, const QString &last) const;

private:
    int m_maxNameLength = 32;
};
