#pragma once

#include "screenreview.h"

#include <QList>
#include <QObject>

#include <functional>
#include <optional>

class CMainFrame;
class CXGDialog;
struct PntXYZ;

/// Works with the program as a surveyor would: one step after the other, each as soon as its window is on top. Dialogs
/// run their own event loops meanwhile, so the steps are collected first and then run. Over each question, it first
/// closes the program's window, which must neither answer the question nor end the program.
///     SurveyorHand hand(program.frame());
///     hand.at("Projects").tap("New");
///     hand.at("New project").type("Mill Lane").tap("Create");
///     hand.run();
class SurveyorHand : public QObject {
public:
    explicit SurveyorHand(CMainFrame &frame);

    static inline const QString anyPage = QStringLiteral("*");

    /// Sets the title of the dialog for the following steps. An empty title stands for the map.
    SurveyorHand &at(const QString &title);
    /// Taps the button or switch with this caption.
    SurveyorHand &tap(const QString &caption);
    /// Replaces the text of the field that has the focus.
    SurveyorHand &type(const QString &text);
    SurveyorHand &press(Qt::Key key);
    /// Chooses an entry of the open pop-up menu, by a part of its text.
    SurveyorHand &choose(const QString &entry);
    /// Goes from the map through the main menu to an entry of one of its pages. The following steps are for the map.
    SurveyorHand &menu(const QString &page, const QString &entry);
    /// Returns to the map from the main menu or one of its pages.
    SurveyorHand &backToMap();
    /// Replaces the text of the field with this label.
    SurveyorHand &enter(const QString &label, const QString &text);
    /// Selects an item in the drop-down list with this label.
    SurveyorHand &select(const QString &label, const QString &item);
    /// Taps the list cell with this text.
    SurveyorHand &row(const QString &text);
    SurveyorHand &tapMap(const PntXYZ &place);
    /// Waits for a label or a passing notice that contains this text.
    SurveyorHand &see(const QString &text);
    SurveyorHand &until(const QString &what, std::function<bool()> isTrue) { return add(what, std::move(isTrue)); }
    /// Saves pictures of the frame at the three screen sizes, if the environment variable QUILLMARK_PICTURES names a
    /// folder.
    SurveyorHand &picture(const QString &name);
    SurveyorHand &then(std::function<void()> action);

    void tapMapNow(const PntXYZ &place);
    /// From now on, stops at each new screen to review it.
    const ScreenReview &reviewScreens();

    /// Performs all steps, and waits for their end. Returns false if the program does not reach one of them; problem()
    /// tells why.
    [[nodiscard]] bool run();
    QString problem() const { return m_problem; }

private:
    SurveyorHand &reachMenu();
    struct Step {
        QString title;
        QString what;
        std::function<bool()> act; // returns false if it is not possible yet
    };
    SurveyorHand &add(const QString &what, std::function<bool()> act);
    void work();
    void closeAllPages();
    CXGDialog *top() const;
    /// Returns the visible widgets of a type in the top dialog, or beside the map if no dialog is open.
    template <class Widget> QList<Widget *> inSight() const;
    QString sight() const;

    CMainFrame &m_frame;
    QString m_title;
    QList<Step> m_steps;
    int m_waits = 0;
    void closeOverQuestion();
    bool m_isWorking = false; // a timer is pending
    QString m_problem;
    std::optional<ScreenReview> m_review;
};
