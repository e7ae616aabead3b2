#include "gnss/ui/services/settingrowsdlg.h"

#include "foundation/text.h"
#include "text_gnss_services.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"

namespace {

COptionTreeItem *addItem(COptionTree &tree, COptionTreeItem *group, const ReceiverSettingRow &row)
{
    if (row.choose)
        return tree.addCombo(group, row.label, {});
    if (row.toggle)
        return tree.addCheck(group, row.label, row.isOn);
    if (row.enter)
        return tree.addEdit(group, row.label, row.text, {}, row.isDigits ? COptionTreeItemEdit::DigitsOnly : 0);
    return tree.addText(group, row.label, row.text);
}

void showValue(COptionTreeItem *item, const ReceiverSettingRow &row)
{
    if (auto *list = dynamic_cast<COptionTreeItemComboBox *>(item)) {
        list->CreateComboBoxItem();
        for (const ChoiceList::Choice &choice : row.choices.choices)
            list->AddItem(choice.text, choice.data);
        list->select(row.choices.selected);
    } else if (auto *check = dynamic_cast<COptionTreeItemCheckBox *>(item)) {
        check->SetCheck(row.isOn);
    } else if (auto *edit = dynamic_cast<COptionTreeItemEdit *>(item)) {
        edit->SetEditText(row.text);
    } else {
        static_cast<COptionTreeItemStatic *>(item)->SetStaticText(row.text);
    }
    item->SetReadOnly(row.isLocked);
    item->SetHidden(!row.isShown);
}

} // namespace

SettingRowsDlg::SettingRowsDlg(CGPSConfig &config) : m_config(config), m_tree(new COptionTree)
{
    SetHelpPage(QStringLiteral("gps_lband_configuration.htm"));
    SetOkButton(CLoadStr(text::SettingRowsSend), QStringLiteral("send"));
    setContent(m_tree);
    connect(m_tree, &COptionTree::committed, this, &SettingRowsDlg::take);
}

int SettingRowsDlg::DoModal()
{
    if (!read())
        return Cancel;
    m_before = chosen();
    for (const SettingGroup &group : rows()) {
        COptionTreeItem *heading = m_tree->addGroup(group.title);
        for (const ReceiverSettingRow &row : group.rows)
            m_items << addItem(*m_tree, heading, row);
    }
    showRows();
    return CXGDialog::DoModal();
}

void SettingRowsDlg::showRows()
{
    m_rows.clear();
    for (const SettingGroup &group : rows())
        m_rows.insert(m_rows.end(), group.rows.begin(), group.rows.end());
    for (size_t row = 0; row < m_rows.size(); ++row)
        showValue(m_items[qsizetype(row)], m_rows[row]);
}

void SettingRowsDlg::take(COptionTreeItem *item)
{
    const ReceiverSettingRow &row = m_rows[size_t(m_items.indexOf(item))];
    if (auto *list = dynamic_cast<COptionTreeItemComboBox *>(item); list && list->selected() >= 0) {
        row.choose(list->GetSelectedData());
    } else if (auto *check = dynamic_cast<COptionTreeItemCheckBox *>(item)) {
        row.toggle(check->GetCheck());
    } else if (auto *edit = dynamic_cast<COptionTreeItemEdit *>(item); edit && edit->GetEditText() != row.text) {
        if (const auto failure = row.enter(edit->GetEditText()))
            m_refusal = {item, *failure};
    }
    const auto follow = [this] { // queued, because the editor of the row is still in use
        showRows();
        showRefusal();
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);
}

bool SettingRowsDlg::showRefusal()
{
    const auto refusal = std::exchange(m_refusal, std::nullopt);
    if (refusal) {
        CPrompt(title()).ShowMessage(refusal->second.text);
        m_tree->refuse(refusal->first);
    }
    return refusal.has_value();
}

void SettingRowsDlg::refuse(const QString &label)
{
    const auto row = std::ranges::find(m_rows, label, &ReceiverSettingRow::label);
    if (row != m_rows.end())
        m_tree->refuse(m_items[row - m_rows.begin()]);
}

void SettingRowsDlg::OnOK()
{
    m_tree->finishEditing();
    if (!showRefusal() && send())
        CXGDialog::OnOK();
}

void SettingRowsDlg::OnCancel()
{
    m_tree->finishEditing();
    if (headerStyle() != CancelOnly) // with Done as the only button, the changes are kept
        chosen() = m_before;
    CXGDialog::OnCancel();
}
