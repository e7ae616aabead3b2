#pragma once

#include "survey/cogo/coordaverager.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
struct Workbench;

/// Shows how far points lie from their mean, lets the surveyor leave some out, and stores the mean.
class CCoordAveragerDlg : public CXGDialog {
public:
    CCoordAveragerDlg(Workbench &bench, const QStringList &names);

protected:
    void OnOK() override;

private:
    enum Column { Name, Description, Distance, Direction, Rise };
    void AddPointsFromSelection(const QStringList &names);
    void OnGridClick(const QModelIndex &cell);
    void Refresh();

    Workbench &m_bench;
    CCoordAverager m_averager;
    RowModel *m_rows;
    CStaticEx *m_mean;
};
