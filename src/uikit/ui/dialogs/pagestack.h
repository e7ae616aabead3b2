#pragma once

#include <QList>
#include <QObject>
#include <QPointer>

#include <functional>

class CXGDialog;
class QKeyEvent;
class QWidget;

/// The dialogs that lie over a window, one above the other. The program's main frame owns a stack, and dialogs find it
/// by themselves. While the surveyor picks something on the map, the whole stack is hidden, including modal dialogs; it
/// is shown again with the result.
class PageStack : public QObject {
    Q_OBJECT
public:
    explicit PageStack(QWidget *window);
    ~PageStack() override;

    /// Returns the stack of the widget's window, or else that of any shown window. If there is none, creates a plain
    /// window with a stack.
    static PageStack &of(QWidget *widget);

    /// Like of(), but returns nullptr if there is no stack.
    static PageStack *existing(const QWidget *widget);

    void open(CXGDialog *page);
    void close(CXGDialog *page);
    CXGDialog *top() const { return m_pages.isEmpty() ? nullptr : m_pages.last(); }
    bool contains(CXGDialog *page) const;
    QWidget *window() const { return m_window; }
    /// Returns the area of the window that notices may cover while no dialog is open. If not set, that is the whole
    /// window.
    std::function<QRect()> ground;

    void hidePages();
    void restorePages();
    bool hasHiddenPages() const { return !m_hiddenPages.isEmpty(); }

    /// Ends all dialogs as if they had been cancelled, the top one first.
    void cancelAll();
    /// Returns whether the window may close now. An open question prevents this: it must be answered first. Otherwise
    /// asks whether to discard what was typed, asks `mayEnd`, and cancels all dialogs. If modal dialogs were open,
    /// returns false, and the window closes by itself as soon as the code that ran them has finished.
    bool confirmClose(const std::function<bool()> &mayEnd = [] { return true; });
    /// Returns whether the surveyor has agreed to close the window. No page may then open again by itself.
    bool isClosing() const { return m_isClosing; }
    void stayOpen() { m_isClosing = false; }

    /// Exists while a dialog runs modally. The code that called the dialog continues afterwards, so the window must not
    /// close before.
    struct ModalRun {
        ModalRun() { ++count; }
        ~ModalRun() { --count; }
        Q_DISABLE_COPY_MOVE(ModalRun)
        static inline int count = 0;
    };

    /// Prevents a tap from giving the focus to `window`. Qt gives it to the nearest parent of the tapped widget that
    /// accepts it, so a tap on the key pad would take focus and selection from the field.
    static void preventFocusOnTap(QWidget *window);

signals:
    /// Emitted when the first dialog opens and when the last one closes. While the window is covered, its own contents
    /// need not be drawn.
    void coveredChanged(bool isCovered);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QList<CXGDialog *> allPages() const;
    bool hasOpenQuestion() const;
    bool blockClosingForQuestion();
    bool confirmDiscardEdits();
    void fitPages();
    void pagesChanged();
    bool routeKey(QWidget *receiver, QKeyEvent *key);

    QWidget *m_window;
    QList<CXGDialog *> m_pages;
    QPointer<QWidget> m_focusBefore;
    struct HiddenPage {
        QList<CXGDialog *> pages;
        QPointer<QWidget> focus;
    };
    // One entry for each hidePages(), since a dialog that opens meanwhile may be hidden in its turn.
    QList<HiddenPage> m_hiddenPages;
    bool m_isClosing = false;
    bool m_isCovered = false;
};
