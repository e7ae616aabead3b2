#include "uikit/ui/controls/passingnotice.h"

#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QEvent>
#include <QPainter>

namespace {
constexpr int shownMs = 2000;
constexpr int margin = 16;
constexpr int iconSize = 28;
constexpr int textLeft = margin + iconSize + 12;

QFont noticeFont() { return Theme::current().font(20, 700); }

/// The place of its title, left of the small tools. Nothing when the page has no header.
QRect titleOf(const CXGDialog &page)
{
    const auto *header = page.findChild<CXGHeader *>();
    if (!header || header->isHidden())
        return {};
    int right = header->width();
    for (const QWidget *tool : header->findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
        if (!tool->isHidden() && tool->x() > 0)
            right = qMin(right, tool->x());
    }
    return {0, 0, right, header->height()};
}
} // namespace

PassingNotice::PassingNotice(QWidget *window) : QWidget(window)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &QWidget::hide);
    // A screen that is turned changes the room, and may change the size of the letters.
    window->installEventFilter(this);
    connect(&Theme::current(), &Theme::changed, this, &PassingNotice::place);
}

bool PassingNotice::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        place();
    return false;
}

PassingNotice *PassingNotice::in(const QWidget *window)
{
    return window->findChild<PassingNotice *>(QString(), Qt::FindDirectChildrenOnly);
}

void PassingNotice::say(const QString &text, Kind kind)
{
    const PageStack *stack = PageStack::existing(nullptr);
    if (!stack)
        return;
    PassingNotice *notice = in(stack->window());
    if (!notice)
        notice = new PassingNotice(stack->window());
    notice->m_text = withSpacedUnits(text);
    notice->setAccessibleName(text);
    notice->m_kind = kind;
    notice->place();
    notice->show();
    notice->raise();
    notice->update();
    notice->m_timer.start(kind == Caution ? 2 * shownMs : shownMs);
}

void PassingNotice::raiseIn(const QWidget *window)
{
    if (PassingNotice *notice = in(window)) {
        notice->place();
        notice->raise();
    }
}

// Below the read-out and above the middle of the map, where the surveyor's own position is drawn. Over a page it covers
// the whole title, since half a number would read as another, and leaves the tools beside it free.
void PassingNotice::place()
{
    const QSize window = parentWidget()->size();
    const PageStack *stack = PageStack::existing(parentWidget());
    if (const QRect title = stack && stack->top() ? titleOf(*stack->top()) : QRect(); !title.isEmpty()) {
        const QRect room(0, 0, title.width() - margin - textLeft, window.height());
        const int height = QFontMetrics(noticeFont()).boundingRect(room, Qt::TextWordWrap, m_text).height();
        return setGeometry(0, 0, title.width(), qMax(height + 8, title.height()));
    }
    const QRect room(0, 0, window.width() - 3 * margin - textLeft, window.height());
    const QSize text = QFontMetrics(noticeFont()).boundingRect(room, Qt::TextWordWrap, m_text).size();
    const QSize size(textLeft + text.width() + margin + 2, qMax(text.height(), iconSize) + 24);
    const int top = stack && stack->top() ? 0 : window.height() * 27 / 100;
    setGeometry({QPoint((window.width() - size.width()) / 2, top), size});
}

void PassingNotice::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    const bool isCaution = m_kind == Caution;
    const QColor ink = theme.colour(isCaution ? Tone::OnAmber : Tone::Surface);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme.colour(isCaution ? Tone::Amber : Tone::Text));
    painter.drawRoundedRect(rect(), Theme::radius, Theme::radius);
    const QString icon = QLatin1String(isCaution ? "exclamation-triangle-fill" : "check-lg");
    painter.drawPixmap(margin, (height() - iconSize) / 2, icons::pixmap(icon, iconSize, ink, devicePixelRatioF()));
    painter.setPen(ink);
    painter.setFont(noticeFont());
    painter.drawText(rect().adjusted(textLeft, 0, -margin, 0), Qt::AlignVCenter | Qt::TextWordWrap, m_text);
}
