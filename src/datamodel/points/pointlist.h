#pragma once

#include <QStringList>

#include <vector>

class CSvPnts_QMBase;

/// A list of points as the surveyor types it, such as "1-20 35 40..45": names parted by blanks, and ranges.
class PointList {
public:
    explicit PointList(CSvPnts_QMBase &store) : m_store(store) { }

    /// Replaces the list. False when the text names no points.
    bool parse_listStr(const QString &text);
    void addName(const QString &name) { m_ranges.push_back({name, name}); }
    /// The text had a range such as "5-", which is not in the list.
    bool hasOpenRange() const { return m_hasOpenRange; }
    /// The first range such as "P1-20", which may mean anything; empty when there is none.
    QString unclearRange() const { return m_unclearRange; }
    /// Those that stand alone, and not at an end of a range.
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
