#pragma once

#include "instrument/ui/instrumenttools.h"
#include "shell/keymap.h"
#include "standardstation.h"
#include "survey/setup/ui/setupmanager.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/theme/theme.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

/// The error, in metres, that the noise of a shot and of its backsight can cause at a hundred metres.
inline constexpr double sightNoise = 0.002;
inline const PntXYZ standardShot{1070.7107, 1929.2893, 99.5};
inline const PntXYZ backsightMark{1035.355339, 2035.355339, 100.25}; // 50 m from the station, at azimuth 45

struct SetupFixture : testing::Test {
    SetupFixture()
    {
        timeoutSkipper.callOnTimeout([this] { station.tools().clock().skip(1000); });
        Theme::current().setDark(qEnvironmentVariableIsSet("QUILLMARK_DARK")); // for pictures in dark colours
    }
    void begin(const QString &project, ProjectKind trial = ProjectKind::Plain)
    {
        if (trial == ProjectKind::Awkward)
            station.origin = {612345.678, 5661002.867, 1308};
        program.newProject(project, trial);
        program.addPoint("1", station.inProject({1000, 2000, 100}));
        program.addPoint("2", station.inProject(backsightMark));
        station.connect();
    }
    Instruments &instruments() { return station.manager().instruments(); }
    SurveyorHand &chooseMode(const QString &mode, const QString &menu = "Set up and measure")
    {
        hand.at({}).until("the bar", [this] { return !instruments().current().isMeasuring(); });
        hand.then([this] { bench.keys.RunAction(KeyId::MeasureMode, 0, TopoMode); });
        return hand.at(menu).tap(mode).at({});
    }
    /// Sets up on point 1, as far as the backsight summary.
    void measureBacksight(int face = 1, bool hasDistance = true)
    {
        chooseMode("Set up").at("Set up").enter("Station point", "1").enter("Instrument height", "1.5 m");
        hand.tap("Point").enter("Backsight point", "2").picture("setup-dialog").tap("Accept");
        hand.at({}).then([this, face] { station.aimAt(station.inProject(backsightMark), face); });
        if (!hasDistance && !std::exchange(isWithoutDistance, true))
            hand.tap("Backsight").at("Backsight").tap("Angles only").at({});
        hand.tap("Measure").at("Backsight summary");
    }
    void shoot(const PntXYZ &metres, int face = 1)
    {
        hand.at({}).until("the mode",
            [this] { return instruments().mode() == MeasureMode::StorePoint && instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(metres), face); }).tap("Measure").at("New point");
    }
    bool run()
    {
        hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
        const auto result = program.run();
        EXPECT_TRUE(result);
        return result;
    }
    void expectAt(const QString &name, const PntXYZ &metres, double tolerance = sightNoise)
    {
        const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
        const PntXYZ wanted = station.inProject(metres);
        tolerance = bench.units.fromMetres(tolerance);
        EXPECT_NEAR(point.x, wanted.x, tolerance) << qPrintable(name);
        EXPECT_NEAR(point.y, wanted.y, tolerance) << qPrintable(name);
        EXPECT_NEAR(point.z, wanted.z, tolerance) << qPrintable(name);
    }
    /// Checks the points in the open project, after reopening and after recomputing.
    void expectAfterReplay(const std::vector<std::pair<QString, PntXYZ>> &points, double tolerance = sightNoise)
    {
        for (const char *stage : {"live", "reopened", "recomputed"}) {
            SCOPED_TRACE(stage);
            for (const auto &[name, metres] : points)
                expectAt(name, metres, tolerance);
            if (stage[0] == 'l')
                program.reopenProject();
            else
                ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }
    std::string records() const
    {
        QFile raw(bench.project.rawFile().fileName());
        return raw.open(QIODevice::ReadOnly) ? raw.readAll().toStdString() : std::string();
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    StandardStation station{program};
    bool isWithoutDistance = false; // the mode keeps this choice
    QTimer timeoutSkipper; // while this runs, time-outs of the driver take little time
};
