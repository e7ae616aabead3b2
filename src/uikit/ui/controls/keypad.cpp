#include "uikit/ui/controls/keypad.h"

#include "text_uikit.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/dialogs/focusstops.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QStackedLayout>

#include <algorithm>
#include <array>
#include <string_view>

namespace {

struct Cell {
    int column;
    int row;
};

constexpr std::string_view normal = "ABCDEFGHIJKLMNOPQRSTUVWXYZ1234567890.,-+/ *#?='\"";
constexpr std::string_view shifted = "abcdefghijklmnopqrstuvwxyz![]$()&%^@><_;\\ {}|:~`";

struct Span {
    Cell at;
    int columns;
};

/// The grids of keys, chosen by the proportions of the available area. Low is for low screens, with the letters in
/// lines on the left, the digits on the right and the signs mostly below.
enum Shape { Wide, Tall, Low };
constexpr Cell gridOf[] = {{8, 8}, {5, 12}, {13, 5}};

/// The keys in the rows of each grid. A repeated blank is one wide key. Cells without a key hold the owner's widgets.
constexpr std::array<std::string_view, 12> rowsOf[]
    = {{"", "ABCDE789", "FGHIJ456", "KLMNO123", "PQRST0.,", "UVWXY-+/", "Z *#?='\""},
        {"", "ABCDE", "FGHIJ", "KLMNO", "PQRST", "UVWXY", "Z ", "789-+", "456/=", "123*#", "0.,?'", "____\""},
        {"ABCDEFGHI789", "JKLMNOPQR456+", "STUVWXYZ'123-", "*#?=\"    0.,/"}};

Span cellOf(char key, Shape shape)
{
    int row = 0;
    while (rowsOf[shape][row].find(key) == std::string_view::npos)
        ++row;
    const std::string_view keys = rowsOf[shape][row];
    return {{int(keys.find(key)), row}, int(std::ranges::count(keys, key))};
}

Span cellsOf(CharacterKeys::Place place, Shape shape)
{
    const bool isWide = shape == Wide;
    if (shape == Low) {
        constexpr Span low[] = {{{0, 4}, 3}, {{12, 0}, 1}, {{3, 4}, 2}, {{5, 4}, 3}, {{8, 4}, 2}, {{10, 4}, 3}};
        return low[place];
    }
    switch (place) {
    case CharacterKeys::Line:
        return {{0, 0}, 5};
    case CharacterKeys::Backspace:
        return isWide ? Span{{5, 0}, 1} : Span{{2, 6}, 1};
    case CharacterKeys::Shift:
        return isWide ? Span{{6, 0}, 2} : Span{{3, 6}, 2};
    case CharacterKeys::Accept:
        return isWide ? Span{{0, 7}, 3} : Span{{0, 11}, 2};
    case CharacterKeys::Calculator:
        return isWide ? Span{{3, 7}, 2} : Span{{2, 11}, 1};
    case CharacterKeys::Leave:
        return isWide ? Span{{5, 7}, 3} : Span{{3, 11}, 1};
    }
    return {{0, 0}, 1};
}

QString caption(char character)
{
    return character == ' ' ? CLoadStr(text::KeySpace) : QString(QLatin1Char(character));
}

CBtn *makeKey(const QString &caption, const QString &icon, QWidget *parent)
{
    auto *key = new CBtn(caption, icon, parent);
    key->setRole(CBtn::Key);
    key->setFocusPolicy(Qt::NoFocus); // typing leaves the focus in the field
    // Only Backspace repeats, since a slow finger must not type a digit twice.
    key->setAutoRepeat(icon == QLatin1String("backspace"));
    return key;
}

CBtn *calculatorKey(QWidget *parent)
{
    CBtn *key = makeKey({}, QStringLiteral("calculator"), parent);
    key->setAccessibleName(CLoadStr(text::CalculatorShort));
    return key;
}

/// Returns what the unit key types after a value in `unit`; empty for units that cannot be typed.
QString typedUnit(const QString &unit)
{
    if (unit.startsWith(QLatin1String("ft"))) // the sign means the project's foot, international or US survey
        return QStringLiteral("'");
    return unit == QLatin1String("m") || unit == QLatin1String("mm") ? unit : QString();
}

/// Returns the next field below `field` on its page or in its bar that can be typed into; nullptr if there is none.
QWidget *fieldAfter(QWidget *field)
{
    QWidget *around = field;
    while (around && !qobject_cast<CXGDialog *>(around) && !qobject_cast<CXGToolbar *>(around))
        around = around->parentWidget();
    const QList<QWidget *> stops = around ? focusStopsIn(*around) : QList<QWidget *>();
    const qsizetype at = stops.indexOf(field);
    const auto next = std::find_if(stops.begin() + (at + 1), stops.end(), KeyPadPanel::canTypeInto);
    return at < 0 || next == stops.end() ? nullptr : *next;
}

/// Returns whether the calculator is offered for `widget`. It is not for passwords, since the calculator shows its
/// values and keeps them in a file.
bool canCalculateFor(const QWidget *widget)
{
    const auto *field = qobject_cast<const QLineEdit *>(widget);
    return field && field->echoMode() == QLineEdit::Normal
        && (KitServices::current().GetInputSources() & CEditEx::FromCalculator);
}

} // namespace

