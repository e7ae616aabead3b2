#include "uikit/ui/dialogs/xgdialog.h"

#include "text_foundation.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/dialogs/focusstops.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/lists/optiontree.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QShortcut>
#include <QTableView>
#include <QTextEdit>
#include <QVBoxLayout>

namespace {
constexpr int batteryPeriodMs = 10'000;
} // namespace

/// Returns the filled button in `parts`; nullptr if there is none or if it is disabled.
static CBtn *filledButton(std::initializer_list<const QWidget *> parts)
{
    for (const QWidget *part : parts)
        for (CBtn *button : part ? part->findChildren<CBtn *>() : QList<CBtn *>())
            if (button->role() == CBtn::Primary && button->isVisibleTo(part))
                return button->isEnabled() ? button : nullptr;
    return nullptr;
}

// Returns the window in which the dialog will be shown. To move a dialog there later, with all its controls, would take
// longer than to create it.
static QWidget *windowFor(QWidget *parent)
{
    const PageStack *stack = PageStack::existing(parent);
    return stack ? stack->window() : parent;
}

CXGDialog::CXGDialog(QWidget *parent)
    : QWidget(windowFor(parent)),
      m_header(new CXGHeader(this)),
      m_bar(new ButtonBar(this)),
      m_first(makeButton(Ok, CLoadStr(text::Accept), QStringLiteral("check-lg"))),
      m_second(makeButton(Cancel, CLoadStr(text::Cancel), QStringLiteral("x-lg"))),
      m_extra(makeButton(Extra, {}, {})),
      m_title(CLoadStr(text::ProgramName)),
      m_zones(CXGHeader::Help | CXGHeader::Calculator | CXGHeader::Keyboard | CXGHeader::Battery),
      m_hasOwner(parent)
{
    hide(); // else it would appear together with its parent
    if (parentWidget())
        resize(parentWidget()->size()); // so that the content is laid out only once, at its final size
    if (parent && parent != parentWidget())
        connect(parent, &QObject::destroyed, this, [this] { delete this; });
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_OpaquePaintEvent); // so that the map behind it is not drawn
    m_header->setTitle(m_title, m_subtitle);
    connect(m_header, &CXGHeader::zoneTapped, this, &CXGDialog::zoneTapped);
    connect(&Theme::current(), &Theme::changed, this, [this] {
        arrange();
        update();
        // The layout is repeated, because the labels receive the signal after the dialog.
        QTimer::singleShot(0, this, &CXGDialog::arrange);
    });
    // Remembers the focus for restoreFocus(). The buttons in the header do not count.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now && isAncestorOf(now) && !m_header->isAncestorOf(now))
            m_lastFocus = now;
    });
    m_batteryTimer.setInterval(batteryPeriodMs);
    connect(&m_batteryTimer, &QTimer::timeout, this, &CXGDialog::refreshBattery);
    applyZones();
    applyStyle();
}

CXGDialog::~CXGDialog()
{
    if (m_loop)
        m_loop->exit();
    if (m_stack)
        m_stack->close(this);
}

CBtn *CXGDialog::makeButton(int command, const QString &caption, const QString &icon)
{
    auto *button = new CBtn(caption, icon, m_bar);
    button->setFollowsLargeFont(true);
    connect(button, &CBtn::clicked, this, [this, command] {
        if (command == Ok)
            OnOK();
        else if (command == Cancel)
            OnCancel();
        else
            OnCommand(command);
    });
    return button;
}

// ---- Titles, buttons and layout

void CXGDialog::SetTitle(const QString &title)
{
    m_title = title;
    m_header->setTitle(m_title, m_subtitle);
}

void CXGDialog::SetSubtitle(const QString &subtitle, bool isName)
{
    m_subtitle = subtitle;
    m_header->setSubtitleWraps(!isName);
    m_header->setTitle(m_title, m_subtitle);
}

