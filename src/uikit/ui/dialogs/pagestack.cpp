#include "uikit/ui/dialogs/pagestack.h"

#include "text_foundation.h"
#include "text_uikit.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/theme/theme.h"

#include <QApplication>
#include <QCloseEvent>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTimer>
#include <QWindow>

namespace {

/// A window for dialogs that open before the program has a main frame, and for tests.
class PlainWindow : public QWidget {
public:
    PlainWindow() : m_stack(this)
    {
        setAttribute(Qt::WA_DeleteOnClose);
        const Theme::Screen screen = Theme::current().screen();
        resize(screen == Theme::Portrait     ? QSize(480, 800)
                : screen == Theme::Landscape ? QSize(800, 480)
                                             : QSize(1280, 800));
        connect(&m_stack, &PageStack::coveredChanged, this, [this](bool isCovered) {
            if (isCovered)
                show();
            else if (!m_stack.hasHiddenPages())
                close();
        });
    }

protected:
    void closeEvent(QCloseEvent *event) override { event->setAccepted(!m_stack.top() || m_stack.confirmClose()); }

private:
    PageStack m_stack;
};

PageStack *stackIn(const QWidget *window)
{
    return window ? window->findChild<PageStack *>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

// Opens the key pad for a tapped editor of Qt. CEditEx opens it itself.
void bringKeyPadToPlainEditor(QWidget *tapped)
{
    if (auto *lines = qobject_cast<QPlainTextEdit *>(tapped->parentWidget()))
        KeyPadSheet::openFor(lines);
    else if (!qobject_cast<CEditEx *>(tapped))
        KeyPadSheet::openFor(tapped);
}

} // namespace

PageStack::PageStack(QWidget *window) : QObject(window), m_window(window)
{
    window->installEventFilter(this);
    qApp->installEventFilter(this);
}

PageStack::~PageStack()
{
    // The window must not delete the dialogs as its children, because many of them live on the call stack.
    for (CXGDialog *page : m_window->findChildren<CXGDialog *>(QString(), Qt::FindDirectChildrenOnly)) {
        page->hide();
        if (!page->hasOwner())
            page->setParent(nullptr);
    }
}

PageStack *PageStack::existing(const QWidget *widget)
{
    if (widget)
        if (PageStack *stack = stackIn(widget->window()))
            return stack;
    if (PageStack *stack = stackIn(QApplication::activeWindow()))
        return stack;
    for (const QWidget *window : QApplication::topLevelWidgets())
        if (PageStack *stack = window->isVisible() ? stackIn(window) : nullptr)
            return stack;
    return nullptr;
}

PageStack &PageStack::of(QWidget *widget)
{
    PageStack *stack = existing(widget);
    return stack ? *stack : *stackIn(new PlainWindow);
}

void PageStack::open(CXGDialog *page)
{
    preventFocusOnTap(m_window);
    if (m_pages.isEmpty())
        m_focusBefore = m_window->focusWidget();
    for (HiddenPage &aside : m_hiddenPages)
        aside.pages.removeOne(page);
    m_pages.removeOne(page);
    m_pages.append(page);
    if (page->parentWidget() != m_window)
        page->setParent(m_window);
    Theme::current().fitScreen(m_window->size());
    page->setGeometry(m_window->rect());
    page->show();
    page->raise();
    pagesChanged();
}

bool PageStack::contains(CXGDialog *page) const
{
    return m_pages.contains(page)
        || std::ranges::any_of(m_hiddenPages, [page](const HiddenPage &aside) { return aside.pages.contains(page); });
}

void PageStack::close(CXGDialog *page)
{
    for (HiddenPage &aside : m_hiddenPages)
        aside.pages.removeOne(page);
    if (!m_pages.removeOne(page))
        return;
    // Keeps the focus if it is outside the page already, for instance in a tool that was opened from it.
    const QPointer<QWidget> taken = page->isAncestorOf(m_window->focusWidget()) ? nullptr : m_window->focusWidget();
    page->hide();
    if (CXGDialog *next = top())
        next->restoreFocus();
    else if (taken && taken != page && taken != m_window && taken->isVisibleTo(m_window))
        taken->setFocus();
    else if (m_focusBefore && m_focusBefore->isVisibleTo(m_window))
        m_focusBefore->setFocus();
    else
        m_window->setFocus(); // so that the window receives keys again
    pagesChanged();
}

void PageStack::hidePages()
{
    m_hiddenPages.append({std::exchange(m_pages, {}), m_window->focusWidget()});
    for (CXGDialog *page : std::as_const(m_hiddenPages.last().pages))
        page->hide();
    pagesChanged();
}

void PageStack::restorePages()
{
    if (m_hiddenPages.isEmpty())
        return;
    const HiddenPage aside = m_hiddenPages.takeLast();
    m_pages = aside.pages + m_pages;
    fitPages();
    for (CXGDialog *page : std::as_const(m_pages)) {
        page->show();
        page->raise();
    }
    if (aside.focus)
        aside.focus->setFocus();
    pagesChanged();
}

void PageStack::cancelAll()
{
    while (hasHiddenPages())
        restorePages();
    while (CXGDialog *page = top()) {
        page->EndDialog(CXGDialog::Cancel);
        close(page); // a modal page would otherwise stay until its DoModal() continues
    }
}

QList<CXGDialog *> PageStack::allPages() const
{
    QList<CXGDialog *> pages = m_pages;
    for (const HiddenPage &aside : m_hiddenPages)
        pages << aside.pages;
    return pages;
}

bool PageStack::hasOpenQuestion() const
{
    return std::ranges::any_of(allPages(), [](const CXGDialog *page) {
        const int style = page->headerStyle();
        return qobject_cast<const CPrompt *>(page) && style != CXGDialog::CancelOnly && style != CXGDialog::BackOnly;
    });
}

bool PageStack::blockClosingForQuestion()
{
    if (!hasOpenQuestion())
        return false;
    if (!m_window->isActiveWindow()) {
        m_window->raise();
        m_window->activateWindow();
    }
    PassingNotice::showText(CLoadStr(text::AnswerBeforeClosing), PassingNotice::Caution);
    return true;
}

bool PageStack::confirmClose(const std::function<bool()> &mayEnd)
{
    const bool isAgreed = std::exchange(m_isClosing, false);
    if (blockClosingForQuestion())
        return false;
    if (QWidget *popup = QApplication::activePopupWidget())
        popup->close(); // an entry of the menu could open a page over the question
    if (!isAgreed && !(confirmDiscardEdits() && mayEnd()))
        return false;
    m_isClosing = true;
    cancelAll();
    if (ModalRun::count == 0)
        return true;
    QTimer::singleShot(0, m_window, &QWidget::close);
    return false;
}

bool PageStack::confirmDiscardEdits()
{
    const QList<CXGDialog *> pages = allPages();
    const auto edited = std::ranges::find_if(pages, &CXGDialog::hasOpenEdit);
    if (edited == pages.end())
        return true;
    const QString question = CLoadStr(text::DropEditQuestion).arg((*edited)->title());
    return CPrompt(CLoadStr(text::ProgramName), 4, m_window)
        .confirmDestructive(question, text::DropEditAndEnd, text::KeepEditing);
}

void PageStack::preventFocusOnTap(QWidget *window)
{
    window->setFocusPolicy(window->focusPolicy() & Qt::TabFocus ? Qt::TabFocus : Qt::NoFocus);
}

void PageStack::pagesChanged()
{
    KeyPadSheet::closeIn(m_window);
    PassingNotice::pageChanged(m_window);
    tapguard::start();
    const bool isCovered = !m_pages.isEmpty();
    if (isCovered == m_isCovered)
        return;
    m_isCovered = isCovered;
    emit coveredChanged(isCovered);
}

void PageStack::fitPages()
{
    Theme::current().fitScreen(m_window->size());
    for (CXGDialog *page : std::as_const(m_pages))
        page->setGeometry(m_window->rect());
}

// Offers a key to the top dialog before the control that has the focus. Keys for widgets below the dialog are
// redirected into it. Returns true if the key needs no further handling.
bool PageStack::routeKey(QWidget *receiver, QKeyEvent *key)
{
    CXGDialog *page = top();
    if (!page || receiver->window() != m_window)
        return false;
    if (receiver == page || page->isAncestorOf(receiver))
        return receiver == QApplication::focusWidget() && page->PreTranslateMessage(key);
    page->restoreFocus();
    if (QWidget *focus = m_window->focusWidget(); focus && page->isAncestorOf(focus))
        QApplication::sendEvent(focus, key);
    return true;
}

bool PageStack::eventFilter(QObject *watched, QEvent *event)
{
    // The open question may come from a close event that is still being handled. Qt would treat a second close event
    // meanwhile as accepted.
    const bool isEnd = event->type() == QEvent::Quit || event->type() == QEvent::Close;
    if (isEnd && (watched == qApp || watched == m_window->windowHandle()) && blockClosingForQuestion()) {
        event->ignore();
        return true;
    }
    if (!watched->isWidgetType())
        return false;
    auto *widget = static_cast<QWidget *>(watched);
    if (widget == m_window && event->type() == QEvent::Resize)
        fitPages();
    if (event->type() == QEvent::MouseButtonRelease && widget->window() == m_window)
        bringKeyPadToPlainEditor(widget);
    return event->type() == QEvent::KeyPress && routeKey(widget, static_cast<QKeyEvent *>(event));
}
