#include "uikit/ui/forms/buttongrid.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"

#include <QEvent>

ButtonGrid::ButtonGrid(int columns, QWidget *parent) : QWidget(parent), m_columns(columns)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    connect(&Theme::current(), &Theme::changed, this, [this] {
        updateGeometry();
        arrange();
    });
}

CBtn *ButtonGrid::add(const QString &caption, const QString &icon)
{
    m_buttons.append(new CBtn(caption, icon, this));
    m_buttons.last()->setFocusPolicy(Qt::TabFocus); // a tap leaves the focus in the field where the surveyor is typing
    m_buttons.last()->installEventFilter(this);
    return m_buttons.last();
}

QList<CBtn *> ButtonGrid::shown() const
{
    QList<CBtn *> buttons;
    for (CBtn *button : m_buttons) {
        if (!button->isHidden())
            buttons.append(button);
    }
    return buttons;
}

bool ButtonGrid::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::HideToParent || event->type() == QEvent::ShowToParent) {
        if (const bool isEmpty = shown().isEmpty(); isEmpty != std::exchange(m_isEmpty, isEmpty))
            setHidden(isEmpty);
        updateGeometry();
        arrange();
    }
    return false;
}

// A low screen may have more columns, since it has width to spare but no height.
int ButtonGrid::columns() const
{
    return Theme::current().screen() == Theme::Landscape && m_lowScreenColumns ? m_lowScreenColumns : m_columns;
}

QSize ButtonGrid::sizeHint() const
{
    const int rows = (int(shown().size()) + columns() - 1) / columns();
    return {224, rows * (Theme::current().rowHeight() + Theme::gap) - Theme::gap};
}

void ButtonGrid::arrange()
{
    const QList<CBtn *> buttons = shown();
    const int high = Theme::current().rowHeight(), room = width() + Theme::gap;
    for (int i = 0; i < int(buttons.size()); ++i) {
        const int row = i / columns();
        const int inRow = qMin(columns(), int(buttons.size()) - row * columns());
        const int column = i % columns(), left = room * column / inRow;
        buttons[i]->setGeometry(left, row * (high + Theme::gap), room * (column + 1) / inRow - left - Theme::gap, high);
    }
}
