#include "uikit/ui/forms/actiongrid.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"

ActionGrid::ActionGrid(QWidget *parent) : QWidget(parent)
{
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    connect(&Theme::current(), &Theme::changed, this, [this] { updateGeometry(); });
}

CBtn *ActionGrid::add(const QString &caption)
{
    m_buttons.append(new CBtn(caption, {}, this));
    return m_buttons.last();
}

int ActionGrid::heightForWidth(int width) const
{
    const int columns = columnsFor(width);
    const int rows = (int(m_buttons.size()) + columns - 1) / columns;
    return rows * (Theme::smallestTarget + Theme::gap) + Theme::gap;
}

void ActionGrid::resizeEvent(QResizeEvent *)
{
    const int columns = columnsFor(width());
    const int buttonWidth = (width() - Theme::gap * (columns + 1)) / columns;
    for (int i = 0; i < m_buttons.size(); ++i)
        m_buttons[i]->setGeometry(Theme::gap + i % columns * (buttonWidth + Theme::gap),
            Theme::gap + i / columns * (Theme::smallestTarget + Theme::gap), buttonWidth, Theme::smallestTarget);
}
