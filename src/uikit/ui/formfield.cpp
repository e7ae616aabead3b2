#include "formfield.h"

#include "btn.h"
#include "comboex.h"
#include "editex.h"
#include "staticex.h"
#include "text_uikit.h"

#include <QMouseEvent>
#include <QPainter>

FormField::FormField(const QString &label, QWidget *editor, const QString &unit, QWidget *parent)
    : QWidget(parent), m_label(new CStaticEx(label, 18, 400, Tone::Soft, this)), m_editor(editor),
      m_unit(new CStaticEx(unit, 18, 400, Tone::Soft, this))
{
    editor->setParent(this);
    editor->installEventFilter(this);
    editor->setAccessibleName(label);
    m_label->setWordWrap(true);
    m_label->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_unit->setAttribute(Qt::WA_TransparentForMouseEvents);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);

    if (auto *edit = qobject_cast<CEditEx *>(editor)) {
        edit->setProperty("bare", true);
        edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        edit->setUnit(unit);
        connect(edit, &QLineEdit::textChanged, this, [this] { setError(false); arrange(); });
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
        connect(combo, &QComboBox::currentIndexChanged, this, [this] { setError(false); });
    }
    connect(&Theme::current(), &Theme::changed, this, [this] { updateGeometry(); arrange(); update(); });
}

FormField *FormField::of(const QWidget *editor)
{
    return editor ? qobject_cast<FormField *>(editor->parentWidget()) : nullptr;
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

QSize FormField::sizeHint() const { return {224, Theme::current().rowHeight()}; }
QSize FormField::minimumSizeHint() const { return {120, Theme::current().rowHeight()}; }

void FormField::arrange()
{
    constexpr int margin = 16;
    const int top = 4;
    const int tall = height() - 8;
    int right = width() - margin;
    if (m_fetch) {
        m_fetch->setGeometry(width() - 52, (height() - 48) / 2, 48, 48);
        right = width() - 56;
    }
    const int unit = m_unit->text().isEmpty() ? 0 : m_unit->GetTextExtent().width();
    m_unit->setGeometry(right - unit, top, unit, tall);
    if (unit)
        right -= unit + 8;

    // The label yields to the value and takes a second line if it must.
    const int room = right - margin;
    int value = 72;
    if (const auto *edit = qobject_cast<const QLineEdit *>(m_editor))
        value = qMax(value, QFontMetrics(edit->font()).horizontalAdvance(edit->displayText()) + 12);
    else if (const auto *combo = qobject_cast<const QComboBox *>(m_editor))
        value = qMax(value, QFontMetrics(Theme::current().font(20, 500)).horizontalAdvance(combo->currentText()) + 48);
    const int natural = m_label->GetTextExtent().width() + 2;
    const int label = m_label->text().isEmpty() ? 0 : qMin(natural, qMax(room - value - 8, room * 2 / 5));
    m_label->setGeometry(margin, top, label, tall);
    const int left = margin + (label ? label + 8 : 0);
    // The edit keeps 2 pixels free at its ends.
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
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), Theme::radius - inset, Theme::radius - inset);
}

void FormField::mousePressEvent(QMouseEvent *event)
{
    event->accept();
    if (!m_editor->isEnabled())
        return;
    m_editor->setFocus(Qt::MouseFocusReason);
    if (auto *edit = qobject_cast<QLineEdit *>(m_editor))
        edit->selectAll();
    else if (auto *combo = qobject_cast<QComboBox *>(m_editor))
        combo->showPopup();
}

bool FormField::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::EnabledChange:
    case QEvent::ReadOnlyChange: update(); break;
    case QEvent::FontChange: arrange(); break;
    default: break;
    }
    return QWidget::eventFilter(watched, event);
}
