#include "coordsys/gpsposition.h"
#include "coordsys/localtransformation.h"
#include "coordsys/projectposition.h"
#include "coordsys/tests/fakehost.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "units/unitcodes.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <thread>

namespace {

struct Position : testing::Test {
    QTemporaryDir folder;
    geodesy::Dictionary dictionary;
    CGPSPosition position{dictionary};
    QString noGeoid = CLoadStr(text::EllipsoidHeights);

    void SetUp() override { ASSERT_FALSE(position.SetMappingFolder(folder.path())); }
    void copyGeoid() const { QFile::copy("/usr/share/proj/egm96_15.gtx", folder.filePath("egm96.gtx")); }
};

} // namespace

TEST_F(Position, ConvertsBothWaysWithGeoid)
{
    double north = 0, east = 0, elevation = 0;
    EXPECT_EQ(position.ProcessPosition(49.25, -116.5, 500, &north, &east, &elevation), PositionFailed);
    EXPECT_FALSE(position.LastError().isEmpty()) << "before a system is chosen";

    copyGeoid();
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM83-11", "egm96.gtx", {}}));
    ASSERT_EQ(position.ProcessPosition(49.25, -116.5, 500, &north, &east, &elevation), PositionConverted);
    EXPECT_NEAR(east, 536387.808, 0.001);
    EXPECT_NEAR(north, 5455367.981, 0.001);
    EXPECT_NEAR(elevation, 515.519, 0.001);
    double latitude = 0, longitude = 0, height = 0;
    ASSERT_EQ(position.ProjectToLatLon(north, east, elevation, &latitude, &longitude, &height), PositionConverted);
    EXPECT_NEAR(latitude, 49.25, 1e-10);
    EXPECT_NEAR(longitude, -116.5, 1e-10);
    EXPECT_NEAR(height, 500, 1e-6);

    EXPECT_EQ(position.ProcessPosition(49.25, -100, undefined, &north, &east, &elevation), PositionOutsideRange);
    EXPECT_GT(east, 1e6);
    EXPECT_FALSE(isDefined(elevation)) << "no height, no elevation";
}

TEST_F(Position, TakesSystemAndGeoidTogetherOrNotAtAll)
{
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM83-11", noGeoid, {}}));
    QFile broken(folder.filePath("broken.byn"));
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly) && broken.write("no geoid") > 0);
    broken.close();
    for (const ProjectSystem &names : {ProjectSystem{"UTM83-99", noGeoid, {}},
             ProjectSystem{"UTM83-12", "missing.byn", {}}, ProjectSystem{"UTM83-12", "broken.byn", {}},
             ProjectSystem{"", noGeoid, {}}, ProjectSystem{"UTM83-12", "", {}}}) {
        const auto failure = position.SetCoordinateSystem(names);
        ASSERT_TRUE(failure) << qPrintable(names.systemKey + ' ' + names.geoidName);
        EXPECT_FALSE(failure->text.isEmpty());
        EXPECT_EQ(position.Converter()->names().systemKey, "UTM83-11");
    }
}

TEST_F(Position, NeverConvertsWithAnotherProjectsSystem)
{
    FakeHost host{position};
    host.project = {"UTM83-11", noGeoid, {}};
    EXPECT_TRUE(position.ApplyProjectSystem(host, CGPSPosition::WithSelection));

    host.project = {"OLD-SYSTEM", noGeoid, {}};
    EXPECT_FALSE(position.ApplyProjectSystem(host, CGPSPosition::WithNotice));
    EXPECT_TRUE(host.notice.contains("OLD-SYSTEM"));
    EXPECT_EQ(host.project.systemKey, "OLD-SYSTEM") << "the project keeps its name";
    double north = 1;
    EXPECT_EQ(position.ProcessPosition(49.25, -116.5, 500, &north, nullptr, nullptr), PositionFailed);
    EXPECT_EQ(north, 1);
    EXPECT_TRUE(position.LastError().contains("OLD-SYSTEM"));

    EXPECT_FALSE(position.ApplyProjectSystem(host, CGPSPosition::WithSelection)) << "the surveyor cancelled";
    host.answer = [&] { EXPECT_FALSE(position.SetCoordinateSystem({"UTM83-12", noGeoid, {}})); };
    EXPECT_TRUE(position.ApplyProjectSystem(host, CGPSPosition::WithSelection));
}

