#pragma once

#include "kit/geodesy/coordinatesystem.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class GridView;

/// The datum shifts of the countries that meet near a place. None is preselected.
class DatumShiftDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit DatumShiftDlg(const std::vector<geodesy::DatumShift> &shifts, QWidget *parent = nullptr);

    /// The position in the list, or nothing.
    std::optional<std::size_t> choose();

private:
    RowModel m_rows;
    GridView *m_list;
};
