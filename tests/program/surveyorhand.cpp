#include "surveyorhand.h"

#include "mapview/ndcview.h"
#include "mapview/ui/mapwidget.h"
#include "shell/ui/mainframe.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QApplication>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTest>
#include <QTimer>

namespace {

constexpr int pauseMs = 5;
constexpr int waitsForMenu = 10;
// The limit for one step is 30 seconds, also on a busy machine. QUILLMARK_IMPATIENT shortens it for whoever writes a
// test. It is still longer than the program needs to give up a silent instrument, or to search for Bluetooth devices.
const int maxWaits = qEnvironmentVariableIsSet("QUILLMARK_IMPATIENT") ? 2000 : 6000;

QString firstRows(const QAbstractItemModel &model)
{
    QStringList cells;
    for (int row = 0; row < std::min(model.rowCount(), 12); ++row) {
        for (int column = 0; column < std::min(model.columnCount(), 3); ++column)
            cells << model.index(row, column).data().toString();
    }
    cells.removeAll(QString());
    return cells.join("; ");
}

/// Runs `action` after the program's queued events, and after those that they queue in turn. Otherwise, the step after
/// one that took longer than the pause would overtake them, which no finger can do.
void afterQueuedEvents(QObject *context, const std::function<void()> &action, int rounds = 3)
{
    if (rounds == 0)
        return action();
    QTimer::singleShot(0, context, [=] { afterQueuedEvents(context, action, rounds - 1); });
}

/// Returns whether the program takes input, as a surveyor sees before he taps or presses a key. While the wait cursor
/// is shown, the program holds back real taps, but not those from here.
bool isSettled() { return !tapguard::isGuarding() && tapguard::isReadyForKeys() && !QApplication::overrideCursor(); }

} // namespace

SurveyorHand::SurveyorHand(CMainFrame &frame) : m_frame(frame)
{
    if (!ScreenReview::folder().isEmpty())
        reviewScreens();
}

const ScreenReview &SurveyorHand::reviewScreens() { return m_review ? *m_review : m_review.emplace(m_frame); }

CXGDialog *SurveyorHand::top() const { return m_frame.pages().top(); }

SurveyorHand &SurveyorHand::add(const QString &what, std::function<bool()> act)
{
    m_steps.append({m_title, what, std::move(act)});
    return *this;
}

SurveyorHand &SurveyorHand::at(const QString &title)
{
    m_title = title;
    return *this;
}

SurveyorHand &SurveyorHand::tap(const QString &caption)
{
    return add("tap " + caption, [this, caption] {
        const QWidget *place = top() ? static_cast<QWidget *>(top()) : &m_frame;
        for (QAbstractButton *button : place->findChildren<QAbstractButton *>()) {
            if (!button->isVisible() || !button->isEnabled()
                || (button->text() != caption && button->accessibleName() != caption))
                continue;
            QTest::mouseClick(button, Qt::LeftButton);
            return true;
        }
        return false;
    });
}

SurveyorHand &SurveyorHand::type(const QString &text)
{
    return add("type " + text, [text] {
        auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        if (!field || field->isReadOnly())
            return false;
        field->selectAll();
        // Not sent through the window, where the next step could come between two characters.
        text.isEmpty() ? QTest::keyClick(field, Qt::Key_Delete) : QTest::keyClicks(field, text);
        return true;
    });
}

SurveyorHand &SurveyorHand::press(Qt::Key key)
{
    return add("press a key", [this, key] {
        QTest::keyClick(m_frame.windowHandle(), key);
        return true;
    });
}

SurveyorHand &SurveyorHand::choose(const QString &entry)
{
    return add("choose " + entry, [entry] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        for (QAction *action : menu ? menu->actions() : QList<QAction *>()) {
            if (!action->isEnabled() || !action->text().contains(entry))
                continue;
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
            return true;
        }
        return false;
    });
}

template <class Widget> QList<Widget *> SurveyorHand::inSight() const
{
    QList<Widget *> widgets = (top() ? static_cast<QWidget *>(top()) : &m_frame)->findChildren<Widget *>();
    widgets.removeIf([](const Widget *widget) { return !widget->isVisible(); });
    return widgets;
}