// ---- CharacterKeys

CharacterKeys::CharacterKeys(QWidget *parent) : QWidget(parent)
{
    for (std::size_t i = 0; i < normal.size(); ++i) {
        CBtn *button = makeKey(caption(normal[i]), {}, this);
        m_keys.append(button);
        connect(button, &CBtn::clicked, this,
            [this, i] { emit typed(QString(QLatin1Char(m_isShifted ? shifted[i] : normal[i]))); });
    }
}

void CharacterKeys::setPlace(Place place, QWidget *widget)
{
    widget->setParent(this);
    m_places.append({place, widget});
}

void CharacterKeys::setShifted(bool isShifted)
{
    m_isShifted = isShifted;
    for (int i = 0; i < m_keys.size(); ++i)
        m_keys[i]->setText(caption(isShifted ? shifted[i] : normal[i]));
    setDigitsOnly(m_digitsOnly);
}

void CharacterKeys::setDigitsOnly(bool digitsOnly)
{
    m_digitsOnly = digitsOnly;
    for (int i = 0; i < m_keys.size(); ++i) {
        const char character = m_isShifted ? shifted[i] : normal[i];
        m_keys[i]->setEnabled(!digitsOnly || (character >= '0' && character <= '9'));
    }
}

CBtn *CharacterKeys::key(QChar character) const { return m_keys.value(qsizetype(::normal.find(character.toLatin1()))); }

void CharacterKeys::resizeEvent(QResizeEvent *)
{
    const Shape shape = width() > height() * 11 / 5 ? Low : width() > height() * 3 / 4 ? Wide : Tall;
    const auto [columns, rows] = gridOf[shape];
    const int gap = height() >= rows * 56 - 8 ? 8 : 4;
    const int tall = qMin((height() + gap) / rows - gap, shape == Tall ? 72 : 96) / 4 * 4;
    const auto put = [&, columns = columns](QWidget *widget, Span span) {
        const int left = (width() + gap) * span.at.column / columns;
        const int right = (width() + gap) * (span.at.column + span.columns) / columns - gap;
        widget->setGeometry(left, span.at.row * (tall + gap), right - left, tall);
    };
    for (int i = 0; i < m_keys.size(); ++i)
        put(m_keys[i], cellOf(normal[i], shape));
    for (const auto &[place, widget] : std::as_const(m_places)) {
        if (widget)
            put(widget, cellsOf(place, shape));
    }
}

// ---- KeyPadPanel

KeyPadPanel::KeyPadPanel(const QWidget *scope, QWidget *parent, Place place)
    : QWidget(parent),
      m_scope(scope),
      m_place(place),
      m_pages(new QStackedLayout(this))
{
    m_pages->setContentsMargins(0, 0, 0, 0);
    m_pages->addWidget(makeNumbers());
    if (m_place == BesideForm) // an OverForm panel is told by its owner which field to follow
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { follow(now); });
    follow(QApplication::focusWidget());
}

