#include "uikit/ui/controls/btn.h"

#include "uikit/ui/controls/tipwnd.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"

#include <QMetaMethod>
#include <QMouseEvent>
#include <QPainter>
#include <QTimerEvent>

namespace {
constexpr int holdMs = 800;
constexpr int wrapped = Qt::TextWordWrap;
constexpr int nameWidth = 80;
constexpr int smallestIcon = 24;

QSize extent(const QFont &font, const QString &text, int width)
{
    const QFontMetrics metrics(font);
    const QRect box = metrics.boundingRect(QRect(0, 0, width, 4096), wrapped, text);
    return {box.width(), box.height()};
}
} // namespace

CBtn::CBtn(const QString &caption, const QString &icon, QWidget *parent) : QPushButton(caption, parent), m_icon(icon)
{
    setFocusPolicy(Qt::StrongFocus);
    setAutoDefault(true); // Enter presses the button that has the focus, also outside dialogs
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    Theme::current().follow(*this);
}

void CBtn::setRole(Role role)
{
    m_role = role;
    updateGeometry();
    update();
}

void CBtn::SetIcon(const QString &name, int size)
{
    m_icon = name;
    m_iconSize = size;
    updateGeometry();
    update();
}

void CBtn::setIconAbove(bool above)
{
    m_iconAbove = above;
    updateGeometry();
    update();
}

void CBtn::setKeyHint(const QString &key)
{
    m_keyHint = key;
    update();
}

QFont CBtn::captionFont(int designSize) const
{
    const Theme &theme = Theme::current();
    const bool bold = m_role == Primary || (m_followsLargeFont && theme.hasLargeFont());
    return theme.font(designSize, bold ? 700 : 500);
}

QSize CBtn::sizeHint() const
{
    const Theme &theme = Theme::current();
    if (m_role == Entry)
        return {228, 120};
    int caption = text().isEmpty() ? 0 : extent(captionFont(m_iconAbove ? 16 : 18), text(), 4096).width();
    if (m_showsName)
        caption = theme.textSize(nameWidth);
    const int icon = m_icon.isEmpty() ? 0 : m_iconSize;
    const int inner = m_iconAbove ? qMax(icon, caption) : icon + caption + (icon && caption ? 8 : 0);
    return {qMax(int(Theme::smallestTarget), inner + (caption ? 28 : 20)), m_role == Flat ? 48 : theme.rowHeight()};
}

QSize CBtn::minimumSizeHint() const { return {Theme::smallestTarget, Theme::smallestTarget}; }

CBtn::Face CBtn::entryFace(QSize size) const
{
    const Theme &theme = Theme::current();
    const bool isWide = theme.screen() == Theme::Tablet;
    const int tile = qMin(isWide ? 72 : 56, size.height() - 16);
    const int left = isWide ? 24 : 12;
    Face face;
    face.icon = QRect(left, (size.height() - tile) / 2, tile, tile);
    const int x = face.icon.right() + 17;
    const int right = m_keyHint.isEmpty() ? 12 : isWide ? 72 : 24;
    face.caption = QRect(x, 4, size.width() - x - right, size.height() - 8);
    face.flags = Qt::AlignLeft | Qt::AlignVCenter | wrapped;
    for (int designSize : {isWide ? 20 : 18, 16}) {
        face.font = captionFont(designSize);
        const QSize needed = extent(face.font, text(), face.caption.width());
        face.fits = needed.width() <= face.caption.width() && needed.height() <= face.caption.height();
        if (face.fits)
            break;
    }
    return face;
}

// Computes where icon and caption are painted in a button of `size`. The caption is tried in one line at full size,
// then smaller, and then wrapped.
CBtn::Face CBtn::face(QSize size) const
{
    if (m_role == Entry)
        return entryFace(size);
    Face face;
    // Height that the icon must leave free: for the caption below it, or as a margin.
    const int besideIcon = m_iconAbove && !text().isEmpty() ? 28 : 12;
    const int icon = m_icon.isEmpty() ? 0 : qMin(m_iconSize, qMax(smallestIcon, size.height() - besideIcon));
    if (text().isEmpty()) {
        face.icon = QRect((size.width() - icon) / 2, (size.height() - icon) / 2, icon, icon);
        return face;
    }
    const int side = m_role == Key ? 2 : size.width() < 120 ? 4 : 8;
    const int gap = icon ? 8 : 0;
    const int beside = m_iconAbove ? 0 : icon + gap;
    const int room = size.width() - 2 * side - beside;
    const int height = size.height() - 6 - (m_iconAbove ? icon : 0);

    const bool isLarge = m_iconAbove && size.height() >= 120; // only the measuring button is so high
    const int full = m_role == Key && text().size() <= 3 ? 28 : isLarge ? 20 : m_iconAbove ? 16 : 18;
    QSize needed;
    for (const auto &[designSize, lines] : {std::pair{full, 1}, {16, 1}, {full, 2}, {16, 2}}) {
        face.font = captionFont(qMin(full, designSize));
        needed = extent(face.font, text(), lines == 1 ? 4096 : room);
        face.fits = needed.width() <= room && needed.height() <= height;
        if (face.fits)
            break;
    }
    face.flags |= wrapped;
    if (!face.fits && beside) { // leave out the icon, since the caption says more
        face.caption = QRect(side, 3, room + beside, height);
        needed = extent(face.font, text(), face.caption.width());
        face.fits = needed.width() <= face.caption.width() && needed.height() <= height;
        return face;
    }
    if (!face.fits) // the caption is painted in one line, elided in its middle
        needed.setHeight(QFontMetrics(face.font).height());
    const int width = qMin(needed.width(), room);
    if (m_iconAbove) {
        const int top = (size.height() - icon - qMin(needed.height(), height)) / 2;
        face.icon = QRect((size.width() - icon) / 2, top, icon, icon);
        face.caption = QRect(side, top + icon, room, qMin(needed.height(), height));
        return face;
    }
    const int left = (size.width() - width - beside) / 2;
    face.icon = QRect(left, (size.height() - icon) / 2, icon, icon);
    face.caption = QRect(left + beside, 3, width, size.height() - 6);
    return face;
}

