#pragma once

#include <QList>
#include <QObject>

#include <functional>

class CMainFrame;
class CXGDialog;

/// Works with the program as a surveyor would: one step after the other, each as soon as the window that it is for lies
/// on top. Dialogs run their own event loops meanwhile, so the steps are laid down first and then run.
///     SurveyorHand hand(program.frame());
///     hand.at("Projects").tap("New");
///     hand.at("New project").type("Mill Lane").tap("Create");
///     hand.run();
class SurveyorHand : public QObject {
public:
    explicit SurveyorHand(CMainFrame &frame);

    /// The steps after this are for the dialog of that title; none stands for the map.
    SurveyorHand &at(const QString &title);
    /// Presses the button of that caption.
    SurveyorHand &tap(const QString &caption);
    /// Into the field that has the focus, in place of what it holds.
    SurveyorHand &type(const QString &text);
    SurveyorHand &press(Qt::Key key);
    /// An entry of the menu that has popped up, by a part of its text.
    SurveyorHand &choose(const QString &entry);
    SurveyorHand &then(std::function<void()> action);

    /// Waits until all steps are done. False, with the reason, when the program does not come to one of them.
    [[nodiscard]] bool run();
    QString problem() const { return m_problem; }

private:
    struct Step {
        QString title;
        QString what;
        std::function<bool()> act; // false: not possible yet
    };
    SurveyorHand &add(const QString &what, std::function<bool()> act);
    void work();
    CXGDialog *top() const;

    CMainFrame &m_frame;
    QString m_title;
    QList<Step> m_steps;
    int m_waits = 0;
    QString m_problem;
};