TEST_F(Position, KeepsTheDatumShiftOfTheFirstPosition)
{
    ASSERT_FALSE(position.SetCoordinateSystem({"S-JTSK.KROVAK", noGeoid, {}}));
    const auto converter = position.Converter();
    EXPECT_TRUE(converter->names().datumShift.isEmpty());
    const GridPosition first = converter->toGrid(50, 14.5, 0);
    EXPECT_NEAR(first.east, 738542.865, 0.001);
    EXPECT_NEAR(first.north, 1053416.550, 0.001);
    EXPECT_TRUE(position.SouthOriented());

    const ProjectSystem names = converter->names();
    EXPECT_FALSE(names.datumShift.isEmpty());
    ASSERT_FALSE(position.SetCoordinateSystem(names));
    // Without the stored datum shift, another one would be chosen in Slovakia.
    EXPECT_EQ(position.Converter()->toGrid(48.7, 21.2, 0).east, converter->toGrid(48.7, 21.2, 0).east);
}

// Expected values are those of the check point Monte Generoso, published by the Swiss federal office.
TEST_F(Position, TheDatumShiftTakesTheHeightIntoAccount)
{
    const double latitude = 45.9292883389, longitude = 9.0212191814, height = 1685.027;
    copyGeoid();
    ASSERT_FALSE(position.SetCoordinateSystem({"CH1903P.LV95", "egm96.gtx", {}}));
    const GridPosition grid = position.Converter()->toGrid(latitude, longitude, height);
    EXPECT_NEAR(grid.north, 1087648.190, 0.001);
    EXPECT_NEAR(grid.east, 2722759.060, 0.001);
    const GeodeticPosition back = position.Converter()->toGeodetic(grid.north, grid.east, grid.elevation);
    EXPECT_NEAR(back.latitude, latitude, 1e-10);
    EXPECT_NEAR(back.longitude, longitude, 1e-10);

    double n1 = latitude, e1 = longitude, z1 = height, n2 = 0, e2 = 0, z2 = 0;
    position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "CH1903P.LV95", &n2, &e2, &z2, 1);
    EXPECT_NEAR(n2, 1087648.190, 0.001);
    EXPECT_NEAR(e2, 2722759.060, 0.001);
}

TEST_F(Position, WorksInManyThreadsWhileTheSystemChanges)
{
    copyGeoid();
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM83-11", "egm96.gtx", {}}));
    std::vector<std::thread> threads;
    std::atomic<int> wrong = 0;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int k = 0; k < 2000; ++k) {
                double east = 0;
                if (position.ProcessPosition(49.25, -116.5, 500, nullptr, &east, nullptr) == PositionFailed
                    || (std::abs(east - 536387.808) > 0.001 && std::abs(east - 99824.38) > 0.01))
                    ++wrong;
            }
        });
    for (int k = 0; k < 200; ++k)
        EXPECT_FALSE(position.SetCoordinateSystem({k % 2 ? "UTM83-11" : "UTM83-12", noGeoid, {}}));
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(wrong, 0);
}

TEST_F(Position, ConvertsBetweenSystems)
{
    copyGeoid();
    double n1 = 49.25, e1 = -116.5, z1 = 500, n2 = undefined, e2 = undefined, z2 = undefined;
    ASSERT_EQ(position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "UTM83-11", &n2, &e2, &z2, 1), PositionConverted);
    EXPECT_NEAR(e2, 536387.808, 0.001);
    EXPECT_EQ(z2, 500);
    position.OpenGeoidFiles(noGeoid, "egm96.gtx");
    ASSERT_EQ(position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "UTM83-11", &n2, &e2, &z2, 1), PositionConverted);
    EXPECT_NEAR(z2, 515.519, 0.001);
    z1 = undefined;
    ASSERT_EQ(position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "UTM83-11", &n2, &e2, &z2, 0), PositionConverted);
    EXPECT_NEAR(n1, 49.25, 1e-10);
    EXPECT_NEAR(z1, 500, 1e-9);
    EXPECT_EQ(position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "NOWHERE", &n2, &e2, &z2, 1), PositionFailed);
    EXPECT_NEAR(e2, 536387.808, 0.001);

    // A system on an old datum, with the datum shift for Bohemia.
    position.CloseGeoidFiles();
    n1 = 50, e1 = 14.5, z1 = 0;
    ASSERT_EQ(
        position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "S-JTSK.KROVAK", &n2, &e2, &z2, 1), PositionConverted);
    EXPECT_NEAR(e2, 738542.865, 0.001);
    EXPECT_NEAR(n2, 1053416.550, 0.001);
    ASSERT_EQ(
        position.ConvertBetweenSystems("LL84", &n1, &e1, &z1, "S-JTSK.KROVAK", &n2, &e2, &z2, 0), PositionConverted);
    EXPECT_NEAR(n1, 50, 1e-10);
}

