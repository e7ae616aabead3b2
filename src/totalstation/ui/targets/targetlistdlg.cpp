#include "totalstation/ui/targets/targetlistdlg.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/targets/newtargetdlg.h"
#include "totalstation/ui/targets/targetwords.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QBoxLayout>

CTargetListDlg::CTargetListDlg(CTargetCollection &targets, int selected, t2::ModelId model)
    : m_targets(targets),
      m_model(model)
{
    SetTitle(CLoadStr(text::TargetListTitle));
    SetHelpPage(byMake<QString>(t2::GetGeoComFamily(model), "screen_target_list_Leica.htm",
        "screen_target_list_Geomax.htm", "screen_target_list.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::StationDone));
    QStringList columns{CLoadStr(text::TargetName), CLoadStr(text::TargetColumnConstant)};
    if (showsAbsolutes())
        columns += CLoadStr(text::TargetColumnAbsolute);
    if (Theme::current().screen() != Theme::Portrait) // there the names need the room
        columns << CLoadStr(text::TargetReflector) << CLoadStr(text::TargetPrismType);
    m_rows = new RowModel(columns, this);
    m_list = new GridView(m_rows);

    auto *buttons = new QHBoxLayout;
    const auto addButton = [&](int caption, const std::function<void()> &action) {
        auto *button = new CBtn(CLoadStr(caption), {});
        connect(button, &CBtn::clicked, this, action);
        buttons->addWidget(button, 1);
        return button;
    };
    addButton(text::TargetNew, [this] { add({}, false); });
    m_edit = addButton(text::TargetEdit, [this] { edit(); });
    m_delete = addButton(text::TargetDelete, [this] { remove(); });
    m_copy = addButton(text::TargetCopy, [this] { copy(); });
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(Theme::gap);
    layout->addWidget(m_list, 1);
    layout->addLayout(buttons);
    setContent(page);
    connect(m_list, &GridView::rowSelected, this, &CTargetListDlg::Refresh);
    FillGrid(selected);
}

void CTargetListDlg::FillGrid(int selected)
{
    QList<RowModel::Row> rows;
    for (int index = 0; index < m_targets.GetCount(); ++index) {
        const CTarget target = m_targets.GetAt(index)->countedFrom(CTarget::zeroOf(m_model));
        QStringList texts{target.GetName(), constantText(target.GetPrismConstant())};
        if (showsAbsolutes())
            texts += constantText(target.GetLeicaConstant());
        texts << CTarget::GetReflectorKindName(target.GetReflectorKind())
              << CTarget::GetPrismTypeName(target.GetPrismType());
        if (target.suits(t2::GetGeoComFamily(m_model)))
            rows.append({texts, index});
    }
    m_rows->setRows(rows);
    m_list->selectRow(std::max(0, m_rows->rowOf(selected)));
    Refresh();
}

int CTargetListDlg::selectedIndex() const { return m_rows->rowData(m_list->selectedRow()).toInt(); }

const CTarget *CTargetListDlg::selectedTarget() const
{
    return m_list->selectedRow() < 0 ? nullptr : m_targets.GetAt(selectedIndex());
}

void CTargetListDlg::Refresh()
{
    const CTarget *target = selectedTarget();
    m_edit->setEnabled(target && !target->IsDefault());
    m_delete->setEnabled(target && !target->IsDefault());
    m_copy->setEnabled(target);
}

void CTargetListDlg::add(const CTarget &proposed, bool isCopy)
{
    CNewTargetDlg dialog(m_targets, m_model, proposed, isCopy ? CNewTargetDlg::Copy : CNewTargetDlg::New);
    if (dialog.DoModal() != Ok || !m_targets.Add(dialog.GetTarget()))
        return;
    m_made = m_targets.GetCount() - 1;
    FillGrid(*m_made);
}

void CTargetListDlg::edit()
{
    const int index = selectedIndex();
    CNewTargetDlg dialog(m_targets, m_model, *selectedTarget(), CNewTargetDlg::Edit);
    if (dialog.DoModal() == Ok && m_targets.SetAt(dialog.GetTarget(), index))
        FillGrid(index);
}

void CTargetListDlg::remove()
{
    const int index = selectedIndex();
    const QString question = CLoadStr(text::TargetDeleteQuestion).arg(selectedTarget()->GetName());
    if (CPrompt(CLoadStr(text::TargetDelete))
                .AskYesNo(question, 0, {}, CLoadStr(text::TargetDelete), CLoadStr(text::TargetKeep))
            != 1
        || !m_targets.RemoveAt(index))
        return;
    m_removed.push_back(index);
    if (m_made)
        m_made = m_made == index ? std::nullopt : std::optional(CTargetCollection::indexAfterRemoval(*m_made, index));
    FillGrid(index - 1);
}

void CTargetListDlg::copy()
{
    CTarget own = selectedTarget()->countedFrom(CTarget::zeroOf(m_model));
    own.SetKind(CTarget::OfTheSurveyor);
    own.SetCloneName({});
    own.SetLeicaStyle(false);
    add(own, true);
}
