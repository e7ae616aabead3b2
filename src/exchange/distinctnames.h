#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

/// Names as a file format can carry them. Two names never become one.
class DistinctNames {
public:
    using IsAllowed = bool (*)(QChar);
    DistinctNames(IsAllowed isAllowed, int longest) : m_isAllowed(isAllowed), m_longest(longest) { }

    /// So many names will come.
    void expect(qsizetype names) { m_taken.reserve(names); }
    /// To be called for every name before the first is written, so that one which needs no change keeps itself.
    void reserve(const QString &name);
    /// Always the same for the same name.
    QString written(const QString &name);
    /// A name that nothing else has, as near to the wish as can be.
    QString fresh(const QString &wish);
    /// Tells the surveyor which names were changed; empty when none were.
    QString remark() const;

private:
    QString cleaned(const QString &name) const;

    IsAllowed m_isAllowed;
    int m_longest;
    QSet<QString> m_taken;
    QHash<QString, int> m_lastNumber; // by the cleaned name
    QHash<QString, QString> m_changed;
    QStringList m_changes;
};
