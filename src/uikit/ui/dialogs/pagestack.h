#pragma once

#include <QList>
#include <QObject>
#include <QPointer>

#include <functional>

class CXGDialog;
class QKeyEvent;
class QWidget;

/// The dialogs that lie over a window, one above the other. The program's main frame owns one; dialogs find it by
/// themselves. While the surveyor picks something on the map the whole stack steps aside, modal runs included, and
/// comes back with the answer.
class PageStack : public QObject {
    Q_OBJECT
public:
    explicit PageStack(QWidget *window);
    ~PageStack() override;

    /// The stack of the widget's window, else of any shown window; when there is none, a plain window is made.
    static PageStack &of(QWidget *widget);

    /// Null when there is none yet.
    static PageStack *existing(const QWidget *widget);

    void open(CXGDialog *page);
    void close(CXGDialog *page);
    CXGDialog *top() const { return m_pages.isEmpty() ? nullptr : m_pages.last(); }
    bool contains(CXGDialog *page) const;
    QWidget *window() const { return m_window; }
    /// What notices may cover of the window's own contents; left out, that is all of it.
    std::function<QRect()> ground;

    void hidePages();
    void restorePages();
    bool hasHiddenPages() const { return !m_hiddenPages.isEmpty(); }

    /// Ends every dialog as if cancelled, the top one first.
    void cancelAll();
    /// The window is to close. False: not now. Closing answers no question, so an open one comes to the front. Other
    /// dialogs are cancelled, once the surveyor gives up what they and `mayEnd` hold; when the work behind them has
    /// ended without a question, the window closes by itself.
    bool confirmClose(const std::function<bool()> &mayEnd = [] { return true; });
    /// The surveyor has agreed to that, so no page comes back by itself.
    bool isClosing() const { return m_isClosing; }
    void stayOpen() { m_isClosing = false; }

    /// While a dialog is run modally; the work behind it goes on afterwards.
    struct ModalRun {
        ModalRun() { ++count; }
        ~ModalRun() { --count; }
        Q_DISABLE_COPY_MOVE(ModalRun)
        static inline int count = 0;
    };

    /// Qt gives the focus to the nearest widget around a tapped one that takes it. That must not be the window, or a
    /// tap on the key pad would take the focus and the selection from the field.
    static void preventFocusOnTap(QWidget *window);

signals:
    /// True while dialogs hide the window's own contents, which need not be drawn then.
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
    QList<HiddenPage> m_hiddenPages; // a dialog that opens meanwhile may step aside in its turn
    bool m_isClosing = false;
    bool m_isCovered = false;
};