void CXGDialog::SetHelpPage(const QString &page)
{
    const QString folder = KitServices::current().GetHelpFolder();
    const QString path = page.contains(folder) ? page : folder + page;
    m_helpPage = !page.isEmpty() && QFileInfo(path).isFile() ? path : QString();
    applyZones();
}

void CXGDialog::setLook(CBtn *button, const QString &caption, const QString &icon)
{
    button->setText(caption);
    if (!icon.isNull())
        button->SetIcon(icon);
}

void CXGDialog::SetOkButton(const QString &caption, const QString &icon)
{
    setLook(m_first, caption, icon);
    UpdateHeaderButtons();
}

void CXGDialog::SetCancelButton(const QString &caption, const QString &icon)
{
    m_hasDoneButton = false;
    setLook(m_second, caption, icon);
    UpdateHeaderButtons();
}

void CXGDialog::SetDoneButton()
{
    SetCancelButton(CLoadStr(text::Done), doneIcon());
    m_hasDoneButton = true;
}

QString CXGDialog::doneIcon() const
{
    return m_second->role() == CBtn::Primary ? QStringLiteral("check-lg") : QStringLiteral("arrow-left");
}

void CXGDialog::SetExtraButton(const QString &caption, const QString &icon)
{
    setLook(m_extra, caption, icon);
    UpdateHeaderButtons();
}

void CXGDialog::SetOkTip(const QString &tip) { m_first->setTip(tip); }
void CXGDialog::SetExtraTip(const QString &tip) { m_extra->setTip(tip); }

void CXGDialog::UpdateHeaderButtons() { m_bar->arrange(); }

CBtn *CXGDialog::addButton(const QString &caption, const QString &icon, int command)
{
    CBtn *button = makeButton(command, caption, icon);
    m_others.append(button);
    applyStyle();
    return button;
}

void CXGDialog::SetHeaderStyle(int style)
{
    m_style = style;
    if (style == BackOnly)
        SetCancelButton(CLoadStr(text::Back), QStringLiteral("arrow-left"));
    applyStyle();
}

void CXGDialog::applyStyle()
{
    const bool hasFirst
        = m_style == OkCancel || m_style == OkExtraCancel || m_style == OkNarrowCancel || m_style == OkOnly;
    const bool hasExtra = m_style == OkExtraCancel || m_style == OkNarrowCancel;
    const bool hasSecond = m_style != NoButtons && m_style != OkOnly;
    m_first->setVisible(hasFirst);
    m_extra->setVisible(hasExtra);
    m_second->setVisible(hasSecond);
    // The only button of a dialog is its main action, even if it just closes the dialog.
    setPrimaryButton(hasFirst ? m_first : m_second);
    m_bar->setShares(m_style == OkNarrowCancel && m_others.isEmpty() ? QList<int>{2, 1, 2} : QList<int>());
    QList<CBtn *> buttons{m_first, m_extra};
    m_bar->setButtons(buttons + m_others + QList<CBtn *>{m_second});
    m_bar->setVisible(m_style != NoButtons || !m_others.isEmpty());
    arrange();
}

void CXGDialog::setPrimaryButton(CBtn *next)
{
    const auto *ringed = qobject_cast<CBtn *>(m_lastFocus);
    const bool goesAlong = ringed && ringed->role() == CBtn::Primary && next->isEnabled();
    for (const QWidget *part : std::initializer_list<const QWidget *>{m_content, m_bar})
        for (CBtn *button : part ? part->findChildren<CBtn *>() : QList<CBtn *>())
            if (button == next || button->role() == CBtn::Primary)
                button->setRole(button == next ? CBtn::Primary : CBtn::Plain);
    if (m_hasDoneButton)
        m_second->SetIcon(doneIcon());
    if (goesAlong && ringed->hasFocus())
        next->setFocus();
    else if (goesAlong)
        m_lastFocus = next;
}

