#pragma once

#include "app/ui/quillmarkapp.h"
#include "project/projectcoding.h"
#include "shell/ui/mainframe.h"
#include "surveyorhand.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

/// A dialog without a help page. Prompts, waits and the help itself need none.
bool lacksHelp(const CXGDialog &page);

/// The projects in which every tool is tried.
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
    /// Over a temporary folder, without the steps of the start: no project is open yet.
    Program();
    enum Start { WithStartWorkflow, NotStarted };
    /// Over this folder.
    explicit Program(const QString &folder, Start start = WithStartWorkflow);
    /// A message that the program shows while it ends is a failure.
    ~Program();

    Workbench &bench() const { return app.bench(); }
    QString projectFolder(const QString &name) const { return app.bench().folders.projects + '/' + name; }

    // Each accepts the pages and declines the questions on its way; no instrument is offered.
    void newProject(const QString &name, ProjectKind trial = ProjectKind::Plain);
    void openProject(const QString &name);
    void reopenProject() { openProject(bench().project.place().name); }

    void addPoint(const QString &name, const PntXYZ &place, const QString &code = {});
    /// A figure through stored points; returns its id.
    int addFigure(const std::vector<std::pair<QString, int>> &namesAndKinds);

    void tapMap(const PntXYZ &place);
    /// In the file chooser that is open.
    void chooseFile(const QString &path);
    /// Does the steps that the hand was given.
    [[nodiscard]] testing::AssertionResult run();

private:
    void show();
    void answerWhile(const std::function<void()> &work);

    QTemporaryDir m_home;
    QObject m_end; // comes after the program's

public:
    CQuillmarkApp app;
    SurveyorHand hand{app.frame()};
};
