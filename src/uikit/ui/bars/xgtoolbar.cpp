#include "uikit/ui/bars/xgtoolbar.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>

static constexpr int plainHeight = 56;
static constexpr int tightWidth = 96; // in pixels, for a widget with a share of the width, such as a captioned button
static constexpr int tightFieldWidth = 112;
static constexpr int spareBesideCaption = 16; // pixels that a captioned button can lose beside its caption

// Returns the height of a widget in the bar. Stacked fields, and buttons with an icon above their caption, need more
// than others.
static int heightOf(const QWidget *piece)
{
    if (const auto *field = qobject_cast<const FormField *>(piece); field && field->isStacked())
        return Theme::current().rowHeight();
    const auto *button = qobject_cast<const CBtn *>(piece);
    return button && !button->text().isEmpty() && !button->iconName().isEmpty() ? Theme::current().rowHeight()
                                                                                : plainHeight;
}

static bool isSmallButton(const QWidget *piece)
{
    const auto *button = qobject_cast<const CBtn *>(piece);
    return button && button->text().isEmpty();
}

static bool isCaptionedButton(const QWidget *piece)
{
    return qobject_cast<const CBtn *>(piece) && !isSmallButton(piece);
}

CXGToolbar::CXGToolbar(QWidget *parent) : QWidget(parent)
{
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    connect(&Theme::current(), &Theme::changed, this, [this] {
        ApplyScaling();
        updateGeometry();
        place(width(), true);
        update();
    });
}

void CXGToolbar::add(QWidget *piece, int share)
{
    if (const auto *button = qobject_cast<CBtn *>(piece)) {
        piece->setFocusPolicy(Qt::TabFocus); // a tap does not move the focus here, so that Enter still measures
        if (!m_keysActive) // the same after a key has pressed the button
            connect(button, &CBtn::clicked, this, [this] { window()->setFocus(); });
    }
    piece->setParent(this);
    piece->show();
    m_pieces.append({piece, share, m_breaksNext});
    m_breaksNext = false;
    updateGeometry();
    place(width(), true);
}

void CXGToolbar::addRow(QLabel *text)
{
    text->setWordWrap(true);
    add(text, 1);
    m_pieces.last().isRow = true;
}

void CXGToolbar::breakRow() { m_breaksNext = true; }

CBtn *CXGToolbar::addButton(const QString &caption, const QString &icon, int command)
{
    auto *button = new CBtn(caption, icon);
    button->setIconAbove(!caption.isEmpty() && !icon.isEmpty());
    add(button, caption.isEmpty() ? 0 : 1);
    connect(button, &CBtn::clicked, this, [this, command] { emit commandGiven(command); });
    return button;
}

CEditEx *CXGToolbar::addEdit(const QString &label, const QString &value, const QString &unit, int modes)
{
    auto *edit = new CEditEx;
    edit->Init(CEditEx::FromKeyPad | modes, this);
    edit->setText(value);
    add(new FormField(label, edit, unit), 2);
    return edit;
}

CComboEx *CXGToolbar::addCombo(const QString &label, const QStringList &items)
{
    auto *combo = new CComboEx;
    for (int i = 0; i < items.size(); ++i)
        combo->AddItem(items[i], i);
    add(new FormField(label, combo), 3);
    return combo;
}

void CXGToolbar::setDefaultControl(QWidget *control, int command)
{
    m_defaultControl = control;
    m_defaultCommand = command;
}

int CXGToolbar::widthOf(const Piece &piece) const
{
    if (piece.isRow)
        return 0;
    const auto *field = qobject_cast<const FormField *>(piece.widget);
    if (m_isTightOnLowScreen && Theme::current().screen() == Theme::Landscape)
        return field ? tightFieldWidth : piece.share > 0 ? tightWidth : Theme::smallestTarget;
    if (field)
        return field->isStacked() ? field->stackedWidth() : 168;
    const int hint = piece.widget->sizeHint().width();
    return isSmallButton(piece.widget) ? plainHeight : qMax(hint, piece.widget->minimumSizeHint().width());
}

int CXGToolbar::widthOf(const Row &row) const
{
    int width = 0;
    for (const Piece &piece : row)
        width += widthOf(piece) + Theme::gap;
    return width;
}

QList<CXGToolbar::Row> CXGToolbar::wrap(int room) const
{
    Row shown;
    bool beginsRow = false; // a row break before a hidden widget applies to the next visible one
    for (Piece piece : m_pieces) {
        beginsRow = beginsRow || piece.beginsRow;
        if (!piece.widget || piece.widget->isHidden())
            continue;
        piece.beginsRow = std::exchange(beginsRow, false);
        shown.append(piece);
    }
    const bool isNarrow = Theme::current().screen() == Theme::Portrait || widthOf(shown) > room;
    QList<Row> rows;
    for (const Piece &piece : std::as_const(shown)) {
        if (rows.isEmpty() || widthOf(rows.last()) + widthOf(piece) + Theme::gap > room || (isNarrow && piece.beginsRow)
            || piece.isRow || rows.last().last().isRow)
            rows.append(Row());
        rows.last().append(piece);
    }
    keepButtonsTogether(rows, room);
    return rows;
}

