#pragma once

#include "survey/control/deletedpoints.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class GridView;
struct Workbench;

/// The points that were deleted, the last one first, to bring back those that are chosen.
class DeletedPointsDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit DeletedPointsDlg(Workbench &bench);

protected:
    void OnOK() override;

private:
    std::vector<DeletedPoint> chosen() const;
    void showChosen();

    Workbench &m_bench;
    std::vector<DeletedPoint> m_deleted;
    RowModel m_rows;
    GridView *m_list;
};

/// Tells that they are gone, with a button that brings them back.
void offerWayBack(Workbench &bench, const QStringList &deleted);