TEST_F(Position, ListsGroupsSystemsAndGeoids)
{
    copyGeoid();
    const ChoiceList groups = position.FillCoordSysCombo("north america, utm (nad83)", true);
    ASSERT_GE(groups.selected, 0);
    const int group = groups.choices[std::size_t(groups.selected)].data;
    EXPECT_EQ(position.GetGroupDescription(group), "North America, UTM (NAD83)");
    const ChoiceList systems = position.FillSystemsOfGroup(group, "utm83-12", {"utm83-11"});
    EXPECT_EQ(systems.choices[std::size_t(systems.selected)].text, "UTM83-12");
    for (const auto &choice : systems.choices)
        EXPECT_NE(choice.text, "UTM83-11");
    EXPECT_EQ(position.GetSystemKeyOfGroup(group, systems.choices[0].data), systems.choices[0].text);
    EXPECT_EQ(position.FindGroupOfSystem("LL83", true), QString("LL"));
    EXPECT_FALSE(position.FindGroupOfSystem("NOWHERE", true));
    EXPECT_FALSE(position.IsGeographicSystem("UTM83-11"));

    const ChoiceList geoids = position.FillGeoidCombo("EGM96.GTX", false);
    ASSERT_EQ(geoids.choices.size(), 3u);
    EXPECT_EQ(geoids.selected, 2);
    EXPECT_EQ(position.FillGeoidCombo({}, true).choices.size(), 2u);
}

TEST_F(Position, GivesFactorsOnlyWhereThereAreSome)
{
    EXPECT_FALSE(isDefined(position.GridToEllipsoidFactor(49.25, -116.5)));
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM83-11", noGeoid, {}}));
    EXPECT_NEAR(position.GridToEllipsoidFactor(49.25, -116.5), 1 / 0.999616265, 1e-9);
    EXPECT_NEAR(CGPSPosition::EllipsoidToGroundFactor(0, 0, 6378.137), 1.001, 1e-12);
    double convergence = 0, scale = 0;
    ASSERT_EQ(position.ComputeConvergence("UTM83-11", 5455367.981, 536387.808, &convergence), PositionConverted);
    ASSERT_EQ(position.ComputeScaleFactor("UTM83-11", 5455367.981, 536387.808, &scale), PositionConverted);
    EXPECT_NEAR(convergence, 0.378786625, 1e-7);
    EXPECT_NEAR(scale, 0.999616265, 1e-9);
    EXPECT_EQ(position.ComputeScaleFactor("LL84", 49, -116, &scale), PositionFailed);
}

// In Berne, a height of 2430.242 m above WGS 84 is 2380.616 m above the Bessel ellipsoid (computed with cct), whose
// mean radius there is 6378815 m. The scale factor of the Swiss grid is 1 there.
TEST_F(Position, TheCombinedFactorIsThatOfTheSystemsOwnEllipsoid)
{
    struct : ControlPoints {
        std::optional<Pnt> FindPoint(const QString &) const override { return std::nullopt; }
        std::vector<Pnt> AllPoints() const override { return {}; }
    } none;
    LocalTransformation parameters;
    std::vector<structPntPairs> pairs;
    CLTParam transformation(none, parameters, pairs);
    EXPECT_FALSE(transformation.SetCombinedScaleFactor(position, 46.949760738, 7.437682106, 2430.242));
    ASSERT_FALSE(position.SetCoordinateSystem({"CH1903P.LV95", noGeoid, {}}));
    const auto note = transformation.SetCombinedScaleFactor(position, 46.949760738, 7.437682106, 2430.242);
    EXPECT_NEAR(parameters.scale, 1.000373207, 2e-8);
    EXPECT_TRUE(note.value_or(QString()).endsWith("grid factor 1.000000000"));
}

TEST_F(Position, LeadsToProjectPointsInTheProjectsUnit)
{
    ASSERT_FALSE(position.SetCoordinateSystem({"UTM83-11", noGeoid, {}}));
    LocalTransformation shift;
    shift.shiftEast = 100;
    shift.heightShift = -5;
    const ProjectPositions positions(position.Converter(), shift, unit::Foot);
    const auto there = positions.toProject(49.25, -116.5, 304.8);
    ASSERT_EQ(there.result, PositionConverted);
    EXPECT_NEAR(there.point.x, 536387.808 / 0.3048 + 100, 0.003);
    EXPECT_NEAR(there.point.z, 995, 1e-9);
    const GeodeticPosition back = positions.toWgs84(there.point);
    EXPECT_NEAR(back.latitude, 49.25, 1e-10);
    EXPECT_NEAR(back.height, 304.8, 1e-9);
    EXPECT_EQ(ProjectPositions(nullptr, shift, unit::Foot).toProject(49.25, -116.5, 0).result, PositionFailed);
}
