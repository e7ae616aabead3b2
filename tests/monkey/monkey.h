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

/// Does one thing after the other with whatever is in sight, and prefers what it has tried least.
class Monkey : public QObject {
public:
    /// What outlasts one run of the program.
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
    /// Something that happens in the field, whatever is on the screen.
    void addEvent(Action event) { m_events.push_back(std::move(event)); }
    void beginWith(const QStringList &actions) { m_firstActions = actions; }
    /// Returns when it has done so many things and all pages are left.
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
