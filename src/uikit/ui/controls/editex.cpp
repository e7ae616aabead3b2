#include "uikit/ui/controls/editex.h"

#include "foundation/writtennumbers.h"
#include "text_uikit.h"
#include "uikit/ui/controls/fullfield.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/kitservices.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <bit>

namespace {
constexpr int longestTap = 16; // pixels; more is a drag
constexpr int picksOnMap = CEditEx::DistanceFromMap | CEditEx::DirectionFromMap | CEditEx::SecondDistanceFromMap
    | CEditEx::SecondDirectionFromMap;

struct Source {
    int mode;
    int text;
};
constexpr Source sources[] = {
    {CEditEx::FromCalculator, text::FetchFromCalculator},
    {CEditEx::FromKeyPad, text::FetchFromKeyPad},
    {CEditEx::SecondDistanceFromMap, text::FetchFromMap},
    {CEditEx::SecondDirectionFromMap, text::FetchFromMap},
    {CEditEx::DistanceFromMap, text::FetchFromMap},
    {CEditEx::DirectionFromMap, text::FetchFromMap},
    {CEditEx::FromPointList, text::FetchFromPointList},
    {CEditEx::FromDatabase, text::FetchFromDatabase},
    {CEditEx::NewPoint, text::FetchNewPoint},
    {CEditEx::SeedPoint, text::FetchSeedPoint},
    {CEditEx::FromInstrument, text::FetchFromInstrument},
};

/// Makes the decimal key of the numeric keypad type a point into number fields, also on keyboards where it types a
/// comma.
class PadPoint : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *field, QEvent *event) override
    {
        const auto *key = event->type() == QEvent::KeyPress ? static_cast<const QKeyEvent *>(event) : nullptr;
        const bool isDecimal = key && key->text() == "," && (key->modifiers() & Qt::KeypadModifier);
        if (!isDecimal || static_cast<const CEditEx *>(field)->typing() != CEditEx::Numbers)
            return false;
        QKeyEvent point(QEvent::KeyPress, Qt::Key_Period, key->modifiers(), QStringLiteral("."));
        QApplication::sendEvent(field, &point);
        return true;
    }
};

/// Sets the text as if it had been typed, so that all listeners notice it.
void enter(QLineEdit *edit, const QString &text)
{
    edit->setText(text);
    edit->setModified(true);
    emit edit->textEdited(text);
}
} // namespace

CEditEx::CEditEx(QWidget *parent) : QLineEdit(parent) { notifyWhenFull(*this); }

CEditEx::~CEditEx()
{
    if (m_isReadingPending)
        KitServices::current().SetInstrumentReceiver(nullptr);
}

void CEditEx::Init(int modes, QWidget *parent)
{
    m_modes = modes & FromKeyPadOnLeft ? int(FromKeyPad) : modes;
    m_parent = parent;
    const int tap = KitServices::current().GetTapMode();
    if (m_modes & (FromPointList | FromDatabase | NewPoint))
        setPlaceholderText(tap == OneTap ? CLoadStr(text::TapForChoices)
                : tap == TwoTaps         ? CLoadStr(text::TapTwiceForChoices)
                                         : QString());
}

void CEditEx::setTyping(Typing typing)
{
    if (typing == Numbers && m_typing != Numbers) {
        installEventFilter(new PadPoint(this));
        // Connected before all other listeners, which then read the text with decimal points.
        connect(this, &QLineEdit::returnPressed, this, &CEditEx::pointDecimals);
        connect(this, &QLineEdit::editingFinished, this, &CEditEx::pointDecimals);
    }
    m_typing = typing;
    setInputMethodHints(typing == Letters ? Qt::ImhNoPredictiveText
            : typing == DigitsOnly        ? Qt::ImhDigitsOnly
                                          : Qt::ImhFormattedNumbersOnly);
}

void CEditEx::pointDecimals()
{
    const QString pointed = withDecimalPoints(text());
    if (m_typing == Numbers && pointed != text())
        enter(this, pointed);
}

