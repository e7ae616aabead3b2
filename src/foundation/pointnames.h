#pragma once

#include <QStringList>

/// All before the number at its end, which points of one kind have in common: L for L3.
QString withoutTrailingNumber(const QString &name);

/// The next name after a point's name, and the order of names, in which numbers sort by size.
class CPntNames {
public:
    /// PT becomes PT1, PT009 becomes PT10. False, and the name stays, when the next name would be longer than
    /// a name may be.
    bool IncrementName(QString &name) const;

    /// 32 from construction.
    void SetMaxNameLen(int length);

    /// -1, 0 or 1: shorter names come first, names of one length by their characters.
    int CompareNames(const QString &a, const QString &b) const;

    /// Both ends belong to the range, and either may come first. Where they differ only in the number at their end, so
    /// do the names between them.
    bool IsNameInRange(const QString &name, const QString &first, const QString &last) const;

private:
    int m_maxNameLength = 32;
};