QString SurveyorHand::sight() const
{
    QStringList texts;
    for (const CBtn *button : inSight<CBtn>()) {
        const QString caption = button->text().isEmpty() ? button->accessibleName() : button->text();
        texts << QString(button->isEnabled() ? "[%1]" : "[%1, off]").arg(caption);
    }
    for (const QLabel *label : inSight<QLabel>())
        texts << label->text();
    for (const QComboBox *choice : inSight<QComboBox>())
        texts << '<' + firstRows(*choice->model()) + '>';
    for (const QAbstractItemView *list : inSight<QAbstractItemView>()) {
        if (list->model() && !qobject_cast<const QHeaderView *>(list))
            texts << '{' + firstRows(*list->model()) + '}';
    }
    texts.removeAll(QString());
    return texts.join(" | ");
}

SurveyorHand &SurveyorHand::reachMenu()
{
    // The menu may have reopened by itself after the last tool, or one of its pages after an export.
    return at(anyPage).add("reach the menu", [this] {
        if (auto *page = dynamic_cast<CMenuPage *>(top()); page && page->title() != "Menu")
            QTimer::singleShot(0, page, [page] { page->cancelButton()->click(); });
        if (!top() && m_frame.isIdle())
            QTimer::singleShot(0, &m_frame, [this] {
                for (CBtn *button : top() ? QList<CBtn *>() : inSight<CBtn>()) {
                    if (button->text() == "Menu" || button->accessibleName() == "Menu")
                        return QTest::mouseClick(button, Qt::LeftButton);
                }
            });
        return top() && top()->title() == "Menu";
    });
}

SurveyorHand &SurveyorHand::menu(const QString &page, const QString &entry)
{
    reachMenu().at("Menu").tap(page);
    return at(page).tap(entry).at({});
}

SurveyorHand &SurveyorHand::backToMap() { return reachMenu().at("Menu").tap("Map").at({}); }

SurveyorHand &SurveyorHand::enter(const QString &label, const QString &text)
{
    add("find the field " + label, [this, label] {
        for (QLineEdit *field : inSight<QLineEdit>()) {
            if (field->accessibleName() == label && field->isEnabled()) {
                field->setFocus();
                return true;
            }
        }
        return false;
    });
    return type(text);
}

SurveyorHand &SurveyorHand::select(const QString &label, const QString &item)
{
    return add("select " + item, [this, label, item] {
        for (QComboBox *choice : inSight<QComboBox>()) {
            if (const int index = choice->findText(item); choice->accessibleName() == label && index >= 0) {
                choice->setCurrentIndex(index);
                emit choice->activated(index);
                return true;
            }
        }
        return false;
    });
}

SurveyorHand &SurveyorHand::row(const QString &text)
{
    return add("find the row " + text, [this, text] {
        for (QAbstractItemView *list : inSight<QAbstractItemView>()) {
            const QAbstractItemModel *model = list->model();
            for (int column = 0; model && !qobject_cast<QHeaderView *>(list) && column < model->columnCount();
                 ++column) {
                const auto found = model->match(
                    model->index(0, column), Qt::DisplayRole, text, 1, Qt::MatchExactly | Qt::MatchRecursive);
                if (found.isEmpty())
                    continue;
                list->scrollTo(found.first());
                QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(found.first()).center());
                return true;
            }
        }
        return false;
    });
}

void SurveyorHand::tapMapNow(const PntXYZ &place)
{
    auto *map = m_frame.findChild<MapWidget *>();
    const QPointF pixel = map->map().view().toPixel(scenePoint(place));
    if (pixel.manhattanLength() < 1e9) // a larger value does not fit into an integer
        QTest::mouseClick(map, Qt::LeftButton, {}, pixel.toPoint());
}

SurveyorHand &SurveyorHand::tapMap(const PntXYZ &place)
{
    return then([this, place] { tapMapNow(place); });
}

SurveyorHand &SurveyorHand::see(const QString &text)
{
    return add("see " + text, [this, text] {
        const auto *said = m_frame.findChild<PassingNotice *>(); // the notice may have disappeared
        return (said && said->accessibleName().contains(text))
            || std::ranges::any_of(inSight<QLabel>(), [&](const QLabel *label) {
                   constexpr QChar thinSpace(0x202f); // stands between a number and its unit
                   return label->text().replace(thinSpace, u' ').contains(text)
                       || label->text().remove(thinSpace).contains(text);
               });
    });
}

