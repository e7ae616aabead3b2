#include "coordsys/ui/geocslistdlg.h"

#include "coordsys/systemlistmodel.h"
#include "coordsys/ui/geocsdetailsdlg.h"
#include "coordsys/ui/geopredefdlg.h"
#include "coordsys/ui/systemrows.h"
#include "foundation/text.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/lists/gridview.h"

namespace {

enum Action { Add, New, EditOwn, DeleteOwn, Remove, CopyOne };

} // namespace

CGeocsListDlg::CGeocsListDlg(geodesy::Dictionary &dictionary, const CSurveyUtility &utility, const QStringList &keys,
    const QString &selectedKey, QWidget *parent)
    : CXGDialog(parent),
      m_dictionary(dictionary),
      m_utility(utility),
      m_collection(dictionary),
      m_rows({CLoadStr(text::SystemListHeading)})
{
    SetTitle(CLoadStr(text::SystemListTitle));
    SetOkButton(CLoadStr(text::AnswerUse));
    SetHelpPage(QStringLiteral("system_list.htm"));
    m_collection.AddByNames(keys);

    m_list = new GridView(&m_rows);
    m_list->setItemDelegate(new SystemRows(m_list));
    m_list->setHeadingsShown(false);
    m_actions = new ButtonGrid(2);
    m_actions->setLowScreenColumns(3);
    const std::pair<int, void (CGeocsListDlg::*)()> actions[]
        = {{text::AddPredefined, &CGeocsListDlg::addPredefined}, {text::NewUserDefined, &CGeocsListDlg::newSystem},
            {text::EditUserDefined, &CGeocsListDlg::editSystem}, {text::DeleteUserDefined, nullptr},
            {text::RemoveFromList, nullptr}, {text::CopyPredefined, &CGeocsListDlg::copyPredefined}};
    for (const auto &[caption, action] : actions) {
        CBtn *button = m_actions->add(CLoadStr(caption), {});
        if (action)
            connect(button, &QPushButton::clicked, this, action);
        else
            connect(button, &QPushButton::clicked, this,
                [this, deletes = caption == text::DeleteUserDefined] { removeSystem(deletes); });
    }
    setContent({m_list, m_actions}, m_list);
    setFirstField(m_list);

    connect(m_list, &GridView::rowSelected, this, &CGeocsListDlg::takeRow);
    RefreshList(m_collection.Find(selectedKey));
}

QString CGeocsListDlg::selectedKey() const { return m_collection.GetAt(m_list->selectedRow()); }

void CGeocsListDlg::RefreshList(int selected)
{
    QList<RowModel::Row> rows;
    for (const QString &key : m_collection.keys()) {
        const QString kind
            = CLoadStr(CGeoCoordSys(m_dictionary, key).IsUserDefined() ? text::UserDefinedKind : text::PredefinedKind);
        const geodesy::SystemEntry system = m_dictionary.find(key).value_or(geodesy::SystemEntry{key, {}, {}});
        rows.append({{systemName(system)}, kind + QStringLiteral(", ") + systemCodes(system)});
    }
    m_rows.setRows(rows);
    m_list->selectRow(std::min(selected, m_collection.GetCount() - 1));
    takeRow();
}

void CGeocsListDlg::takeRow()
{
    const QString key = selectedKey();
    m_chosenKey = key;
    const bool isOwn = !key.isEmpty() && CGeoCoordSys(m_dictionary, key).IsUserDefined();
    const auto buttons = m_actions->findChildren<CBtn *>(Qt::FindDirectChildrenOnly);
    buttons[EditOwn]->setEnabled(isOwn);
    buttons[DeleteOwn]->setEnabled(isOwn);
    buttons[Remove]->setEnabled(!key.isEmpty());
}

void CGeocsListDlg::addPredefined()
{
    CGeoPredefDlg choice(
        m_dictionary, m_utility, selectedKey(), CGeoPredefDlg::GridsOnly, m_collection.GetPendingDeletions());
    if (choice.DoModal() != Ok)
        return;
    m_collection.Add(choice.GetSelectedKey());
    RefreshList(m_collection.Find(choice.GetSelectedKey()));
}

void CGeocsListDlg::newSystem()
{
    CGeocsDetailsDlg editor(m_dictionary, m_utility, SystemEditor::New);
    if (editor.DoModal() != Ok || !editor.WasSaved())
        return;
    m_wasExtended = true;
    m_collection.Add(editor.GetBuiltSystem());
    RefreshList(m_collection.Find(editor.GetBuiltSystem()));
}

void CGeocsListDlg::editSystem()
{
    const int row = m_list->selectedRow();
    CGeocsDetailsDlg editor(m_dictionary, m_utility, SystemEditor::Edit, selectedKey());
    if (editor.DoModal() != Ok)
        return;
    m_wasExtended = true;
    RefreshList(row);
}

void CGeocsListDlg::removeSystem(bool deletesSystem)
{
    const int row = m_list->selectedRow();
    if (!m_collection.RemoveAt(row, deletesSystem))
        CPrompt(title()).ShowMessage(CLoadStr(text::SelectSystemFirst));
    RefreshList(row);
    m_chosenKey.clear(); // the surveyor has not chosen the row that moved up
}

void CGeocsListDlg::copyPredefined()
{
    CGeoPredefDlg choice(
        m_dictionary, m_utility, selectedKey(), CGeoPredefDlg::GridsOnly, m_collection.GetPendingDeletions());
    if (choice.DoModal() != Ok)
        return;
    const CGeoCoordSys system(m_dictionary, choice.GetSelectedKey());
    if (!CGeoCoordSys::IsSupportedDatumMethod(system.GetDatumMethod())
        || !CGeoCoordSys::IsSupportedProjection(system.GetProjectionCode())) {
        CPrompt(CLoadStr(text::NotCopiedTitle)).ShowMessage(CLoadStr(text::SystemCannotBeCopied));
        return;
    }
    CGeocsDetailsDlg editor(m_dictionary, m_utility, SystemEditor::Copy, choice.GetSelectedKey());
    if (editor.DoModal() != Ok || !editor.WasSaved())
        return;
    m_wasExtended = true;
    m_collection.Add(editor.GetBuiltSystem());
    RefreshList(m_collection.Find(editor.GetBuiltSystem()));
}
