#pragma once

#include "document/points/cgpointqm.h"
#include "job/points/pointcriteria.h"
#include "job/points/pointevent.h"
#include "job/points/pointwords.h"

#include <QAbstractTableModel>

class CSvPnts;
struct JobState;

/// The project's points as a table, sorted by any column: all of them, or those that were found. It holds only record
/// numbers, and reads a cell when that is shown. It follows every change of the point store.
class PointListModel : public QAbstractTableModel {
    Q_OBJECT

public:
    struct Column {
        QString field; // of the point table, or a value of the GNSS position
        QString title;
        bool isShown = true;
        int number = 0; // of the field in the table; 0 if the table has no such field
        int coordinate = -1; // 0 to 2 in the project's coordinate order; -1 for other fields
    };
    enum Columns { AllFields, ForChoice, ForChoiceWithPosition };

    /// Borrows the points and the job. The lists for choosing a point have fewer columns; ForChoiceWithPosition lists
    /// only points with a GNSS position.
    PointListModel(CSvPnts &points, const JobState &job, Columns columns = AllFields, QObject *parent = nullptr);

    const std::vector<Column> &GetColumnTable() const { return m_columns; }
    int CountShownColumns() const { return int(m_shown.size()); }
    /// Returns the number of the field by which the list is sorted, negative for descending order.
    int GetSortField() const { return m_sortField; }

    /// Shows only the points that meet the criteria. If these cannot be used, the list stays as it is.
    [[nodiscard]] std::optional<Failure> find(const PointCriteria &criteria);
    void showAll();
    bool isSearch() const { return m_search.has_value(); }

    /// Pass false while the list is not visible: it is then updated only when it follows again.
    void setFollowing(bool isFollowing);

    /// Returns nullptr if the list has no such row.
    CgPointQM *point(int row) const;
    QString name(int row) const { return point(row) ? point(row)->getName() : QString(); }
    /// Returns -1 if the point is not in the list.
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
    std::vector<int> m_shown; // indexes of m_columns
    int m_sortField = 1;
    // Not read again after changes: if a name or the centre has been deleted since, other points could match.
    std::optional<PointSearch> m_search;
    std::vector<int> m_records;
    bool m_isFollowing = true;
    bool m_isStale = false;
};
