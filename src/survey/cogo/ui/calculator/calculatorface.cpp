#include "survey/cogo/ui/calculator/calculatorface.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/focusstops.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QLineEdit>

namespace {

constexpr int functionColumns = 7, functionRows = 3, numberColumns = 5, numberRows = 4;
constexpr int functionCount = functionColumns * functionRows, rowCount = functionRows + numberRows;
constexpr int keyGap = 4;

int onGrid(int pixels) { return pixels / 4 * 4; }

} // namespace

CalculatorFace::CalculatorFace(QAbstractItemModel *levels)
    : stack(new GridView(levels, this)),
      entry(new QLineEdit(this)),
      back(new CBtn(this))
{
    stack->setHeadingsShown(false);
    stack->setWideColumn(1);
    stack->setMainColumn(1);
    entry->setAlignment(Qt::AlignRight);
    back->setRole(CBtn::Primary);
}

CBtn *CalculatorFace::addKey(const QString &caption)
{
    auto *key = new CBtn(caption, {}, this);
    key->setRole(m_keys.size() < functionCount ? CBtn::Tonal : CBtn::Key);
    key->setFocusPolicy(Qt::TabFocus); // a tap leaves the focus in the entry
    key->setProperty(tabsLast, true);
    m_keys << key;
    return key;
}

void CalculatorFace::resizeEvent(QResizeEvent *)
{
    constexpr int gap = Theme::gap;
    const int row = Theme::current().rowHeight();
    const bool isWide = width() > height();
    const int wide = isWide ? onGrid(width() * 3 / 8) : width();
    int bottom = onGrid(height()) - row;
    back->setGeometry(0, bottom, wide, row);
    if (isWide) {
        placeKeys({wide + gap, 0, width() - wide - gap, height()});
    } else {
        const int high = rowCount * (Theme::smallestTarget + 2 * keyGap) - keyGap;
        bottom -= gap + high;
        placeKeys({0, bottom, width(), high});
    }
    bottom -= gap + Theme::smallestTarget;
    entry->setGeometry(0, bottom, wide, Theme::smallestTarget);
    stack->setGeometry(0, 0, wide, bottom - gap);
    stack->scrollToBottom();
}

void CalculatorFace::placeKeys(const QRect &room)
{
    const int pitch = onGrid((room.height() + keyGap) / rowCount);
    for (int i = 0; i < m_keys.size(); ++i) {
        const bool isFunction = i < functionCount;
        const int columns = isFunction ? functionColumns : numberColumns, number = isFunction ? i : i - functionCount;
        const int row = number / columns + (isFunction ? 0 : functionRows);
        const auto edge = [&](int column) { return room.x() + column * (room.width() + keyGap) / columns; };
        const int left = edge(number % columns), right = edge(number % columns + 1) - keyGap;
        m_keys[i]->setGeometry(left, room.y() + row * pitch, right - left, pitch - keyGap);
    }
}
