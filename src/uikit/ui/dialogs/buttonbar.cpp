#include "uikit/ui/dialogs/buttonbar.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>
#include <numeric>

int ButtonBar::barHeight() { return Theme::current().rowHeight() + 2 * Theme::gap; }

void ButtonBar::setButtons(const QList<CBtn *> &buttons)
{
    m_buttons = buttons;
    arrange();
}

void ButtonBar::setShares(const QList<int> &shares)
{
    m_shares = shares;
    arrange();
}

void ButtonBar::arrange()
{
    QList<CBtn *> shown;
    for (CBtn *button : std::as_const(m_buttons))
        if (!button->isHidden())
            shown.append(button);
    const int count = shown.size();
    if (!count)
        return;
    const int room = width() - (count + 1) * Theme::gap;

    const auto needs = [&] {
        QList<int> widths;
        for (const CBtn *button : std::as_const(shown))
            widths.append(button->sizeHint().width());
        return widths;
    };
    const auto setAbove = [&](bool above) {
        for (CBtn *button : std::as_const(shown))
            button->setIconAbove(above && !button->iconName().isEmpty());
    };
    const bool isPortrait = Theme::current().screen() == Theme::Portrait;
    setAbove(isPortrait && count >= 4);
    QList<int> widths = needs();
    if (std::accumulate(widths.begin(), widths.end(), 0) > room) {
        setAbove(true);
        widths = needs();
    }

    QList<int> shares = m_shares.size() == count ? m_shares : QList<int>(count, 1);
    const int total = std::accumulate(shares.begin(), shares.end(), 0);
    const int needed = std::accumulate(widths.begin(), widths.end(), 0);
    bool sharesFit = true;
    for (int i = 0; i < count; ++i)
        sharesFit = sharesFit && widths[i] <= room * shares[i] / total;

    int x = Theme::gap;
    for (int i = 0; i < count; ++i) {
        int width = room * shares[i] / total;
        if (!sharesFit) // spare width is spread evenly; missing width is taken in proportion
            width = needed <= room ? widths[i] + (room - needed) / count : room * widths[i] / needed;
        if (i == count - 1)
            width = this->width() - Theme::gap - x;
        shown[i]->setGeometry(x, Theme::gap, width, height() - 2 * Theme::gap);
        x += width + Theme::gap;
    }
}

void ButtonBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::current().colour(Tone::Surface));
    painter.fillRect(0, 0, width(), 1, Theme::current().colour(Tone::Divider));
}
