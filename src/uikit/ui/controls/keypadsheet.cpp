#include "uikit/ui/controls/keypadsheet.h"

#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPlainTextEdit>
#include <QTextBlock>

/// Shows the field's name, text and unit above the keys, which may cover the field itself. A tap on the text moves the
/// cursor of the field.
class KeyPadLine : public QWidget {
public:
    using QWidget::QWidget;

    void setField(QWidget *field)
    {
        if (m_field)
            m_field->disconnect(this);
        m_field = field;
        const auto paintAgain = [this] { update(); };
        if (const auto *edit = qobject_cast<QLineEdit *>(field)) {
            connect(edit, &QLineEdit::textChanged, this, paintAgain);
            connect(edit, &QLineEdit::selectionChanged, this, paintAgain);
            connect(edit, &QLineEdit::cursorPositionChanged, this, paintAgain);
        } else if (const auto *lines = qobject_cast<QPlainTextEdit *>(field)) {
            connect(lines, &QPlainTextEdit::cursorPositionChanged, this, paintAgain);
        }
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        if (!m_field)
            return;
        const Theme &theme = Theme::current();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(theme.colour(Tone::Accent), 3));
        painter.setBrush(theme.colour(Tone::Surface));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), Theme::radius, Theme::radius);

        const Shown now = shown();
        const QRect inner = rect().adjusted(margin, 0, -margin, 0);
        const QRect label = inner.adjusted(0, 0, qMax(now.left, margin) - inner.right() - Theme::gap, 0);
        painter.setPen(theme.colour(Tone::Soft));
        painter.setFont(theme.font(16));
        painter.drawText(label, Qt::AlignVCenter | Qt::TextWordWrap, labelFor(label.size(), painter.fontMetrics()));
        painter.drawText(inner, Qt::AlignVCenter | Qt::AlignRight, now.unit);
        painter.setClipRect(inner.adjusted(0, 0, 2, 0));
        paintText(painter, now);
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        auto *edit = qobject_cast<QLineEdit *>(m_field);
        if (!edit)
            return;
        const Shown now = shown();
        int nearest = 0;
        const auto distance = [&](int index) { return qAbs(now.placeOf(index) - event->position().x()); };
        for (int index = 1; index <= now.text.size(); ++index)
            if (distance(index) < distance(nearest))
                nearest = index;
        edit->setCursorPosition(nearest);
    }

private:
    static constexpr int margin = 12;
    static QFont valueFont() { return Theme::current().font(22, 500); }

    struct Shown {
        QString text;
        QString unit;
        int from = 0; // start and end of the selection; without one, both are the cursor position
        int to = 0;
        int left = 0;
        int placeOf(int index) const { return left + QFontMetrics(valueFont()).horizontalAdvance(text.left(index)); }
    };

    /// Returns the name of the field and how its text is understood. If both do not fit into `room`, returns only the
    /// latter.
    QString labelFor(QSize room, const QFontMetrics &metrics) const
    {
        const QString name = m_field->accessibleName();
        const auto *edit = qobject_cast<QLineEdit *>(m_field);
        const QString reading = edit ? KeyPadSheet::readingOf(*edit) : QString();
        if (reading.isEmpty())
            return name;
        const QString both = name + QLatin1String("\n= ") + reading;
        const QRect needed = metrics.boundingRect(QRect({}, room), Qt::TextWordWrap, both);
        return needed.height() <= room.height() ? both : QLatin1String("= ") + reading;
    }

    Shown shown() const
    {
        Shown now;
        if (const auto *edit = qobject_cast<QLineEdit *>(m_field)) {
            now.text = edit->displayText();
            now.from = edit->hasSelectedText() ? edit->selectionStart() : edit->cursorPosition();
            now.to = now.from + edit->selectionLength();
        } else if (const auto *lines = qobject_cast<QPlainTextEdit *>(m_field)) {
            now.text = lines->textCursor().block().text();
            now.from = now.to = lines->textCursor().positionInBlock();
        }
        if (const auto *edit = qobject_cast<CEditEx *>(m_field))
            now.unit = edit->unit();
        const int unit = QFontMetrics(Theme::current().font(16)).horizontalAdvance(now.unit);
        now.left = width() - margin - (unit ? unit + Theme::gap : 0) - now.placeOf(int(now.text.size()));
        return now;
    }

    void paintText(QPainter &painter, const Shown &now) const
    {
        const Theme &theme = Theme::current();
        const int tall = QFontMetrics(valueFont()).height();
        const int from = now.placeOf(now.from);
        const QRect mark(from, (height() - tall) / 2, qMax(2, now.placeOf(now.to) - from), tall);
        const QRect place(now.left, 0, width() - now.left, height());
        painter.setFont(valueFont());
        painter.setPen(theme.colour(Tone::Text));
        painter.drawText(place, Qt::AlignVCenter, now.text);
        painter.fillRect(mark, theme.colour(Tone::Accent));
        painter.setClipRect(mark, Qt::IntersectClip);
        painter.setPen(theme.colour(Tone::OnAccent));
        painter.drawText(place, Qt::AlignVCenter, now.text);
    }

    QPointer<QWidget> m_field;
};

