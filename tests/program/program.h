#pragma once

#include "app/ui/quillmarkapp.h"
#include "project/projectcoding.h"
#include "shell/ui/mainframe.h"
#include "surveyorhand.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Returns whether a dialog has no help page although it needs one. Prompts, waits and the help itself need none.
bool lacksHelp(const CXGDialog &page);

/// The projects in which every tool is tested.
enum class ProjectKind {
    Plain, // metres, degrees from north, scale 1
    Awkward, // US survey feet, gons from south, scale 0.9996
    Bearings // US survey feet and inches, quadrant bearings
};

/// The whole program in its real frame.
///     Program program;
///     program.newProject("Mill Lane", ProjectKind::Awkward);
///     program.addPoint("1", {1000, 2000, 10});
///     program.hand.menu("Calculations", "Inverse").tapMap({1000, 2000}).picture("inverse");
///     ASSERT_TRUE(program.run());
class Program {
public:
    /// Starts the program over a temporary folder, without the steps of a first start. No project is open yet.
    Program();
    enum Start { WithStartWorkflow, NotStarted };
    /// Starts the program over this folder.
    explicit Program(const QString &folder, Start start = WithStartWorkflow);
    /// Ends the program. If it shows a message meanwhile, the test fails.
    ~Program();

    Workbench &bench() const { return app.bench(); }
    QString projectFolder(const QString &name) const { return app.bench().folders.projects + '/' + name; }

    // These accept the pages and decline the questions on their way. No instrument is offered.
    void newProject(const QString &name, ProjectKind trial = ProjectKind::Plain);
    void openProject(const QString &name);
    void reopenProject() { openProject(bench().project.place().name); }

    void addPoint(const QString &name, const PntXYZ &place, const QString &code = {});
    /// Adds a figure through stored points, and returns its id.
    int addFigure(const std::vector<std::pair<QString, int>> &namesAndKinds);

    void tapMap(const PntXYZ &place);
    /// Chooses a file in the file chooser, which must be open.
    void chooseFile(const QString &path);
    /// Performs the steps that were given to `hand`.
    [[nodiscard]] testing::AssertionResult run();

private:
    void show();
    void answerWhile(const std::function<void()> &work);

    QTemporaryDir m_home;
    QObject m_end; // destroyed after `app`, so that it sees the messages at the end

public:
    CQuillmarkApp app;
    SurveyorHand hand{app.frame()};
};
