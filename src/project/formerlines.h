#pragma once

#include <QSet>
#include <QStringList>

class CSvPnts;
struct Path;

/// Pieces of lines, from point to point, that are no edges of the present ground: it was dug, filled or carried away
/// between their ends. A point that was measured anew under its name is another one.
class FormerLines {
public:
    FormerLines() = default;
    /// As the project keeps those that the surveyor has left out.
    FormerLines(const QString &text, const CSvPnts &points);
    QString text(const CSvPnts &points) const;
    /// That text, after a point got another name.
    static QString withRenamed(const QString &text, const QString &oldName, const QString &newName);

    bool isEmpty() const { return m_pieces.isEmpty(); }
    void add(const QString &from, const QString &to) { m_pieces << std::minmax(from, to); }
    bool contains(const QString &from, const QString &to) const
    {
        return !isEmpty() && m_pieces.contains(std::minmax(from, to));
    }
    bool areIn(const Path &line) const;

private:
    QSet<std::pair<QString, QString>> m_pieces; // by the names of their ends
    QStringList m_gone; // whose ends are not there, but may come back
};
