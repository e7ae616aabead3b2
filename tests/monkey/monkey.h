#pragma once

#include <QHash>
#include <QObject>

#include <atomic>
#include <functional>
#include <random>
#include <vector>

class CXGDialog;
class Inspector;
class Program;
class QAbstractItemView;

/// Performs random actions on whatever is visible, and prefers those that it has tried least.
class Monkey : public QObject {
public:
    /// What is kept from one round to the next.
    struct Memory {
        QHash<QString, int> tries;
        std::atomic<int> heartbeat = 0;
    };
    struct Action {
        QString name;
        std::function<void()> run;
        double appeal = 1;
    };

    Monkey(Program &program, Inspector &inspector, Memory &memory, int seed);
    /// Adds something that can happen in the field at any time, whatever is on the screen.
    void addEvent(Action event) { m_events.push_back(std::move(event)); }
    void beginWith(const QStringList &actions) { m_firstActions = actions; }
    /// Performs `steps` actions, then leaves all pages.
    void play(int steps);
    int pick(int count) { return int(m_random() % unsigned(count)); }

private:
    void step();
    void leave();
    void backOutOf(CXGDialog &page);
    QString screen() const;
    std::vector<Action> actions();
    void addActionsOf(QWidget *widget, std::vector<Action> &actions);
    void addMapActions(std::vector<Action> &actions);
    void type(QWidget *field);
    void tapRow(QAbstractItemView *list);

    Program &m_program;
    Inspector &m_inspector;
    Memory &m_memory;
    std::mt19937 m_random;
    QStringList m_firstActions;
    std::vector<Action> m_events;
    int m_stepsLeft = 0;
    int m_idleSteps = 0;
    int m_actionsUnderWay = 0;
    bool m_hasLeft = false;
};
