#pragma once

#include <QSet>
#include <QStringList>

class CgPoint;

/// Pieces of lines, from point to point, that the surveyor has left out of the present ground: it was dug, filled or
/// carried away between their ends. A point that was measured anew under its name is another one.
class FormerLines {
public:
    /// As the project keeps them.
    explicit FormerLines(const QString &text = {});
    QString text() const;

    bool isEmpty() const { return m_pieces.isEmpty(); }
    void add(const CgPoint &from, const CgPoint &to) { m_pieces << keyOf(from, to); }
    bool contains(const CgPoint &from, const CgPoint &to) const { return m_pieces.contains(keyOf(from, to)); }

private:
    static QString keyOf(const CgPoint &from, const CgPoint &to);

    QSet<QString> m_pieces;
};
