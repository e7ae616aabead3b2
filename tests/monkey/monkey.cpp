#include "monkey.h"

#include "inspector.h"
#include "program.h"
#include "shell/keymap.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/dialogs/progresswnd.h"

#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QTest>

namespace {

constexpr int pauseMs = 4;
constexpr int maxIdleSteps = 3000;

const QStringList likelyTexts{"1", "2", "3", "4", "5", "6", "10", "1.5", "25", "45", "90", "100", "1020", "2030"};
const QStringList oddTexts{"", "0", "-1", "-0.001", "99999999999999", "1e308", "1..2", "1..1", "1-6", "N45E", "abc",
    "1/0", "10+50", "5'6\"", "360", "180", "0.0000001", "%1", "a,b", "<b>", QString(70, u'7')};

bool isWithinReach(const QWidget *widget) { return widget->isVisible() && widget->isEnabled(); }

/// Returns the visible progress window, which covers all pages, or nullptr.
QWidget *progressIn(const QWidget &frame)
{
    const auto all = frame.findChildren<CProgressWnd *>();
    const auto shown = std::ranges::find_if(all, &QWidget::isVisible);
    return shown == all.end() ? nullptr : *shown;
}

} // namespace

Monkey::Monkey(Program &program, Inspector &inspector, Memory &memory, int seed)
    : m_program(program),
      m_inspector(inspector),
      m_memory(memory),
      m_random(unsigned(seed))
{
}

void Monkey::play(int steps)
{
    m_stepsLeft = steps;
    step();
    while (!m_hasLeft)
        QTest::qWait(pauseMs);
}

QString Monkey::screen() const
{
    const CMainFrame &frame = m_program.app.frame();
    const CXGDialog *page = m_program.app.frame().pages().top();
    if (!page)
        return QStringLiteral("Map %1").arg(frame.GetBarMode());
    static const QRegularExpression numbers("[0-9]+");
    QString name = page->title().section(u':', 0, 0).left(30);
    if (page->inherits("CPrompt"))
        name += '/' + page->findChildren<QLabel *>().last()->text().left(40).simplified();
    return name.remove(numbers);
}

void Monkey::step()
{
    ++m_memory.heartbeat;
    if (m_stepsLeft <= 0)
        return leave();
    QTimer::singleShot(pauseMs, this, &Monkey::step); // scheduled first, as an action may stay in a dialog's event loop
    const QString here = screen();
    m_inspector.lookAt(m_program, here);
    std::vector<Action> all = actions();
    if (!m_firstActions.isEmpty())
        std::erase_if(all, [this](const Action &action) { return action.name != m_firstActions.first(); });
    if (all.empty()) {
        if (++m_idleSteps == maxIdleSteps) {
            m_inspector.report(here + ": nothing can be done");
            m_stepsLeft = 0;
        }
        return;
    }
    m_idleSteps = 0;
    --m_stepsLeft;
    m_firstActions = m_firstActions.mid(1);
    std::vector<double> weights;
    for (const Action &action : all)
        weights.push_back(action.appeal * (0.1 + 3.0 / (1 + m_memory.tries.value(here + action.name))));
    const bool isEvent = !m_events.empty() && pick(25) == 0;
    const Action action = isEvent
        ? m_events[std::size_t(pick(int(m_events.size())))]
        : all[std::discrete_distribution<std::size_t>(weights.begin(), weights.end())(m_random)];
    ++m_memory.tries[here + action.name];
    std::fprintf(stderr, "%s: %s\n", qPrintable(here), qPrintable(action.name));
    ++m_actionsUnderWay;
    action.run();
    --m_actionsUnderWay;
}

void Monkey::leave()
{
    PageStack &pages = m_program.app.frame().pages();
    // Also scheduled when no page is left, because the program may open one by itself.
    QTimer::singleShot(pauseMs, this, &Monkey::step);
    const bool isMapAlone = !pages.top() && !pages.hasHiddenPages() && !QApplication::activePopupWidget();
    m_hasLeft = isMapAlone && m_actionsUnderWay == 0;
    if (m_hasLeft)
        return;
    if (++m_idleSteps > maxIdleSteps)
        qFatal("The program does not let go of \"%s\".", qPrintable(screen()));
    if (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
    else if (QWidget *progress = progressIn(m_program.app.frame()))
        QTest::keyClick(progress, Qt::Key_Escape);
    else if (pages.hasHiddenPages())
        pages.restorePages();
    else if (CXGDialog *page = pages.top())
        backOutOf(*page);
}

/// Leaves a page, mostly by its Cancel button. Without a project, that leads back to the question whether to end the
/// program, which can only be left by its OK button; so that is pressed at times.
void Monkey::backOutOf(CXGDialog &page)
{
    std::fprintf(stderr, "%s: back out\n", qPrintable(screen()));
    ++m_actionsUnderWay;
    if (pick(10) == 0)
        page.EndDialog(CXGDialog::Cancel);
    else
        (pick(4) == 0 || !page.cancelButton()->isVisible() ? page.okButton() : page.cancelButton())->click();
    --m_actionsUnderWay;
}

std::vector<Monkey::Action> Monkey::actions()
{
    std::vector<Action> all;
    if (QApplication::overrideCursor()) // the program is busy and takes no taps
        return all;
    if (QWidget *popup = QApplication::activePopupWidget()) {
        all.push_back({"close the pop-up", [popup] { popup->close(); }, 0.3});
        auto *menu = qobject_cast<QMenu *>(popup);
        for (QAction *entry : menu ? menu->actions() : QList<QAction *>()) {
            all.push_back({"choose " + entry->text(),
                [=] { QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(entry).center()); }});
        }
        for (QWidget *widget : popup->findChildren<QWidget *>())
            addActionsOf(widget, all);
        return all;
    }
    CMainFrame &frame = m_program.app.frame();
    QWidget *page = progressIn(frame) ? progressIn(frame) : frame.pages().top();
    for (QWidget *widget : (page ? page : &frame)->findChildren<QWidget *>())
        addActionsOf(widget, all);
    if (!page)
        addMapActions(all);
    return all;
}

