#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

/// Changes names as far as a file format requires. Two different names never become the same.
class DistinctNames {
public:
    using IsAllowed = bool (*)(QChar);
    DistinctNames(IsAllowed isAllowed, int longest) : m_isAllowed(isAllowed), m_longest(longest) { }

    /// Reserves memory for this number of names.
    void expect(qsizetype names) { m_taken.reserve(names); }
    /// Reserves a name that the format allows, so that it stays unchanged. Call this for every name before the first
    /// call of written().
    void reserve(const QString &name);
    /// Returns the name as it goes into the file: `name` itself if the format allows it. The same name always gives the
    /// same result.
    QString written(const QString &name);
    /// Returns a name that is not taken yet, as similar to `wish` as possible, and reserves it.
    QString fresh(const QString &wish);
    /// Returns a remark that lists the changed names; empty if there are none.
    QString remark() const;

private:
    QString cleaned(const QString &name) const;

    IsAllowed m_isAllowed;
    int m_longest;
    QSet<QString> m_taken;
    QHash<QString, int> m_lastNumber; // the number appended last, by the cleaned name
    QHash<QString, QString> m_changed;
    QStringList m_changes;
};
