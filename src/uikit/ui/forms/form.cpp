#include "uikit/ui/forms/form.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/forms/formlayout.h"

namespace {

/// Gives the focus to the first field below a button that chooses between ways of entry: the surveyor types there next.
void focusFieldBelow(const QWidget &form, const CBtn &chosen)
{
    const auto heightOf = [&form](const QWidget &piece) { return piece.mapTo(&form, QPoint()).y(); };
    for (QWidget *next = chosen.nextInFocusChain(); next != &chosen; next = next->nextInFocusChain()) {
        const auto *edit = qobject_cast<const CEditEx *>(next);
        if (edit && form.isAncestorOf(edit) && edit->isVisible() && edit->isEnabled() && !edit->isReadOnly()
            && heightOf(*edit) > heightOf(chosen))
            return next->setFocus(Qt::TabFocusReason);
    }
}

} // namespace

CForm::CForm(QWidget *parent) : TouchScroll(parent)
{
    auto *page = new QWidget;
    m_layout = new FormLayout(page);
    setPage(page);
}

QSize CForm::sizeHint() const { return m_layout->sizeHint(); }
int CForm::heightForWidth(int width) const { return m_layout->heightForWidth(width); }

void CForm::fitHeight()
{
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

template <class Editor> Editor *CForm::addField(Editor *editor, const QString &label, const QString &unit)
{
    m_layout->add(new FormField(label, editor, unit, widget()), true);
    return editor;
}

CEditEx *CForm::addText(const QString &label, const QString &value)
{
    auto *edit = new CEditEx;
    edit->Init(CEditEx::FromKeyPad);
    edit->setText(value);
    return addField(edit, label);
}

CEditEx *CForm::addNumber(const QString &label, const QString &value, const QString &unit, int modes)
{
    auto *edit = new CEditEx;
    edit->Init(CEditEx::FromKeyPad | modes);
    edit->setTyping(CEditEx::Numbers);
    edit->setText(value);
    return addField(edit, label, unit);
}

CEditEx *CForm::addPassword(const QString &label)
{
    CEditEx *edit = addText(label);
    edit->SetPassword(true);
    return edit;
}

CComboEx *CForm::addCombo(const QString &label, const QStringList &items, int selected)
{
    auto *combo = new CComboEx;
    for (int i = 0; i < items.size(); ++i)
        combo->AddItem(items[i], i);
    combo->setCurrentIndex(qMin(selected, int(items.size()) - 1));
    return addField(combo, label);
}

SwitchBtn *CForm::addSwitch(const QString &label, bool isOn)
{
    auto *button = new SwitchBtn(label, isOn, widget());
    m_layout->add(button, true);
    return button;
}

ValueCard *CForm::addValues(const QVector<ValueCard::Row> &rows)
{
    auto *card = new ValueCard(rows, widget());
    m_layout->add(card, false);
    return card;
}

QList<CBtn *> CForm::addButtons(const QList<std::pair<QString, QString>> &buttons)
{
    auto *row = new ButtonGrid(int(buttons.size()));
    QList<CBtn *> made;
    for (const auto &[caption, icon] : buttons) {
        CBtn *button = row->add(caption, icon);
        made.append(button);
        button->setFocusPolicy(Qt::StrongFocus);
        // Queued, because the choice may show other fields first.
        connect(
            button, &CBtn::clicked, this,
            [this, button] {
                if (button->isCheckable() && button->hasFocus())
                    focusFieldBelow(*this, *button);
            },
            Qt::QueuedConnection);
    }
    m_layout->add(row, false);
    return made;
}

QLabel *CForm::addHeading(const QString &text)
{
    auto *label = new CStaticEx(text, 18, 700, Tone::Text, widget());
    label->setWordWrap(true);
    label->setContentsMargins(8, 8, 8, 0);
    m_layout->add(label, false);
    return label;
}

QLabel *CForm::addNote(const QString &text)
{
    auto *label = new CStaticEx(text, 16, 400, Tone::Soft, widget());
    label->setWordWrap(true);
    label->setContentsMargins(8, 0, 8, 0);
    m_layout->add(label, false);
    return label;
}

void CForm::addWidget(QWidget *widget, bool isHalf)
{
    widget->setParent(this->widget());
    m_layout->add(widget, isHalf);
}

QWidget *CForm::blockOf(QWidget *piece)
{
    QWidget *field = FormField::of(piece);
    return field ? field : piece;
}

void CForm::setShown(QWidget *piece, bool isShown) { blockOf(piece)->setVisible(isShown); }

void CForm::refuse(QWidget *editor)
{
    if (FormField *field = FormField::of(editor))
        field->setError(true);
    editor->setFocus(Qt::OtherFocusReason);
    if (auto *edit = qobject_cast<QLineEdit *>(editor))
        edit->selectAll();
    ensureWidgetVisible(blockOf(editor), 0, Theme::gap);
}