void Monkey::addActionsOf(QWidget *widget, std::vector<Action> &actions)
{
    if (!isWithinReach(widget))
        return;
    const QString name = widget->accessibleName();
    if (auto *button = qobject_cast<QAbstractButton *>(widget)) {
        const auto *ours = qobject_cast<CBtn *>(button);
        const QString caption = button->text().isEmpty() ? name : button->text();
        if (caption == "Exit")
            return;
        const bool isMain = ours && ours->role() == CBtn::Primary;
        const bool isKey = ours && ours->role() == CBtn::Key;
        actions.push_back({"tap " + caption, [button] { button->click(); },
            isMain || caption == "Menu" ? 4
                : isKey                 ? 0.03
                                        : 1});
    } else if (auto *combo = qobject_cast<QComboBox *>(widget); combo && combo->count() > 0) {
        actions.push_back({"select in " + name, [this, combo] {
                               const int item = pick(combo->count());
                               combo->setCurrentIndex(item);
                               emit combo->activated(item);
                           }});
    } else if (KeyPadPanel::canTypeInto(widget)) {
        actions.push_back({"type into " + name, [this, widget] { type(widget); }, 3});
    } else if (auto *list = qobject_cast<QAbstractItemView *>(widget)) {
        actions.push_back({"tap a row", [this, list] { tapRow(list); }, 5});
    }
}

void Monkey::addMapActions(std::vector<Action> &actions)
{
    Workbench &bench = m_program.bench();
    if (!bench.project.isOpen())
        return;
    const auto tapBetween = [this, &bench](double share) {
        const auto any = [&] { return bench.points.pointRecord(QString::number(1 + pick(6))).value_or(Pnt(0, 0, 0)); };
        const Pnt a = any(), b = any();
        m_program.tapMap({a.x + share * (b.x - a.x), a.y + share * (b.y - a.y), 0});
    };
    actions.push_back({"tap a point", [=] { tapBetween(0); }, 12});
    actions.push_back({"tap between points", [=] { tapBetween(0.5); }, 8});
    for (const KeyAction &key : KeyMap::actions()) {
        actions.push_back({QStringLiteral("key ") + key.name,
            [&bench, id = key.id] { bench.keys.RunAction(id, 0, bench.frame.GetBarMode()); }, 0.2});
    }
}

void Monkey::type(QWidget *field)
{
    const QStringList &texts = pick(5) == 0 ? oddTexts : likelyTexts;
    const QString text = texts[pick(int(texts.size()))];
    std::fprintf(stderr, "    \"%s\"\n", qPrintable(text));
    const QPointer<QWidget> alive(field);
    field->setFocus();
    for (const QChar character : QStringLiteral(" ") + text) {
        if (!alive || !alive->hasFocus())
            return;
        if (character == u' ') {
            QMetaObject::invokeMethod(field, "selectAll");
            QTest::keyClick(field, Qt::Key_Delete);
        } else {
            QKeyEvent press(QEvent::KeyPress, 0, {}, character);
            QApplication::sendEvent(field, &press);
        }
    }
    if (alive && pick(2) == 0) {
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QApplication::sendEvent(field, &enter);
    }
}

void Monkey::tapRow(QAbstractItemView *list)
{
    const QPointer<QWidget> rows = list->viewport();
    if (pick(4) == 0 && list->model() && list->model()->rowCount() > 0)
        list->scrollTo(list->model()->index(pick(list->model()->rowCount()), 0));
    const QPointF at(pick(std::max(1, rows->width())), pick(std::max(1, pick(2) ? rows->height() : 150)));
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        if (!rows)
            return;
        QMouseEvent event(type, at, rows->mapToGlobal(at), Qt::LeftButton,
            type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
        QApplication::sendEvent(rows, &event);
    }
}