SurveyorHand &SurveyorHand::picture(const QString &name)
{
    const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES");
    if (folder.isEmpty())
        return *this;
    QDir().mkpath(folder);
    const QSize before = m_frame.size();
    for (const QSize size : {QSize(480, 800), QSize(800, 480), QSize(1280, 800)}) {
        const QString file = QStringLiteral("%1/%2-%3x%4.png").arg(folder, name).arg(size.width()).arg(size.height());
        then([this, size] { m_frame.resize(size); });
        then([] {}); // gives the layouts time
        then([this, file] { m_frame.grab().save(file); });
    }
    return then([this, before] { m_frame.resize(before); });
}

SurveyorHand &SurveyorHand::then(std::function<void()> action)
{
    return add("act", [action = std::move(action)] {
        action();
        return true;
    });
}

void SurveyorHand::work()
{
    m_isWorking = !m_steps.isEmpty();
    if (!m_isWorking)
        return;
    // Scheduled before the step, because that may open a dialog. The next step then runs in the dialog's event loop,
    // where a repeating timer would not fire.
    QTimer::singleShot(pauseMs, this, [this] { afterQueuedEvents(this, [this] { work(); }); });
    // Without a window manager, nothing gives the focus back after a menu has closed.
    if (!QApplication::activePopupWidget() && !QApplication::activeWindow())
        m_frame.activateWindow();
    if (m_review && m_review->takeNextStep())
        return;
    const auto *sign = m_frame.findChild<CProgressWnd *>();
    if (!isSettled() || (sign && sign->isStill())) // the progress window covers everything
        return;
    closeOverQuestion();
    const Step step = m_steps.first();
    if (step.title == anyPage || step.title == (top() ? top()->title() : QString())) {
        m_steps.removeFirst();
        if (step.act()) {
            m_waits = 0;
            return;
        }
        m_steps.prepend(step);
    }
    if (++m_waits < maxWaits)
        return;
    m_problem = QStringLiteral("\"%1\" does not come to: %2. On top is \"%3\": %4")
                    .arg(step.title, step.what, top() ? top()->title() : QString(), sight());
    m_steps.clear();
    qWarning("%s", qPrintable(m_problem));
    closeAllPages();
}

void SurveyorHand::closeOverQuestion()
{
    constexpr char closedOver[] = "closedOver";
    const QPointer<CXGDialog> page = top();
    const bool isQuestion = qobject_cast<CPrompt *>(page.data()) && page->headerStyle() != CXGDialog::CancelOnly;
    if (!isQuestion || page->property(closedOver).toBool())
        return;
    page->setProperty(closedOver, true);
    m_frame.close();
    if (top() != page || !m_frame.isVisible())
        m_problem = "The window closes over the question: " + sight();
}

/// Closes all pages, because run() only returns when none is left. The program may answer a cancelled page with the
/// next one.
void SurveyorHand::closeAllPages()
{
    if (!top() && !m_frame.pages().hasHiddenPages() && !QApplication::activePopupWidget())
        return;
    if (++m_waits > maxWaits + 200)
        qFatal("The program does not let go.");
    QTimer::singleShot(pauseMs, this, &SurveyorHand::closeAllPages);
    if (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
    m_frame.pages().cancelAll();
}

bool SurveyorHand::run()
{
    if (!m_isWorking)
        work();
    // A page that opens after the last step runs its event loop inside that of the page below, which would never
    // continue. The menu does so by itself after many tools.
    QObject whileRunning;
    int waits = 0;
    const std::function<void()> watch = [&] {
        QTimer::singleShot(pauseMs, &whileRunning, watch);
        waits = m_steps.isEmpty() && m_problem.isEmpty() && top() ? waits + 1 : 0;
        if (auto *menu = dynamic_cast<CMenuPage *>(top()); menu && waits == waitsForMenu) {
            waits = 0;
            (menu->title() == "Menu" ? menu->okButton() : menu->cancelButton())->click();
        } else if (waits == maxWaits) {
            m_problem = QStringLiteral("\"%1\" is still open after the last step: %2").arg(top()->title(), sight());
            closeAllPages();
        }
    };
    watch();
    while (!m_steps.isEmpty() || !isSettled())
        QTest::qWait(pauseMs);
    return m_problem.isEmpty();
}