// Keeps the buttons at the end of a bar together in its last row, with the action first and the button that closes the
// bar last. For this the buttons move closer together, or leave the row of the fields. If one row is too short for
// them, a single small button in the last row takes its neighbour along, and the buttons are spread evenly over both
// rows.
void CXGToolbar::keepButtonsTogether(QList<Row> &rows, int room) const
{
    const auto isCaptioned = [](const Piece &piece) { return isCaptionedButton(piece.widget); };
    const auto isButton = [](const Piece &piece) { return bool(qobject_cast<const CBtn *>(piece.widget)); };
    if (rows.size() < 2 || rows.last().first().beginsRow || !std::ranges::all_of(rows.last(), isButton))
        return;
    Row &before = rows[rows.size() - 2], &last = rows.last();
    if (!isButton(before.last()))
        return;
    const Row both = before + last;
    if (last.size() == 1 && widthOf(both) - spareBesideCaption * std::ranges::count_if(both, isCaptioned) <= room) {
        before = both;
        rows.removeLast();
        return;
    }
    const auto first = std::find_if_not(before.rbegin(), before.rend(), isCaptioned).base() - before.begin();
    if (first > 0 && widthOf(both.mid(first)) <= room) {
        last = both.mid(first);
        before = both.first(first);
    } else if (last.size() == 1 && isSmallButton(last.first().widget) && before.size() > 1) {
        last.prepend(before.takeLast());
    }
    while (std::ranges::all_of(before, isButton) && before.size() > last.size() + 1
        && widthOf(last) + widthOf(before.last()) <= room)
        last.prepend(before.takeLast());
}

int CXGToolbar::place(int width, bool moves) const
{
    constexpr int gap = Theme::gap;
    const int room = width - gap;
    const QList<Row> rows = wrap(room);
    int y = gap;
    for (const Row &row : rows) {
        int spare = room - widthOf(row);
        // If the row is too wide, only the captioned buttons get narrower, since a field would cut its value.
        const auto shareOf = [isTight = spare < 0](const Piece &piece) {
            return isTight ? int(isCaptionedButton(piece.widget)) : piece.share;
        };
        int shares = 0;
        int rowHeight = plainHeight;
        for (const Piece &piece : row) {
            shares += shareOf(piece);
            rowHeight = qMax(rowHeight, heightOf(piece.widget));
        }
        if (const QWidget *text = row.first().widget; row.first().isRow) // rounded up to a multiple of 4 pixels
            rowHeight = (qMax(text->heightForWidth(spare), text->fontMetrics().height()) + 3) / 4 * 4;
        int x = gap;
        for (const Piece &piece : row) {
            const int share = shareOf(piece);
            const int extra = share ? qMax(spare * share / shares, Theme::smallestTarget - widthOf(piece)) : 0;
            spare -= extra;
            shares -= share;
            const int pieceWidth = qMin(widthOf(piece) + extra, width - gap - x);
            if (moves)
                piece.widget->setGeometry(x, y, pieceWidth, rowHeight);
            x += pieceWidth + gap;
        }
        y += rowHeight + gap;
    }
    return rows.isEmpty() ? 0 : y;
}

QSize CXGToolbar::sizeHint() const { return {480, place(width() > 0 ? width() : 480, false)}; }
QSize CXGToolbar::minimumSizeHint() const { return {0, place(width() > 0 ? width() : 480, false)}; }

void CXGToolbar::resizeEvent(QResizeEvent *)
{
    const int needed = place(width(), true);
    if (needed != height())
        updateGeometry(); // the new width may need more or fewer rows
}

void CXGToolbar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::current().colour(Tone::Surface));
    painter.fillRect(0, 0, width(), 1, Theme::current().colour(Tone::Divider));
}

bool CXGToolbar::event(QEvent *event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Hide)
        tapguard::startForTaps();
    if (event->type() == QEvent::LayoutRequest) {
        updateGeometry();
        place(width(), true);
    }
    return QWidget::event(event);
}

bool CXGToolbar::escape()
{
    if (m_keysActive)
        emit commandGiven(m_escapeCommand);
    return m_keysActive;
}

void CXGToolbar::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && !m_keysActive && qobject_cast<QLineEdit *>(QApplication::focusWidget())) {
        window()->setFocus(); // Enter only ends the entry; the next Enter goes to the map
        return;
    }
    if (!m_keysActive || (!isEnter && event->key() != Qt::Key_Escape)) {
        QWidget::keyPressEvent(event);
        return;
    }
    event->accept();
    if (!isEnter)
        escape();
    else if (m_defaultControl && m_defaultControl->hasFocus())
        emit commandGiven(m_defaultCommand);
    else if (m_enterMovesOn)
        moveOn();
}

void CXGToolbar::keyReleaseEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    event->setAccepted(m_keysActive && isEnter);
}

/// Moves the focus from field to field, on to the filled button, and back to the first field. Other buttons are reached
/// with Tab.
void CXGToolbar::moveOn()
{
    QList<QWidget *> stops;
    for (const Piece &piece : std::as_const(m_pieces)) {
        if (!piece.widget)
            continue;
        const auto *field = qobject_cast<const FormField *>(piece.widget);
        QWidget *stop = field ? field->editor() : piece.widget.data();
        const auto *button = qobject_cast<const CBtn *>(stop);
        const bool isAside = button && button->role() != CBtn::Primary;
        if (!isAside && stop->isVisibleTo(this) && stop->isEnabled() && (stop->focusPolicy() & Qt::TabFocus))
            stops.append(stop);
    }
    if (!stops.isEmpty())
        stops[(stops.indexOf(QApplication::focusWidget()) + 1) % stops.size()]->setFocus(Qt::TabFocusReason);
}