void CXGDialog::setZone(CXGHeader::Zone zone, bool isOn)
{
    m_zones = isOn ? m_zones | zone : m_zones & ~zone;
    applyZones();
}

void CXGDialog::applyZones()
{
    int zones = m_helpPage.isEmpty() ? m_zones & ~CXGHeader::Help : m_zones;
    if (!(KitServices::current().GetInputSources() & CEditEx::FromCalculator))
        zones &= ~CXGHeader::Calculator;
    m_header->setZones(zones);
}

void CXGDialog::arrange()
{
    const Theme &theme = Theme::current();
    const int top = theme.headerHeight();
    const int bottom = m_bar->isHidden() ? height() : height() - ButtonBar::barHeight();
    m_header->setGeometry(0, 0, width(), top);
    m_bar->setGeometry(0, bottom, width(), height() - bottom);
    m_bar->arrange();

    constexpr int gap = Theme::gap;
    QRect room(gap, top + gap, width() - 2 * gap, bottom - top - 2 * gap);
    const bool hasKeyPad = width() >= 1100 && wantsKeyPad();
    if (hasKeyPad && !m_keyPad)
        m_keyPad = new KeyPadPanel(this, this);
    if (m_keyPad)
        m_keyPad->setVisible(hasKeyPad);
    if (hasKeyPad) {
        const int half = (room.width() - gap) / 2;
        m_keyPad->setGeometry(room.right() + 1 - half, room.y(), half, room.height());
        room.setWidth(half);
    }
    if (m_content)
        m_content->setGeometry(room);
}

void CXGDialog::paintEvent(QPaintEvent *) { QPainter(this).fillRect(rect(), Theme::current().colour(Tone::Ground)); }

// ---- Content

CForm *CXGDialog::form()
{
    if (!m_form)
        setContent(m_form = new CForm);
    return m_form;
}

void CXGDialog::setContent(QWidget *content)
{
    if (m_content && m_content != content)
        m_content->deleteLater();
    m_content = content;
    content->setParent(this);
    content->show();
    arrange();
}

void CXGDialog::setContent(const QList<QWidget *> &column, QWidget *filling, int gap)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->setSpacing(gap);
    for (QWidget *piece : column)
        layout->addWidget(piece, piece == filling ? 1 : 0);
    setContent(page);
}

bool CXGDialog::wantsKeyPad() const
{
    if (!m_content || !(m_zones & CXGHeader::Keyboard) || !KitServices::current().IsKeyPadEnabled())
        return false;
    // The editor of a table cell exists only for a short time and uses KeyPadSheet.
    const auto isOfCell = [](const QWidget *edit) { return qobject_cast<QTableView *>(edit->parent()->parent()); };
    for (const CEditEx *edit : m_content->findChildren<CEditEx *>())
        if (!edit->isReadOnly() && edit->isVisibleTo(m_content) && !isOfCell(edit))
            return true;
    return false;
}

// ---- Focus and keys

QList<QWidget *> CXGDialog::focusOrder() const
{
    enum Part { Content, Bar, Late, Header };
    const auto partOf = [this](const QWidget *widget) {
        if (isLateStop(*widget))
            return Late;
        return m_header->isAncestorOf(widget) ? Header : m_bar->isAncestorOf(widget) ? Bar : Content;
    };
    QList<QWidget *> order = focusStopsIn(*this);
    std::ranges::stable_sort(order, {}, partOf);
    return order;
}

