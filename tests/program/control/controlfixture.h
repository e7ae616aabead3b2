#pragma once

#include "job/jobstate.h"
#include "job/raw/recordedits.h"
#include "job/replay/rawreplay.h"
#include "program/finger.h"
#include "program/setupfixture.h"
#include "uikit/ui/lists/gridview.h"
#include "units/shownunits.h"

struct ControlFixture : SetupFixture {
    void measure(const PntXYZ &metres, int face = 1)
    {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(metres), face); }).tap("Measure");
    }
    void measureAndRest(const PntXYZ &metres, int face = 1)
    {
        measure(metres, face);
        hand.until("the shot", [this] { return !instruments().current().isMeasuring(); });
    }
    void storeStandardShot(const QString &name)
    {
        shoot(standardShot);
        hand.enter("Name", name).tap("Store");
    }
    /// Returns a length as buttons show it.
    QString worded(double metres) const
    {
        return withSpacedUnits(bench.units.FormatDistance(metres, false, unit::Metre));
    }
    double length(double metres) const { return bench.units.fromMetres(metres); }
    /// Checks a point whose position is given in metres from `corner`, in a local frame.
    void expectLocal(const QString &name, const PntXYZ &corner, const PntXYZ &metres)
    {
        const double scale = bench.job.scale.cogoCalc_getScaleFactor();
        const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
        EXPECT_NEAR(point.x, corner.x + length(metres.x) * scale, 2 * length(sightNoise)) << qPrintable(name);
        EXPECT_NEAR(point.y, corner.y + length(metres.y) * scale, 2 * length(sightNoise)) << qPrintable(name);
        EXPECT_NEAR(point.z, corner.z + length(metres.z), 2 * length(sightNoise)) << qPrintable(name);
    }
    /// Checks that the station moves if the prism height of its last sight is corrected. Restores the records
    /// afterwards.
    void expectStationFollows()
    {
        CQuillmarkDoc &project = bench.project;
        QStringList lines;
        ASSERT_FALSE(readRawLines(project.rawFile(), lines));
        const qsizetype sight = lines.lastIndexOf(QRegularExpression("^RS,.*,SD.*"));
        ASSERT_GE(sight, 0);
        const QString station = bench.job.orientation.GetOccupiedPoint().value_or(Pnt()).name;
        ASSERT_FALSE(project.correct({.inserted = {{aboveNotes(lines, sight), "LS,HI1.500,HR9.000"}}}));
        EXPECT_TRUE(project.recomputed().moved.contains(station)) << qPrintable(station);
        ASSERT_FALSE(project.rawFile().BackupFile(lines));
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    }
    /// Sets up on a free station by a resection from points 2 and 3.
    void occupyFreeStation(const QString &station)
    {
        program.addPoint("3", {1080, 1930, 103});
        chooseMode("Resection").enter("Instrument height", "1.5 m");
        for (const auto &[name, place] : {std::pair{"3", PntXYZ{1080, 1930, 103}}, {"2", backsightMark}}) {
            hand.enter("Known point", name);
            measureAndRest(place);
        }
        hand.tap("Accept").at("New point").enter("Name", station).tap("Store").at("Backsight summary").tap("Accept");
    }
    void selectRecord(const char *start)
    {
        hand.then([=, this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            grid->selectRow(grid->model()->match(grid->model()->index(0, 0), Qt::DisplayRole, start).value(0).row());
        });
    }
    void tick(int row, int column)
    {
        hand.then([=, this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            const QModelIndex cell = grid->model()->index(row, column);
            grid->scrollTo(cell);
            Finger(program).touchNow(grid->viewport(), grid->visualRect(cell).center());
        });
    }
    /// Types the shot that the simulated instrument would measure to a prism above this place, in gons and feet.
    void typeShot(const PntXYZ &metres, int face, bool withDistance = true)
    {
        const double east = metres.x - 1000, north = metres.y - 2000, up = metres.z + 2 - 101.5;
        const double circle = cogo_radToDeg(std::atan2(east, north)) - 45 + (face == 2 ? 180 : 0);
        const double zenith = cogo_radToDeg(std::atan2(std::hypot(east, north), up));
        const auto gons = [](double degrees) { return QString::number(normang(degrees) / 0.9, 'f', 6); };
        hand.at({}).tap("Measure").at("Manual shot").enter("Circle reading", gons(circle));
        hand.enter("Zenith angle", gons(face == 2 ? 360 - zenith : zenith));
        if (withDistance)
            hand.enter("Slope distance", QString::number(std::hypot(east, north, up) * 3937 / 1200, 'f', 5));
        hand.tap("Use").at({});
    }
    /// Sets up on the point `from` and stores a level traverse leg to the point `to`.
    void leg(const QString &from, const QString &back, const QString &to, double angle, double metres)
    {
        SetupRecord setup{.orientation = COrientate(&bench.points), .isByAzimuth = back.isEmpty()};
        setup.orientation.SetOccupiedPoint(from);
        setup.orientation.SetBacksightPoint(back);
        setup.orientation.backsightAzimuth = 180;
        setup.orientation.backsightShot = {0, 90};
        ASSERT_TRUE(station.manager().CommitSetup(setup));
        store(to, {angle, 90, length(metres)}, true);
    }
    void store(const QString &name, const Shot &shot, bool isLeg)
    {
        Pnt point(reduceObservation(shot, bench.job.orientation, reductionRules(bench.job)).value());
        point.name = name;
        RawRecords records = bench.points.raw().records();
        const Pnt from = bench.job.orientation.GetOccupiedPoint().value();
        isLeg ? records.WriteTraverse(from, point, shot, true) : records.WriteSideshot(from, point, shot);
        ASSERT_FALSE(bench.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}, records));
        if (!isLeg)
            return;
        updateTraverseAfterLeg(bench.points, bench.job, name);
        const auto points = [this] {
            QStringList names;
            for (const TraverseStation &station : bench.job.traverse)
                names << station.point.name;
            return names;
        };
        const QStringList followed = points();
        reloadTraverse(bench.points, bench.job);
        EXPECT_EQ(followed, points()) << "as the whole file tells it";
    }
};
