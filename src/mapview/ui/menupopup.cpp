#include "mapview/ui/menupopup.h"

void CMenuPopup::BuildMenu(const QStringList &texts, bool hasTitle, int checkedIndex)
{
    m_menu.clear();
    m_menu.setStyleSheet("QMenu::item:disabled { font-weight: 700 }"); // the title
    for (int i = 0; i < std::min<int>(maxEntries, int(texts.size())); ++i) {
        // An ampersand in a point's name is no shortcut.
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
