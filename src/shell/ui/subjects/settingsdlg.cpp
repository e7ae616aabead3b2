#include "shell/ui/subjects/settingsdlg.h"

#include "foundation/text.h"
#include "text_app_ui.h"
#include "text_settings.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"

namespace {

QVariant valueOf(const COptionTreeItem &item)
{
    if (const auto *check = dynamic_cast<const COptionTreeItemCheckBox *>(&item))
        return check->GetCheck();
    if (const auto *list = dynamic_cast<const COptionTreeItemComboBox *>(&item))
        return list->GetSelectedData();
    return static_cast<const COptionTreeItemEdit &>(item).GetEditText();
}

void showValue(const SettingRow &row, COptionTreeItem &item)
{
    if (auto *check = dynamic_cast<COptionTreeItemCheckBox *>(&item)) {
        check->SetCheck(row.value().toBool());
    } else if (auto *list = dynamic_cast<COptionTreeItemComboBox *>(&item)) {
        list->CreateComboBoxItem();
        for (const SettingRow::Entry &entry : row.entries())
            list->AddItem(entry.text, entry.value);
        list->SelectByData(row.value().toInt());
    } else {
        static_cast<COptionTreeItemEdit &>(item).SetEditText(row.value().toString());
    }
}

/// Returns the caption of the menu entry or button that opens the page.
QString titleOf(SettingsPage page)
{
    if (page == SettingsPage::AllBranches)
        return CLoadStr(text::MenuProgramSettings);
    return CLoadStr(page == SettingsPage::Labels ? text::SettingsLabels : text::SettingsTitle);
}

} // namespace

CSettingsDlg::CSettingsDlg(SettingsSheet &sheet, SettingsPage page, QWidget *parent)
    : CXGDialog(parent),
      m_sheet(sheet),
      m_tree(new COptionTree)
{
    SetTitle(titleOf(page));
    SetHelpPage("Program_Settings.htm");
    SetOkButton(CLoadStr(text::SaveSettings), "check-lg");
    const bool isAll = page == SettingsPage::AllBranches;
    for (const SettingBranch &branch : sheet.branches()) {
        if (!isAll && branch.page != page)
            continue;
        COptionTreeItem *heading = m_tree->addGroup(CLoadStr(branch.label), !isAll);
        for (const SettingRow &row : branch.rows)
            m_shown.push_back({&row, addItem(heading, row)});
    }
    showValues();
    connect(m_tree, &COptionTree::committed, this, &CSettingsDlg::take);
    setContent(m_tree);
    m_tree->SetSelectedItem(m_tree->model().item(m_tree->model().index(0, 0)));
    setFirstField(m_tree->list());
}

COptionTreeItem *CSettingsDlg::addItem(COptionTreeItem *branch, const SettingRow &row)
{
    const QString label = CLoadStr(row.label), info = row.info ? CLoadStr(row.info) : QString();
    switch (row.kind) {
    case SettingRow::Switch:
        return m_tree->addCheck(branch, label, false, info);
    case SettingRow::Choice:
        return m_tree->addCombo(branch, label, {}, -1, info);
    case SettingRow::WholeNumber:
        return m_tree->addEdit(branch, label, {}, info, COptionTreeItemEdit::DigitsOnly);
    case SettingRow::Number:
        return m_tree->addEdit(branch, label, {}, info, COptionTreeItemEdit::Number);
    case SettingRow::PointName:
        return m_tree->addEdit(branch, label, {}, info, COptionTreeItemEdit::PointName);
    default:
        return m_tree->addEdit(branch, label, {}, info);
    }
}

void CSettingsDlg::take(const COptionTreeItem *item)
{
    Shown &shown = *std::ranges::find(m_shown, item, &Shown::item);
    // A value that was not changed is not stored again, because its text may show fewer decimals.
    const QVariant entered = valueOf(*item);
    shown.refusal = entered == shown.row->value() ? std::nullopt : shown.row->take(entered);
    showValues();
}

// Updates all rows, because one value may show, hide, lock or refill others.
void CSettingsDlg::showValues()
{
    for (Shown &shown : m_shown) {
        shown.item->SetHidden(!shown.row->isShown());
        shown.item->SetReadOnly(!shown.row->isEnabled());
        if (shown.item->IsHidden() || shown.item->IsReadOnly())
            shown.refusal.reset();
        if (!shown.refusal)
            showValue(*shown.row, *shown.item);
    }
}

void CSettingsDlg::refuse(int label, const QString &message)
{
    CPrompt(title()).ShowMessage(message);
    const auto shown = std::ranges::find_if(m_shown, [label](const Shown &each) { return each.row->label == label; });
    if (shown != m_shown.end())
        m_tree->refuse(shown->item);
}

void CSettingsDlg::OnOK()
{
    m_tree->finishEditing();
    for (const Shown &shown : m_shown)
        if (shown.refusal)
            return refuse(shown.row->label, shown.refusal->text);
    if (const auto refusal = m_sheet.finish())
        return refuse(refusal->label, refusal->text);
    CXGDialog::OnOK();
}