namespace {

constexpr int numberRows = 4;
constexpr int numberKey = 76;
constexpr int letterRows = 8;
constexpr int lowLetterRows = 5; // rows of letters on a low screen
constexpr char readingName[] = "reading"; // name of the property that holds a text and how it is understood

KeyPadSheet *sheetIn(const QWidget *window)
{
    return window->findChild<KeyPadSheet *>(QString(), Qt::FindDirectChildrenOnly);
}

bool hasKeysOfItsOwn(const QWidget *field)
{
    for (const QWidget *around = field; around; around = around->parentWidget())
        if (const auto *dialog = qobject_cast<const CXGDialog *>(around))
            return dialog->hasKeyPadBeside() || qobject_cast<const CKeyPadDlg *>(dialog);
    return false;
}

} // namespace

KeyPadSheet::KeyPadSheet(QWidget *window)
    : QWidget(window),
      m_line(new KeyPadLine(this)),
      m_keys(new KeyPadPanel(window, this, KeyPadPanel::OverForm)),
      m_calculator(m_keys->makeCalculatorKey(this)),
      m_switch(new CBtn(this)),
      m_done(new CBtn({}, QStringLiteral("check-lg"), this))
{
    hide();
    m_done->setRole(CBtn::Primary);
    m_done->setAccessibleName(CLoadStr(text::Done));
    for (CBtn *button : {m_switch, m_done})
        button->setFocusPolicy(Qt::NoFocus);
    connect(m_switch, &CBtn::clicked, m_keys, &KeyPadPanel::toggleLetters);
    connect(m_done, &CBtn::clicked, this, &KeyPadSheet::finish);
    connect(m_keys, &KeyPadPanel::pageChanged, this, &KeyPadSheet::arrange);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (!isHidden() && now)
            follow(now);
    });
}

void KeyPadSheet::openFor(QWidget *field)
{
    if (!KeyPadPanel::canTypeInto(field) || !field->isVisible() || hasKeysOfItsOwn(field)
        || !KitServices::current().IsKeyPadEnabled())
        return;
    QWidget *window = field->window();
    PageStack::preventFocusOnTap(window);
    KeyPadSheet *sheet = sheetIn(window);
    if (!sheet)
        sheet = new KeyPadSheet(window);
    field->setFocus();
    sheet->follow(field);
    sheet->show();
    sheet->raise();
}

void KeyPadSheet::setReading(QLineEdit &field, const QString &reading)
{
    field.setProperty(readingName, QStringList{field.text(), reading});
}

QString KeyPadSheet::readingOf(const QLineEdit &field)
{
    const QStringList known = field.property(readingName).toStringList();
    return known.value(0) == field.text() ? known.value(1) : QString();
}

QRect KeyPadSheet::areaBesideKeyPad(const QWidget &widget, const QRect &room)
{
    const KeyPadSheet *pad = shownIn(widget.window());
    const QRect covered = pad ? QRect(widget.mapFrom(pad->window(), pad->pos()), pad->size()) : QRect();
    QRect left = room;
    if (!covered.intersects(room))
        return room;
    if (covered.width() >= room.width())
        left.setBottom(covered.top() - Theme::gap);
    else if (covered.left() > room.left())
        left.setRight(covered.left() - Theme::gap);
    else
        left.setLeft(covered.right() + Theme::gap);
    return left;
}

void KeyPadSheet::closeIn(const QWidget *window)
{
    if (KeyPadSheet *sheet = sheetIn(window))
        sheet->hide();
}

KeyPadSheet *KeyPadSheet::shownIn(const QWidget *window)
{
    KeyPadSheet *sheet = sheetIn(window);
    return sheet && !sheet->isHidden() ? sheet : nullptr;
}

void KeyPadSheet::follow(QWidget *focus)
{
    if (!KeyPadPanel::canTypeInto(focus) || focus->window() != window()) {
        hide();
        return;
    }
    m_field = focus;
    m_line->setField(focus);
    m_keys->follow(focus);
    arrange();
}

// Closes the key pad and ends the entry as if the focus had left the field. Unlike Enter, this does not press any
// button.
void KeyPadSheet::finish()
{
    hide();
    auto *edit = qobject_cast<QLineEdit *>(m_field);
    if (!edit)
        return;
    QWidget *viewport = edit->parentWidget();
    if (auto *list = qobject_cast<QAbstractItemView *>(viewport ? viewport->parentWidget() : nullptr))
        list->setFocus(); // this ends the editing of the cell
    else
        CEditEx::finishTyping(edit);
}

