#include "uikit/ui/forms/formfield.h"

#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"

#include <QAbstractItemModel>
#include <QMouseEvent>
#include <QPainter>

static constexpr int margin = 16;
static constexpr int stackedDrop = 20; // pixels by which a value stands below its label

/// Paints a text that is too long for its field without its middle, since its end alone could be read as another
/// point's name. Returns false, and paints nothing, if the text fits.
static bool paintShortened(QLineEdit &edit)
{
    const QRect room = edit.rect().marginsRemoved(edit.textMargins()).adjusted(2, 0, -2, 0);
    const QFontMetrics metrics(edit.font());
    if (metrics.horizontalAdvance(edit.displayText()) <= room.width())
        return false;
    QPainter painter(&edit);
    painter.setFont(edit.font());
    painter.setPen(Theme::current().colour(edit.isEnabled() ? Tone::Text : Tone::Soft));
    painter.drawText(
        room, int(edit.alignment()), metrics.elidedText(edit.displayText(), Qt::ElideMiddle, room.width()));
    return true;
}

FormField::FormField(const QString &label, QWidget *editor, const QString &unit, QWidget *parent)
    : QWidget(parent),
      m_label(new CStaticEx(label, 18, 400, Tone::Soft, this)),
      m_editor(editor),
      m_unit(new CStaticEx(unit, 18, 400, Tone::Soft, this))
{
    editor->setParent(this);
    editor->installEventFilter(this);
    editor->setAccessibleName(label);
    m_label->setWordWrap(true);
    m_label->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_unit->setAttribute(Qt::WA_TransparentForMouseEvents);
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);

    if (auto *edit = qobject_cast<CEditEx *>(editor)) {
        edit->setProperty("bare", true);
        edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        edit->setUnit(unit);
        connect(edit, &QLineEdit::textChanged, this, [this] {
            setError(false);
            arrange();
            // A long value that the program sets may need a higher field. While the surveyor types, the height stays
            // the same.
            const int row = Theme::current().rowHeight();
            if (!m_isStacked && !m_editor->hasFocus() && height() <= row && heightForWidth(width()) > row)
                updateGeometry();
        });
        if (edit->modes() & ~(CEditEx::FromKeyPad | CEditEx::FromKeyPadOnLeft)) {
            m_fetch = new CBtn({}, QStringLiteral("list-ul"), this);
            m_fetch->setRole(CBtn::Flat);
            m_fetch->setFocusPolicy(Qt::TabFocus);
            m_fetch->setAccessibleName(CLoadStr(text::FetchValue));
            m_fetch->setTip(m_fetch->accessibleName());
            connect(m_fetch, &CBtn::clicked, edit, &CEditEx::chooseSource);
        }
    } else if (auto *combo = qobject_cast<CComboEx *>(editor)) {
        combo->setBare(true);
        const auto measureAgain = [this] {
            m_widestChoice = -1;
            updateGeometry();
        };
        connect(combo->model(), &QAbstractItemModel::rowsInserted, this, measureAgain);
        connect(combo->model(), &QAbstractItemModel::rowsRemoved, this, measureAgain);
        connect(combo->model(), &QAbstractItemModel::modelReset, this, measureAgain);
        connect(combo, &QComboBox::currentIndexChanged, this, [this] { setError(false); });
    }
    connect(&Theme::current(), &Theme::changed, this, [this] {
        m_widestChoice = -1;
        updateGeometry();
        arrange();
        update();
    });
}

FormField *FormField::of(const QWidget *editor)
{
    return editor ? qobject_cast<FormField *>(editor->parentWidget()) : nullptr;
}

bool FormField::isFetchButton(const QWidget *widget)
{
    const auto *field = qobject_cast<const FormField *>(widget->parentWidget());
    return field && field->m_fetch == widget;
}

void FormField::setLabel(const QString &label)
{
    m_label->setText(label);
    m_editor->setAccessibleName(label);
    arrange();
}

void FormField::setUnit(const QString &unit)
{
    m_unit->setText(unit);
    if (auto *edit = qobject_cast<CEditEx *>(m_editor))
        edit->setUnit(unit);
    arrange();
}

