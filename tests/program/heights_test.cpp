// Which target height holds when a set-up goes on. One that looks right and is wrong lifts every point.
#include "program.h"

#include "instrument/ui/instrumenttools.h"
#include "shell/livesettings.h"
#include "survey/setup/setupheights.h"
#include "survey/setup/ui/setupmanager.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"

#include <filesystem>

namespace {

enum Handheld { Mine, Other };
enum Target { Prism, Mini = 5 }; // in the list of every handheld

struct Visit {
    Handheld handheld;
    const char *project;
    Target target;
    double found; // when the set-up goes on
    double left; // when the project closes
    const char *answer = nullptr; // the surveyor is asked
};

struct Heights : testing::Test {
    QString homeOf(Handheld handheld) const { return homes.filePath(QString::number(handheld)); }
    /// With all its files, in place of those that are there.
    void bring(const QString &project, Handheld handheld)
    {
        const Handheld from = places.value(project, handheld);
        places[project] = handheld;
        const auto folder = [&](Handheld of) { return (homeOf(of) + "/Projects/" + project).toStdString(); };
        if (from == handheld)
            return;
        std::filesystem::remove_all(folder(handheld));
        std::filesystem::create_directories(folder(handheld));
        std::filesystem::copy(folder(from), folder(handheld), std::filesystem::copy_options::recursive);
    }
    void setUp(Program &program, CSetupManager &manager)
    {
        program.addPoint("1", {1000, 2000, 100});
        SetupRecord setup{.orientation = COrientate(&program.bench().points), .isByAzimuth = true};
        setup.orientation.SetOccupiedPoint("1");
        setup.orientation.backsightShot = {0, 90};
        ASSERT_TRUE(manager.CommitSetup(setup));
    }
    void make(const Visit &visit)
    {
        const bool isNew = !places.contains(visit.project);
        bring(visit.project, visit.handheld);
        Program program(homeOf(visit.handheld), Program::NotStarted);
        auto &tools = program.bench().subjects.get<TotalStationTools>();
        auto &manager = program.bench().subjects.get<CSetupManager>();
        isNew ? program.newProject(visit.project) : program.openProject(visit.project);
        tools.instruments().setKind(InstrumentKind::SimulatedTotalStation);
        ASSERT_TRUE(tools.Connect());
        for (const T2::Sight sight : {T2::Foresight, T2::Backsight})
            tools.station().SetCurrentTarget(sight, visit.target);
        if (isNew) {
            setUp(program, manager);
        } else {
            QTimer::singleShot(0, &manager, &CSetupManager::confirmSetup);
            program.hand.at("Set-up").tap("Keep").at(visit.answer ? "Target height" : "");
            visit.answer ? program.hand.tap(visit.answer) : program.hand.then([] {});
            program.hand.at({}).then([] {});
            ASSERT_TRUE(program.run());
            EXPECT_DOUBLE_EQ(tools.station().GetTargetHeight(), visit.found);
        }
        tools.instruments().setKind(InstrumentKind::GnssDemo); // a correction may come later
        tools.setTargetHeight(T2::Foresight, visit.left);
        const auto kept = readSetupHeights(program.bench().project);
        EXPECT_DOUBLE_EQ(kept ? kept->foresight.metres : 0, visit.left) << "a power cut";
        program.bench().project.OnCloseDocument();
    }

    QTemporaryDir homes;
    QMap<QString, Handheld> places;
};

} // namespace

TEST_F(Heights, AreThoseTypedLastForTheTargetInUse)
{
    const struct {
        const char *name;
        std::vector<Visit> visits;
    } rows[] = {
        {"the next day", {{Mine, "Day", Prism, 0, 1.8}, {Mine, "Day", Prism, 1.8, 1.8}}},
        {"after another project",
            {{Mine, "Yard", Prism, 0, 1.8}, {Mine, "Lane", Prism, 0, 2.1}, {Mine, "Yard", Prism, 2.1, 2.1}}},
        {"with another target",
            {{Mine, "Mill", Prism, 0, 1.8}, {Mine, "Hill", Mini, 0, 0.1}, {Mine, "Mill", Mini, 0.1, 0.1}}},
        {"on another handheld", {{Mine, "Away", Prism, 0, 1.7}, {Other, "Away", Prism, 1.7, 1.3}}},
        {"copied back, where the pole has another height",
            {{Mine, "Away", Prism, 1.7, 1.3, "Keep 1.700\u202fm"}, {Mine, "Yard", Prism, 1.3, 1.8}}},
        {"on another handheld with another target", {{Other, "Yard", Mini, 1.8, 1.8, "Use 1.800\u202fm"}}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        for (const Visit &visit : row.visits) {
            SCOPED_TRACE(visit.project);
            make(visit);
        }
    }
}
