#include "uikit/ui/controls/passingnotice.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QApplication>
#include <QEvent>
#include <QPainter>
#include <QWindow>

namespace {
constexpr int noticedMs = 1500;
constexpr int msPerLetter = 60;
constexpr int margin = 16;
constexpr int iconSize = 28;
constexpr int textLeft = margin + iconSize + 12;

QFont noticeFont() { return Theme::current().font(20, 700); }

/// Returns the area of a page between its header and its buttons. It is empty for pages without a header, such as
/// questions, which lie at the foot of the window.
QRect contentOf(const CXGDialog &page)
{
    const auto *header = page.findChild<CXGHeader *>();
    return header && !header->isHidden() && page.content() ? page.content()->geometry() : QRect();
}

} // namespace

PassingNotice::PassingNotice(QWidget *window) : QWidget(window)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &QWidget::hide);
    window->installEventFilter(this);
    if (QWindow *frame = window->windowHandle())
        frame->installEventFilter(this); // the native window receives taps and keys before its widgets
    connect(&Theme::current(), &Theme::changed, this, &PassingNotice::place);
}

bool PassingNotice::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize) // rotating the screen may also change the text size
        place();
    m_hasActedSince = m_hasActedSince || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
    return false;
}

PassingNotice *PassingNotice::in(const QWidget *window)
{
    return window->findChild<PassingNotice *>(QString(), Qt::FindDirectChildrenOnly);
}

void PassingNotice::showText(const QString &text, Kind kind)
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
    notice->m_hasActedSince = false;
    notice->place();
    notice->show();
    notice->raise();
    notice->update();
    notice->m_timer.start(noticedMs + msPerLetter * int(text.size()));
}

void PassingNotice::placeIn(const QWidget *window)
{
    if (PassingNotice *notice = in(window))
        notice->place();
}

void PassingNotice::pageChanged(const QWidget *window)
{
    PassingNotice *notice = in(window);
    if (!notice)
        return;
    if (notice->m_hasActedSince)
        notice->hide();
    notice->place();
    notice->raise();
}

// Places the notice just above the bottom buttons, near the surveyor's last tap, so that titles, readouts and buttons
// stay free; over a question, below the height of a header. Over a page the notice is as wide as the page, since a
// number that is half covered would read as another one.
void PassingNotice::place()
{
    const PageStack *stack = PageStack::existing(parentWidget());
    const CXGDialog *page = stack ? stack->top() : nullptr;
    const QRect content = page ? contentOf(*page) : QRect();
    const bool isOverQuestion = page && content.isEmpty();
    const QRect ground = !page && stack && stack->ground ? stack->ground() : parentWidget()->rect();
    const QRect room = KeyPadSheet::areaBesideKeyPad(
        *parentWidget(), content.isEmpty() ? ground.adjusted(Theme::gap, 0, -Theme::gap, -Theme::gap) : content);
    const QRect lines(0, 0, room.width() - margin - textLeft, parentWidget()->height());
    const QSize text = QFontMetrics(noticeFont()).boundingRect(lines, Qt::TextWordWrap, m_text).size();
    const int wide = content.isEmpty() ? textLeft + text.width() + margin + 2 : room.width();
    const int high = (qMax(text.height(), iconSize) + 24 + 7) / 8 * 8;
    const int foot = qMax(0, room.bottom() + 1 - high);
    setGeometry(
        room.left() + (room.width() - wide) / 2, isOverQuestion ? Theme::current().headerHeight() : foot, wide, high);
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