QWidget *KeyPadPanel::makeNumbers()
{
    class Grid : public QWidget {
    protected:
        void resizeEvent(QResizeEvent *) override
        {
            const auto all = findChildren<CBtn *>(QString(), Qt::FindDirectChildrenOnly);
            const int rows = int(all.size() + 3) / 4;
            const int tall = ((height() + Theme::gap) / rows - Theme::gap) / 4 * 4;
            const int room = width() + Theme::gap;
            int i = 0;
            for (CBtn *key : all) {
                const int column = i % 4;
                const int left = room * column / 4;
                const int right = key == all.last() ? room : room * (column + 1) / 4;
                key->setGeometry(left, i / 4 * (tall + Theme::gap), right - left - Theme::gap, tall);
                ++i;
            }
        }
    };
    auto *grid = new Grid;
    for (const char *text : {"7", "8", "9", "<", "4", "5", "6", "+", "1", "2", "3", "-", "0", "."}) {
        const QString typed = QLatin1String(text);
        const bool isBackspace = typed == QLatin1String("<");
        CBtn *key = makeKey(isBackspace       ? QString()
                : typed == QLatin1String("-") ? QString(QChar(0x2212))
                                              : typed,
            isBackspace ? QStringLiteral("backspace") : QString(), grid);
        connect(key, &CBtn::clicked, this,
            [this, typed, isBackspace] { type(isBackspace ? Qt::Key_Backspace : 0, isBackspace ? QString() : typed); });
        if (isBackspace)
            key->setAccessibleName(CLoadStr(text::KeyBackspace));
    }
    m_unit = makeKey(CLoadStr(text::KeyCapitals), {}, grid);
    connect(m_unit, &CBtn::clicked, this, [this] {
        const QString unit = typedUnit(m_unit->text());
        unit.isEmpty() ? toggleLetters() : type(0, unit);
    });
    makeNextKey(grid);
    if (m_place == BesideForm)
        makeCalculatorKey(grid);
    return grid;
}

QWidget *KeyPadPanel::makeLetters()
{
    m_letters = new CharacterKeys;
    connect(m_letters, &CharacterKeys::typed, this, [this](const QString &text) { type(0, text); });
    CBtn *backspace = makeKey({}, QStringLiteral("backspace"), m_letters);
    backspace->setAccessibleName(CLoadStr(text::KeyBackspace));
    connect(backspace, &CBtn::clicked, this, [this] { type(Qt::Key_Backspace, {}); });
    CBtn *shift = makeKey({}, QStringLiteral("shift"), m_letters);
    shift->setCheckable(true);
    shift->setAccessibleName(CLoadStr(text::KeySmall));
    connect(shift, &CBtn::toggled, m_letters, &CharacterKeys::setShifted);
    CBtn *numbers = makeKey(QStringLiteral("123"), {}, m_letters);
    connect(numbers, &CBtn::clicked, this, &KeyPadPanel::toggleLetters);
    CBtn *empty = makeKey(CLoadStr(text::FetchNothing), {}, m_letters);
    connect(empty, &CBtn::clicked, this, [this] {
        if (m_target && QMetaObject::invokeMethod(m_target, "selectAll"))
            type(Qt::Key_Delete, {});
    });
    m_letters->setPlace(CharacterKeys::Line, empty);
    m_letters->setPlace(CharacterKeys::Backspace, backspace);
    m_letters->setPlace(CharacterKeys::Shift, shift);
    m_letters->setPlace(CharacterKeys::Accept, numbers);
    m_letters->setPlace(CharacterKeys::Calculator, makeCalculatorKey(m_letters));
    m_letters->setPlace(CharacterKeys::Leave, makeNextKey(m_letters));
    return m_letters;
}

CBtn *KeyPadPanel::makeNextKey(QWidget *parent)
{
    CBtn *key = makeKey(CLoadStr(text::KeyNext), {}, parent);
    key->setRole(CBtn::Tonal);
    key->setEnabled(m_place == BesideForm || fieldAfter(m_target));
    connect(key, &CBtn::clicked, this, &KeyPadPanel::focusNextField);
    m_nextKeys.append(key);
    return key;
}