void FormField::setError(bool isWrong)
{
    if (isWrong == m_hasError)
        return;
    m_hasError = isWrong;
    update();
}

// Measures all items, so that the field keeps its size when another one is chosen.
int FormField::widestChoice(const QComboBox &combo) const
{
    if (m_widestChoice >= 0)
        return m_widestChoice;
    const QFontMetrics metrics(Theme::current().font(20, 500));
    m_widestChoice = 0;
    for (int i = 0; i < combo.count(); ++i)
        m_widestChoice = qMax(m_widestChoice, metrics.horizontalAdvance(combo.itemText(i)));
    return m_widestChoice;
}

int FormField::valueWidth() const
{
    int value = 72;
    if (const auto *edit = qobject_cast<const QLineEdit *>(m_editor))
        value = qMax(value, QFontMetrics(Theme::current().font(20, 500)).horizontalAdvance(edit->displayText()) + 12);
    else if (const auto *combo = qobject_cast<const QComboBox *>(m_editor))
        value = qMax(value, widestChoice(*combo) + 48);
    return value;
}

// Returns the size at which everything fits into one line. A form gives the whole row to a field that needs more than
// half of it.
QSize FormField::sizeHint() const
{
    const int unit = m_unit->text().isEmpty() ? 0 : m_unit->GetTextExtent().width() + 8;
    const int label = m_label->GetTextExtent().width() + 12;
    return {16 + label + valueWidth() + unit + (m_fetch ? 56 : 16), Theme::current().rowHeight()};
}

QSize FormField::minimumSizeHint() const { return {120, Theme::current().rowHeight()}; }

int FormField::sharedWidth(int width) const
{
    const int unit = m_unit->text().isEmpty() ? 0 : m_unit->GetTextExtent().width() + 8;
    return width - margin - (m_fetch ? 56 : margin) - unit;
}

// Returns the width of the label beside the value, 0 if there is no room for it. The value comes first; the label may
// take a second line.
int FormField::labelWidth(int width) const
{
    if (m_label->text().isEmpty())
        return 0;
    const int shared = sharedWidth(width);
    constexpr int roomForBoth = 96; // with less room, only the value is shown
    if (shared < roomForBoth)
        return 0;
    return qMin(m_label->GetTextExtent().width() + 4, qMax(shared - valueWidth() - 8, shared * 2 / 5));
}

// Returns whether the label must stand above the value, because even two lines of it do not fit beside the value.
bool FormField::isLabelAbove(int width) const
{
    const int label = labelWidth(width);
    const QRect needed
        = m_label->fontMetrics().boundingRect(QRect(0, 0, label, 4096), Qt::TextWordWrap, m_label->text());
    const bool fits = needed.width() <= label && needed.height() <= Theme::current().rowHeight() - 8;
    return label > 0 && (!fits || label + 8 + valueWidth() > sharedWidth(width) + 8);
}

int FormField::heightForWidth(int width) const
{
    const int tall = Theme::current().rowHeight();
    return isLabelAbove(width) ? tall + (m_label->heightForWidth(width - 2 * margin) + 3) / 4 * 4 : tall;
}

void FormField::setStacked()
{
    m_isStacked = true;
    m_label->SetFontHeight(16);
    m_label->setWordWrap(false);
    if (auto *edit = qobject_cast<QLineEdit *>(m_editor))
        edit->setTextMargins(0, stackedDrop, 0, 0);
    else
        m_editor->setContentsMargins(0, stackedDrop, 0, 0);
    arrange();
}

int FormField::stackedWidth() const
{
    const auto *edit = qobject_cast<const CEditEx *>(m_editor);
    const QString longest = edit && edit->typing() == CEditEx::Numbers ? "300.0000gon" : "100000";
    const int value = edit ? QFontMetrics(Theme::current().font(20, 500)).horizontalAdvance(longest) + 8 : valueWidth();
    return margin + qMax(value, m_label->GetTextExtent().width()) + (m_fetch ? 56 : margin);
}