void CEditEx::SetReadOnly(bool on)
{
    setReadOnly(on);
    setFocusPolicy(on ? Qt::ClickFocus : Qt::StrongFocus);
}

bool CEditEx::SetFontName(const QString &face)
{
    QFont changed = font();
    changed.setFamily(face);
    setFont(changed);
    return font().family() == face;
}

QString CEditEx::GetPoint() { return std::exchange(m_chosenPoint, {}); }

bool CEditEx::hasChoices() const { return modes() & ~FromKeyPad; }

void CEditEx::takeTap()
{
    if (isReadOnly() || !isEnabled())
        return;
    setFocus(Qt::MouseFocusReason);
    selectAll();
    m_isSecondTap = false;
    const int tapMode = hasChoices() ? KitServices::current().GetTapMode() : 0;
    if (tapMode == OneTap) {
        QMetaObject::invokeMethod(this, &CEditEx::chooseSource, Qt::QueuedConnection);
    } else if (tapMode == TwoTaps) {
        // Waits for a second tap first, because the key pad would receive it.
        QTimer::singleShot(tapguard::defaultDelayMs, this, [this, typed = text()] {
            if (!m_isSecondTap && hasFocus() && hasSelectedText() != typed.isEmpty() && text() == typed)
                KeyPadSheet::openFor(this);
        });
    } else {
        KeyPadSheet::openFor(this);
    }
}

void CEditEx::mousePressEvent(QMouseEvent *event)
{
    QLineEdit::mousePressEvent(event);
    m_pressedAt = event->globalPosition().toPoint();
    m_isSecondTap = false;
}

void CEditEx::mouseReleaseEvent(QMouseEvent *event)
{
    QLineEdit::mouseReleaseEvent(event);
    const bool isTap = (event->globalPosition().toPoint() - m_pressedAt).manhattanLength() <= longestTap;
    if (event->button() == Qt::LeftButton && isTap && !m_isSecondTap)
        takeTap();
}

void CEditEx::mouseDoubleClickEvent(QMouseEvent *event)
{
    selectAll();
    m_isSecondTap = true;
    if (event->button() == Qt::LeftButton && hasChoices() && KitServices::current().GetTapMode() == TwoTaps)
        QMetaObject::invokeMethod(this, &CEditEx::chooseSource, Qt::QueuedConnection);
}

void CEditEx::finishTyping(QWidget *field)
{
    if (auto *edit = qobject_cast<QLineEdit *>(field); edit && edit->isModified())
        emit edit->editingFinished();
}

void CEditEx::focusOutEvent(QFocusEvent *event)
{
    if (m_isReadingPending && event->reason() != Qt::PopupFocusReason
        && event->reason() != Qt::ActiveWindowFocusReason) {
        cancelReading();
        enter(this, {});
    }
    QLineEdit::focusOutEvent(event);
}

int CEditEx::askForMode()
{
    QMenu menu(this);
    for (const Source &source : sources) {
        if (!(modes() & source.mode))
            continue;
        const QString caption = CLoadStr(source.text);
        menu.addAction(
                source.mode == FromInstrument ? caption.arg(KitServices::current().GetInstrumentWaitText()) : caption)
            ->setData(source.mode);
    }
    menu.addSeparator();
    menu.addAction(CLoadStr(text::FetchNothing))->setData(NoMode);

    // Opens above the edit if the menu fits there, otherwise below it.
    const QPoint top = mapToGlobal(QPoint(0, 0));
    const int roomAbove = top.y() - window()->mapToGlobal(QPoint(0, 0)).y();
    const int needed = menu.sizeHint().height();
    const QAction *chosen = menu.exec(roomAbove < needed ? top + QPoint(0, height()) : top - QPoint(0, needed));
    return chosen ? chosen->data().toInt() : -1;
}

int CEditEx::modes() const { return m_modes & KitServices::current().GetInputSources(); }

