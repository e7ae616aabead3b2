#pragma once

#include "gnss/data/g2lists.h"
#include <QAbstractTableModel>

class CSurveyUtility;

/// A caster's source table as a table model. Only visible cells are formatted.
class MountpointList : public QAbstractTableModel {
public:
    explicit MountpointList(const CSurveyUtility &units) : m_units(units) { }

    void FillSourceTable(G2DataNTRIPSourcetable table);
    /// Shows only mountpoints whose name, identifier or format contains the text, ignoring case.
    void search(const QString &text);
    const G2DataNTRIPMountpoint *at(int row) const; // nullptr if out of range
    int rowOf(const QString &mountpoint) const; // -1 if it is not shown

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_shown.size()); }
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    const CSurveyUtility &m_units;
    G2DataNTRIPSourcetable m_table;
    std::vector<int> m_shown; // indexes in m_table
};