QRect KeyPadSheet::placeInWindow() const
{
    const Theme &theme = Theme::current();
    const QSize window = parentWidget()->size();
    const bool hasLetters = m_keys->showsLetters();
    const bool isAcross = hasLetters && theme.screen() == Theme::Landscape;
    const int keys = isAcross ? lowLetterRows * (theme.rowHeight() + 4)
        : hasLetters          ? letterRows * (theme.rowHeight() - 4)
                              : numberRows * numberKey;
    // Leaves the bottom buttons free where there is room, since the next tap is mostly on one of them.
    const bool leavesBars = !hasLetters || isAcross;
    const int header = leavesBars ? theme.headerHeight() : 0;
    const int buttons = leavesBars ? theme.rowHeight() + 2 * Theme::gap : 0;
    const int room = window.height() - header - buttons;
    const int tall = qMin(room, keys + theme.rowHeight() + 2 * Theme::gap) / 4 * 4;
    const bool isFullWidth = theme.screen() == Theme::Portrait || isAcross;
    const int wide = isFullWidth ? window.width() : qMax(window.width() / 2, 440);
    const bool isFieldRight
        = m_field && m_field->mapTo(parentWidget(), m_field->rect().center()).x() > window.width() / 2;
    // An open key pad stays on its side of the window, so that the keys remain under the finger from field to field.
    const bool isLeft = m_isAtSide && !isHidden() ? x() == 0 : isFieldRight;
    return {isLeft ? 0 : window.width() - wide, window.height() - buttons - tall, wide, tall};
}

void KeyPadSheet::arrange()
{
    if (m_field && hasKeysOfItsOwn(m_field)) // the page has got a key pad of its own since the screen was rotated
        return hide();
    const QRect place = placeInWindow();
    if (place != geometry() && !isHidden())
        tapguard::startForTaps();
    setGeometry(place);
    m_isAtSide = place.width() < parentWidget()->width();
    constexpr int gap = Theme::gap;
    constexpr int button = 64;
    const bool isTight = height() == parentWidget()->height();
    const int edge = isTight ? gap / 2 : gap;
    const int head = isTight ? Theme::smallestTarget : Theme::current().rowHeight();
    const bool hasSwitch = !m_keys->showsLetters(); // the page of letters has its own keys for both
    m_switch->setText(CLoadStr(text::KeyCapitals));
    m_switch->setVisible(hasSwitch);
    m_calculator->setVisible(hasSwitch);
    m_done->setGeometry(width() - gap - button, edge, button, head);
    m_switch->setGeometry(m_done->geometry().translated(-button - gap, 0));
    m_calculator->setGeometry(m_switch->x() - gap - Theme::smallestTarget, edge, Theme::smallestTarget, head);
    m_line->setGeometry(gap, edge, (hasSwitch ? m_calculator : m_done)->x() - 2 * gap, head);
    const int top = head + 2 * edge;
    // Leaves a gap above the page's buttons: a finger that misses the lowest keys must not store or cancel a half-typed
    // entry.
    const bool standsOnButtons = place.bottom() + 1 < parentWidget()->height();
    const int bottom = standsOnButtons ? 3 * gap : edge;
    m_keys->setGeometry(gap, top, width() - 2 * gap, height() - top - bottom);
}

void KeyPadSheet::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(QPen(Theme::current().colour(Tone::Line), 2));
    painter.setBrush(Theme::current().colour(Tone::Ground));
    painter.drawRect(rect().adjusted(1, 1, -1, -1));
}

void KeyPadSheet::mousePressEvent(QMouseEvent *event) { event->accept(); }

void KeyPadSheet::showEvent(QShowEvent *)
{
    tapguard::startForTaps();
    qApp->installEventFilter(this);
}

void KeyPadSheet::hideEvent(QHideEvent *)
{
    tapguard::startForTaps();
    qApp->removeEventFilter(this);
}

bool KeyPadSheet::eventFilter(QObject *watched, QEvent *event)
{
    const bool isRealKey = event->type() == QEvent::KeyPress && event->spontaneous()
        && !KitServices::current().FindShortcut(KeyId::KeyPad, static_cast<QKeyEvent *>(event)->key());
    const bool hasFieldGone = watched == m_field && event->type() == QEvent::Hide;
    if (isRealKey || hasFieldGone)
        hide();
    else if (watched == parentWidget() && event->type() == QEvent::Resize)
        QMetaObject::invokeMethod(this, &KeyPadSheet::arrange, Qt::QueuedConnection);
    return false;
}