void CEditEx::chooseSource()
{
    if (m_isBusy || isReadOnly() || !isEnabled())
        return;
    if ((m_modes & FromInstrument) && KitServices::current().CannotReadInstrument())
        m_modes &= ~FromInstrument;
    constexpr int alwaysAsks = FromPointList | FromDatabase | NewPoint;
    const int offered = modes();
    if (offered == NoMode)
        return;
    const bool isSingle = std::has_single_bit(unsigned(offered)) && !(offered & alwaysAsks);
    const int mode = isSingle ? offered : askForMode();
    if (mode >= 0)
        RunMode(mode);
}

void CEditEx::RunMode(int mode)
{
    if (m_isBusy)
        return;
    m_isBusy = true;
    m_lastMode = mode;
    m_chosenPoint.clear();
    const QPointer<CEditEx> self(this);
    KitServices &services = KitServices::current();
    std::optional<QString> fetched;
    if (mode == FromCalculator) {
        if (const QString result = services.ShowCalculator(text(), 1); !result.isEmpty())
            fetched = result;
    } else if (mode & (picksOnMap | FromPointList)) {
        // The result arrives with ModeReturn(). Until then the dialogs are hidden, so that the map is free.
        PageStack *stack = stackToHide();
        if (stack)
            stack->hidePages();
        CQMBaseMainFrame &frame = services.GetMainFrame();
        const bool started = mode == FromPointList ? frame.ShowPointList(CLoadStr(text::ChoosePoint), text(), this)
                                                   : frame.PickFromMap(this, mode);
        if (!started && stack)
            stack->restorePages();
    } else if (mode == FromDatabase) {
        fetched = services.GetMainFrame().ChoosePointFromDatabase();
        if (fetched && self)
            m_chosenPoint = *fetched;
    } else if (mode == NewPoint) {
        fetched = services.EnterNewPoint(text());
    } else if (mode == SeedPoint) {
        enter(this, m_seedPoint);
    } else if (mode == FromInstrument) {
        setText(services.GetInstrumentWaitText());
        setFocus();
        selectAll();
        m_isReadingPending = true;
        services.SetInstrumentReceiver(this);
    } else if (mode == FromKeyPad) {
        if (m_typing == Numbers)
            KeyPadSheet::openFor(this);
        else if (services.IsKeyPadEnabled())
            CKeyPadDlg::typeInto(this);
    } else {
        cancelReading();
        enter(this, {});
    }
    if (!self)
        return; // the edit was deleted meanwhile, with its dialog
    m_isBusy = false;
    if (fetched)
        take(*fetched);
}

PageStack *CEditEx::stackToHide() const
{
    const QWidget *place = m_parent ? m_parent.data() : this;
    for (; place; place = place->parentWidget())
        if (auto *dialog = qobject_cast<const CXGDialog *>(place))
            return &PageStack::of(const_cast<CXGDialog *>(dialog));
    return nullptr; // the edit is in a docked bar, which stands beside the map and need not be hidden
}

void CEditEx::take(const QString &text)
{
    setFocus();
    enter(this, text);
    if (m_movesOn)
        moveOn();
}

void CEditEx::moveOn()
{
    for (QWidget *parent = parentWidget(); parent; parent = parent->parentWidget())
        if (auto *dialog = qobject_cast<CXGDialog *>(parent)) {
            dialog->moveOn();
            return;
        }
    focusNextPrevChild(true);
}

void CEditEx::ModeReturn(const QString &text, double value)
{
    m_returnedValue = value;
    if (PageStack *stack = stackToHide())
        stack->restorePages();
    if (m_lastMode == FromPointList)
        m_chosenPoint = text;
    setFocus();
    enter(this, text);
    if (m_movesOn && (m_lastMode & picksOnMap))
        moveOn();
}

void CEditEx::cancelReading()
{
    if (!m_isReadingPending)
        return;
    m_isReadingPending = false;
    KitServices::current().SetInstrumentReceiver(nullptr);
}

void CEditEx::ReadingReady()
{
    if (!m_isReadingPending)
        return;
    cancelReading();
    enter(this, KitServices::current().GetInstrumentReadingText().value_or(QString()));
}
