#include "coordsys/ui/datumshiftdlg.h"

#include "coordsys/systemlines.h"
#include "coordsys/ui/systemrows.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"

DatumShiftDlg::DatumShiftDlg(const std::vector<geodesy::DatumShift> &shifts, QWidget *parent)
    : CXGDialog(parent),
      m_rows({CLoadStr(text::DatumShiftTitle)})
{
    SetTitle(CLoadStr(text::DatumShiftChoiceTitle));
    SetHelpPage(QStringLiteral("datum_shift.htm"));
    SetOkButton(CLoadStr(text::UseSystem));
    QList<RowModel::Row> rows;
    for (const geodesy::DatumShift &shift : shifts)
        rows.append({{shift.area}, shownName(shift) + QStringLiteral(", ") + accuracyText(shift)});
    m_rows.setRows(rows);
    m_list = new GridView(&m_rows);
    m_list->setItemDelegate(new SystemRows(m_list));
    m_list->setHeadingsShown(false);
    setContent(m_list);
    okButton()->setEnabled(false);
    connect(m_list, &GridView::rowSelected, this, [this](int row) { okButton()->setEnabled(row >= 0); });
}

std::optional<std::size_t> DatumShiftDlg::choose()
{
    if (DoModal() != Ok || m_list->selectedRow() < 0)
        return std::nullopt;
    return std::size_t(m_list->selectedRow());
}
