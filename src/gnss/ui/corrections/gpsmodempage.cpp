#include "gnss/ui/corrections/gpsmodempage.h"

#include "foundation/text.h"
#include "gnss/g2.h"
#include "text_answers.h"
#include "text_gnss_corrections.h"
#include "text_gnss_ui.h"
#include "text_link.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/optiontree.h"

namespace {

QString portText(quint16 port) { return port ? QString::number(port) : QString(); }

} // namespace

CPageGPSCfgMod::CPageGPSCfgMod(G2 &gnss, QWidget *parent)
    : CXGDialog(parent),
      m_gnss(gnss),
      m_page(gnss.Config),
      m_tree(new COptionTree)
{
    SetTitle(CLoadStr(text::ModemPageTitle));
    SetHelpPage(QStringLiteral("gps_correction_source.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    setContent(m_tree);
    connect(m_tree, &COptionTree::committed, this, &CPageGPSCfgMod::store);
    BuildTree();
}

void CPageGPSCfgMod::BuildTree()
{
    m_values.clear();
    m_tree->DeleteAllItems();
    for (const ModemPage::Group &group : m_page.BuildTree()) {
        COptionTreeItem *heading = m_tree->addGroup(group.title, group.isEditable);
        for (const ModemPage::Row &row : group.rows) {
            COptionTreeItem *item = addRow(heading, row);
            item->SetReadOnly(!group.isEditable);
            m_values.insert(item, row.value);
        }
    }
}

COptionTreeItem *CPageGPSCfgMod::addRow(COptionTreeItem *group, const ModemPage::Row &row)
{
    if (bool *const *isOn = std::get_if<bool *>(&row.value))
        return m_tree->addCheck(group, row.label, **isOn);
    if (int *const *chosen = std::get_if<int *>(&row.value)) {
        COptionTreeItemComboBox *list = m_tree->addCombo(group, row.label, {});
        for (const ChoiceList::Choice &choice : row.choices)
            list->AddItem(choice.text, choice.data);
        list->SelectByData(**chosen, true);
        return list;
    }
    if (std::holds_alternative<DevicePorts *>(row.value))
        return m_tree->addEdit(
            group, row.label, m_gnss.DeviceOf(m_gnss.Config.Profile.InternetDataPort), CLoadStr(text::PortAddressNote));
    quint16 *const *port = std::get_if<quint16 *>(&row.value);
    return m_tree->addEdit(group, row.label, port ? portText(**port) : *std::get<QString *>(row.value), {},
        (row.isSecret ? COptionTreeItemEdit::Password : 0) | (row.isDigits ? COptionTreeItemEdit::DigitsOnly : 0));
}

void CPageGPSCfgMod::store(COptionTreeItem *item)
{
    const ModemPage::Value value = m_values.value(item);
    if (bool *const *isOn = std::get_if<bool *>(&value)) {
        **isOn = static_cast<COptionTreeItemCheckBox *>(item)->GetCheck();
    } else if (int *const *chosen = std::get_if<int *>(&value)) {
        **chosen = static_cast<COptionTreeItemComboBox *>(item)->GetSelectedData();
    } else {
        auto *edit = static_cast<COptionTreeItemEdit *>(item);
        const QString typed = edit->GetEditText();
        if (QString *const *text = std::get_if<QString *>(&value))
            m_page.SetText(**text, edit->options() & COptionTreeItemEdit::Password ? typed : typed.trimmed());
        else
            take(value, typed); // Validate() reports an invalid text
    }
    if (m_page.ChangesTree(value)) // queued, because the editor of the row is still in use
        QMetaObject::invokeMethod(this, &CPageGPSCfgMod::BuildTree, Qt::QueuedConnection);
}

/// Stores a TCP port or a device. If the text is invalid, returns the reason and changes nothing.
QString CPageGPSCfgMod::take(const ModemPage::Value &value, const QString &typed)
{
    if (quint16 *const *port = std::get_if<quint16 *>(&value); port && !m_page.SetPort(**port, typed))
        return CLoadStr(text::SourcePortWrong).arg(typed);
    if (std::holds_alternative<DevicePorts *>(value) && !m_page.SetDevice(typed.trimmed()))
        return CLoadStr(text::PortAddressWrong).arg(typed);
    return {};
}

bool CPageGPSCfgMod::Validate()
{
    const auto refuse = [this](COptionTreeItem *item) {
        m_tree->EnsureVisible(item);
        m_tree->SetSelectedItem(item);
        m_tree->list()->setFocus();
        m_tree->list()->startEditing(m_tree->list()->currentIndex());
        return false;
    };
    for (const auto &[item, value] : m_values.asKeyValueRange()) {
        if (const QString problem = take(value, item->valueText()); !problem.isEmpty()) {
            CPrompt(title()).ShowMessage(problem);
            return refuse(item);
        }
    }
    const auto problem = m_page.Validate();
    if (!problem
        || !CPrompt(title()).confirmAction(
            CLoadStr(text::SourceCorrectQuestion).arg(problem->message), text::AnswerCorrect, text::AnswerKeep))
        return true;
    return refuse(m_values.key(problem->value));
}

void CPageGPSCfgMod::OnCancel()
{
    m_tree->list()->setFocus(); // ends the editing of a row
    if (Validate())
        CXGDialog::OnOK();
}

void ShowModemPage(G2 &gnss) { CPageGPSCfgMod(gnss).DoModal(); }