bool CXGDialog::step(bool next, bool fieldsOnly)
{
    QWidget *focus = QApplication::focusWidget();
    QList<QWidget *> order = focusOrder();
    if (fieldsOnly) { // Enter passes over all buttons but the filled one, which uses the entries
        const CBtn *filled = filledButton({m_content, m_bar});
        order.removeIf(
            [&](const QWidget *stop) { return stop != focus && stop != filled && qobject_cast<const CBtn *>(stop); });
    }
    if (order.isEmpty())
        return false;
    qsizetype at = -1;
    for (; focus && focus != this && at < 0; focus = focus->parentWidget())
        at = order.indexOf(focus);
    const qsizetype count = order.size();
    QWidget *target = order[at < 0 ? (next ? 0 : count - 1) : (at + (next ? 1 : count - 1)) % count];
    target->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    if (m_form && m_form->isAncestorOf(target))
        m_form->ensureWidgetVisible(target, 0, Theme::gap);
    return true;
}

void CXGDialog::restoreFocus()
{
    if (m_lastFocus && m_lastFocus->isVisibleTo(this) && m_lastFocus->isEnabled()) {
        m_lastFocus->setFocus();
        return;
    }
    QWidget *target = m_firstField;
    const QList<QWidget *> order = focusOrder();
    for (QWidget *candidate : order)
        if (!target && m_content && m_content->isAncestorOf(candidate))
            target = candidate;
    if (!target)
        target = filledButton({m_content, m_bar});
    if (!target)
        target = m_first->isVisibleTo(this) && m_first->isEnabled() ? m_first : m_second;
    if (!m_firstField && !target->isVisibleTo(this)) // the page has no bottom buttons
        target = order.value(0, this);
    target->setFocus(Qt::TabFocusReason);
    m_lastFocus = target; // there is no signal if OnInitDialog() has already put the focus there
    if (auto *edit = qobject_cast<QLineEdit *>(target))
        edit->selectAll(); // needed because the field gets the focus later if the window is not active yet
}

bool CXGDialog::PreTranslateMessage(QKeyEvent *key)
{
    const KitServices &services = KitServices::current();
    if (key->key() == Qt::Key_Escape || key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)
        return false;
    if (services.FindShortcut(KeyId::KeyPad, key->key())) {
        if (m_zones & CXGHeader::Keyboard)
            ToggleInputPanel();
        return true;
    }
    // These keys stand for buttons, so they do nothing while the button is disabled.
    if (services.FindShortcut(KeyId::Accept, key->key())) {
        if (CBtn *filled = filledButton({m_content, m_bar}))
            filled->click();
        return true;
    }
    if (services.FindShortcut(KeyId::Cancel, key->key())) {
        if (m_second->isEnabled())
            OnCancel();
        return true;
    }
    if ((key->key() == Qt::Key_F1 || key->key() == Qt::Key_Help) && !m_helpPage.isEmpty()) {
        ShowHelp();
        return true;
    }
    return false;
}

void CXGDialog::keyPressEvent(QKeyEvent *event)
{
    // Accepts all keys, so that none reaches the map below the dialog. Escape closes nothing.
    event->accept();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        moveOn(); // a button with the focus has handled Enter itself
}

bool CXGDialog::event(QEvent *event)
{
    // Blocks the shortcuts of the main window while a dialog covers it.
    if (event->type() == QEvent::ShortcutOverride && findChildren<QShortcut *>().isEmpty())
        event->accept();
    return QWidget::event(event);
}

void CXGDialog::zoneTapped(int zone)
{
    KitServices &services = KitServices::current();
    switch (zone) {
    case CXGHeader::Logo:
        services.ShowAboutBox();
        break;
    case CXGHeader::Help:
        ShowHelp();
        break;
    case CXGHeader::Calculator:
        services.ShowCalculator({}, 0);
        break;
    case CXGHeader::Keyboard:
        ToggleInputPanel();
        break;
    case CXGHeader::Battery:
        ShowBatteryStatus();
        break;
    }
}

bool CXGDialog::hasKeyPadBeside() const { return m_keyPad && !m_keyPad->isHidden(); }

void CXGDialog::ToggleInputPanel()
{
    if (hasKeyPadBeside())
        m_keyPad->toggleLetters();
    else if (KeyPadSheet::shownIn(window()))
        KeyPadSheet::closeIn(window());
    else
        KeyPadSheet::openFor(m_lastFocus);
}

