#include "mapview/ui/menupopup.h"

#include "datamodel/xml/object.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/kitservices.h"

void CMenuPopup::BuildMenu(const QStringList &texts, bool hasTitle, int checkedIndex)
{
    m_menu.clear();
    m_menu.setStyleSheet("QMenu::item:disabled { font-weight: 700 }"); // the title
    for (int i = 0; i < std::min<int>(maxEntries, int(texts.size())); ++i) {
        // An ampersand in a point's name must not become a keyboard shortcut.
        QAction *entry = m_menu.addAction(QString(texts[i]).replace('&', "&&"));
        if (hasTitle && i == 0) {
            entry->setEnabled(false);
            entry->setData(-1);
            m_menu.addSeparator();
            continue;
        }
        const int index = hasTitle ? i - 1 : i;
        entry->setData(index);
        entry->setCheckable(index == checkedIndex);
        entry->setChecked(index == checkedIndex);
    }
}

QPoint CMenuPopup::place(QPoint at, QSize menu, const QRect &owner)
{
    const int left = owner.left(), top = owner.top(), right = left + owner.width(), bottom = top + owner.height();
    const int above = menu.height() / 2, below = menu.height() - above;
    int x = at.x() < 0 ? (left + right) / 2 - menu.width() / 2 : std::min(at.x(), right - menu.width());
    int y = at.y() < 0 ? (top + bottom) / 2 : at.y();
    if (y + below > bottom)
        y = bottom - below;
    else if (y - above < top)
        y = top + above;
    return {std::max(x, left), std::max(y - above, top)};
}

int CMenuPopup::Track(int x, int y, QWidget *owner)
{
    const QRect area = owner ? QRect(owner->mapToGlobal(QPoint(0, 0)), owner->size()) : QRect(0, 0, 480, 800);
    const QAction *chosen = m_menu.exec(place({x, y}, m_menu.sizeHint(), area));
    return chosen ? chosen->data().toInt() : -1;
}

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