/// Moves the focus to the next field. Over the form, it moves only to a field that can be typed into: otherwise the key
/// pad would close after the last field and leave the finger above the page's Cancel or Back button.
void KeyPadPanel::focusNextField()
{
    if (m_place == BesideForm)
        return type(Qt::Key_Return, {});
    QWidget *next = fieldAfter(m_target);
    if (!next)
        return;
    next->setFocus(Qt::TabFocusReason);
    for (QWidget *around = next; around; around = around->parentWidget())
        if (auto *form = qobject_cast<QScrollArea *>(around))
            form->ensureWidgetVisible(next, 0, Theme::gap);
}

CBtn *KeyPadPanel::makeCalculatorKey(QWidget *parent)
{
    CBtn *key = calculatorKey(parent);
    key->setEnabled(canCalculateFor(qobject_cast<CEditEx *>(m_target)));
    connect(key, &CBtn::clicked, this, &KeyPadPanel::calculate);
    m_calculatorKeys.append(key);
    return key;
}

void KeyPadPanel::calculate()
{
    if (auto *field = qobject_cast<CEditEx *>(m_target); canTypeInto(field))
        field->RunMode(CEditEx::FromCalculator);
}

bool KeyPadPanel::showsLetters() const { return m_pages->currentIndex() == 1; }

void KeyPadPanel::toggleLetters() { showPage(!showsLetters()); }

void KeyPadPanel::showPage(bool letters)
{
    if (letters && !m_letters)
        m_pages->addWidget(makeLetters());
    m_pages->setCurrentIndex(letters ? 1 : 0);
    emit pageChanged();
}

bool KeyPadPanel::canTypeInto(const QWidget *widget)
{
    const bool isField = qobject_cast<const QLineEdit *>(widget) || qobject_cast<const QPlainTextEdit *>(widget);
    return isField && widget->isEnabled() && !widget->property("readOnly").toBool();
}

void KeyPadPanel::follow(QWidget *focus)
{
    if (!canTypeInto(focus) || !m_scope->isAncestorOf(focus) || focus == m_target)
        return;
    m_target = focus;
    for (CBtn *key : std::as_const(m_calculatorKeys))
        key->setEnabled(canCalculateFor(qobject_cast<CEditEx *>(focus)));
    for (CBtn *key : std::as_const(m_nextKeys))
        key->setEnabled(m_place == BesideForm || fieldAfter(focus));
    const auto *field = qobject_cast<const CEditEx *>(focus);
    const QString unit = field && field->typing() == CEditEx::Numbers ? field->unit() : QString();
    // The key types the unit of the field, such as "m". If the unit cannot be typed, the key switches to the letters.
    m_unit->setText(typedUnit(unit).isEmpty() ? CLoadStr(text::KeyCapitals) : unit);
    showPage(!field || field->typing() == CEditEx::Letters);
}

void KeyPadPanel::type(int key, const QString &text)
{
    if (!m_target)
        return;
    if (!m_target->hasFocus())
        m_target->setFocus(Qt::TabFocusReason); // with this reason the field selects its text, as after Tab
    QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, text);
    QApplication::sendEvent(m_target, &press);
}

// ---- CKeyPadDlg