bool CXGDialog::hasOpenEdit() const
{
    const auto any = [](const auto &widgets, auto isEdited) { return std::ranges::any_of(widgets, isEdited); };
    return any(findChildren<QLineEdit *>(), [](const QLineEdit *edit) { return edit->isModified(); })
        || any(findChildren<QPlainTextEdit *>(),
            [](const QPlainTextEdit *lines) { return !lines->isReadOnly() && lines->document()->isModified(); })
        || any(findChildren<COptionTree *>(), [](const COptionTree *tree) { return tree->wasEdited(); });
}

void CXGDialog::ShowHelp()
{
    if (m_helpPage.isEmpty() || !QFileInfo(m_helpPage).isFile())
        CPrompt(CLoadStr(text::ProgramName)).ShowMessage(CLoadStr(text::NoHelpPage));
    else
        HelpPage(m_helpPage, this).DoModal();
}

void CXGDialog::ShowBatteryStatus()
{
    const QString state = KitServices::current().GetBatteryState().text;
    CPrompt(CLoadStr(text::BatteryStatus)).ShowNotice(state.isEmpty() ? CLoadStr(text::BatteryUnknown) : state);
}

void CXGDialog::refreshBattery()
{
    const KitServices::Battery battery = KitServices::current().GetBatteryState();
    m_header->SetBatteryState(battery.state, battery.percent);
}

// ---- Opening and closing

void CXGDialog::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    arrange();
    if (!(m_zones & CXGHeader::Battery))
        return;
    refreshBattery();
    m_batteryTimer.start();
}

void CXGDialog::hideEvent(QHideEvent *event)
{
    QWidget::hideEvent(event);
    m_batteryTimer.stop();
}

void CXGDialog::begin(PageStack &stack)
{
    if (!stack.contains(this)) {
        m_originalParent = parentWidget();
        m_lastFocus = nullptr; // starts with the first field again, not with the button that closed the dialog
    }
    m_stack = &stack;
    stack.open(this);
    restoreFocus();
}

int CXGDialog::DoModal()
{
    if (m_loop)
        return Failed; // the dialog is already running: a caller further up the call stack waits for it
    OnInitDialog();
    m_isInitialised = true;
    m_result = Cancel;
    m_lastFocus = nullptr;
    QEventLoop loop;
    m_loop = &loop;
    const QPointer<CXGDialog> self(this);
    const PageStack::ModalRun run;
    begin(PageStack::of(parentWidget()));
    loop.exec();
    if (!self)
        return Cancel;
    m_loop = nullptr;
    if (m_stack)
        m_stack->close(this);
    restoreParent();
    emit finished(m_result);
    return m_result;
}

int CXGDialog::ShowModeless(int activate)
{
    if (!m_isInitialised) {
        OnInitDialog();
        m_isInitialised = true;
    }
    if (activate == 1 && !m_loop)
        begin(PageStack::of(parentWidget()));
    return 1;
}

void CXGDialog::EndModeless()
{
    if (!m_stack || !m_stack->contains(this))
        return;
    m_stack->close(this);
    restoreParent();
}

void CXGDialog::restoreParent()
{
    if (parentWidget() != m_originalParent)
        setParent(m_originalParent);
}

void CXGDialog::CloseModeless()
{
    EndModeless();
    m_isInitialised = false;
    m_lastFocus = nullptr;
}

void CXGDialog::EndDialog(int result)
{
    m_result = result;
    tapguard::start(); // ignores a second tap or key, which would press the same button again
    if (m_loop) {
        m_loop->exit();
        return;
    }
    EndModeless();
    emit finished(result);
}

void CXGDialog::OnOK() { EndDialog(Ok); }
void CXGDialog::OnCancel() { EndDialog(Cancel); }
void CXGDialog::OnCommand(int command) { emit commandGiven(command); }
