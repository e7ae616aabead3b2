#include "uikit/ui/dialogs/menupage.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>

static const QString entryKeys = QStringLiteral("123456789ABC");

CMenuPage::CMenuPage(const QString &title, const QString &subtitle, QWidget *parent)
    : CXGDialog(parent),
      m_page(new QWidget),
      m_hasShortcuts(KitServices::current().HasMenuKeys())
{
    SetTitle(title);
    SetSubtitle(subtitle, true);
    SetHeaderStyle(BackOnly);
    auto *scroll = new TouchScroll;
    scroll->setPage(m_page);
    scroll->setWidgetResizable(false);
    setContent(scroll);
}

CBtn *CMenuPage::addEntry(const QString &caption, const QString &icon, int command)
{
    auto *entry = new CBtn(caption, icon.isEmpty() ? QStringLiteral("chevron-right") : icon, m_page);
    entry->setRole(CBtn::Entry);
    entry->show();
    m_entries.append(entry);
    placeEntries();
    connect(entry, &CBtn::clicked, this, [this, command] { EndDialog(command); });
    return entry;
}

void CMenuPage::arrange()
{
    CXGDialog::arrange();
    placeEntries();
}

void CMenuPage::placeEntries()
{
    QList<CBtn *> shown;
    for (CBtn *entry : std::as_const(m_entries))
        if (!entry->isHidden())
            shown.append(entry);
    if (shown.isEmpty() || !content())
        return m_page->resize(0, 0);
    QSize room = content()->size();
    const int smallest = Theme::current().rowHeight();
    const int count = int(shown.size());
    const int columns = count * (smallest + Theme::gap) - Theme::gap <= room.height() ? 1 : 2;
    const int rows = (count + columns - 1) / columns;
    // Lower entries that stand closer together are better than entries that are out of sight.
    const auto heightWith = [&](int between) { return (room.height() + between) / rows - between; };
    const bool isTight
        = heightWith(Theme::gap) < Theme::smallestTarget && heightWith(Theme::gap / 2) >= Theme::smallestTarget;
    const int gap = isTight ? Theme::gap / 2 : Theme::gap, fitting = heightWith(gap);
    const int tall = (fitting < Theme::smallestTarget ? smallest : qMin(fitting, 120)) / 4 * 4;
    const int needed = rows * (tall + gap) - gap;
    auto *scroll = static_cast<TouchScroll *>(content());
    scroll->setVerticalScrollBarPolicy(needed > room.height() ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    if (needed > room.height())
        room.rwidth() -= scroll->verticalScrollBar()->sizeHint().width();
    m_page->resize(room.width(), needed);

    for (int i = 0; i < count; ++i) {
        const int column = i / rows;
        const int left = (room.width() + gap) * column / columns;
        const int width = (room.width() + gap) * (column + 1) / columns - left - gap;
        shown[i]->setGeometry(left, i % rows * (tall + gap), width, tall);
        shown[i]->setKeyHint(m_hasShortcuts && i < entryKeys.size() ? QString(entryKeys[i]) : QString());
    }
}

bool CMenuPage::PreTranslateMessage(QKeyEvent *key)
{
    const qsizetype at = m_hasShortcuts && key->text().size() == 1 ? entryKeys.indexOf(key->text().toUpper()) : -1;
    int place = 0;
    for (CBtn *entry : std::as_const(m_entries)) {
        if (entry->isHidden() || place++ != at)
            continue;
        entry->click();
        return true;
    }
    return walk(key->key()) || CXGDialog::PreTranslateMessage(key);
}

/// Moves the focus with an arrow key. Up and Down follow the columns, in the order of the shortcut keys, and then reach
/// the Back button. Left and Right change the column. Returns false for other keys.
bool CMenuPage::walk(int arrow)
{
    const bool isForth = arrow == Qt::Key_Down || arrow == Qt::Key_Right;
    const bool isAcross = arrow == Qt::Key_Left || arrow == Qt::Key_Right;
    if (!isForth && !isAcross && arrow != Qt::Key_Up)
        return false;
    QList<CBtn *> stops;
    for (CBtn *entry : std::as_const(m_entries))
        if (!entry->isHidden() && entry->isEnabled())
            stops.append(entry);
    std::ranges::stable_sort(stops, {}, [](const CBtn *entry) { return std::pair(entry->x(), entry->y()); });
    auto *focus = qobject_cast<CBtn *>(QApplication::focusWidget());
    CBtn *target = focus;
    if (!isAcross) {
        stops.append(cancelButton());
        const qsizetype count = stops.size(), at = stops.indexOf(focus);
        target = stops[at < 0 ? 0 : (at + (isForth ? 1 : count - 1)) % count];
    } else if (stops.contains(focus)) {
        for (CBtn *other : std::as_const(stops))
            if (other->y() == focus->y() && (other->x() > focus->x()) == isForth && other != focus)
                target = other;
    }
    if (target && target != focus) {
        target->setFocus(isForth ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        static_cast<TouchScroll *>(content())->ensureWidgetVisible(target, 0, Theme::gap);
    }
    return true;
}
