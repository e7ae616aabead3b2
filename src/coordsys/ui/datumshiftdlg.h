#pragma once

#include "kit/geodesy/coordinatesystem.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class GridView;

/// Lets the surveyor choose between the datum shifts of the countries near a position. None is preselected.
class DatumShiftDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit DatumShiftDlg(const std::vector<geodesy::DatumShift> &shifts, QWidget *parent = nullptr);

    /// Returns the index of the chosen shift; nullopt if none was chosen.
    std::optional<std::size_t> choose();

private:
    RowModel m_rows;
    GridView *m_list;
};
