#include "mapview/ui/smartmenu.h"

#include "datamodel/xml/object.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/kitservices.h"

static constexpr int tapSound = 6;

CSmartMenu::CSmartMenu(QWidget *parent) : CXGDialog(parent), m_list(new GridView)
{
    SetHeaderStyle(OkCancel);
    setContent(m_list);
    connect(m_list, &GridView::clicked, this, &CSmartMenu::rowTapped);
    connect(m_list, &GridView::chosen, this, [this] { OnOK(); });
}

void CSmartMenu::Create(Object *owner, ObjectGrid *rows, QAbstractItemModel *table, const QString &title)
{
    m_owner = owner;
    m_rows = rows;
    m_entries.clear();
    m_list->setModel(table);
    SetTitle(title);
}

void CSmartMenu::SetEntries(const QStringList &titleAndEntries, const QStringList &icons)
{
    m_entries = titleAndEntries;
    m_icons = icons;
}

void CSmartMenu::OnInitDialog()
{
    m_list->fitColumns();
    if (m_rowToSelect >= 0)
        m_list->selectRow(m_rowToSelect);
}

void CSmartMenu::rowTapped(const QModelIndex &cell)
{
    KitServices::current().PlaySoundEvent(tapSound);
    if (m_owner && m_rows)
        m_owner->OnGridClick(*m_rows, cell.row(), cell.column());
}

int CSmartMenu::DoModal()
{
    if (m_entries.isEmpty())
        return CXGDialog::DoModal();
    CMenuPage page(m_entries.first());
    page.SetHelpPage(helpPage());
    for (int i = 1; i < m_entries.size(); ++i)
        page.addEntry(m_entries[i], m_icons.value(i - 1), firstEntry + i - 1);
    const int result = page.DoModal();
    return result < firstEntry ? int(Cancel) : result;
}
