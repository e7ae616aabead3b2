#pragma once

#include "document/points/cgpointqm.h"
#include "job/points/pointcriteria.h"
#include "job/points/pointevent.h"
#include "job/points/pointwords.h"

#include <QAbstractTableModel>

class CSvPnts;
struct JobState;

/// The project's points as a table: sorted by any column, all of them or those that were found. It holds the numbers of
/// their records; a cell is read when a list shows it. It follows every change of the point store.
class PointListModel : public QAbstractTableModel {
    Q_OBJECT

public:
    struct Column {
        QString field; // of the point table; a GNSS position is the point's own
        QString title;
        bool isShown = true;
        int number = 0; // of the field in the table, 0 when it has none
        int coordinate = -1; // 0 to 2 in the project's order
    };
    enum Columns { AllFields, ForChoice, ForChoiceWithPosition };

    /// Points and job are borrowed. The lists for a choice have fewer columns; with positions only points that have
    /// one.
    PointListModel(CSvPnts &points, const JobState &job, Columns columns = AllFields, QObject *parent = nullptr);

    const std::vector<Column> &GetColumnTable() const { return m_columns; }
    int CountShownColumns() const { return int(m_shown.size()); }
    /// The number of the field that the list is sorted by, negative for descending.
    int GetSortField() const { return m_sortField; }

    /// Shows only the points that a search accepts; without one, all.
    [[nodiscard]] std::optional<Failure> find(const PointCriteria &criteria);
    void showAll();
    bool isSearch() const { return m_search.has_value(); }

    /// While nobody looks at the list it may rest; it catches up when it follows again.
    void setFollowing(bool isFollowing);

    /// None for a row that the list does not have.
    CgPointQM *point(int row) const;
    QString name(int row) const { return point(row) ? point(row)->getName() : QString(); }
    /// -1 when it is not in the list.
    int rowOf(const QString &name) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_records.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : CountShownColumns();
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;

private:
    void makeColumns(Columns columns);
    void refresh();
    std::vector<int> search(const PointSearch &search) const;
    void follow(const std::vector<PointEvent> &events);
    QString text(const CgPointQM &point, const Column &column) const;
    QString icon(const CgPointQM &point) const;

    CSvPnts &m_points;
    const JobState &m_job;
    PointWords m_words;
    bool m_onlyWithPosition;
    std::vector<Column> m_columns;
    std::vector<int> m_shown; // places in m_columns
    int m_sortField = 1;
    // As it was read: a name or a centre that is deleted since then must not let in other points.
    std::optional<PointSearch> m_search;
    std::vector<int> m_records;
    bool m_isFollowing = true;
    bool m_isStale = false;
};