QString CBtn::cutText() const { return text().isEmpty() || m_showsName || face(size()).fits ? QString() : text(); }

void CBtn::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);

    Tone fill = Tone::Surface;
    Tone ink = Tone::Text;
    QPen edge(theme.colour(Tone::Line), 2);
    const bool isOn = isChecked() || isDown();
    if (!isEnabled()) {
        fill = Tone::Ground;
        ink = Tone::Soft;
        edge.setStyle(Qt::DashLine);
    } else if (m_role == Primary) {
        fill = Tone::Accent;
        ink = Tone::OnAccent;
        edge.setColor(theme.colour(Tone::Accent));
    } else if (m_role == Warning) {
        fill = Tone::BadSoft;
        edge.setColor(theme.colour(Tone::Bad));
    } else if (isOn || m_role == Tonal) {
        fill = Tone::AccentSoft;
        edge.setColor(theme.colour(Tone::Accent));
    }
    const bool isBare = m_role == Flat && !(isEnabled() && isOn);
    if (!isBare) {
        painter.setPen(edge);
        painter.setBrush(theme.colour(fill));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), Theme::radius - 1, Theme::radius - 1);
        if (m_role == Primary && isDown()) {
            painter.setPen(Qt::NoPen);
            QColor shade = theme.colour(Tone::Text);
            shade.setAlpha(50);
            painter.setBrush(shade);
            painter.drawRoundedRect(rect(), Theme::radius, Theme::radius);
        }
    }
    if (hasFocus()) {
        painter.setPen(QPen(theme.colour(Tone::Text), 3));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(
            QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), Theme::radius - 1.5, Theme::radius - 1.5);
    }

    const Face face = this->face(size());
    const QColor colour = theme.colour(ink);
    const qreal ratio = devicePixelRatioF();
    if (m_role == Entry) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme.colour(Tone::AccentSoft));
        painter.drawRoundedRect(face.icon, 6, 6);
        const int inner = face.icon.width() * 5 / 8;
        const int inset = (face.icon.width() - inner) / 2;
        painter.drawPixmap(face.icon.topLeft() + QPoint(inset, inset), icons::pixmap(m_icon, inner, colour, ratio));
        if (!m_keyHint.isEmpty()) {
            const bool hasBox = theme.screen() == Theme::Tablet;
            const QRect box
                = hasBox ? QRect(width() - 64, height() / 2 - 20, 40, 40) : QRect(width() - 24, 0, 16, height());
            if (hasBox) {
                painter.setPen(QPen(theme.colour(Tone::Line), 1));
                painter.setBrush(Qt::NoBrush);
                painter.drawRoundedRect(QRectF(box).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
            }
            painter.setPen(theme.colour(Tone::Soft));
            painter.setFont(theme.font(16, 500));
            painter.drawText(box, Qt::AlignCenter, m_keyHint);
        }
    } else if (!face.icon.isEmpty()) {
        painter.drawPixmap(face.icon.topLeft(), icons::pixmap(m_icon, face.icon.width(), colour, ratio));
    }
    painter.setPen(colour);
    painter.setFont(face.font);
    painter.drawText(face.caption, face.flags,
        face.fits ? text() : painter.fontMetrics().elidedText(text(), Qt::ElideMiddle, face.caption.width()));
}

void CBtn::mousePressEvent(QMouseEvent *event)
{
    QPushButton::mousePressEvent(event);
    m_pressedAt = event->position().toPoint();
    m_wasHeld = false;
    if (event->button() == Qt::LeftButton && !m_holdTimer)
        m_holdTimer = startTimer(holdMs);
}

void CBtn::mouseMoveEvent(QMouseEvent *event)
{
    if (m_wasHeld)
        return; // QPushButton would show the button as pressed again
    if (!rect().contains(event->position().toPoint()))
        stopHold();
    QPushButton::mouseMoveEvent(event);
}

void CBtn::mouseReleaseEvent(QMouseEvent *event)
{
    stopHold();
    QPushButton::mouseReleaseEvent(event);
}

void CBtn::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != m_holdTimer) {
        QPushButton::timerEvent(event);
        return;
    }
    stopHold();
    static const QMetaMethod heldSignal = QMetaMethod::fromSignal(&CBtn::held);
    if (m_tip.isEmpty() && !isSignalConnected(heldSignal))
        return;
    m_wasHeld = true;
    setDown(false);
    CTipWnd::ShowTip(m_tip, mapToGlobal(m_pressedAt), this);
    emit held(mapToGlobal(m_pressedAt));
}

void CBtn::stopHold()
{
    if (m_holdTimer)
        killTimer(m_holdTimer);
    m_holdTimer = 0;
}