void FormField::arrangeStacked()
{
    const int right = margin + sharedWidth(width());
    const int tall = height() - 8;
    m_label->show();
    m_label->setGeometry(margin, 4, width() - margin - (m_fetch ? 52 : 8), m_label->GetTextExtent().height());
    m_editor->setGeometry(margin, 4, right - margin + (qobject_cast<QLineEdit *>(m_editor) ? 3 : 0), tall);
    m_unit->setGeometry(
        right + 8, 4 + stackedDrop, m_unit->text().isEmpty() ? 0 : m_unit->GetTextExtent().width(), tall - stackedDrop);
    if (m_fetch)
        m_fetch->setGeometry(width() - 52, 4 + (tall - 48) / 2, 48, 48);
}

void FormField::arrange()
{
    if (m_isStacked)
        return arrangeStacked();
    int top = 4;
    int left = margin;
    const int label = labelWidth(width());
    m_label->setVisible(label > 0 || height() > Theme::current().rowHeight());
    if (isLabelAbove(width()) && height() > Theme::current().rowHeight()) {
        const int labelHeight = height() - Theme::current().rowHeight();
        m_label->setGeometry(margin, 8, width() - 2 * margin, labelHeight);
        top = labelHeight + 4;
    } else {
        m_label->setGeometry(margin, top, label, height() - 8);
        left += label ? label + 8 : 0;
    }
    const int tall = height() - top - 4;
    const int unit = m_unit->text().isEmpty() ? 0 : m_unit->GetTextExtent().width();
    const int right = margin + sharedWidth(width());
    m_unit->setGeometry(right + 8, top, unit, tall);
    if (m_fetch)
        m_fetch->setGeometry(width() - 52, top + (tall - 48) / 2, 48, 48);
    // Makes up for the pixels that QLineEdit keeps free at its ends.
    const int slack = qobject_cast<QLineEdit *>(m_editor) ? 3 : 0;
    m_editor->setGeometry(left, top, right - left + slack, tall);
}

void FormField::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    const auto *edit = qobject_cast<const QLineEdit *>(m_editor);
    const bool isFixed = edit && edit->isReadOnly();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const bool hasFocus = m_editor->hasFocus();
    const bool isStrong = (hasFocus && !isFixed) || m_hasError;
    QPen edge(theme.colour(m_hasError ? Tone::Bad : isStrong ? Tone::Accent : Tone::Line), isStrong ? 3 : 2);
    if (!m_editor->isEnabled())
        edge.setStyle(Qt::DashLine);
    painter.setPen(isFixed && !isStrong ? QPen(Qt::NoPen) : edge);
    painter.setBrush(theme.colour(m_editor->isEnabled() ? Tone::Surface : Tone::Ground));
    const qreal inset = edge.widthF() / 2;
    painter.drawRoundedRect(
        QRectF(rect()).adjusted(inset, inset, -inset, -inset), Theme::radius - inset, Theme::radius - inset);
}

bool FormField::event(QEvent *event)
{
    // A new label or unit may need another height.
    if (event->type() == QEvent::LayoutRequest) {
        updateGeometry();
        arrange();
    }
    return QWidget::event(event);
}

void FormField::mousePressEvent(QMouseEvent *event)
{
    event->accept();
    m_pressedAt = event->globalPosition().toPoint();
}

// Opens the editor after a tap, but not after a drag that scrolled the form.
void FormField::mouseReleaseEvent(QMouseEvent *event)
{
    if (!m_editor->isEnabled() || (event->globalPosition().toPoint() - m_pressedAt).manhattanLength() > margin)
        return;
    m_editor->setFocus(Qt::MouseFocusReason);
    if (auto *edit = qobject_cast<CEditEx *>(m_editor))
        edit->takeTap();
    else if (auto *combo = qobject_cast<QComboBox *>(m_editor))
        combo->showPopup();
}

bool FormField::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::EnabledChange:
    case QEvent::ReadOnlyChange:
        update();
        break;
    case QEvent::FontChange:
        arrange();
        break;
    case QEvent::Paint:
        if (auto *edit = qobject_cast<QLineEdit *>(m_editor); edit && (!edit->hasFocus() || edit->isReadOnly()))
            return paintShortened(*edit);
        break;
    default:
        break;
    }
    return QWidget::eventFilter(watched, event);
}
