#pragma once

#include "screenreview.h"

#include <QList>
#include <QObject>

#include <functional>
#include <optional>

class CMainFrame;
class CXGDialog;
struct PntXYZ;

/// Works with the program as a surveyor would: one step after the other, each as soon as the window that it is for lies
/// on top. Dialogs run their own event loops meanwhile, so the steps are laid down first and then run.
/// Over each question it closes the window first, which must neither answer it nor end the program.
///     SurveyorHand hand(program.frame());
///     hand.at("Projects").tap("New");
///     hand.at("New project").type("Mill Lane").tap("Create");
///     hand.run();
class SurveyorHand : public QObject {
public:
    explicit SurveyorHand(CMainFrame &frame);

    static inline const QString anyPage = QStringLiteral("*");

    /// The steps after this are for the dialog of that title; none stands for the map.
    SurveyorHand &at(const QString &title);
    /// Presses the button or switch of that caption.
    SurveyorHand &tap(const QString &caption);
    /// Into the field that has the focus, in place of what it holds.
    SurveyorHand &type(const QString &text);
    SurveyorHand &press(Qt::Key key);
    /// An entry of the menu that has popped up, by a part of its text.
    SurveyorHand &choose(const QString &entry);
    /// From the map through the main menu to an entry of one of its pages; the steps after it are for the map.
    SurveyorHand &menu(const QString &page, const QString &entry);
    /// From the main menu or one of its pages.
    SurveyorHand &backToMap();
    /// Into the field of that label, in place of what it holds.
    SurveyorHand &enter(const QString &label, const QString &text);
    /// An item of the drop-down of that label.
    SurveyorHand &select(const QString &label, const QString &item);
    /// The row of a list that has a cell with this text.
    SurveyorHand &row(const QString &text);
    SurveyorHand &tapMap(const PntXYZ &place);
    /// Waits for a label that contains this text, or has the notice that was said last contain it.
    SurveyorHand &see(const QString &text);
    SurveyorHand &until(const QString &what, std::function<bool()> isTrue) { return add(what, std::move(isTrue)); }
    /// With QUILLMARK_PICTURES=FOLDER in the environment, saves the frame there at the three screen sizes.
    SurveyorHand &picture(const QString &name);
    SurveyorHand &then(std::function<void()> action);

    void tapMapNow(const PntXYZ &place);
    /// From now on it stops at each screen that is new to it, and has it reviewed.
    const ScreenReview &reviewScreens();

    /// Waits until all steps are done. False, with the reason, when the program does not come to one of them.
    [[nodiscard]] bool run();
    QString problem() const { return m_problem; }

private:
    SurveyorHand &reachMenu();
    struct Step {
        QString title;
        QString what;
        std::function<bool()> act; // false: not possible yet
    };
    SurveyorHand &add(const QString &what, std::function<bool()> act);
    void work();
    void closeAllPages();
    CXGDialog *top() const;
    /// Those that can be seen, in the top dialog or else beside the map.
    template <class Widget> QList<Widget *> inSight() const;
    QString sight() const;

    CMainFrame &m_frame;
    QString m_title;
    QList<Step> m_steps;
    int m_waits = 0;
    void closeOverQuestion();
    bool m_isWorking = false; // a timer is under way
    QString m_problem;
    std::optional<ScreenReview> m_review;
};
