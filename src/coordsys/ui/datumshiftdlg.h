#pragma once

#include "kit/geodesy/coordinatesystem.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class GridView;

/// Asks which country's datum shift holds at a place near a border. None is preselected.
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
