#pragma once

#include <QStringList>

#include <vector>

class CSvPnts_QMBase;

/// A list of points as the surveyor types it, such as "1-20 35 40..45": names and ranges, separated by blanks.
class PointList {
public:
    explicit PointList(CSvPnts_QMBase &store) : m_store(store) { }

    /// Replaces the list by that in `text`. Returns false if `text` names no points.
    bool parse_listStr(const QString &text);
    void addName(const QString &name) { m_ranges.push_back({name, name}); }
    /// Returns whether the text had a range without an end, such as "5-". The list does not contain it.
    bool hasOpenRange() const { return m_hasOpenRange; }
    /// Returns the first range whose ends are unclear, such as "101-1-101-5" or "P1-20"; empty if there is none.
    QString unclearRange() const { return m_unclearRange; }
    /// Returns the names that were entered singly, not as the ends of a range.
    QStringList singleNames() const;
    bool parse_nameIsInList(const QString &name) const;
    bool parse_idIsInList(long id) const;
    void parse_freeMem() { m_ranges.clear(); }

private:
    struct Range {
        QString first;
        QString last;
    };

    CSvPnts_QMBase &m_store;
    std::vector<Range> m_ranges;
    bool m_hasOpenRange = false;
    QString m_unclearRange;
};