CKeyPadDlg::CKeyPadDlg(QWidget *parent) : CXGDialog(parent), m_keys(new CharacterKeys), m_line(new QLineEdit)
{
    SetTitle(CLoadStr(text::KeyPadTitle));
    SetHelpPage(QStringLiteral("Keypad.htm"));
    SetHeaderStyle(NoButtons);
    setZone(CXGHeader::Keyboard, false);
    setZone(CXGHeader::Calculator, false);

    CBtn *accept = makeKey(CLoadStr(text::Accept), {}, m_keys);
    accept->setRole(CBtn::Primary);
    m_calculator = calculatorKey(m_keys);
    CBtn *leave = makeKey({}, QStringLiteral("x-lg"), m_keys);
    leave->setAccessibleName(CLoadStr(text::Cancel));
    CBtn *backspace = makeKey({}, QStringLiteral("backspace"), m_keys);
    backspace->setAccessibleName(CLoadStr(text::KeyBackspace));
    CBtn *shift = makeKey({}, QStringLiteral("shift"), m_keys);
    shift->setCheckable(true);
    shift->setAccessibleName(CLoadStr(text::KeySmall));
    // These buttons must also be reachable from a keyboard.
    for (CBtn *button : {accept, m_calculator, leave, backspace, shift})
        button->setFocusPolicy(Qt::TabFocus);

    notifyWhenFull(*m_line);
    m_keys->setPlace(CharacterKeys::Line, m_line);
    m_keys->setPlace(CharacterKeys::Accept, accept);
    m_keys->setPlace(CharacterKeys::Calculator, m_calculator);
    m_keys->setPlace(CharacterKeys::Leave, leave);
    m_keys->setPlace(CharacterKeys::Backspace, backspace);
    m_keys->setPlace(CharacterKeys::Shift, shift);
    connect(m_keys, &CharacterKeys::typed, this, [this](const QString &text) {
        m_line->insert(text);
        m_line->setFocus();
    });
    connect(accept, &CBtn::clicked, this, [this] { OnOK(); });
    connect(leave, &CBtn::clicked, this, [this] { OnCancel(); });
    connect(m_calculator, &CBtn::clicked, this, &CKeyPadDlg::calculate);
    connect(backspace, &CBtn::clicked, this, [this] {
        m_line->backspace();
        m_line->setFocus();
    });
    connect(shift, &CBtn::toggled, this, [this](bool isOn) {
        m_keys->setShifted(isOn);
        m_line->setFocus();
    });
    connect(m_line, &QLineEdit::returnPressed, this, [this] { OnOK(); });
    setContent(m_keys);
    setFirstField(m_line);
}

QString CKeyPadDlg::text() const { return m_line->text(); }

int CKeyPadDlg::Run(const QString &text, bool digitsOnly, int selectionStart, int selectionEnd, bool isPassword)
{
    m_digitsOnly = digitsOnly;
    m_keys->setDigitsOnly(digitsOnly);
    m_line->setEchoMode(isPassword ? QLineEdit::Password : QLineEdit::Normal);
    m_calculator->setEnabled(canCalculateFor(m_line));
    m_line->setText(text);
    const int end = selectionEnd < 0 ? int(text.size()) : selectionEnd;
    // Queued, because the field selects its whole text when it gets the focus.
    QMetaObject::invokeMethod(
        this, [=, this] { m_line->setSelection(selectionStart, end - selectionStart); }, Qt::QueuedConnection);
    return DoModal();
}

void CKeyPadDlg::typeInto(QLineEdit *field)
{
    if (!field->isEnabled() || field->isReadOnly())
        return;
    const auto *edit = qobject_cast<const CEditEx *>(field);
    const QPointer<QLineEdit> target(field);
    CKeyPadDlg pad(field->window());
    pad.SetSubtitle(field->accessibleName());
    pad.m_line->setMaxLength(field->maxLength());
    pad.m_line->setValidator(field->validator());
    const int result = pad.Run(
        field->text(), edit && edit->typing() == CEditEx::DigitsOnly, 0, -1, field->echoMode() == QLineEdit::Password);
    if (!target)
        return;
    target->setFocus();
    if (result != Ok)
        return;
    target->selectAll();
    target->insert(pad.text()); // as if typed: validator, textEdited and undo work
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(target, &enter);
}

bool CKeyPadDlg::PreTranslateMessage(QKeyEvent *key)
{
    const QString typed = key->text();
    const bool isPrintable = !typed.isEmpty() && typed[0].isPrint();
    if (m_digitsOnly && isPrintable && (typed[0] < u'0' || typed[0] > u'9') && QApplication::focusWidget() == m_line)
        return true;
    return CXGDialog::PreTranslateMessage(key);
}

void CKeyPadDlg::calculate()
{
    const QString result = KitServices::current().ShowCalculator(text(), 1);
    if (result.isEmpty()) {
        OnCancel();
        return;
    }
    m_line->setText(result);
    OnOK();
}
