#include "coding/path.h"
#include "coding/stakinglist.h"
#include "exchange/points/coordinateimport.h"
#include "instrument/readingrecords.h"
#include "job/notes/designnote.h"
#include "job/notes/sitemove.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"
#include "project/tests/openproject.h"
#include "surface/records/nvbfile.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/chosenline.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/linestation.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/stakewatch.h"
#include "survey/surfaces/stakedground.h"

#include <QCoreApplication>

#include <sstream>

namespace {

std::string markedWrong(const std::string &stakes)
{
    return "Cut or fill is marked wrong on these stakes: " + stakes + ". The cut sheet has the right ones.";
}

std::string within(const std::string &stakes)
{
    return "Within the stake-out tolerance, but no longer as they were set: " + stakes;
}

std::string markedRight(const std::string &stake)
{
    return "The cut or fill that was marked first on these stakes is right again: " + stake
        + ". Whoever has marked another one since has to change it back.";
}

/// The pegs of 101 and 102 stand on their points; that of 103 was left 0.5 to the west of it, before a wall.
struct Watch : testing::Test, PointProject {
    Watch()
    {
        for (const int number : {101, 102, 103}) {
            const Pnt design(1000 + number, 2000, 100);
            add(QString::number(number), design.x, design.y, design.z);
            list.AddByName(QString::number(number));
            stake(StakeTarget::ofPoint(*points.pointRecord(QString::number(number))),
                {design.x - (number == 103 ? 0.5 : 0), design.y, 100.2}, QString::number(number + 10));
        }
    }
    void measure(const QString &name, const PntXYZ &place)
    {
        Pnt measured(place);
        measured.name = name;
        RawRecords records = points.raw().records();
        records.WriteGnssPoint(measured);
        EXPECT_FALSE(points.AddOrReplacePoint(
            {.record = measured, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}, records));
    }
    /// An instrument on a point of its own.
    void setUpOn(const QString &station)
    {
        add(station, 1150, 1950, 100);
        job.orientation.SetOccupiedPoint(station);
        job.orientation.backsightShot = {0, 90, 0, 2};
        job.orientation.instrumentHeight = 1.5;
        job.orientation.azimuthSet = job.orientation.observationSet = job.orientation.heightSet = true;
        points.raw().WriteSetupCheck();
    }
    void stake(const StakeTarget &target, const PntXYZ &place, const QString &name)
    {
        Pnt staked(place);
        staked.name = name;
        Guide guide(target);
        guide.setSlopes(2, 2);
        RawRecords records = points.raw().records();
        writeStake(records, job, RecordStakeResult(staked, guide, {}, job.units), {.place = staked});
        EXPECT_FALSE(points.AddOrReplacePoint(
            {.record = staked, .origin = PointOrigin::staked(target.design.name), .replace = true}, records));
    }
    void moveSite(const SiteMove &by, const QStringList &names, const QStringList &onto = {})
    {
        RawRecords records = points.raw().records();
        std::vector<Pnt> moved;
        for (const QString &name : names) {
            Pnt &point = moved.emplace_back(*points.pointRecord(name));
            static_cast<PntXYZ &>(point) = by.placeAfter(point);
            records.WriteNote({ReplayNote::Remember, name, by.text()});
            records.WriteAddPoint(point);
        }
        ASSERT_FALSE(points.MovePoints(moved, records, false, onto));
    }
    /// As records that were corrected give them.
    void correct(const QStringList &names, const PntXYZ &by)
    {
        ReplayResult corrected;
        for (const QString &name : names) {
            Pnt now = *points.pointRecord(name);
            static_cast<PntXYZ &>(now) = {now.x + by.x, now.y + by.y, now.z + by.z};
            corrected.points.push_back({.record = now});
        }
        ASSERT_FALSE(points.takeOver(corrected));
        QCoreApplication::processEvents();
    }
    void move(const QString &name, double east, double up = 0)
    {
        ASSERT_FALSE(points.EditPoint(name, [&](CgPointQM &moved) {
            moved.setEasting(moved.getEasting() + east);
            moved.setElevation(moved.getElevation() + up);
        }));
        QCoreApplication::processEvents();
    }
    std::string open() const
    {
        QStringList names;
        for (const CgPointQM *point : list.entries()) {
            if (point->getRole() == EnumSurveyRoleType::toStakeOut)
                names << point->getName();
        }
        return names.join(u' ').toStdString();
    }
    /// Station 50 of a new line from A to B, which rises by 2.
    StakeTarget halfway(double offset)
    {
        add("A", 1200, 2000, 100);
        add("B", 1300, 2000, 102);
        const Path line{{{*points.pointRecord("A")}, {*points.pointRecord("B")}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(line, 0, 1), 50, offset);
        target.linePoints = [](double) { return QStringList{"A", "B"}; };
        target.recipe = LineStation::on(line, 0, 50, offset, 1)->recipe();
        return target;
    }
    void stakeAt(double station, double offset, const char *from, const char *to, const QString &peg)
    {
        const Path line{{{*points.pointRecord(from)}, {*points.pointRecord(to)}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(line, 0, 1), station, offset);
        target.linePoints = [ends = QStringList{from, to}](double) { return ends; };
        target.recipe = LineStation::on(line, 0, station, offset, 1)->recipe();
        stake(target, target.design, peg);
    }
    std::string lastRow(StakeReportType type)
    {
        EXPECT_FALSE(WriteStakeReport(points, type, job.units, folder.filePath("cut.csv"), sources()));
        return read("cut.csv").trimmed().split('\n').last().toStdString();
    }
    /// Of the stations' cut sheet.
    int countRows()
    {
        lastRow(StakeReportType::Stations);
        return int(read("cut.csv").trimmed().count('\n')); // below the headings
    }
    std::string takeTold() { return std::exchange(told, {}).join(u'|').toStdString(); }

    /// What the road has become at its stakes.
    StakeSources sources() const
    {
        return {.elevationAt
            =
                [this](const QString &name, double x, double y) {
                    return name == ground ? groundAt(x, y) : reachesStakes ? surface + fall * (1150 - x) : undefined;
                },
            .scale = scale,
            .hasSurface = [this](const QString &) { return isDefined(surface); },
            .isOfDesign = [this](const QString &name) { return name != ground && isDefined(surface); },
            .isNewGround = [this](const StakedGround &, const PntXYZ &) { return isNewGround; },
            .earlierGround =
                [this](const StakedGround &ground, const PntXYZ &) {
                    kindsThen = ground.kinds;
                    return earlierGround;
                },
            .riseSinceSaved = [this](const QString &, const PntXYZ &) { return riseSinceSaved; },
            .designOf =
                [this](const QString &recipe, const PntXYZ &place) {
                    if (const auto corner = drawing.empty() ? std::nullopt : CornerRecipe::read(recipe)) {
                        const bool isThere = !cornerAt(corner->corner, 0.001).isEmpty();
                        return PresentDesign{
                            isThere ? std::make_shared<StakeTarget>(StakeTarget::ofPoint(Pnt(place))) : nullptr,
                            !isThere};
                    }
                    return PresentDesign{road ? std::make_shared<StakeTarget>(*road) : nullptr, !road};
                },
            .recipeAgain = [this](const QString &, const PntXYZ &, const PntXYZ &now,
                               bool isNear) { return cornerAt(now, isNear ? 1 : 0.001); },
            .leastMiss = leastMissesOf(remembered),
            .lastMove = lastMovesOf(remembered),
            .hasMetDesign = metDesignsOf(remembered)};
    }

    /// The recipe of a corner that the drawing has there.
    QString cornerAt(const PntXYZ &place, double reach) const
    {
        const auto found
            = std::ranges::find_if(drawing, [&](const PntXYZ &each) { return dist(each, place) <= reach; });
        return found == drawing.end() ? QString() : CornerRecipe{{*found}}.text();
    }

    std::vector<PntXYZ> drawing; // its corners, where a test has one
    std::optional<StakeTarget> road;
    double surface = 101.5, fall = 0, scale = 1, riseSinceSaved = 0;
    bool reachesStakes = true, isBeingBuilt = false; // the surface
    const QString ground{"Ground"};
    ElevationAt groundAt = [](double, double) { return 101; };
    bool isNewGround = false;
    std::optional<double> earlierGround;
    mutable QStringList kindsThen; // of the ground that was asked for last
    StakingListQM list{points, job, *this};
    StakedPoints staked;
    StakeWatch::Project project(const QString &toldBefore = {})
    {
        return {.points = points,
            .list = list,
            .staked = staked,
            .units = job.units,
            .questions = *this,
            .sources = [this] { return sources(); },
            .tolerance = [] { return 0.03; },
            .told = toldBefore,
            .remember = [this](const QString &now) { remembered = now; },
            .isBeingBuilt = [this] { return isBeingBuilt; }};
    }
    QString remembered;
    StakeWatch watch{project()};
};

TEST_F(Watch, ACorrectedStakeIsStakedAgainUntilItStandsRightAgain)
{
    const QStringList pegs{"111", "112", "113"};
    const struct {
        const char *name;
        QStringList moved;
        PntXYZ by;
        std::string told;
        const char *open;
    } rows[] = {{"within the tolerance", pegs, {0.01, 0, 0}, "", ""},
        {"a wrong backsight", pegs, {0.3, 0.4, 0},
            "These stakes stand off their design: 101 by 0.506m, 102 by 0.506m, 103 by 0.443m. Stake again.",
            "101 102 103"},
        {"back to a centimetre", pegs, {-0.3, -0.4, 0}, "", ""},
        {"to the other side", {"113"}, {-0.25, 0, 0},
            "These stakes stand off their design: 103 by 0.740m. Stake again.", "103"},
        {"where it was left", {"113"}, {0.24, 0, 0}, "", ""},
        {"a centimetre further from the wall", {"113"}, {-0.01, 0, 0}, "", ""},
        {"a wrong instrument height", {"111"}, {0, 0, 0.1},
            "Cut or fill is marked wrong on these stakes: 101 by 0.100m. The cut sheet has the right ones.", ""},
        {"its height was told before", {"111"}, {0.01, 0, 0.01}, within("101 by 0.020m"), ""},
        {"taken back", {"111"}, {-0.01, 0, -0.11}, markedRight("101"), ""},
        {"a wrong backsight again", {"112"}, {0.3, 0.4, 0},
            "These stakes stand off their design: 102 by 0.506m. Stake again.", "102"},
        {"told before, but its cut has changed", {"112"}, {0, 0, 0.1},
            "These stakes stand off their design: 102 by 0.506m. Stake again.\n\n" + markedWrong("102 by 0.100m"),
            "102"},
        {"all told before", {"112"}, {0, 0, 0.01}, "", "102"}};
    for (const auto &[name, moved, by, told, open] : rows) {
        SCOPED_TRACE(name);
        correct(moved, by);
        EXPECT_EQ(takeTold(), told);
        EXPECT_EQ(this->open(), open);
    }
}

TEST_F(Watch, APointThatComesBackToItsStakeIsDone)
{
    move("101", 0.25);
    EXPECT_EQ(open(), "101");
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 101 by 0.250m. Stake again.");
    move("101", -0.25);
    EXPECT_EQ(open(), "");
    correct({"102", "112"}, {0.3, 0.4, 0.2});
    EXPECT_EQ(open(), "") << "it was measured with the same fault as its stake";
    EXPECT_FALSE(points.EditPoint("102", [](CgPointQM &gone) { gone.setRole(EnumSurveyRoleType::toStakeOut); }));
    correct({"102", "112"}, {0.3, 0.4, 0});
    EXPECT_EQ(open(), "102") << "its peg was lost, and the surveyor wants another one";
    EXPECT_EQ(takeTold(), "");
}

TEST_F(Watch, TheLastStakeOfAPointCountsAndNoneLeavesItOpen)
{
    move("101", 0.25);
    stake(StakeTarget::ofPoint(*points.pointRecord("101")), *points.pointRecord("101"), "121");
    takeTold();
    move("101", -0.25); // where the first peg stood, which was pulled out
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 101 by 0.250m. Stake again.");
    EXPECT_FALSE(points.EditPoint("102", [](CgPointQM &done) { done.setRole(EnumSurveyRoleType::stakedOut); }));
    ASSERT_TRUE(points.DeletePoint("112", false));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "Their stakes are deleted: 102. Stake again.");
    EXPECT_EQ(open(), "101 102");
}

TEST_F(Watch, AStakeThatCountsAgainHearsOfItsDesign)
{
    stake(StakeTarget::ofPoint(*points.pointRecord("101")), *points.pointRecord("101"), "121");
    move("101", 0, 0.1);
    EXPECT_EQ(takeTold(), markedWrong("101 by 0.100m"));
    stake(StakeTarget::ofPoint(*points.pointRecord("101")), *points.pointRecord("101"), "131");
    correct({}, {});
    EXPECT_EQ(takeTold(), "");
    ASSERT_TRUE(points.DeletePoint("131", false));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), markedWrong("101 by 0.100m"));
}

TEST_F(Watch, APointIsOpenAgainWhenThePegOfAnotherTakesThePlaceOfItsOwn)
{
    const auto stakeAs112 = [this](const QString &design) {
        stake(StakeTarget::ofPoint(*points.pointRecord(design)), *points.pointRecord(design), "112");
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_FALSE(points.EditPoint("102", [](CgPointQM &done) { done.setRole(EnumSurveyRoleType::stakedOut); }));
    EXPECT_EQ(stakeAs112("102"), "") << "it was only set again";
    EXPECT_EQ(stakeAs112("103"), "Their stakes are deleted: 102. Stake again.");
    EXPECT_EQ(open(), "102");
}

TEST_F(Watch, AStakeThatIsBroughtBackHearsOfItsDesign)
{
    const Pnt peg = *points.pointRecord("111");
    ASSERT_TRUE(points.DeletePoint("111", false));
    move("101", 0, 0.1);
    takeTold();
    QObject::disconnect(&points, nullptr, &watch, nullptr);
    const StakeWatch nextMorning(project(remembered));
    QStringList records = QString::fromUtf8(read("site.raw")).split('\n', Qt::SkipEmptyParts);
    records.removeIf([](const QString &record) { return record.startsWith("DP,PN111"); });
    ASSERT_FALSE(points.raw().BackupFile(records));
    ReplayResult back;
    back.points.push_back({.record = peg, .role = EnumSurveyRoleType::storedDuringStakeOut});
    ASSERT_FALSE(points.takeOver(back));
    QCoreApplication::processEvents();
    EXPECT_EQ(
        takeTold(), "Cut or fill is marked wrong on these stakes: 101 by 0.100m. The cut sheet has the right ones.");
}

// The crew that set it knew the design of then.
TEST_F(Watch, AStakeThatComesWithAnotherCrewsFileHearsOfItsDesign)
{
    QObject::disconnect(&points, nullptr, &watch, nullptr);
    move("101", 0.2);
    for (const QStringList &joined : {QStringList(), QStringList{"111", "112"}}) {
        StakeWatch::Project opened = project();
        opened.joined = joined;
        const StakeWatch now(opened);
        QCoreApplication::processEvents();
        EXPECT_EQ(
            takeTold(), joined.isEmpty() ? "" : "These stakes stand off their design: 101 by 0.200m. Stake again.");
    }
}

TEST_F(Watch, AStakeBesideAPointIsToldUntilItIsStakedAgainItself)
{
    const auto atPoint = [this] { return StakeTarget::ofPoint(*points.pointRecord("101")); };
    const auto besideIt = [this] {
        return StakeTarget::besidePoint(*points.pointRecord("101"), {270, 1.5}, job.units, 1);
    };
    stake(besideIt(), besideIt().design, "W");
    stake(atPoint(), atPoint().design, "121"); // the last one
    move("101", 0.25);
    EXPECT_EQ(
        takeTold(), "These stakes stand off their design: 101 (1.500m at 270°) by 0.250m, 101 by 0.250m. Stake again.");
    stake(atPoint(), atPoint().design, "122");
    const auto shown = [this] {
        QHash<QString, LastStake> last;
        EXPECT_FALSE(readStakedPoints(points, job.units, last, sources()));
        return last["101"].name.toStdString();
    };
    EXPECT_EQ(shown(), "W") << "the list is not to say that all is well";
    correct({"101"}, {0, 0.04, 0});
    EXPECT_EQ(
        takeTold(), "These stakes stand off their design: 101 (1.500m at 270°) by 0.253m, 101 by 0.040m. Stake again.");
    EXPECT_EQ(open(), "101");
    correct({"122"}, {0, 0.04, 0});
    EXPECT_EQ(open(), "101") << "only one of its stakes is right again";
    stake(besideIt(), besideIt().design, "W2");
    EXPECT_EQ(open(), "");
    EXPECT_EQ(shown(), "W2");
    move("101", 0.04);
    EXPECT_EQ(open(), "101");
    move("101", -0.04);
    EXPECT_EQ(open(), "");
}

TEST_F(Watch, APointThatWasStakedForSeveralElevationsIsNamedBesideItsRows)
{
    const auto stakeFor = [this](double elevation, double aside, const QString &peg) {
        const PointPlace place{.direction = 270, .distance = aside, .elevation = elevation, .above = elevation - 100};
        const StakeTarget target = StakeTarget::besidePoint(*points.pointRecord("101"), place, job.units, 1);
        stake(target, target.design, peg);
        return stakedAtSeveralElevations(points, job.units, sources()).join(' ').toStdString();
    };
    EXPECT_EQ(stakeFor(99.5, 1.5, "W"), "") << "beside it";
    EXPECT_EQ(stakeFor(100, 0, "121"), "");
    EXPECT_EQ(stakeFor(99.5, 0, "122"), "101");
    ASSERT_TRUE(points.DeletePoint("122", false));
    EXPECT_EQ(stakeFor(99.5, 1.5, "W2"), "");
}

TEST_F(Watch, EachHeightMarkOfAPointIsNamedByItsStake)
{
    const PntXYZ pile{1140, 2000, 100};
    add("K1", pile.x, pile.y, pile.z);
    stake(StakeTarget::besidePoint(*points.pointRecord("K1"), {}, job.units, 1), pile, "W1");
    const PointPlace beam{.elevation = 100.3, .above = 0.3};
    stake(StakeTarget::besidePoint(*points.pointRecord("K1"), beam, job.units, 1), pile, "W2");
    const auto lift = [this](const QString &name, double by) {
        move(name, 0, by);
        return takeTold();
    };
    EXPECT_EQ(lift("W1", -0.2), markedWrong("K1 (stake W1) by 0.200m"));
    EXPECT_EQ(lift("W1", 0.2), markedRight("K1 (stake W1)"));
    EXPECT_EQ(lift("W2", -0.2), markedWrong("K1 (stake W2) by 0.200m"));
    EXPECT_EQ(lift("W2", 0.2), markedRight("K1 (stake W2)"));
    move("W1", 0.5);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: K1 (stake W1) by 0.500m. Stake again.");
}

TEST_F(Watch, AStakeThatIsMeasuredAgainIsComparedWhereItStandsNow)
{
    const auto measure = [this](const PntXYZ &place) {
        Pnt measured(place);
        measured.name = "111";
        RawRecords records = points.raw().records();
        records.WriteGnssPoint(measured);
        EXPECT_FALSE(points.AddOrReplacePoint(
            {.record = measured, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}, records));
        QCoreApplication::processEvents();
    };
    const auto row = [this] {
        EXPECT_FALSE(WriteStakeReport(points, StakeReportType::Points, job.units, folder.filePath("cut.csv")));
        const QByteArrayList rows = read("cut.csv").split('\n');
        const auto of101 = std::ranges::find_if(rows, [](const QByteArray &row) { return row.startsWith("101,"); });
        return of101 == rows.end() ? std::string() : of101->toStdString();
    };
    const std::string asSet = row();
    EXPECT_EQ(asSet, "101,111,-0.200,2000.000,1101.000,100.000,0.000,0.000,,");
    measure({1101.1, 2000.3, 100}); // a digger has pushed it
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: 101 by 0.316m. Stake again.\n\n" + markedWrong("101 by 0.200m"));
    EXPECT_EQ(open(), "101");
    EXPECT_EQ(row(), "101,111,0.000,2000.000,1101.000,100.000,-0.300,-0.100,,");
    points.UndoLastPoint();
    EXPECT_EQ(row(), asSet);
    measure({1120, 2000, 100});
    EXPECT_EQ(row(), asSet) << "a tree has got its name";
}

TEST_F(Watch, AStakeFromTheListOfAnotherCrewIsComparedWhereItStandsNow)
{
    const auto bring = [this](const char *name, double east, const PointOrigin &origin) {
        Pnt brought(east, 2000, 100);
        brought.name = name;
        RawRecords records = points.raw().records();
        records.WriteStorePoint(brought);
        EXPECT_FALSE(points.AddOrReplacePoint({.record = brought, .origin = origin, .replace = true}, records));
        QCoreApplication::processEvents();
    };
    const PointOrigin imported = PointOrigin::imported(EnumSurveyRoleType::userEnteredPoint);
    bring("111", 1101.05, imported);
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: 101 by 0.050m. Stake again.\n\n" + markedWrong("101 by 0.200m"));
    bring("111", 1100.95, imported);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 101 by 0.050m. Stake again.") << "to the other side";
    bring("112", 1102.07, PointOrigin::typed());
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: 102 by 0.070m. Stake again.\n\n" + markedWrong("102 by 0.200m"));
    // Where the stake has taken the name of its design, the list of the office has a new place of that.
    add("201", 1201, 2000, 100);
    stake(StakeTarget::ofPoint(*points.pointRecord("201")), {1201.002, 2000, 100}, "201");
    bring("201", 1201.05, imported);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 201 by 0.048m. Stake again.");
    EXPECT_EQ(lastRow(StakeReportType::Points), "201,201,0.000,2000.000,1201.050,100.000,0.000,0.048,,");
}

TEST_F(Watch, APointThatIsDeletedAndTypedAnewHasItsStakesStill)
{
    stake(halfway(3), {1250, 1997, 101}, "121");
    ASSERT_TRUE(points.DeletePoint("101", false) && points.DeletePoint("B", false));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "");
    add("101", 1101, 2000.3, 100);
    add("B", 1300, 2000, 102.4);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: 101 by 0.300m. Stake again.\n\nCut or fill is marked wrong on these "
        "stakes: stake 121 by 0.200m. The cut sheet has the right ones.");

    ASSERT_TRUE(points.DeletePoint("102", false));
    QObject::disconnect(&points, nullptr, &watch, nullptr);
    const StakeWatch nextDay(project(remembered));
    Pnt measured(1102, 2000.3, 100);
    measured.name = "102";
    ASSERT_FALSE(
        points.AddOrReplacePoint({.record = measured, .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 102 by 0.300m. Stake again.");

    add("right", 1102, 2000.6, 100);
    ASSERT_TRUE(points.DeletePoint("102", false));
    ASSERT_FALSE(points.RenamePoint("right", "102"));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 102 by 0.600m. Stake again.");

    for (const char *name : {"101", "102", "B"}) // all of them are others by now
        ASSERT_FALSE(points.RenamePoint(name, name + QStringLiteral("new")));
    for (const char *name : {"101new", "102new", "Bnew"})
        move(name, 0.4, 0.4);
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: 101new by 0.500m. Stake again.\n\n" + markedWrong("101new by 0.400m")
            + "|These stakes stand off their design: 102new by 0.721m. Stake again.\n\n"
            + markedWrong("102new by 0.400m") + '|' + markedWrong("stake 121 by 0.394m (0.194m if marked anew since)"));
}

TEST_F(Watch, StakesOfPointsThatStayWrongAreNamedWithThem)
{
    Pnt computed(1150, 2000, 100);
    computed.name = "M";
    ASSERT_FALSE(points.AddOrReplacePoint(
        {.record = computed, .origin = PointOrigin::computed({"101", "102"}, PointOrigin::OfGround)}));
    stake(StakeTarget::ofPoint(*points.pointRecord("M")), computed, "peg");
    Consequences found;
    ASSERT_FALSE(findConsequences(points.raw(), {"101"}, found));
    EXPECT_EQ(found.text().toStdString(),
        "Staked from points that are wrong until they are measured or computed again: peg. Stake again after that.\n\n"
        "These points were measured or computed from the old place and stay where they are: M. Measure or compute "
        "them again.");
    ASSERT_FALSE(findConsequences(points.raw(), {"103"}, found = {}));
    EXPECT_EQ(found.text(), "");
}

TEST_F(Watch, ALiftedDesignPointKeepsItsStakeAndGetsAnotherCut)
{
    move("101", 0, 0.158);
    EXPECT_EQ(open(), "") << "the peg marks its place still";
    EXPECT_EQ(
        takeTold(), "Cut or fill is marked wrong on these stakes: 101 by 0.158m. The cut sheet has the right ones.");
    EXPECT_FALSE(WriteStakeReport(points, StakeReportType::Points, job.units, folder.filePath("cut.csv"), sources()));
    EXPECT_TRUE(read("cut.csv").contains("\n101,111,-0.042,2000.000,1101.000,100.158,")) << read("cut.csv").constData();
    move("102", 0, 0.01);
    EXPECT_EQ(takeTold(), "") << "nobody marks that";
    EXPECT_FALSE(points.EditPoint("103", [](CgPointQM &gone) { gone.setRole(EnumSurveyRoleType::toStakeOut); }));
    move("103", 0, 0.1);
    EXPECT_EQ(open(), "103") << "its peg was lost, and the surveyor wants another one";
}

TEST_F(Watch, ATypedElevationGoesWithItsDesignUntilThatHasComeToIt)
{
    std::string pile;
    const auto typed = [&pile](const char *elevation) {
        return "Another elevation was typed for these stakes, and their design has a new one since. By now the cut "
               "sheet compares them with: "
            + pile + " (" + elevation + "m). If you meant something else, stake again.";
    };
    const auto wrong = [&pile](const std::string &by, const std::string &anew = {}) {
        return markedWrong(pile + " by " + by + (anew.empty() ? "m" : "m (" + anew + "m if marked anew since)"));
    };
    const auto begin = [&](const char *name, double elevation) {
        pile = name;
        add(name, 1104, 2000, elevation);
        const StakeTarget target = StakeTarget::besidePoint(*points.pointRecord(name), {0, 0, 99.5}, job.units, 1);
        stake(target, {1104, 2000, 100.2}, "at " + QString(name));
    };
    const auto lift = [&](double to) {
        EXPECT_FALSE(
            points.EditPoint(QString::fromStdString(pile), [to](CgPointQM &point) { point.setElevation(to); }));
        QCoreApplication::processEvents();
        return takeTold();
    };
    const auto row = [&] { return lastRow(StakeReportType::Points).substr(pile.size() * 2 + 5); };

    begin("P1", 100);
    EXPECT_EQ(row(), "-0.700,2000.000,1104.000,99.500,0.000,0.000,0.500m down,");
    EXPECT_EQ(lift(100.158), wrong("0.158") + "\n\n" + typed("99.658")) << "maybe a rail below it";
    EXPECT_EQ(lift(100.258), wrong("0.258", "0.100")) << "as it was told";
    EXPECT_EQ(row(), "-0.442,2000.000,1104.000,99.758,0.000,0.000,0.500m down,");
    EXPECT_EQ(lift(99.5), typed("99.500")) << "it was the plan's";
    EXPECT_EQ(lift(99.1), wrong("0.400"));
    EXPECT_EQ(row(), "-1.100,2000.000,1104.000,99.100,0.000,0.000,,");

    begin("P2", 100);
    EXPECT_EQ(lift(99.54), wrong("0.040") + "\n\n" + typed("99.540")) << "nearly";

    begin("P3", undefined);
    EXPECT_EQ(row(), "-0.700,2000.000,1104.000,99.500,0.000,0.000,typed elevation,");
    EXPECT_EQ(lift(99.2), wrong("0.300") + "\n\n" + typed("99.200"));
    EXPECT_EQ(row(), "-1.000,2000.000,1104.000,99.200,0.000,0.000,,");
}

// From the plan, while the list had none. The lath's mark lies a metre above the cut-off.
TEST_F(Watch, OfTwoTypedElevationsOneIsThatOfThePointAndTheOtherStaysAsFarAboveIt)
{
    add("P4", 1104, 2000, undefined);
    for (const auto &[elevation, peg] : {std::pair(100.5, "L4"), {99.5, "C4"}}) {
        const StakeTarget target = StakeTarget::besidePoint(*points.pointRecord("P4"), {0, 0, elevation}, job.units, 1);
        stake(target, {1104, 2000, 100.2}, peg);
    }
    for (const auto &[elevation, lath, cutOff] :
        {std::tuple(99.5, "0.300,", "-0.700,"), {99.4, "0.200,", "-0.800,"}, {100.3, "1.100,", "0.100,"}}) {
        SCOPED_TRACE(elevation);
        EXPECT_FALSE(points.EditPoint("P4", [&](CgPointQM &point) { point.setElevation(elevation); }));
        QCoreApplication::processEvents();
        const QByteArray told = QByteArray::fromStdString(takeTold());
        for (const char *peg : {"P4 (stake L4) by", "P4 (stake C4) by"})
            EXPECT_EQ(told.contains(peg), elevation != 99.5) << told.constData();
        lastRow(StakeReportType::Points);
        EXPECT_TRUE(read("cut.csv").contains(QByteArray("\nP4,L4,") + lath)) << read("cut.csv").constData();
        EXPECT_TRUE(read("cut.csv").contains(QByteArray("\nP4,C4,") + cutOff));
    }
}

// A plinth's top and its pit.
TEST_F(Watch, BothHeightsOnOneLathFollowIt)
{
    setUpOn("1");
    add("TOP", 1104, 2000, 100.5);
    add("PIT", 1104, 2000, 99);
    const auto mark = [&](const char *design, double elevation = 101) {
        Pnt lath(1104, 2000, elevation);
        lath.name = "S";
        const StakeTarget target = StakeTarget::ofPoint(*points.pointRecord(design));
        RawRecords records = points.raw().records();
        writeStake(records, job, RecordStakeResult(lath, Guide(target), {}, job.units),
            {.place = lath, .shot = sightTo(lath, 2, job)});
        EXPECT_FALSE(points.AddOrReplacePoint(
            {.record = lath, .origin = PointOrigin::staked(design), .replace = true}, records));
        QCoreApplication::processEvents();
    };
    const auto cuts = [&] {
        lastRow(StakeReportType::Points);
        QByteArrayList found;
        for (const QByteArray &row : read("cut.csv").split('\n'))
            if (const QByteArrayList cells = row.split(','); cells.value(1) == "S")
                found << cells[0] + ' ' + cells[2];
        return found.join('|').toStdString();
    };
    mark("TOP");
    mark("PIT");
    EXPECT_EQ(cuts(), "TOP -0.500|PIT -2.000");
    points.UndoLastPoint();
    EXPECT_EQ(cuts(), "TOP -0.500");
    mark("PIT");
    takeTold();
    measure("S", {1104, 2000, 100.7});
    QCoreApplication::processEvents();
    EXPECT_EQ(cuts(), "TOP -0.200|PIT -1.700");
    EXPECT_EQ(takeTold(), markedWrong("TOP by 0.300m, PIT by 0.300m"));
    move("TOP", 0, 0.1);
    EXPECT_EQ(takeTold(), markedWrong("TOP by 0.400m (0.100m if marked anew since)")) << "and nothing of the other";
    points.UndoLastPoint();
    EXPECT_EQ(cuts(), "TOP -0.400|PIT -2.000");
    QCoreApplication::processEvents();
    takeTold();
    mark("PIT", 100.9);
    EXPECT_EQ(cuts(), "TOP -0.300|PIT -1.900") << "set anew for one of them";
    EXPECT_EQ(takeTold(), markedWrong("TOP by 0.200m"));
    mark("TOP", 100.9);
    EXPECT_EQ(cuts(), "PIT -1.900|TOP -0.300");
    EXPECT_EQ(takeTold(), "");
    ASSERT_TRUE(points.DeletePoint("S", false));
    EXPECT_EQ(cuts(), "");
}

TEST_F(Watch, AnOffsetFollowsThePointsThatItWasTakenBetween)
{
    add("A", 1200, 2000, 100);
    add("B", 1200, 2100, 100);
    const QStringList wall{"A", "B"};
    const OffsetGivers givers = OffsetGivers::of(90, wall, 5, wall, points, 1); // square to a wall
    const PointPlace place{.direction = 90, .distance = 5, .givers = givers};
    stake(StakeTarget::besidePoint(*points.pointRecord("101"), place, job.units, 1), {1106, 2000, 100}, "121");
    stake(StakeTarget::besidePoint(*points.pointRecord("102"), {90, 5}, job.units, 1), {1107, 2000, 100}, "122");
    ASSERT_FALSE(points.RenamePoint("B", "C"));
    move("C", 10);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 101 (5.025m at 95°42'38\") by 0.500m. Stake again.");
    move("C", -10);
    EXPECT_EQ(takeTold(), "");
    EXPECT_EQ(lastRow(StakeReportType::Points), "102,122,0.000,2000.000,1107.000,100.000,0.000,0.000,5.000m at 90°,");
}

TEST(Offset, ATypedDirectionIsThatOfAHouseWhereItFits)
{
    OpenProject site;
    const auto corner = [](const char *name, double east, double north) {
        Pnt point(1000 + east, 2000 + north, 100);
        point.name = QLatin1StringView(name);
        return point;
    };
    // Turned by 30 degrees, with a bay.
    site.addFigure("HOUSE",
        {{corner("A", 0, 0), Straight}, {corner("B", 6, 10.3923), Straight}, {corner("C", 14.6603, 5.3923), Straight},
            {corner("M", 12, 1), ArcThrough}, {corner("D", 8.6603, -5), Straight}, {corner("A", 0, 0), Straight}});
    for (const auto &[name, east, code] : {std::tuple("L0", 5, "AXIS"), {"L1", 10, "AXIS"}, {"L2", 20, "AXIS"},
             {"L3", 20, "TREE"}, {"M1", 30, "GATE"}, {"M2", 40, "GATE"}}) {
        Pnt point = corner(name, east, code == std::string("TREE") ? 10 : east * 0.1763270);
        point.code = QLatin1StringView(code);
        site.store(point);
    }
    const struct {
        const char *name, *point;
        double direction;
        const char *side;
    } rows[] = {
        {"along", "A", 210, "A B"},
        {"as the plan has it, rounded", "A", 210.003, "A B"},
        {"square to", "B", 300, "A B"},
        {"half way between two sides", "B", 345, "A B"},
        {"to the north", "A", 0, ""},
        {"beside an arc", "D", 120, "D A"},
        {"no corner", "P", 210, ""},
        {"of a list without lines", "L2", 260, "L2 L1 L0"},
        {"of only two points", "M2", 260, ""},
        {"beside another thing in the list", "L2", 0, ""},
    };
    for (const auto &[name, point, direction, side] : rows) {
        SCOPED_TRACE(name);
        EXPECT_EQ(
            sideBy(direction, point, site.coding.figures(), site.project.points()).join(u' ').toStdString(), side);
    }
}

TEST(Offset, ATypedDirectionTurnsWithAListOnlyWhereAllOfItTurned)
{
    using Places = std::vector<std::pair<double, double>>; // east and north of each point
    const Places row{{0, 0}, {2.5, 0}, {5, 0}, {7.5, 0}}, house{{0, 0}, {8, 0}, {8, 6}, {0, 6}};
    const auto moved = [](Places places, std::size_t which, double east, double north) {
        places[which].first += east;
        places[which].second += north;
        return places;
    };
    const auto turned = [](Places places, double degrees) { // as a list has it
        const double angle = degrees * M_PI / 180, millimetres = 1000;
        for (auto &[east, north] : places)
            std::tie(east, north)
                = std::pair(std::round((east * std::cos(angle) + north * std::sin(angle)) * millimetres) / millimetres,
                    std::round((north * std::cos(angle) - east * std::sin(angle)) * millimetres) / millimetres);
        return places;
    };
    const struct {
        const char *name;
        Places then, now;
        double turn;
    } cases[] = {
        {"a bollard out of its row", row, moved(row, 2, 0, 0.5), 0},
        {"the last one", row, moved(row, 3, 0, -0.5), 0},
        {"a little", row, moved(row, 1, 0, 0.02), 0},
        {"along the row", row, moved(row, 1, 0.3, 0), 0},
        {"the whole row turned", row, turned(row, 10), 10},
        {"a corner moved to the middle of the house", house, moved(house, 1, -0.5, 0.5), 0},
        {"a corner moved along its wall", house, moved(house, 1, 0.5, 0), 0},
        {"a corner moved a little", house, moved(house, 2, 0.02, 0.02), 0},
        {"the house turned", house, turned(house, 3), 3},
        {"and became longer", house, turned({{0, 0}, {9, 0}, {9, 6}, {0, 6}}, 3), 3},
        {"and became wider", house, turned({{0, 0}, {8, 0}, {8, 7}, {0, 7}}, 3), 3},
        {"a row turned and became longer", row, turned({{0, 0}, {2.6, 0}, {5.2, 0}, {7.8, 0}}, 10), 10},
    };
    for (const auto &[name, then, now, turn] : cases) {
        OpenProject site;
        CSvPnts &points = site.project.points();
        const auto store = [&points](const Places &places) {
            for (std::size_t i = 0; i < places.size(); ++i) {
                Pnt point(1000 + places[i].first, 2000 + places[i].second, 100);
                point.name = QStringLiteral("L%1").arg(i + 1);
                ASSERT_FALSE(
                    points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed(), .replace = true}));
            }
        };
        store(then);
        Pnt peg(1000, 1998.5, 100); // of the first corner
        peg.name = QStringLiteral("L9");
        ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::typed()}));
        ASSERT_FALSE(points.EditPoint(
            peg.name, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::storedDuringStakeOut); }));
        Pnt control(900, 1900, 100);
        control.name = QStringLiteral("K1");
        ASSERT_FALSE(points.AddOrReplacePoint({.record = control, .origin = PointOrigin::typed()}));
        std::vector<PointPlace> pegs;
        for (std::size_t i = 0; i < then.size(); ++i) {
            const QStringList side = sideBy(0, QStringLiteral("L%1").arg(i + 1), site.coding.figures(), points);
            const PointPlace typed{.distance = 1, .givers = OffsetGivers::of(0, side, 1, {}, points, 1)};
            pegs.push_back(PointPlace::read(typed.recipe(), typed.givers.points()).value());
        }
        store(now);
        for (std::size_t i = 0; i < pegs.size(); ++i) {
            SCOPED_TRACE(std::string(name) + ", peg " + std::to_string(i + 1));
            pegs[i].givers.renew(pegs[i].direction, pegs[i].distance, points, 1);
            EXPECT_NEAR(std::remainder(pegs[i].direction - turn, 360), 0, 0.05);
        }
    }
}

TEST_F(Watch, ADesignThatMovesWithinTheToleranceIsToldToo)
{
    add("105", 1105, 2000, 100);
    stake(StakeTarget::ofPoint(*points.pointRecord("105")), {1105, 2000, 100}, "115");
    move("105", 0.005);
    EXPECT_EQ(takeTold(), "");
    move("105", -0.005);
    move("105", 0.009);
    EXPECT_EQ(takeTold(), "Within the stake-out tolerance, but no longer as they were set: 105 by 0.009m");
    move("105", 0.011);
    EXPECT_EQ(takeTold(), "Within the stake-out tolerance, but no longer as they were set: 105 by 0.020m");
    move("105", -0.02);
    EXPECT_EQ(takeTold(), "") << "it stands right again";
    correct({"115"}, {0, 0, 0.3});
    EXPECT_NE(takeTold(), "");
    move("105", 0.02);
    EXPECT_EQ(takeTold(), "Within the stake-out tolerance, but no longer as they were set: 105 by 0.020m")
        << "though its height was told before";
}

// The program had its mark changed, and nobody tells it whether that was done. The peg stands as it was set.
TEST_F(Watch, ASecondThoughtIsToldFromTheFirstOne)
{
    const std::string off = "These stakes stand off their design: ", again = ". Stake again.";
    struct Step {
        PntXYZ design; // so far from where it was when the stake was set
        std::string told;
    };
    const struct {
        const char *name;
        std::vector<Step> steps;
    } rows[] = {
        {"back in part",
            {{{0, 0, -0.1}, markedWrong("%1 by 0.100m")},
                {{0, 0, -0.02}, markedWrong("%1 by 0.020m (0.080m if marked anew since)")},
                {{0, 0, 0}, markedRight("%1")}, {{0, 0, -0.02}, within("%1 by 0.020m in height")}}},
        {"a little further",
            {{{0, 0, -0.1}, markedWrong("%1 by 0.100m")},
                {{0, 0, -0.12}, markedWrong("%1 by 0.120m (0.020m if marked anew since)")}}},
        {"a little, and a little more",
            {{{0, 0, 0.015}, within("%1 by 0.015m in height")},
                {{0, 0, 0.029}, within("%1 by 0.029m in height (0.014m if marked anew since)")}}},
        {"little by little",
            {{{0, 0, 0.01}, ""}, {{0, 0, 0.018}, within("%1 by 0.018m in height")}, {{0, 0, 0.026}, ""},
                {{0, 0, 0.034}, markedWrong("%1 by 0.034m (0.016m if marked anew since)")}}},
        {"first in height, then in plan",
            {{{0, 0, 0.018}, within("%1 by 0.018m in height")}, {{0.016, 0, 0.018}, within("%1 by 0.016m")},
                {{0, 0, 0.018}, ""}, {{0, 0.05, 0.018}, off + "%1 by 0.050m" + again}}},
        {"to another side",
            {{{0.02, 0, 0}, within("%1 by 0.020m")}, {{0, 0.02, 0}, within("%1 by 0.020m")},
                {{0.25, 0, 0}, off + "%1 by 0.250m" + again}, {{0, 0.25, 0}, off + "%1 by 0.250m" + again},
                {{0, 0.25, 0.05}, off + "%1 by 0.250m" + again + "\n\n" + markedWrong("%1 by 0.050m")},
                {{0, 0, 0.05}, ""}, {{0.25, 0, 0.05}, off + "%1 by 0.250m" + again}}},
    };
    QObject::disconnect(&points, nullptr, &watch, nullptr);
    auto today = std::make_unique<StakeWatch>(project());
    int number = 200;
    for (const auto &[name, steps] : rows)
        for (const bool isOvernight : {false, true}) {
            SCOPED_TRACE(name + std::string(isOvernight ? ", a day later each time" : ""));
            const std::string point = std::to_string(++number);
            const PntXYZ first(1000 + number, 2000, 100);
            add(point.c_str(), first.x, first.y, first.z);
            stake(StakeTarget::ofPoint(*points.pointRecord(point.c_str())), first, 'P' + QString::number(number));
            for (const auto &[by, told] : steps) {
                if (isOvernight)
                    today = std::make_unique<StakeWatch>(project(remembered));
                ASSERT_FALSE(points.EditPoint(point.c_str(), [&, by = by](CgPointQM &moved) {
                    moved.setEasting(first.x + by.x);
                    moved.setNorthing(first.y + by.y);
                    moved.setElevation(first.z + by.z);
                }));
                QCoreApplication::processEvents();
                EXPECT_EQ(takeTold(), QString::fromStdString(told).replace("%1", point.c_str()).toStdString());
            }
        }
}

TEST_F(Watch, AStakeThatOnlySeemedOffWhenItWasSetIsJudgedByItsTruePlace)
{
    add("105", 1105, 2000, 100);
    stake(StakeTarget::ofPoint(*points.pointRecord("105")), {1105.4, 2000, 100}, "115"); // by a wrong backsight
    correct({"115"}, {-0.4, 0, 0});
    EXPECT_EQ(takeTold(), "");
    move("105", 0.25);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: 105 by 0.250m. Stake again.");
    move("105", -0.25);
    EXPECT_EQ(takeTold(), "");
    correct({"115"}, {0, 0.02, 0}); // its control point lies elsewhere
    EXPECT_EQ(takeTold(), "Within the stake-out tolerance, but no longer as they were set: 105 by 0.020m");
    const StakeWatch nextMorning(project(remembered));
    correct({"115"}, {0, 0.23, 0});
    EXPECT_THAT(takeTold(), testing::StartsWith("These stakes stand off their design: 105 by 0.250m. Stake again."));
}

TEST_F(Watch, AStakeThatHasReplacedItsDesignIsStillComparedWithIt)
{
    add("106", 1106, 2000, 100);
    Pnt staked(1106.02, 2000, 100.1);
    staked.name = "106";
    RawRecords records = points.raw().records();
    writeStake(records, job,
        RecordStakeResult(staked, Guide(StakeTarget::ofPoint(*points.pointRecord("106"))), {}, job.units),
        {.place = staked});
    ASSERT_FALSE(
        points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked("106"), .replace = true}, records));
    const std::string row = "106,106,-0.100,2000.000,1106.000,100.000,0.000,-0.020,,";
    EXPECT_EQ(lastRow(StakeReportType::Points), row);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "");
    correct({"106"}, {0.1, 0, 0});
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 106 by 0.120m. Stake again.");
}

TEST_F(Watch, AStakeOnALineIsOffUnlessItsLineMovesToo)
{
    StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath({{{{1101, 2000}}, {{1102, 2000}}}}, 0, 1), 0.5, 0);
    stake(target, {1101.5, 2000}, "121"); // on a road
    target.linePoints = [](double) { return QStringList{"101", "102"}; };
    stake(target, {1101.5, 2000}, "122");
    correct({"101", "102", "111", "112", "122"}, {0.3, 0.4, 0});
    EXPECT_EQ(takeTold(), "");
    correct({"121"}, {0, 0.02, 0});
    EXPECT_EQ(takeTold(), "Within the stake-out tolerance, but no longer as they were set: stake 121 by 0.020m");
    correct({"121"}, {0, -0.02, 0});
    EXPECT_EQ(takeTold(), "");
    correct({"121"}, {0.3, 0.4, 0});
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 121 by 0.500m. Stake again.");
    move("121", -0.3);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 121 by 0.400m. Stake again.") << "typed";
}

TEST_F(Watch, AStakeOnALineIsComparedWithTheLineAsItsPointsLieNow)
{
    stake(halfway(3), {1250, 1996.99, 101.2}, "121");
    const auto row = [this] { return lastRow(StakeReportType::Stations); };
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.200,101.200,101.000,");
    correct({"A", "B", "121"}, {3, 4, -45}); // a geoid and a local transformation
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.200,56.200,56.000,");
    EXPECT_EQ(takeTold(), "");
    correct({"121"}, {0, 0, 0.1});
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.300,56.300,56.000,");
    EXPECT_EQ(takeTold(),
        "Cut or fill is marked wrong on these stakes: stake 121 by 0.100m. The cut sheet has the right ones.");
    ASSERT_FALSE(points.RenamePoint("B", "End"));
    move("End", 0, 0.4);
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.100,56.300,56.200,");
    EXPECT_EQ(takeTold(), markedWrong("stake 121 by 0.100m (0.200m if marked anew since)"));
    correct({"A", "End", "121"}, {-3, -4, 45});
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.100,101.300,101.200,");
    EXPECT_EQ(takeTold(), "") << "the line has moved with its stake";
    ASSERT_TRUE(points.DeletePoint("End", false));
    EXPECT_EQ(row(), "50.000,Right,3.010,-0.100,101.300,101.200,design no longer in the project") << "as it ran last";
}

TEST_F(Watch, AStakeOnAnArcIsNamedWhenItsPointsMakeNoneAnyMore)
{
    add("A", 1208, 1992, 100), add("Z", 1208, 2000, 100), add("B", 1216, 2000, 101);
    const Path arc{{{*points.pointRecord("A")}, {*points.pointRecord("Z"), ShortArc}, {*points.pointRecord("B")}}};
    StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(arc, 0, 1), 5, 0);
    target.linePoints = [](double) { return QStringList{"A", "Z", "B"}; };
    target.recipe = LineStation::on(arc, 0, 5, 0, 1)->recipe();
    target.design.code = "A-B";
    stake(target, target.design, "121");
    const std::string before = lastRow(StakeReportType::Stations);
    move("B", 0.3, 0.1);
    EXPECT_EQ(lastRow(StakeReportType::Stations), before + "; design no longer in the project");
    EXPECT_EQ(takeTold(),
        "The design of these stakes is no longer in the project, so nobody can tell whether they stand right: "
        "stake 121 (A-B).");
    move("B", -0.3, -0.1);
    EXPECT_EQ(lastRow(StakeReportType::Stations), before);
}

TEST_F(Watch, TheCutSheetNamesALineByWhatItsEndsAreCalledNow)
{
    StakeTarget beside = halfway(3);
    beside.design.code = "KERB A-B";
    stake(beside, {1250, 1997, 101}, "121");
    ASSERT_FALSE(points.RenamePoint("B", "Old"));
    add("B", 1300, 2000, 105);
    EXPECT_EQ(lastRow(StakeReportType::Stations), "50.000,Right,3.000,0.000,101.000,101.000,KERB A-Old");
}

// The records round the fill of 0.0283 to 0.028.
TEST_F(Watch, ACorrectionByJustTheToleranceTellsOfAllKindsOfStakes)
{
    stake(halfway(3), {1250, 1997, 100.97174}, "121");
    stake(StakeTarget::ofElevation(101), {1260, 2000, 100.97166}, "122");
    correct({"111", "121", "122"}, {0, 0, 0.03});
    EXPECT_EQ(takeTold(),
        "Cut or fill is marked wrong on these stakes: 101 by 0.030m, stake 121 by 0.030m, stake 122 "
        "by 0.030m. The cut sheet has the right ones.");
}

TEST_F(Watch, StakesAtTheElevationOfAPointFollowIt)
{
    add("SOLE", 1200, 2000, 100.5);
    for (const char *name : {"121", "122"}) // a drain has many
        stake(StakeTarget::ofElevation(100.5, "SOLE"), {1210, 2000, 100.2}, name);
    stake(StakeTarget::ofElevation(100.5), {1220, 2000, 100.2}, "123"); // typed
    ASSERT_FALSE(points.RenamePoint("SOLE", "S"));
    move("S", 3, 0.12);
    EXPECT_EQ(takeTold(),
        "Cut or fill is marked wrong on these stakes: stake 121 by 0.120m, stake 122 by 0.120m. The cut sheet has the "
        "right ones.");
    EXPECT_EQ(lastRow(StakeReportType::Points), ",123,0.300,2000.000,1220.000,100.500,,,Elevation 100.500m,");
    ASSERT_TRUE(points.DeletePoint("123", false));
    EXPECT_EQ(lastRow(StakeReportType::Points), ",122,0.420,2000.000,1210.000,100.620,,,Elevation 100.620m,");
    move("S", 0, -0.12);
    EXPECT_EQ(lastRow(StakeReportType::Points), ",122,0.300,2000.000,1210.000,100.500,,,Elevation 100.500m,");
    move("S", 0, 0.05);
    ASSERT_TRUE(points.DeletePoint("S", false));
    EXPECT_EQ(lastRow(StakeReportType::Points),
        ",122,0.350,2000.000,1210.000,100.550,,,Elevation 100.550m; design no longer in the project,");
}

TEST_F(Watch, ALevelThatIsCorrectedByMoreThanACentimetreIsTold)
{
    add("LEVEL", 1200, 2000, 100);
    stake(StakeTarget::ofElevation(100, "LEVEL"), {1210, 2000, 100}, "121");
    move("LEVEL", 0, 0.01);
    EXPECT_EQ(takeTold(), "");
    move("LEVEL", 0, 0.002);
    EXPECT_EQ(
        takeTold(), "Within the stake-out tolerance, but no longer as they were set: stake 121 by 0.012m in height");
}

TEST_F(Watch, AMarkOverTheElevationOfAPointStaysAsFarAboveItUntilThatHasComeToIt)
{
    add("FLOOR", 1200, 2000, 11.95);
    for (const char *name : {"M1", "M2"})
        stake(StakeTarget::ofElevation(12.95, "FLOOR", 1), {1210, 2000, 12.9}, name);
    const auto lift = [&](double to) {
        EXPECT_FALSE(points.EditPoint("FLOOR", [to](CgPointQM &point) { point.setElevation(to); }));
        QCoreApplication::processEvents();
        const std::string row = lastRow(StakeReportType::Points);
        return takeTold() + " | " + row.substr(row.rfind(",,,") + 3);
    };
    const auto typed = [](const std::string &elevation) {
        return "\n\nAnother elevation was typed for these stakes, and their design has a new one since. By now the cut "
               "sheet compares them with: stake M1 ("
            + elevation + "m), stake M2 (" + elevation + "m). If you meant something else, stake again. | Elevation "
            + elevation + "m,";
    };
    EXPECT_EQ(lift(11.89), markedWrong("stake M1 by 0.060m, stake M2 by 0.060m") + typed("12.890"));
    EXPECT_TRUE(lift(11.95).starts_with("The cut or fill that was marked first on these stakes is right again"));
    EXPECT_EQ("\n\n" + lift(12.96), typed("12.960")) << "it was typed";
    EXPECT_EQ(lift(13.06), markedWrong("stake M1 by 0.110m, stake M2 by 0.110m") + " | Elevation 13.060m,");
}

TEST_F(Watch, AStakeIsComparedWithTheLastPlaceOfItsDeletedDesign)
{
    move("101", 0.4, 0.08);
    stake(StakeTarget::ofPoint(*points.pointRecord("101")), {1101.4, 2000, 100.08}, "121");
    move("101", 0.25, 0.1);
    const auto row = [this] { return lastRow(StakeReportType::Points); };
    EXPECT_EQ(row(), "101,121,0.100,2000.000,1101.650,100.180,0.000,0.250,,");
    ASSERT_TRUE(points.DeletePoint("101", false));
    EXPECT_EQ(row(), "101,121,0.100,2000.000,1101.650,100.180,0.000,0.250,design no longer in the project,");
}

TEST_F(Watch, ThePointsOwnElevationCountsNotForAStakeToASurface)
{
    StakeTarget target = StakeTarget::ofPoint(*points.pointRecord("101"));
    target.surface = [](double, double) { return 101.5; };
    target.surfaceName = "Terrace";
    stake(target, {1101, 2000, 100.2}, "121");
    move("101", 0, 0.3);
    EXPECT_EQ(takeTold(), "");
    EXPECT_EQ(lastRow(StakeReportType::Points),
        "101,121,1.300,2000.000,1101.000,101.500,0.000,0.000,height of surface Terrace,");
    // Whoever gives both the same height means one.
    move("101", 0, 1.2);
    EXPECT_EQ(takeTold(), "");
    move("101", 0, 0.1);
    EXPECT_EQ(takeTold().substr(0, 102),
        "These stakes have their height from a surface. Their points have another one of their own since: 101 b");
    stake(target, {1101, 2000, 100.2}, "122");
    target.surfaceName = "Terrace 2";
    stake(target, {1101, 2000, 100.2}, "123");
    lastRow(StakeReportType::Points);
    EXPECT_EQ(read("cut.csv").count("\n101,"), 1) << "staked again";
}

TEST_F(Watch, AnotherScaleFactorGivesStationsAlongLinesAnotherPlace)
{
    stake(halfway(0), {1250, 2000, 101}, "121");
    const auto change = [this](double now) {
        scale = now;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(change(0.999),
        "Their line runs there as before, but its stations have moved along it: stake 121 by 0.050m. Stake again only "
        "what marks a station.");
    EXPECT_EQ(change(1), "");
}

TEST_F(Watch, OnlyACornerThatHasLeftItsStakeIsOffWhenALineBeginsElsewhere)
{
    for (const auto &[name, east] : {std::pair("A", 1200), {"B", 1240}, {"C", 1300}})
        add(name, east, 2000, 100);
    stakeAt(-2, 0, "A", "B", "nail");
    stakeAt(0, 0, "A", "B", "corner");
    stakeAt(10, 1, "A", "B", "kerb");
    stakeAt(40, 0, "A", "B", "end");
    stakeAt(10, 0, "B", "C", "other side");
    move("A", -0.02);
    EXPECT_EQ(takeTold(),
        "Within the stake-out tolerance, but no longer as they were set: stake nail by 0.020m, stake corner by 0.020m, "
        "stake kerb by 0.020m")
        << "columns stand at stations, too";
    move("A", -0.23);
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: stake corner by 0.250m. Stake again.\n\nTheir line runs there as before, "
        "but its stations have moved along it: stake nail by 0.250m, stake kerb by 0.250m. Stake again only what marks "
        "a "
        "station.")
        << "the other end is where it was, whatever its station";
    lastRow(StakeReportType::Stations);
    EXPECT_TRUE(read("cut.csv").contains("\n40.250,Centre,0.000,0.000,100.000,100.000,"));
    ASSERT_FALSE(points.EditPoint("A", [](CgPointQM &moved) { moved.setNorthing(2000.5); }));
    QCoreApplication::processEvents();
    EXPECT_TRUE(takeTold().starts_with("These stakes stand off their design: stake nail by 0.5"));
}

// Nobody sets the pegs of a drain again for that, and the digger goes by what is marked on them.
TEST_F(Watch, PegsThatAreOffOnlyAlongAFallingLineAreNamedForTheirCut)
{
    const std::string off = "These stakes stand off their design: stake 121 by 0.043m. Stake again.\n\n",
                      offAndWrong = off + markedWrong("stake 121 by 0.050m");
    const struct {
        const char *name;
        PntXYZ by;
        std::string told;
    } rows[]
        = {{"along and higher", {0.043, 0, 0.05}, offAndWrong}, {"aside and higher", {0, 0.043, 0.05}, offAndWrong},
            {"along and a little higher", {0.043, 0, 0.02}, off + markedWrong("stake 121 by 0.020m")},
            {"where the line lies higher, too", {2, 0, 0.05},
                "These stakes stand off their design: stake 121 by 2.000m. Stake again."}};
    stake(halfway(3), {1250, 1997, 101.2}, "121");
    for (const auto &[name, by, told] : rows) {
        SCOPED_TRACE(name);
        correct({"121"}, by);
        EXPECT_EQ(takeTold(), told);
        correct({"121"}, {-by.x, -by.y, -by.z});
        takeTold();
    }
}

TEST_F(Watch, APegBesideAFallingLineThatBeginsElsewhereKeepsItsCutInTheSheet)
{
    stake(halfway(3), {1250, 1997, 101.2}, "121");
    ASSERT_FALSE(points.EditPoint("A", [](CgPointQM &moved) { // further out on the same slope
        moved.setEasting(1190);
        moved.setElevation(99.8);
    }));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(),
        "Their line runs there as before, but its stations have moved along it: stake 121 by 10.000m. Stake again only "
        "what marks a station.");
    EXPECT_EQ(lastRow(StakeReportType::Stations), "60.000,Right,3.000,-0.200,101.200,101.000,");
    stakeAt(50, 3, "A", "B", "122");
    EXPECT_EQ(lastRow(StakeReportType::Stations), "50.000,Right,3.000,0.000,100.800,100.800,");
    EXPECT_TRUE(read("cut.csv").contains("\n60.000,Right,3.000,")) << "it stands there still";
    ASSERT_TRUE(points.DeletePoint("122", false));
    move("A", 0, 0.11);
    EXPECT_THAT(takeTold(),
        testing::EndsWith(
            "Cut or fill is marked wrong on these stakes: stake 121 by 0.050m. The cut sheet has the right ones."));
    EXPECT_EQ(lastRow(StakeReportType::Stations), "60.000,Right,3.000,-0.150,101.200,101.050,");
}

TEST_F(Watch, APegBehindACornerStaysOnItsWallWhenThatGetsABayBeforeIt)
{
    const auto lay = [this](double bay) {
        Path house{{{Pnt(1200, 2100, 100)}, {Pnt(1212, 2100, 100)}, {Pnt(1212, 2108, 100)}, {Pnt(1200, 2108, 100)}}};
        for (const auto &[east, north] :
            {std::pair(1204., 2100.), {1204., 2100 - bay}, {1202., 2100 - bay}, {1202., 2100.}})
            if (bay > 0)
                house.vertices.insert(house.vertices.begin() + 1, {Pnt(east, north, 100)});
        road = *StakeTarget::onLine(*StakeLine::ofPath(house, 0, LineLengths::ofDrawing()), 22, 0);
        road->recipe = LineStation::on(house, 0, 22, 0, LineLengths::ofDrawing())->recipe();
    };
    lay(0);
    stake(*road, {1210, 2107.9996, 100}, "121");
    lay(1.5);
    EXPECT_EQ(lastRow(StakeReportType::Stations), "25.000,Centre,0.000,0.000,100.000,100.000,");
}

TEST_F(Watch, ThePostBeforeACornerIsNotThatSetAgainWhenTheWallComesToEndThere)
{
    add("A", 1200, 2000, 100);
    add("B", 1224, 2000, 100);
    stakeAt(24, 0, "A", "B", "corner");
    stakeAt(20, 0, "A", "B", "post");
    const auto rows = [this] {
        lastRow(StakeReportType::Stations);
        return read("cut.csv").count(",Centre,");
    };
    move("B", -3.998); // a list that was turned has rounded coordinates
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake corner by 3.998m. Stake again.");
    EXPECT_EQ(rows(), 2);
    stakeAt(20, 0, "A", "B", "again"); // typed as the plan has it
    EXPECT_EQ(rows(), 1);
    move("B", 0.5);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake again by 0.500m. Stake again.")
        << "it marks the corner";
    move("B", -0.5);
    takeTold();

    const auto stakeDrawn = [this](double length, double station, const QString &peg) {
        Path line{{{Pnt(1200, 2100, 100)}, {Pnt(1200 + length, 2100, 100)}}};
        road = *StakeTarget::onLine(*StakeLine::ofPath(line, 0, LineLengths::ofDrawing()), station, 0);
        road->recipe = LineStation::on(line, 0, station, 0, LineLengths::ofDrawing())->recipe();
        if (!peg.isEmpty())
            stake(*road, road->design, peg);
    };
    stakeDrawn(24, 24, "drawn corner");
    stakeDrawn(24, 20, "drawn post");
    stakeDrawn(20.002, 20, {});
    EXPECT_EQ(rows(), 3);
    stakeDrawn(20.002, 20, "drawn again");
    EXPECT_EQ(rows(), 2);
}

TEST_F(Watch, AProfileBoardAtACornerIsOffWhenItsWallEndsElsewhere)
{
    add("A", 1200, 2000, 100);
    add("B", 1240, 2000, 100);
    stakeAt(40, 1.5, "A", "B", "board");
    stakeAt(38, 1.5, "A", "B", "peg");
    stakeAt(42, 0, "A", "B", "nail");
    move("B", 0.3);
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: stake board by 0.300m. Stake again.\n\nTheir line runs there as before, "
        "but its stations have moved along it: stake nail by 0.300m. Stake again only what marks a station.")
        << "the corner is measured back from the nail";
    EXPECT_EQ(lastRow(StakeReportType::Stations), "42.300,Centre,0.000,0.000,100.000,100.000,");
    move("B", -5.3);
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: stake board by 5.000m, stake peg by 3.000m. Stake again.\n\nTheir line "
        "runs there as before, but its stations have moved along it: stake nail by 5.000m. Stake again only what marks "
        "a station.");
    move("B", 5);
    takeTold();
    move("A", -0.3);
    EXPECT_THAT(takeTold(), testing::Not(testing::HasSubstr("nail"))) << "it stands as far beyond the corner as before";
    EXPECT_EQ(lastRow(StakeReportType::Stations), "42.300,Centre,0.000,0.000,100.000,100.000,");
}

// Rounding makes a little more than a metre for one peg, and a little less for the next.
TEST_F(Watch, AllPegsOfALineHaveTheirStationsByNowOnceOneHas)
{
    add("C", 1011.4923, 1900, 100.25);
    add("D", 1047.8723, 1903.7213, 100.25);
    for (const int station : {6, 12, 18, 24, 30})
        stakeAt(station, -0.3, "C", "D", "K" + QString::number(station));
    const auto stations = [this] {
        lastRow(StakeReportType::Stations);
        QByteArray found;
        for (const QByteArray &row : read("cut.csv").trimmed().split('\n').mid(1))
            found += row.split('.').first() + ' ';
        return found.toStdString();
    };
    const auto beginEarlierBy = [this](double length) {
        ASSERT_FALSE(points.EditPoint("C", [length](CgPointQM &moved) {
            moved.setEasting(1011.4923 - length * 0.99481);
            moved.setNorthing(1900 - length * 0.10176);
        }));
        QCoreApplication::processEvents();
    };
    beginEarlierBy(0.5);
    EXPECT_EQ(stations(), "6 12 18 24 30 ");
    beginEarlierBy(1);
    EXPECT_EQ(stations(), "7 13 19 25 31 ");
}

TEST_F(Watch, NoPegIsTakenForItsNeighbourWhenTheirLineBeginsElsewhere)
{
    for (const int azimuth : {10, 30, 50, 63, 70}) { // rounding differs
        SCOPED_TRACE(azimuth);
        const auto at = [azimuth](double station) {
            const PntXYZ place = traversed({1200, 1900}, azimuth, station);
            return PntXYZ{std::round(place.x * 1e4) / 1e4, std::round(place.y * 1e4) / 1e4, 95 - 0.005 * station};
        };
        const QByteArray from = "E" + QByteArray::number(azimuth), to = "F" + QByteArray::number(azimuth);
        add(from, at(0).x, at(0).y, at(0).z);
        add(to, at(60).x, at(60).y, at(60).z);
        for (const int station : {5, 6, 7, 8})
            stakeAt(station, 0, from, to, QStringLiteral("%1 at %2").arg(azimuth).arg(station));
        ASSERT_FALSE(points.EditPoint(from, [&at](CgPointQM &moved) {
            moved.setEasting(at(-1).x);
            moved.setNorthing(at(-1).y);
            moved.setElevation(at(-1).z);
        }));
        QCoreApplication::processEvents();
        lastRow(StakeReportType::Stations);
        QByteArray stations;
        for (const QByteArray &row : read("cut.csv").trimmed().split('\n').last(4))
            stations += QByteArray::number(std::round(row.split(',').first().toDouble())) + ' ';
        EXPECT_EQ(stations, "6 7 8 9 ");
    }
}

TEST_F(Watch, AStakeOnTheGroundIsComparedWithThatAsItIsNow)
{
    StakeTarget onLine = halfway(0); // between A and B
    add("G1", 1200, 2100, 100);
    add("G2", 1230, 2100, 100);
    add("G3", 1200, 2130, 103);
    StakeTarget platform = StakeTarget::ofSurface(ground, [](double, double) { return 101; });
    platform.surfacePoints = [](double, double) { return QStringList{"G1", "G2", "G3"}; };
    platform.kindsOf = onLine.kindsOf = [](const QStringList &) { return QStringList{"+slab, 20/2", ".ground"}; };
    onLine.surface = platform.surface;
    onLine.surfaceName = ground;
    onLine.surfacePoints = [](double, double) { return QStringList{"G1", "A", "B"}; };
    stake(platform, {1210, 2110, 101.05}, "121");
    stake(onLine, {1250, 2000, 101.05}, "122");
    const auto change = [this](double north, double south) {
        groundAt = [=](double, double y) { return y > 2050 ? north : south; };
        watch.checkGround();
        QCoreApplication::processEvents();
        return takeTold();
    };
    const char *wrong = "Cut or fill is marked wrong on these stakes: ", *rest = ". The cut sheet has the right ones.";
    EXPECT_EQ(change(101, 101), "");
    EXPECT_EQ(change(100.9, 101), wrong + std::string("stake 121 by 0.100m") + rest) << "a ditch beside it was joined";
    EXPECT_EQ(change(100.9, 101.2), wrong + std::string("stake 122 by 0.200m") + rest);
    EXPECT_NE(change(101, 101).find("right again: stake 121, stake 122."), std::string::npos);
    EXPECT_EQ(change(102, 101), wrong + std::string("stake 121 by 1.000m") + rest);
    change(100.9, 101);
    correct({"121"}, {0, 0, -0.1});
    takeTold();
    EXPECT_EQ(change(101, 101), wrong + std::string("stake 121 by 0.100m") + rest) << "the ground alone was taken back";
    correct({"121"}, {0, 0, 0.1});
    takeTold();
    isNewGround = true; // the next layer, say
    EXPECT_EQ(change(103, 101), "");
    EXPECT_EQ(lastRow(StakeReportType::Points), ",121,-0.050,2110.000,1210.000,101.000,,,Surface Ground,")
        << "it was set to the one below";
    move("G1", 0, 0.3);
    EXPECT_EQ(takeTold(), wrong + std::string("stake 121 by 0.100m") + rest) << "which was corrected";
    earlierGround = 101.4;
    EXPECT_EQ(lastRow(StakeReportType::Points),
        ",121,0.350,2110.000,1210.000,101.400,,,Surface Ground; other points are the ground now,");
    EXPECT_EQ(kindsThen.join(u' '), "+slab, 20/2 .ground");
    watch.checkEarlierGround();
    QCoreApplication::processEvents();
    earlierGround = undefined;
    move("G1", 25); // the revised platform ends beside the stake
    EXPECT_EQ(lastRow(StakeReportType::Points),
        ",121,0.350,2110.000,1210.000,101.400,,,Surface Ground; other points are the ground now; design no longer in "
        "the project,")
        << "whatever ground lies there, its last design counts";
}

TEST_F(Watch, ACorrectedEndOfALineTellsOnlyOfTheStakesThatStandOffByIt)
{
    add("A", 1812, 8308, 8.592);
    add("B", 1861.5, 8310.2, 9.218);
    add("C", 1863.3, 8352.8, 8.901);
    const auto stakeAt = [this](const QStringList &ends, double station, const QString &name) {
        const Path line{{{*points.pointRecord(ends[0])}, {*points.pointRecord(ends[1])}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(line, 0, 1), station, 0);
        target.linePoints = [ends](double) { return ends; };
        target.recipe = LineStation::on(line, 0, station, 0, 1)->recipe();
        stake(target, target.design, name);
    };
    for (const int station : {0, 15, 30, 45})
        stakeAt({"A", "B"}, station, QString::number(200 + station));
    stakeAt({"B", "C"}, 21.319, "middle");
    Consequences found;
    ASSERT_FALSE(findConsequences(points.raw(), {"B"}, found));
    EXPECT_EQ(found.staked, QStringList()) << "it is told once";
    move("B", 0.15);
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake middle by 0.075m. Stake again.");
    move("B", 0.001);
    EXPECT_EQ(takeTold(), "") << "it was told";
    const auto off = [this] {
        std::vector<LastStake> stakes;
        EXPECT_FALSE(readLastStakes(points, job.units, sources(), stakes));
        return std::ranges::count_if(stakes, [](const LastStake &stake) { return stake.isOff(0.03); });
    };
    EXPECT_EQ(off(), 1);
    stakeAt({"B", "C"}, 21.316, "again"); // the line is shorter now, and so is its half
    EXPECT_EQ(off(), 0);
}

TEST_F(Watch, AStakeOnALineThatWasOnlyRecordedIsKnownByItsStation)
{
    const Pnt staked(1250, 2000, 101.2);
    writeStake(points.raw(), job, RecordStakeResult(staked, Guide(halfway(0)), {}, job.units), {.place = staked});
    ASSERT_FALSE(points.EditPoints({"A", "B"}, [](CgPointQM &end) { end.setNorthing(end.getNorthing() + 0.5); }));
    EXPECT_EQ(lastRow(StakeReportType::Stations), "50.000,Right,0.500,-0.200,101.200,101.000,");
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 0+050.000 by 0.500m. Stake again.");
}

TEST_F(Watch, TheCutSheetTellsWhatWasSetFromAStationThatHasOtherCoordinatesSince)
{
    setUpOn("S11");
    Pnt peg = *points.pointRecord("103");
    peg.name = "bolt";
    RawRecords records = points.raw().records();
    writeStake(records, job,
        RecordStakeResult(peg, Guide(StakeTarget::ofPoint(*points.pointRecord("103"))), {}, job.units),
        {.place = peg, .shot = sightTo(peg, 2, job)});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked("103")}, records));
    const auto isMarkedAt = [this](double east) {
        Pnt again(east, 1950, 100);
        again.name = "S11";
        EXPECT_FALSE(points.AddOrReplacePoint({.record = again, .origin = PointOrigin::typed(), .replace = true}));
        return lastRow(StakeReportType::Points).find("set from a point that lay elsewhere") != std::string::npos;
    };
    EXPECT_FALSE(isMarkedAt(1150.003)) << "nobody measures better";
    EXPECT_TRUE(isMarkedAt(1150.03));
    EXPECT_FALSE(isMarkedAt(1152)) << "another mark";
    EXPECT_FALSE(isMarkedAt(1150)) << "it was right";
    const Pnt sunk = namedPoint("S11", 1150, 1950, 99.97);
    for (const bool isSighted : {false, true}) {
        RawRecords level = points.raw().records();
        if (isSighted)
            level.WriteRemoteElevation(sunk, {0, 90, 20, 2}, 100);
        level.WriteNote({ReplayNote::Elevation, "S11"});
        level.WriteAddPoint(sunk);
        ASSERT_FALSE(points.raw().Append(level));
        EXPECT_EQ(lastRow(StakeReportType::Points).find("lay elsewhere") == std::string::npos, isSighted)
            << "only a benchmark tells that it has sunk since";
        EXPECT_TRUE(isMarkedAt(1150.03));
        EXPECT_FALSE(isMarkedAt(1150));
    }
    moveSite({.rise = 0.03, .from = {1150, 1950}, .to = {1150.02, 1950}}, {"S11", "103", "bolt"});
    EXPECT_EQ(lastRow(StakeReportType::Points).find("lay elsewhere"), std::string::npos) << "all was moved together";
}

TEST_F(Watch, WhatIsSetFromLevelledControlIsNotMarkedForItsFormerHeight)
{
    const auto take = [this](const QString &name, double east, double elevation) {
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = namedPoint(name, east, 1950, elevation), .origin = PointOrigin::typed(), .replace = true}));
    };
    const auto isMarked = [this] {
        return lastRow(StakeReportType::Points).find("set from a point that lay elsewhere") != std::string::npos;
    };
    measure("CP", {1100, 1950, 100.023});
    take("CP", 1100, 100);
    job.orientation.SetBacksightPoint("CP");
    setUpOn("S11");
    const Pnt peg = namedPoint("bolt", 1103, 2000, 100);
    RawRecords records = points.raw().records();
    writeStake(records, job,
        RecordStakeResult(peg, Guide(StakeTarget::ofPoint(*points.pointRecord("103"))), {}, job.units),
        {.place = peg, .shot = sightTo(peg, 2, job)});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked("103")}, records));
    EXPECT_FALSE(isMarked());
    for (const double east : {1100., 1100.002}) {
        take("CP", east, 100.05);
        EXPECT_FALSE(isMarked()) << "the backsight only gave the direction";
    }
    take("CP", 1100.03, 100);
    EXPECT_TRUE(isMarked());
    take("CP", 1100, 100);
    EXPECT_FALSE(isMarked());
    take("S11", 1150, 100.023);
    EXPECT_TRUE(isMarked()) << "the station gave the height, too";
}

TEST_F(Watch, AStakeThatWasOnlyRecordedIsToldWhenItsSetupIsCorrected)
{
    setUpOn("1");
    StakeTarget edge
        = *StakeTarget::onLine(*StakeLine::ofPath({{{{1100, 2000, 100}}, {{1200, 2000, 100}}}}, 0, 1), 50, 0);
    edge.isRoad = true;
    edge.recipe = "{\"road\":\"A, B\"}";
    road = edge;
    add("D", 1150, 2000, 100);
    const struct {
        const char *name;
        StakeTarget target;
        PntXYZ movedBy; // since it was set
        const char *told;
    } rows[] = {{"right", edge, {0, 0.01, 0}, ""},
        {"no longer as it was set", edge, {0, 0.02, 0},
            "Within the stake-out tolerance, but no longer as they were set: stake 0+050.000 by 0.020m"},
        {"a wrong backsight", edge, {0, 0.4, 0},
            "These stakes stand off their design: stake 0+050.000 by 0.400m. Stake again."},
        {"told before", edge, {0, 0.4, 0}, ""},
        {"of a point that was on no list", StakeTarget::ofPoint(*points.pointRecord("D")), {0, 0.4, 0},
            "These stakes stand off their design: D by 0.400m. Stake again."},
        {"a wrong instrument height", StakeTarget::ofElevation(100), {0, 0, 0.1},
            "Cut or fill is marked wrong on these stakes: Elevation 100.000m by 0.100m. The cut sheet has the right "
            "ones."}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const Pnt staked(1150, 2000, 100);
        writeStake(points.raw(), job, RecordStakeResult(staked, Guide(row.target), {}, job.units),
            {.place = staked,
                .shot
                = sightTo({staked.x + row.movedBy.x, staked.y + row.movedBy.y, staked.z + row.movedBy.z}, 2, job)});
        correct({}, {});
        EXPECT_EQ(takeTold(), row.told);
    }
    const StakeWatch nextMorning(project(remembered));
    correct({}, {});
    EXPECT_EQ(takeTold(), "");
}

TEST_F(Watch, WhatWasStakedFromMeasuredPointsIsComputedAnewWithItsStake)
{
    const auto convert = [this](const QStringList &names) {
        correct(names, {3, 4, -45});
        RawRecords records = points.raw().records();
        for (const QString &name : names)
            records.WriteAddPoint(*points.pointRecord(name));
        EXPECT_FALSE(points.raw().Append(records));
    };
    const auto cells = [this](StakeReportType type, const QList<int> &columns) {
        const QStringList row = QString::fromStdString(lastRow(type)).split(u',');
        QStringList chosen;
        for (const int column : columns)
            chosen << row.value(column);
        return chosen.join(u' ').toStdString();
    };
    int number = 200;
    for (const auto &[steps, differences] : std::map<std::string, const char *>{{"convert", "-0.200 0.000 0.000"},
             {"convert move", "0.000 0.000 0.300"}, {"move convert", "45.000 -4.000 -2.700"}, // the point has stayed
             {"delete convert", "-0.200 0.000 0.000"}}) {
        SCOPED_TRACE(steps);
        const QString design = QString::number(++number), peg = "S" + design;
        measure(design, {1200, 2000, 100});
        stake(StakeTarget::ofPoint(*points.pointRecord(design)), {1200, 2000, 100.2}, peg);
        QStringList convertible{design, peg};
        std::istringstream words(steps);
        for (std::string step; words >> step;) {
            if (step == "convert") {
                convert(convertible);
                continue;
            }
            if (step == "move")
                move(design, 0.3, 0.2);
            else
                ASSERT_TRUE(points.DeletePoint(design, false));
            convertible.removeAll(design);
        }
        EXPECT_EQ(cells(StakeReportType::Points, {2, 6, 7}), differences);
    }

    measure("G1", {1200, 2000, 100});
    measure("G2", {1300, 2000, 102});
    StakeTarget target
        = *StakeTarget::onLine(*StakeLine::ofPath({{{{1200, 2000, 100}}, {{1300, 2000, 102}}}}, 0, 1), 50, 3);
    target.linePoints = [](double) { return QStringList{"G1", "G2"}; };
    stake(target, {1250, 1996.99, 101.2}, "L1"); // in records of an earlier version
    convert({"G1", "G2", "L1"});
    EXPECT_EQ(cells(StakeReportType::Stations, {1, 2, 3, 5}), "Right 3.010 -0.200 56.000");
}

TEST(LineStation, OfADrawingTellsTheFirstStationOfItsLineAlone)
{
    const auto lineAt = [](double north) {
        Path line;
        for (const double east : {0., 50., 90.})
            line.vertices.push_back({Pnt(east, north, 5), Straight});
        return line;
    };
    std::vector<RecordedStake> stakes(3);
    for (const auto &[stake, begin, north] : {std::tuple(0, 20., 0.), {1, 100., 0.}, {2, 300., 7.}})
        stakes[std::size_t(stake)].recipe
            = LineStation::on(lineAt(north), begin, begin + 60, 0, LineLengths::ofDrawing())->recipe();
    EXPECT_EQ(firstStationOf(lineAt(0), stakes), 100) << "the last stake counts";
    EXPECT_EQ(firstStationOf(lineAt(7), stakes), 300);
    EXPECT_EQ(firstStationOf(lineAt(3), stakes), std::nullopt);
    EXPECT_EQ(firstStationOf(lineAt(0).reversed(), stakes), std::nullopt);

    const auto through = [](const std::vector<std::pair<double, double>> &places) {
        Path line;
        for (const auto &[east, north] : places)
            line.vertices.push_back({Pnt(east, north), Straight});
        return line;
    };
    const auto axis = [&](double from) { return through({{from, 1000}, {2030, 1000}, {2100, 1000}, {2130, 1004}}); };
    const struct {
        const char *name;
        double station;
        Path now;
        std::optional<double> begin;
    } rows[] = {{"as before", 362, axis(2000), 312.5}, {"it begins 20 m before", 362, axis(1980), 292.5},
        {"beside its first segment", 322.5, axis(1980), 292.5}, {"it begins 0.4 m before", 362, axis(1999.6), 312.1},
        {"later", 362, axis(2010), 322.5},
        {"another way to its pin", 362, through({{2000, 1000}, {2015, 1008}, {2030, 1000}, {2100, 1000}}), 312.5},
        {"a segment by itself", 432, through({{2100, 1000}, {2130, 1004}}), 412.5},
        {"parted at its bend", 432, through({{2090, 990}, {2100, 1000}, {2130, 1004}}), 412.5 - std::hypot(10, 10)},
        {"the next line", 440, through({{2130, 1004}, {2200, 1004}}), std::nullopt}};
    for (const auto &[name, station, now, begin] : rows) {
        SCOPED_TRACE(name);
        stakes.assign(1, {});
        stakes[0].recipe = LineStation::on(axis(2000), 312.5, station, -4, LineLengths::ofDrawing())->recipe();
        const auto found = firstStationOf(now, stakes);
        ASSERT_EQ(found.has_value(), begin.has_value());
        EXPECT_NEAR(found.value_or(0), begin.value_or(0), 1e-6);
    }
}

TEST(LineStation, OfADrawnIslandKeepsItsPlaceFromWhicheverCornerThatIsDrawn)
{
    const auto from = [](std::size_t corner) {
        const PntXYZ corners[] = {{0, 0}, {30, 0}, {30, 10}, {0, 10}};
        Path island;
        for (std::size_t i = 0; i <= 4; ++i)
            island.vertices.push_back({Pnt(corners[(corner + i) % 4]), Straight});
        return island;
    };
    for (const double station : {5., 35., 55., 75.}) {
        SCOPED_TRACE(station);
        const auto place
            = LineStation::read(LineStation::on(from(0), 0, station, 1, LineLengths::ofDrawing())->recipe());
        const PntXYZ design
            = StakeLine::ofPath(from(0), 0, LineLengths::ofDrawing())->PointAtStation(station, 1).value();
        for (std::size_t corner = 0; corner < 4; ++corner) {
            const double begin = place->beginOn(*StakeLine::ofPath(from(corner), 0, LineLengths::ofDrawing())).value();
            const auto now = place->target(*StakeLine::ofPath(from(corner), begin, LineLengths::ofDrawing()));
            EXPECT_LT(dist(now->design, design), 1e-6) << corner;
        }
        const std::size_t side = station < 30 ? 0 : station < 40 ? 1 : station < 70 ? 2 : 3;
        for (const auto &[first, last] :
            std::vector<std::pair<std::size_t, std::size_t>>{{0, 2}, {2, 4}, {1, 4}, {side, side + 1}}) {
            if (side < first || side >= last)
                continue;
            Path part = from(0);
            part.vertices = {part.vertices.begin() + long(first), part.vertices.begin() + long(last) + 1};
            const double began = first == 0 ? 0 : first == 1 ? 30 : first == 2 ? 40 : 70;
            EXPECT_NEAR(place->beginOn(*StakeLine::ofPath(part, 0, LineLengths::ofDrawing())).value_or(-1), began, 1e-6)
                << "parted at " << first;
        }
    }
}

TEST(LineStation, BehindACornerStaysInLineWithItsWallWhicheverEndMoves)
{
    const Path wall{{{{10, 0}}, {{22, 0}}}};
    using Corners = std::vector<std::pair<double, double>>;
    const struct {
        const char *name;
        Corners house;
        double begin, end; ///< of the wall by now
    } rows[] = {{"longer before it", {{9.5, 0}, {22, 0}, {22, 8}, {9.5, 8}}, 9.5, 22},
        {"shorter behind it", {{10, 0}, {21.7, 0}, {21.7, 8}, {10, 8}}, 10, 21.7},
        {"with a joint", {{10, 0}, {15, 0}, {22, 0}, {22, 8}, {10, 8}}, 10, 22},
        {"with a bay", {{9.5, 0}, {14, 0}, {14, -1}, {17, -1}, {17, 0}, {22, 0}, {22, 8}, {9.5, 8}}, 9.5, 22}};
    for (const auto &[name, house, begin, end] : rows) {
        for (std::size_t first = 0; first < house.size(); ++first) {
            SCOPED_TRACE(QStringLiteral("%1, from corner %2").arg(name).arg(first).toStdString());
            Path outline;
            for (std::size_t i = 0; i <= house.size(); ++i) {
                const auto &[east, north] = house[(first + i) % house.size()];
                outline.vertices.push_back({{east, north}});
            }
            for (const auto &[station, corner, peg] : {std::tuple(12.5, end, end + 0.5), {-0.5, begin, begin - 0.5}}) {
                const auto place = LineStation::on(wall, 0, station, 0, LineLengths::ofDrawing());
                const StakeLine now = *place->lineNow(outline, 0);
                const double there = now.StationOffsetOfPoint(PntXYZ(corner, 0))->station + (station < 0 ? -0.5 : 0.5);
                EXPECT_LT(dist(now.PointAtStation(there).value(), PntXYZ(peg, 0)), 1e-6) << station;
            }
        }
    }
}

TEST(LineStation, OfAFenceThatGetsAGateKeepsItsPlaceOnEitherSide)
{
    const Path fence{{{{0, 0}}, {{30, 0}}, {{30, 10}}, {{0, 10}}, {{0, 0}}}},
        withGate{{{{12, 0}}, {{30, 0}}, {{30, 10}}, {{0, 10}}, {{0, 0}}, {{8, 0}}}};
    const StakeLine now = *StakeLine::ofPath(withGate, 0, LineLengths::ofDrawing());
    for (const auto &[station, begin] : {std::pair(5, -68), {9, -68}, {11, 12}, {20, 12}}) {
        const auto place = LineStation::on(fence, 0, station, 0, LineLengths::ofDrawing());
        EXPECT_EQ(place->beginOn(now), std::nullopt);
        EXPECT_NEAR(place->beginOnOpened(now).value(), begin, 1e-6) << station;
    }
}

TEST(LineStation, OneSegmentLeadsWhereTheWholeLineDoes)
{
    const std::vector<std::pair<PntXYZ, int>> vertices{{{0, 0, 10}, Straight}, {{40, 0, 11}, Straight},
        {{40, -30, 0}, ShortArc}, {{70, -30, 13}, Straight}, {{70, -90, 12}, Straight}};
    Path path;
    for (const auto &[place, kind] : vertices) {
        Pnt point(place);
        point.name = QString::number(path.vertices.size() + 1);
        path.vertices.push_back({point, kind});
    }
    for (const double scale : {1.0, 0.9996}) {
        const StakeLine whole = *StakeLine::ofPath(path, 100, scale);
        for (const double station : {90.0, 100.0, 120.0, 140.0, 160.0, 187.0, 190.0, 250.0}) {
            SCOPED_TRACE(station);
            const auto part = LineStation::read(LineStation::on(path, 100, station, -2, 1)->recipe());
            std::vector<Pnt> points;
            for (const QString &name : pointsAtStation(path, 100, station, 1))
                points.push_back(path.vertices[name.toUInt() - 1].point);
            const auto target = part->target(points, scale);
            ASSERT_TRUE(target);
            EXPECT_TRUE(target->design.IsNear(*whole.PointAtStation(station, -2), 1e-6));
            points.pop_back();
            EXPECT_FALSE(part->target(points, scale));
        }
    }
    Path wall{{{{0, 0, 10}}, {{40, 0, 10}}, {{39.999, 0.003, 10.5}}, {{70, 0, 10.5}}}};
    for (PathVertex &vertex : wall.vertices)
        vertex.point.name = QString::number(vertex.point.x);
    const auto atStep = LineStation::on(wall, 0, 40.002, -2, 1);
    EXPECT_TRUE(atStep->isCorner && !atStep->isBeyond());
    EXPECT_TRUE(atStep->target({wall.vertices[0].point, wall.vertices[1].point}, 1)->design.IsNear({40, 2, 10}, 0.004));
    const Path kerb{{{{0, 0, 10}}, {{30, 0, 10.3}}, {{60, 0, 10.3}}, {{60, 30, 10.3}}}};
    for (const auto &[station, isCorner] : {std::pair(0, true), {30, false}, {60, true}, {90, true}})
        EXPECT_EQ(LineStation::on(kerb, 0, station, 0, LineLengths::ofDrawing())->isCorner, isCorner) << station;
    path.vertices[1].point.name.clear();
    EXPECT_FALSE(LineStation::on(path, 100, 120, 0, 1)) << "no point of the project";
    EXPECT_FALSE(LineStation::read("{\"road\":\"A\"}"));
}

// A millimetre in its points decides which side the shorter way round is on.
TEST(LineStation, AHalfCircleStaysOnItsSideOfARevisedTank)
{
    const auto wallOf = [](double aside, int kind) {
        Path wall{{{{0, 11, 10}}, {{aside, 0, 10}, kind}, {{0, -11, 10}}}};
        for (PathVertex &vertex : wall.vertices)
            vertex.point.name = QString::number(vertex.point.y);
        return wall;
    };
    for (const int kind : {ShortArc, LongArc}) {
        for (const double aside : {-0.001, 0.001}) {
            SCOPED_TRACE(kind);
            const Path wall = wallOf(aside, kind);
            const auto peg = LineStation::read(LineStation::on(wall, 0, 17, -1, 1)->recipe());
            const double east = StakeLine::ofPath(wall, 0, 1)->PointAtStation(17, -1)->x;
            for (const double revised : {-0.002, 0.0005, 0.002}) {
                std::vector<Pnt> points;
                for (const PathVertex &vertex : wallOf(revised, kind).vertices)
                    points.push_back(vertex.point);
                EXPECT_NEAR(peg->target(points, 1)->design.x, east, 0.01) << revised;
            }
        }
    }
}

TEST_F(Watch, AChangedRoadTellsWhichOfItsStakesStandOff)
{
    const auto edge = [](double north, double up, double offset) {
        StakeTarget target = *StakeTarget::onLine(
            *StakeLine::ofPath({{{{1100, 2000 + north, 100 + up}}, {{1200, 2000 + north, 100 + up}}}}, 0, 1), 50,
            offset);
        target.isRoad = true;
        target.recipe = "{\"road\":\"A, B\"}";
        target.design.code = "A, B";
        return target;
    };
    const auto change = [this](const std::optional<StakeTarget> &now) {
        road = now;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    stake(edge(0, 0, -3), {1150, 2003.01, 99}, "131");
    const auto row = [this] { return lastRow(StakeReportType::Stations); };
    EXPECT_EQ(change(edge(0, 0, -3)), "");
    EXPECT_EQ(row(), "50.000,Left,3.010,1.000,99.000,100.000,A; B");
    const std::string lowered = within("stake 131 by 0.020m in height");
    EXPECT_EQ(change(edge(0, -0.02, -3)), lowered);
    ASSERT_FALSE(points.RenamePoint("131", "edge"));
    EXPECT_EQ(change(edge(0, -0.02, -3)), "") << "it was told";
    ASSERT_FALSE(points.RenamePoint("edge", "131"));
    EXPECT_EQ(change(edge(0, 0, -3)), markedRight("stake 131"));
    EXPECT_EQ(change(edge(0, 0, -3)), "");
    EXPECT_EQ(change(edge(0, -0.02, -3)), lowered);
    EXPECT_EQ(change(edge(0.4, 0, -3)),
        "These stakes stand off their design: stake 131 by 0.390m. Stake again.\n\n" + markedRight("stake 131"));
    EXPECT_EQ(row(), "50.000,Left,2.610,1.000,99.000,100.000,A; B");
    EXPECT_EQ(change(edge(0.4, 0, -3)), "") << "it was told";
    EXPECT_EQ(change(edge(0, 0.2, -3)),
        "Cut or fill is marked wrong on these stakes: stake 131 by 0.200m. The cut sheet has the right ones.");
    EXPECT_EQ(row(), "50.000,Left,3.010,1.200,99.000,100.200,A; B");
    EXPECT_EQ(change(edge(0, 0, -3.5)),
        "These stakes stand off their design: stake 131 by 0.490m. Stake again.\n\n" + markedRight("stake 131"));
    const std::string gone = "The design of these stakes is no longer in the project, so nobody can tell whether they "
                             "stand right: stake ";
    EXPECT_EQ(change(std::nullopt), gone + "131 (A; B, 0.490m off the last one).");
    EXPECT_EQ(row(), "50.000,Left,3.010,1.000,99.000,100.000,A; B; design no longer in the project");
    correct({"131"}, {0, 0.1, 0.3});
    EXPECT_EQ(row(), "50.000,Left,3.110,0.700,99.300,100.000,A; B; design no longer in the project");
    correct({"131"}, {0, -0.1, -0.3});
    takeTold();
    stake(edge(0, 0, -3.5), {1150, 2003.5, 99}, "132");
    EXPECT_EQ(change(edge(0, 0, -3.5)), "") << "it was staked again";
    EXPECT_EQ(change(edge(0, 0, -4)), "These stakes stand off their design: stake 132 by 0.500m. Stake again.");
    EXPECT_EQ(change(edge(0, 0.2, -3.5)), markedWrong("stake 132 by 0.200m"));
    EXPECT_EQ(change(std::nullopt), gone + "132 (A; B).");
    EXPECT_EQ(change(std::nullopt), "") << "it is told once";
    EXPECT_EQ(row(), "50.000,Left,3.500,1.200,99.000,100.200,A; B; design no longer in the project")
        << "the last design is the one that was known last";
    EXPECT_EQ(change(edge(0, 0, -3.5)), markedRight("stake 132"));
    change(edge(0.4, 0, -3.5));
    change(std::nullopt);
    EXPECT_EQ(row(), "50.000,Left,3.100,1.000,99.000,100.000,A; B; design no longer in the project");
}

/// Of a road to 1200 E that begins anywhere.
static StakeTarget onRoad(double begin, double station, double aside)
{
    const Path centre{{{{1100 + begin, 2000 + aside, 100}}, {{1200, 2000 + aside, 100}}}};
    StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(centre, 0, 1), station, 0);
    target.isRoad = true;
    target.recipe = QString("{\"road\":\"A\",\"distance\":%1}").arg(station);
    return target;
}

TEST_F(Watch, AStakeBeforeARoadThatBeginsLaterIsNotTheOneThatHasItsStationByNow)
{
    stake(onRoad(0, 20, 0), {1120, 2000, 100}, "131");
    stake(onRoad(0, 60, 0), {1160, 2000, 100}, "132");
    road = onRoad(40, 20, 0.3);
    EXPECT_EQ(countRows(), 2);
    stake(*road, {1160, 2000.3, 100}, "133");
    EXPECT_EQ(countRows(), 1) << "set again, where the road is a little aside";
}

TEST_F(Watch, ARoadsStakeIsSetAgainWhereItMovedFartherAsideThanItsBeginning)
{
    stake(onRoad(0, 20, 0), {1120, 2000, 100}, "131");
    road = onRoad(0.5, 19.5, 0.3);
    stake(*road, {1120, 2000.3, 100}, "132");
    EXPECT_EQ(countRows(), 1);
}

TEST_F(Watch, AStakeThatWasSetAnewHearsOfACorrectionThatIsTakenBack)
{
    const auto sixty = [](double aside) {
        const Path edge{{{{1100, 2000 + aside, 100}}, {{1200, 2000 + aside, 100}}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(edge, 0, 1), 60, 0);
        target.isRoad = true;
        target.recipe = "{\"road\":\"A\"}";
        return target;
    };
    const auto setAnew = [&](double aside) { // it is only recorded
        const Pnt staked(1160.002, 2000 + aside, 100);
        writeStake(points.raw(), job, RecordStakeResult(staked, Guide(sixty(aside)), {}, job.units), {.place = staked});
    };
    setAnew(0);
    for (const double aside : {0.25, 0.0, 0.25}) {
        road = sixty(aside);
        watch.checkDesigns();
        QCoreApplication::processEvents();
        EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 0+060.000 by 0.250m. Stake again.");
        setAnew(aside);
    }
}

TEST_F(Watch, AStakeWhosePoleWasWrongHearsWhenItsFirstDesignIsBack)
{
    const auto change = [this](double up) {
        road = *StakeTarget::onLine(
            *StakeLine::ofPath({{{{1100, 2000, 100 + up}}, {{1200, 2000, 100 + up}}}}, 0, 1), 50, 0);
        road->isRoad = true;
        road->recipe = "{\"road\":\"A\"}";
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    change(0);
    stake(*road, {1150, 2000, 100}, "131");
    correct({"131"}, {0, 0, -0.1});
    EXPECT_EQ(takeTold(), markedWrong("stake 131 by 0.100m"));
    EXPECT_EQ(change(0.05), markedWrong("stake 131 by 0.150m (0.050m if marked anew since)"));
    EXPECT_EQ(change(0), markedWrong("stake 131 by 0.100m (0.050m if marked anew since)"));
    EXPECT_EQ(change(0), "");
    EXPECT_EQ(change(-0.1), markedRight("stake 131"));
    EXPECT_EQ(change(0), markedWrong("stake 131 by 0.100m"));
}

TEST_F(Watch, CutSheetsNameStakesOfPointsComputedFromWhereAnotherLay)
{
    const auto compute = [this](const char *name, const char *from) {
        Pnt point = *points.pointRecord(from);
        point.name = name;
        point.x += 8;
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::laidOut({from}, PointOrigin::OfOther), .replace = true}));
    };
    const auto erase = [this] { ASSERT_FALSE(points.DeletePoints({"centre"}, points.raw().records())); };
    const auto computeAgain = [&compute] {
        compute("rim", "centre");
        compute("rail", "rim");
    };
    const auto turn = [this](const QStringList &names, const QString &pivot) {
        const PntXYZ there = *points.pointRecord(pivot);
        moveSite({.turn = 30, .from = there, .to = there}, names, {pivot});
    };
    const auto moveAll = [this] {
        moveSite({.turn = 30, .rise = 2, .from = {1500, 2000}, .to = {1600, 2100}}, {"rail", "centre", "rim"});
    };
    const struct {
        const char *name;
        std::function<void()> change;
        bool isNamed;
    } rows[] = {
        {"nothing", [] {}, false},
        {"rounded", [this] { move("centre", 0.004); }, false},
        {"typed anew", [this] { move("centre", 0.25); }, true},
        {"and back", [this] { move("centre", -0.25); }, false},
        {"lifted", [this] { move("centre", 0, 0.2); }, true},
        {"computed again", computeAgain, false},
        {"by its records",
            [this] {
                correct({"centre"}, {0.1, 0, 0});
            },
            true},
        {"and back",
            [this] {
                correct({"centre"}, {-0.1, 0, 0});
            },
            false},
        {"renamed", [this] { ASSERT_FALSE(points.RenamePoint("centre", "middle")); }, false},
        {"and moved", [this] { move("middle", 0.25); }, true},
        {"and back", [this] { move("middle", -0.25); }, false},
        {"renamed back", [this] { ASSERT_FALSE(points.RenamePoint("middle", "centre")); }, false},
        {"deleted", erase, false},
        {"and typed elsewhere", [this] { add("centre", 1500.3, 2000, 100.2); }, true},
        {"all moved together", moveAll, true},
        {"computed again", computeAgain, false},
        {"all moved together", moveAll, false},
        {"and once more", moveAll, false},
        {"and typed anew", [this] { move("centre", 0.25, 0.1); }, true},
        {"the others moved along",
            [this] {
                move("rim", 0.25, 0.1);
                move("rail", 0.25, 0.1);
            },
            false},
        {"and typed anew", [this] { move("centre", 0.25); }, true},
        {"computed again", computeAgain, false},
        {"turned about it",
            [&] {
                turn({"rim", "rail"}, "centre");
            },
            false},
        {"and lifted", [this] { move("centre", 0, 0.2); }, true},
        {"computed again", computeAgain, false},
        {"all turned about a mark",
            [&] {
                turn({"rail", "centre", "rim"}, "mark");
            },
            false},
        {"and lifted", [this] { move("centre", 0, 0.2); }, true},
    };
    add("mark", 1450, 2000, 100);
    add("centre", 1500, 2000, 100);
    computeAgain();
    for (const char *design : {"rim", "rail"})
        stake(StakeTarget::ofPoint(*points.pointRecord(design)), *points.pointRecord(design), u'P' + QString(design));
    for (const auto &[name, change, isNamed] : rows) {
        SCOPED_TRACE(name);
        change();
        QCoreApplication::processEvents();
        std::vector<LeftPoint> left;
        ASSERT_FALSE(readLeftBehind(points, job.units, left));
        EXPECT_EQ(left.size(), isNamed ? 2 : 0) << "with what was computed from that";
        EXPECT_EQ(watch.isLeftBehind("rail"), isNamed);
        EXPECT_EQ(lastRow(StakeReportType::Points).ends_with(",computed from a point that lay elsewhere,"), isNamed);
    }
}

// The pole was longer than typed on the axis and on the peg beside it.
TEST_F(Watch, AStakeIsNotMarkedWrongWhileItsDesignIsToBeComputedAnew)
{
    const auto computeEdge = [this] {
        Pnt edge = *points.pointRecord("axis");
        edge.name = "edge";
        edge.x += 0.6;
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = edge, .origin = PointOrigin::laidOut({"axis"}, PointOrigin::OfOther), .replace = true}));
    };
    measure("axis", {1500, 2000, 100});
    computeEdge();
    stake(StakeTarget::ofPoint(*points.pointRecord("edge")), *points.pointRecord("edge"), "peg");
    takeTold();
    correct({"axis", "peg"}, {0, 0, -0.2});
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "");
    computeEdge();
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "") << "both are right";
}

TEST_F(Watch, APlanThatIsYetToBeLaidOntoTheSiteTellsNoHeights)
{
    add("drain", 1500, 2000, 312.6);
    stake(StakeTarget::ofPoint(*points.pointRecord("drain")), *points.pointRecord("drain"), "peg");
    move("drain", 0, 0.05);
    EXPECT_EQ(takeTold(), markedWrong("drain by 0.050m"));
    const Pnt ofPlan = namedPoint("drain", 1500, 100, -0.27);
    ASSERT_FALSE(points.AddOrReplacePoint({.record = ofPlan, .origin = PointOrigin::typed(), .replace = true}));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: drain by 1900.000m. Stake again.");
    moveSite({.rise = 312.95, .from = {0, 100}, .to = {0, 2000}}, {"drain"});
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), markedWrong("drain by 0.080m (0.030m if marked anew since)"));
}

TEST_F(Watch, APartOfAPlanThatIsYetToBeLaidOntoTheSiteTellsNoHeights)
{
    add("G1", 1200, 2100, 100);
    add("G2", 1230, 2100, 100);
    add("SOLE", 1200, 2050, 100.5);
    StakeTarget paving = StakeTarget::ofSurface(ground, groundAt);
    paving.surfacePoints = [](double, double) { return QStringList{"G1", "G2", "B"}; };
    stake(halfway(0), {1250, 2000, 101}, "line");
    stake(paving, {1210, 2090, 101}, "paving");
    stake(StakeTarget::ofElevation(100.5, "SOLE"), {1210, 2000, 100.5}, "sole");
    const QStringList revised{"B", "SOLE"};
    const auto lower = [&](double by, double level) {
        const double toPlan = 5e6, before = groundAt(0, 0);
        groundAt = [](double, double) { return 99.5; }; // below the paving
        correct(revised, {toPlan, 0, -by - level});
        EXPECT_EQ(takeTold().find("Cut or fill"), std::string::npos);
        groundAt = [=](double, double) { return before - by; };
        correct(revised, {-toPlan, 0, level});
    };
    lower(0.1, 200);
    EXPECT_EQ(takeTold(), markedWrong("stake line by 0.050m, stake paving by 0.100m, stake sole by 0.100m"));
    lower(0.08, 200);
    EXPECT_EQ(takeTold(),
        markedWrong("stake line by 0.090m (0.040m if marked anew since), stake paving by 0.180m (0.080m if marked anew "
                    "since), stake sole by 0.180m (0.080m if marked anew since)"));
}

TEST_F(Watch, CutSheetsNameStakesOfAPlanLaidOntoAPointThatLayElsewhere)
{
    const QStringList plan{"corner", "drain"};
    const auto lay = [&] {
        for (const Pnt &point : {namedPoint("corner", 100, 100, 0), namedPoint("drain", 110, 115, -0.3)})
            ASSERT_FALSE(points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed(), .replace = true}));
        const SiteMove onto{.turn = 30, .rise = 100, .from = {100, 100}, .to = *points.pointRecord("mark")};
        moveSite(onto, plan, {"mark"});
    };
    const auto moveAll = [&](double east) { moveSite({.from = {0, 0}, .to = {east, 0}}, plan); };
    const struct {
        const char *name;
        std::function<void()> change;
        bool isNamed;
    } rows[] = {
        {"corrected", [this] { move("mark", 0.3); }, true},
        {"and back", [this] { move("mark", -0.3); }, false},
        {"the client moves all", [&] { moveAll(0.5); }, false},
        {"corrected", [this] { move("mark", 0.3); }, true},
        {"moved along", [&] { moveAll(0.3); }, false},
        {"corrected", [this] { move("mark", 0.2); }, true},
        {"put where the surveyor wants them", [&] { moveAll(0.07); }, false},
        {"laid anew", lay, false},
        {"by its records",
            [&] {
                correct({"mark"}, {0.2, 0, 0});
            },
            true},
        {"moved along", [&] { moveAll(0.2); }, false},
        {"by its records",
            [&] {
                correct({"mark"}, {0.2, 0, 0});
            },
            true},
        {"and back",
            [&] {
                correct({"mark"}, {-0.2, 0, 0});
            },
            false},
    };
    add("mark", 1500, 2000, 100);
    lay();
    stake(StakeTarget::ofPoint(*points.pointRecord("drain")), *points.pointRecord("drain"), "peg");
    for (const auto &[name, change, isNamed] : rows) {
        SCOPED_TRACE(name);
        change();
        QCoreApplication::processEvents();
        EXPECT_EQ(lastRow(StakeReportType::Points).ends_with(",computed from a point that lay elsewhere,"), isNamed);
    }
}

TEST_F(Watch, APointStoredFromARoadIsNamedWhenThatIsRevised)
{
    add("C1", 1006, 2010, 100.8);
    const Pnt stored = *points.pointRecord("C1");
    const auto takeFromRoad = [this](const QString &name) {
        RawRecords records = points.raw().records();
        records.WriteComment(DesignNote{name, *points.pointRecord(name), "{\"road\":\"A, B\"}"}.comment());
        ASSERT_FALSE(points.raw().Append(records));
    };
    takeFromRoad("C1");
    const auto change = [&](double up) {
        road = StakeTarget::ofPoint({stored.x, stored.y, stored.z + up});
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(change(0), "");
    ASSERT_FALSE(points.RenamePoint("C1", "C2"));
    EXPECT_EQ(change(-0.2),
        "These points come from a design that has changed since: C2 (now at 100.600m). They stay there, "
        "and so do their stakes. Give them their new places, or store them anew: on the map, zoom in until old and "
        "new lie apart.");
    EXPECT_EQ(change(-0.2), "") << "told once";
    EXPECT_THAT(change(0.2), testing::HasSubstr(": C2 (now at 101.000m)."));
    change(-0.2);
    stake(StakeTarget::ofPoint(*points.pointRecord("C2")), {1006, 2010, 100.8}, "134");
    EXPECT_EQ(lastRow(StakeReportType::Points),
        "C2,134,0.000,2010.000,1006.000,100.800,0.000,0.000,from an earlier version of its design,");
    road = std::nullopt;
    EXPECT_TRUE(watch.leftPoint("C2")) << "nobody knows where its design is";
    move("C2", 0, -0.2);
    EXPECT_FALSE(watch.leftPoint("C2"));
    EXPECT_NE(takeTold(), "") << "of its stake";
    EXPECT_EQ(change(-0.3), "") << "the surveyor has put it where he wants it";
    takeFromRoad("C2");
    EXPECT_THAT(change(-0.3), testing::HasSubstr(": C2 (now at 100.500m)."));
    move("C2", 0, -0.1);
    takeTold();
    EXPECT_THAT(change(-0.4), testing::HasSubstr(": C2 (now at 100.400m).")) << "he had put it where the road was";
    move("C2", 0, 0.2);
    takeTold();
    EXPECT_THAT(change(-0.5), testing::HasSubstr(": C2 (now at 100.300m).")) << "and then elsewhere";

    EXPECT_EQ(change(-0.1), "");
    takeFromRoad("C2");
    move("C2", 0.3, 0);
    takeTold();
    EXPECT_EQ(change(-0.1), "") << "the road has not changed";
    road = StakeTarget::ofPoint({stored.x + 0.5, stored.y, stored.z - 0.1});
    watch.checkDesigns();
    QCoreApplication::processEvents();
    EXPECT_THAT(takeTold(), testing::HasSubstr(": C2 by 0.200m.")) << "from where it lies now";

    const auto takeFromCorner = [&] {
        const Pnt place = *points.pointRecord("C2");
        RawRecords taken = points.raw().records();
        taken.WriteComment(DesignNote{"C2", place, CornerRecipe{{place}}.text()}.comment());
        ASSERT_FALSE(points.raw().Append(taken));
    };
    for (const char *revision : {"first", "second"}) {
        takeFromCorner();
        road = std::nullopt;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        EXPECT_NE(takeTold(), "") << revision;
        for (const double up : {0.05, -0.05}) {
            move("C2", 0, up);
            takeTold();
            EXPECT_TRUE(watch.leftPoint("C2")) << "only its elevation was typed";
        }
        move("C2", 0.25, 0);
        takeTold();
        EXPECT_FALSE(watch.leftPoint("C2"));
    }
}

TEST_F(Watch, APointOfALaidPlanKnowsItsCornerAfterEachRevision)
{
    const QStringList plan{"column", "house"};
    add("column", 0, 0, 0.5);
    add("house", 20, 0, 0.5);
    drawing = {*points.pointRecord("column"), *points.pointRecord("house")};
    RawRecords records = points.raw().records();
    for (const QString &name : plan)
        records.WriteComment(
            DesignNote{name, *points.pointRecord(name), CornerRecipe{{*points.pointRecord(name)}}.text()}.comment());
    ASSERT_FALSE(points.raw().Append(records));
    const SiteMove onto{.turn = 90, .rise = 100, .from = {0, 0}, .to = {2020, 1010}};
    moveSite(onto, plan);
    QCoreApplication::processEvents();
    const auto revise = [&](double north) {
        drawing[0].y = north;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(revise(0), "");
    double before = 0;
    for (const double north : {3, 6, 0}) { // which is east on the site
        SCOPED_TRACE(north);
        EXPECT_THAT(revise(north), testing::HasSubstr(": column. They stay there"));
        moveSite({.from = {0, 0}, .to = {0.4, 0.2}}, plan);
        QCoreApplication::processEvents();
        EXPECT_TRUE(watch.leftPoint("column")) << "the whole plan was laid anew";
        move("column", (north - before) / 2);
        EXPECT_TRUE(watch.leftPoint("column")) << "half the way";
        move("column", (north - before) / 2);
        EXPECT_FALSE(watch.leftPoint("column"));
        moveSite({.from = {0, 0}, .to = {5, 0}}, plan);
        EXPECT_EQ(revise(north), "");
        before = north;
    }
}

TEST_F(Watch, ASurfaceOfTheSamePointsTellsWhichStakesHaveOtherHeights)
{
    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 101.5; }), {1150, 2003, 100}, "133");
    groundAt = [](double, double) { return 101.4; };
    watch.compareWithSurface(ground, {"Yard"});
    EXPECT_EQ(takeTold(), "");
    watch.compareWithSurface(ground, {"Yard", "Pitch"});
    EXPECT_THAT(takeTold(), testing::HasSubstr("set to that: stake 133 by 0.100m."));
    groundAt = [](double, double) { return 101.5; };
    watch.compareWithSurface(ground, {"Pitch"});
    EXPECT_EQ(takeTold(), "");
}

TEST_F(Watch, StakesOnASavedSurfaceAreNamedWhenItsPointsHaveLeftIt)
{
    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 101.5; }), {1150, 2003, 100}, "133");
    const auto raise = [this](double rise) {
        riseSinceSaved = rise;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    const auto isMarked = [this] {
        return lastRow(StakeReportType::Points).find("surface saved before its points were changed")
            != std::string::npos;
    };
    EXPECT_EQ(raise(0.005), "");
    EXPECT_FALSE(isMarked());
    const auto isNamed = testing::AllOf(testing::HasSubstr("Points of Pitch have been changed since it was saved"),
        testing::HasSubstr("other heights now: stake 133 by 0.400m."));
    EXPECT_THAT(raise(-0.4), isNamed);
    EXPECT_TRUE(isMarked());
    EXPECT_EQ(raise(-0.4), "") << "told before";
    EXPECT_EQ(raise(0), "") << "saved again";
    EXPECT_FALSE(isMarked());
    EXPECT_THAT(raise(-0.4), isNamed);
}

// A gate is widened. The peg of the new post is set in line with the old ones, and one of these is taken out.
TEST_F(Watch, StakesKeepToAMarkWhoseNameAnotherOneHasGot)
{
    const struct {
        const char *name;
        bool isDeleted, isSame;
        const char *told;
    } rows[] = {{"taken out", true, false, ""}, {"replaced", false, false, ""},
        {"measured wrong", true, true, "These stakes stand off their design: stake NEW by 1.505m. Stake again."},
        {"measured again", false, true, "These stakes stand off their design: stake NEW by 1.505m. Stake again."}};
    double north = 2000; // no two gates are alike
    for (const auto &[name, isDeleted, isSame, told] : rows) {
        SCOPED_TRACE(name);
        north += 10;
        measure("GP1", {1400, north, 100});
        measure("GP2", {1405, north, 100});
        stakeAt(6.5, 0, "GP1", "GP2", "NEW");
        QCoreApplication::processEvents();
        takeTold();
        askedForMarks = 0;
        isSameMark = isSame;
        if (isDeleted)
            ASSERT_TRUE(points.DeletePoint("GP2", false));
        measure("GP2", {1406.5, north + 0.1, 100});
        QCoreApplication::processEvents();
        EXPECT_EQ(askedForMarks, 1);
        EXPECT_EQ(takeTold(), told);
        if (!isSame)
            EXPECT_EQ(lastRow(StakeReportType::Stations),
                "6.500,Centre,0.000,0.000,100.000,100.000,design no longer in the project");
        for (const char *each : {"NEW", "GP1", "GP2"})
            ASSERT_TRUE(points.DeletePoint(each, false));
        QCoreApplication::processEvents();
    }
}

// Nothing is staked along the kerb yet.
TEST(PassedPoints, AreKnownByTheLinesThatRunPastThem)
{
    OpenProject office;
    CSvPnts &points = office.project.points();
    const auto take = [&](const QByteArray &list) {
        PassedPoints passed;
        const auto listening = QObject::connect(
            &points, &CSvPnts::pointsChanged, [&](const std::vector<PointNews> &news) { passed.note(news, points); });
        CoordinateImport import(points, office.project.job());
        CoordinateImport::Result result;
        EXPECT_FALSE(import.open(office.given("in.csv", list)));
        EXPECT_FALSE(import.run({.replaces = true}, result));
        QObject::disconnect(listening);
        return passed.besideLines(office.coding.figures(), office.project.job().units).join(u' ').toStdString();
    };
    const QByteArray kerb = "K1,2100,1400,100,KERB\nK2,2100,1410,100,KERB\nK3,2110,1410,100,KERB\n";
    EXPECT_EQ(take(kerb), "");
    office.addFigure("KERB",
        {{*points.pointRecord("K1"), Straight}, {*points.pointRecord("K2"), Straight},
            {*points.pointRecord("K3"), Straight}});
    EXPECT_EQ(take("K4,2100,1405,99.9,KERB\n"), "") << "another list";
    EXPECT_EQ(take(kerb + "K5,2100,1405,100,KERB\nK2a,2104,1410.2,100,KERB\n"), "K2a");
    const QByteArray marks = "B1,2300,1400,100,BOUNDARY\nB2,2300,1440,100,BOUNDARY\n";
    take(marks);
    office.addFigure("BOUNDARY", {{*points.pointRecord("B1"), Straight}, {*points.pointRecord("B2"), Straight}});
    EXPECT_EQ(take(marks + "B3,2300.25,1420,100,BOUNDARY\n"), "B3");
    const QByteArray bend
        = "R1,2200,1400,100,KERB\nR2,2200.5,1405,100,KERB\nR3,2202,1410,100,KERB\nR4,2204.5,1415,100,KERB\n";
    take(bend);
    office.addFigure("KERB",
        {{*points.pointRecord("R1"), Straight}, {*points.pointRecord("R2"), Straight},
            {*points.pointRecord("R3"), Straight}, {*points.pointRecord("R4"), Straight}});
    EXPECT_EQ(take(bend + "R1a,2200.125,1402.5,100,KERB\nR2a,2201.125,1407.5,100,KERB\nR3a,2203.125,1412.5,100,KERB\n"),
        "R1a R2a R3a");
}

TEST_F(Watch, ARevisedSurfaceTellsOfItsStakesAndSoDoesOneThatIsGone)
{
    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 100.0; }), {1150, 2003, 100}, "133");
    const auto change = [this](double now) {
        surface = now;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(change(100), "");
    EXPECT_EQ(change(100.1),
        "Cut or fill is marked wrong on these stakes: stake 133 by 0.100m. The cut sheet has the right ones.");
    EXPECT_EQ(change(100), markedRight("stake 133"));
    const char *gone = "The design of these stakes is no longer in the project, so nobody can tell whether they stand "
                       "right: stake 133 (Surface Pitch).";
    isBeingBuilt = true;
    EXPECT_EQ(change(undefined), "") << "it is not there yet";
    isBeingBuilt = reachesStakes = false; // it was made smaller
    surface = 100;
    watch.goOn();
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), gone);
    reachesStakes = true;
    EXPECT_EQ(change(100), "");
    EXPECT_EQ(change(undefined), gone);
    change(100.1);
    EXPECT_EQ(change(undefined), gone);
    EXPECT_EQ(lastRow(StakeReportType::Points),
        ",133,0.100,2003.000,1150.000,100.100,,,Surface Pitch; design no longer in the project,");

    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 100.0; }), {1130, 2003, 100}, "134");
    fall = 0.01;
    change(100);
    change(undefined);
    EXPECT_EQ(lastRow(StakeReportType::Points),
        ",134,0.200,2003.000,1130.000,100.200,,,Surface Pitch; design no longer in the project,");
    EXPECT_TRUE(read("cut.csv").contains("\n,133,0.000,")) << "it was staked to the same height";
}

// All were named when the old drawing was deleted. Whoever goes by the last message would leave these.
TEST_F(Watch, StakesThatStayWithoutADesignAreNamedOnceOthersHaveOneAgain)
{
    const auto change = [this](double now) {
        surface = now;
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    const std::string gone = "The design of these stakes is no longer in the project, so nobody can tell whether they "
                             "stand right: ";
    StakeTarget kerb = *StakeTarget::onLine(*StakeLine::ofPath({{{{1100, 2000}}, {{1200, 2000}}}}, 0, 1), 50, 0);
    kerb.recipe = "drawn";
    kerb.design.code = "KERB";
    stake(kerb, {1150, 2000, 101}, "136");
    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 100.0; }), {1150, 2003, 100}, "137");
    EXPECT_EQ(change(undefined), gone + "stake 136 (KERB), stake 137 (Surface Pitch).");
    EXPECT_EQ(change(undefined), "");
    EXPECT_EQ(change(100), gone + "stake 136 (KERB).");
    EXPECT_EQ(change(100), "");
}

TEST_F(Watch, ADesignThatWasRevisedOvernightIsToldInTheMorning)
{
    stake(StakeTarget::ofSurface("Pitch", [](double, double) { return 100.0; }), {1150, 2003, 100}, "133");
    const auto morning = [this](const char *files, double elevation) {
        surface = elevation;
        StakeWatch::Project today = project(remembered);
        today.files = files;
        const StakeWatch watching(today);
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(morning("a", 100), "");
    EXPECT_EQ(morning("b", 100.1),
        "Cut or fill is marked wrong on these stakes: stake 133 by 0.100m. The cut sheet has the right ones.");
    EXPECT_EQ(morning("b", 100.1), "");
    EXPECT_EQ(morning("", 100.1), "") << "the card is at home";
    EXPECT_EQ(morning("c", 100.1), "") << "it is told once";
    EXPECT_EQ(morning("d", 100.2), markedWrong("stake 133 by 0.200m (0.100m if marked anew since)"));
}

TEST_F(Watch, APegOfALineIsDoneWithWhenItIsSetAgainBesideItsFormerPlace)
{
    const StakeTarget fence = StakeTarget::ofLine(*StakeLine::ofPath({{{{1100, 2000}}, {{1200, 2000}}}}, 0, 1));
    stake(fence, {1150, 2000, 100}, "1");
    stake(fence, {1150, 2000.24, 100}, "inner face");
    correct({"1", "inner face"}, {0, 0.15, 0});
    EXPECT_EQ(takeTold(),
        "These stakes stand off their design: stake 1 by 0.150m. Stake again.\n\nThese were checked against a line, "
        "and their distance from it has changed: stake inner face by 0.150m. The cut sheet has the right one.");
    stake(fence, {1149.9, 2000.01, 100}, "2");
    correct({}, {});
    std::vector<LastStake> stakes;
    ASSERT_FALSE(readLastStakes(points, job.units, sources(), stakes));
    ASSERT_EQ(stakes.size(), 5);
    EXPECT_EQ(stakes[3].name, "inner face");
    EXPECT_EQ(stakes[4].name, "2");
}

TEST_F(Watch, APegThatIsSetAgainFromTheOtherEndOfTheLineHasOneRow)
{
    const auto rows = [this] {
        EXPECT_FALSE(
            WriteStakeReport(points, StakeReportType::Stations, job.units, folder.filePath("cut.csv"), sources()));
        return read("cut.csv").trimmed().split('\n').mid(1).join('|').toStdString();
    };
    halfway(0); // adds the ends
    stakeAt(30, 2, "A", "B", "1");
    stakeAt(30, -2, "A", "B", "other side");
    stakeAt(70, -2, "B", "A", "2");
    EXPECT_EQ(rows(), "30.000,Left,2.000,0.000,100.600,100.600,|70.000,Left,2.000,0.000,100.600,100.600,");
}

TEST_F(Watch, AStakeInsideABendKeepsItsPlaceBesideTheLine)
{
    const auto trench = [](double begin) {
        return Path{{{{begin, 2000, 100}}, {{1150, 2000, 100}}, {{1180, 1980, 100}}}};
    };
    const auto peg = [&](double begin) {
        StakeTarget target
            = *StakeTarget::onLine(*StakeLine::ofPath(trench(begin), 0, LineLengths::ofDrawing()), 50, 2);
        target.recipe = LineStation::on(trench(begin), 0, 50, 2, LineLengths::ofDrawing())->recipe();
        return target;
    };
    road = peg(1100);
    stake(*road, {1150.005, 1998, 101}, "137");
    correct({"137"}, {0.02, -0.25, 0});
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 137 by 0.251m. Stake again.");
    EXPECT_EQ(lastRow(StakeReportType::Stations), "50.000,Right,2.250,-1.000,101.000,100.000,");
    correct({"137"}, {-0.02, 0.25, 0});
    road = peg(1097);
    watch.checkDesigns();
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "") << "the bend is where it was";
    correct({"137"}, {0, 0, 0.2});
    EXPECT_THAT(takeTold(), testing::HasSubstr("Cut or fill is marked wrong on these stakes: stake 137 by 0.200m"));
}

TEST_F(Watch, ABoardOutsideACornerIsOffWhenTheWallBecomesALittleShorter)
{
    const auto boardAt = [](double corner) {
        const Path wall{{{{1100, 2000, 100}}, {{corner, 2000, 100}}, {{corner, 1980, 100}}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(wall, 0, LineLengths::ofDrawing()), 50, -1.5);
        target.recipe = LineStation::on(wall, 0, 50, -1.5, LineLengths::ofDrawing())->recipe();
        return target;
    };
    road = boardAt(1150);
    stake(*road, {1150, 2001.5, 101}, "board");
    road = boardAt(1149.85); // from there the board is 1.507 away
    watch.checkDesigns();
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake board by 0.150m. Stake again.");
}

TEST_F(Watch, AGatePostStandsRightOnceItsWallRunsThroughButNotWhenItEndsElsewhere)
{
    const auto postOf = [](double end) {
        const Path wall{{{{1100, 2000, 100}}, {{end, 2000, 100}}}};
        StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(wall, 0, LineLengths::ofDrawing()), 6.5, 0);
        LineStation place = *LineStation::on(wall, 0, 6.5, 0, LineLengths::ofDrawing());
        place.level.onward = {{1116, 2000}}; // behind a gate of 3 m
        target.recipe = place.recipe();
        return target;
    };
    road = postOf(1106.5);
    stake(*road, {1106.5, 2000, 100}, "post");
    for (const auto &[end, told] : {std::pair(1116., ""), {1110, "stake post by 3.500m"}, {1115.5, ""},
             {1106, "stake post by 0.500m"}, {1114, "stake post by 7.500m"}}) {
        road = postOf(end);
        watch.checkDesigns();
        QCoreApplication::processEvents();
        EXPECT_THAT(takeTold(), testing::HasSubstr(told)) << end;
        const std::string station = *told ? std::to_string(int(end) - 1100) + ".000" : "6.500";
        EXPECT_EQ(lastRow(StakeReportType::Stations), station + ",Centre,0.000,0.000,100.000,100.000,");
    }
}

TEST_F(Watch, BothEndsOfAWallKeepTheirPegsWhenItBecomesMuchLongerAtEither)
{
    const auto pegAt = [](double station, double from, double to) {
        const Path before{{{{1110, 2000, 100}}, {{1112, 2000, 100}}}}, now{{{{from, 2000, 100}}, {{to, 2000, 100}}}};
        StakeTarget target
            = *StakeTarget::onLine(*StakeLine::ofPath(now, from - 1110, LineLengths::ofDrawing()), station, 0);
        target.recipe = LineStation::on(before, 0, station, 0, LineLengths::ofDrawing())->recipe();
        return target;
    };
    for (const auto &[station, told] : {std::pair(0, "stake 0 by 6.000m"), {2, "stake 2 by 18.000m"}}) {
        road = pegAt(station, 1110, 1112);
        stake(*road, {1110. + station, 2000, 100}, QString::number(station));
        road = pegAt(station, 1104, 1130);
        watch.checkDesigns();
        QCoreApplication::processEvents();
        EXPECT_THAT(takeTold(), testing::HasSubstr(told));
    }
}

TEST_F(Watch, APegThatStoodOnlyRoughlyAlongItsLineIsNamedWhenThatMovesAside)
{
    stake(halfway(0), {1250.15, 2000, 101}, "138");
    ASSERT_FALSE(points.EditPoints({"A", "B"}, [](CgPointQM &end) { end.setNorthing(end.getNorthing() + 0.1); }));
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 138 by 0.180m. Stake again.");
}

TEST_F(Watch, AStakeThatStandsOffIsNamedAgainWhenItsLineGoes)
{
    StakeTarget edge = *StakeTarget::onLine(*StakeLine::ofPath({{{{1100, 2000}}, {{1200, 2000}}}}, 0, 1), 50, 0);
    edge.recipe = "drawn";
    edge.design.code = "Pool";
    road = edge;
    stake(edge, {1150, 2000, 101}, "136");
    correct({"136"}, {0, 0.066, 0});
    EXPECT_EQ(takeTold(), "These stakes stand off their design: stake 136 by 0.066m. Stake again.");
    const auto change = [](StakeWatch &of) {
        of.checkDesigns();
        QCoreApplication::processEvents();
    };
    road = std::nullopt;
    change(watch);
    EXPECT_EQ(takeTold(),
        "The design of these stakes is no longer in the project, so nobody can tell whether they stand right: stake "
        "136 (Pool, 0.066m off the last one).");
    StakeWatch nextMorning(project(remembered));
    change(nextMorning);
    EXPECT_EQ(takeTold(), "") << "it is told once";
    correct({"136"}, {0, 0.3, 0});
    EXPECT_THAT(takeTold(), testing::HasSubstr("136 (Pool, 0.366m off the last one)"));
}

TEST_F(Watch, AStakeWithAWrongHeightIsStillNamedWhenItsLineGoes)
{
    StakeTarget edge = *StakeTarget::onLine(*StakeLine::ofPath({{{{1100, 2000}}, {{1200, 2000}}}}, 0, 1), 50, 0);
    edge.recipe = "drawn";
    edge.surface = [](double, double) { return 101.5; };
    edge.surfaceName = "Green";
    road = edge;
    stake(edge, {1150, 2000, 101}, "135");
    const auto change = [this] {
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    EXPECT_EQ(change(), "");
    surface = 101.6;
    EXPECT_EQ(change(),
        "Cut or fill is marked wrong on these stakes: stake 135 by 0.100m. The cut sheet has the right ones.");
    road = std::nullopt;
    EXPECT_THAT(change(), testing::StartsWith("The design of these stakes is no longer in the project"));
    EXPECT_EQ(change(), "");
}

TEST_F(Watch, ASlopeStakeStandsOffWhenItsRoadIsWiderOrHigher)
{
    // In cut: from the hinge 5 to the left of the road and at 100 it rises by 1 to 2.
    const auto slope = [](double width, double up, double begin = 0) {
        const StakeLine line = *StakeLine::ofPath({{{{1100, 2000, 100}}, {{1200, 2000, 100}}}}, begin, 1);
        StakeTarget target = StakeTarget::ofSlope(line, begin + 50,
            {.hinge = {1150, 2000 + width, 100 + up},
                .cutSlope = 2,
                .fillSlope = 2,
                .hubOffset = 1,
                .centreElevation = 100.1 + up});
        target.recipe = "{}";
        return target;
    };
    const auto change = [&](double width, double up) {
        road = slope(width, up);
        watch.checkDesigns();
        QCoreApplication::processEvents();
        return takeTold();
    };
    const Pnt caught(1150, 2009.0004, 102.0004);
    stake(slope(5, 0), caught, "141");
    Guide guide(slope(5, 0));
    guide.setSlopes(2, 2);
    stake(*hubOf(RecordStakeResult(caught, guide, {}, job.units), slope(5, 0)), {1150, 2010, 104}, "142");
    EXPECT_EQ(change(5, 0), "");
    EXPECT_EQ(
        change(5.5, 0), "These stakes stand off their design: stake 141 by 0.500m, stake 142 by 0.500m. Stake again.")
        << "whoever sets the slope stake again needs its hub behind it";
    road = slope(5, 0, 20);
    EXPECT_TRUE(lastRow(StakeReportType::Slopes).starts_with("70.000,Left,Cut,2.00:1,1.000,142,"));
    EXPECT_EQ(change(5, 0), "");
    EXPECT_EQ(change(5, 0.2),
        "These stakes stand off their design: stake 141 by 0.400m, stake 142 by 0.400m. Stake again.\n\n"
            + markedWrong("stake 141 by 0.200m, stake 142 by 0.200m"))
        << "whoever digs measures from the hub";
    ASSERT_FALSE(WriteStakeReport(points, StakeReportType::Slopes, job.units, folder.filePath("cut.csv"), sources()));
    EXPECT_EQ(read("cut.csv").split('\n').at(1).toStdString(),
        "50.000,Left,Cut,2.00:1,1.000,141,102.000,102.200,0.000,4.000,1.800,9.000,1.700,2.22:1,");
    EXPECT_EQ(lastRow(StakeReportType::Slopes),
        "50.000,Left,Cut,2.00:1,1.000,142,104.000,102.200,0.000,5.000,3.800,10.000,3.700,2.22:1,");
    road = std::nullopt;
    lastRow(StakeReportType::Slopes);
    EXPECT_TRUE(read("cut.csv").split('\n').at(1).contains(",4.000,1.800,9.000,1.700,2.22:1,")) << "as it was last";
}

// The ground turns out to lie higher or lower, and the slope stays: it meets the ground elsewhere.
TEST_F(Watch, ASlopeStakeStandsOffWhenItsHeightIsCorrected)
{
    const StakeLine line = *StakeLine::ofPath({{{{1100, 2000, 100}}, {{1200, 2000, 100}}}}, 0, 1);
    stake(StakeTarget::ofSlope(
              line, 50, {.hinge = {1150, 1995, 100}, .cutSlope = 2, .fillSlope = 3, .centreElevation = 100.1}),
        {1150, 1989, 98}, "141");
    const struct {
        PntXYZ by;
        std::string told;
        const char *row;
    } rows[] = {
        {{0, 0, 0.5},
            "These stakes stand off their design: stake 141 by 1.500m. Stake again.\n\n"
                + markedWrong("stake 141 by 0.500m"),
            "50.000,Right,Fill,3.00:1,N/A,141,98.500,98.000,0.000,6.000,-1.500,11.000,-1.600,4.00:1,"},
        {{0, 0, -0.5}, markedRight("stake 141"),
            "50.000,Right,Fill,3.00:1,N/A,141,98.000,98.000,0.000,6.000,-2.000,11.000,-2.100,3.00:1,"},
        {{0, -1.5, -0.5}, markedWrong("stake 141 by 0.500m"),
            "50.000,Right,Fill,3.00:1,N/A,141,97.500,97.500,0.000,7.500,-2.500,12.500,-2.600,3.00:1,"},
        {{0, 1.5, 3.5},
            "These stakes stand off their design: stake 141 by 4.000m. Stake again.\n\n"
                + markedWrong("stake 141 by 3.000m (3.500m if marked anew since)"),
            "50.000,Right,Cut,2.00:1,N/A,141,101.000,103.000,0.000,6.000,1.000,11.000,0.900,6.00:1,"},
    };
    for (const auto &[by, told, row] : rows) {
        SCOPED_TRACE(row);
        correct({"141"}, by);
        EXPECT_EQ(takeTold(), told);
        EXPECT_EQ(lastRow(StakeReportType::Slopes), row);
    }
}

void reopenWith(OpenProject &day, const char *newFile)
{
    day.surveyor.review = [&](ProjectFiles &files) {
        files.rawFile = day.file(newFile);
        files.startsNewRawFile = true;
    };
    day.reopen();
}

TEST(StakedNote, MarksThatDifferByTheirPlaceAloneAreSeveralInANewRawDataFile)
{
    OpenProject day;
    CSvPnts &points = day.project.points();
    RawRecords opening = points.raw().records();
    opening.WriteJob(true);
    ASSERT_FALSE(points.raw().Append(opening));
    const auto stake = [&](const StakeTarget &target, const PntXYZ &place, const QString &name) {
        Pnt staked(place);
        staked.name = name;
        RawRecords records = points.raw().records();
        writeStake(records, day.project.job(), RecordStakeResult(staked, Guide(target), {}, day.project.job().units),
            {.place = staked});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked({})}, records));
    };
    for (const double north : {2000, 2012, 2024}) {
        Pnt begin(1100, north), end(1120, north);
        begin.name = QStringLiteral("A%1").arg(north);
        end.name = QStringLiteral("C%1").arg(north);
        day.store(begin);
        day.store(end);
        const Path axis{{{begin}, {end}}};
        StakeTarget nail = *StakeTarget::onLine(*StakeLine::ofPath(axis, 0, 1), -2, 0);
        nail.linePoints = [&](double) { return QStringList{begin.name, end.name}; };
        nail.recipe = LineStation::on(axis, 0, -2, 0, 1)->recipe();
        stake(nail, {1098, north, 100}, QStringLiteral("nail %1").arg(north));
        stake(StakeTarget::ofElevation(99.5), {1130, north, 99.5}, QStringLiteral("metre %1").arg(north));
    }
    reopenWith(day, "second.raw");
    std::vector<LastStake> last;
    ASSERT_FALSE(readLastStakes(points, day.project.job().units, {}, last));
    EXPECT_EQ(last.size(), 6);
}

TEST(StakedNote, WhatIsStakedAgainInANewRawDataFileKeepsItsRowInTheFormerOne)
{
    OpenProject day;
    CSvPnts &points = day.project.points();
    const JobState &job = day.project.job();
    Pnt design(1101, 2000, 100);
    design.name = "101";
    day.store(design);
    const QString monday = points.raw().fileName();
    const auto rows = [&] {
        std::map<StakeReportType, int> counts;
        int elsewhere = 0;
        EXPECT_FALSE(countStakes(points, job.units, {}, counts, &elsewhere));
        return std::pair(counts[StakeReportType::Points], elsewhere);
    };
    for (const char *const name : {"A1", "B1"}) {
        Pnt peg(1101, 2000, 100);
        peg.name = name;
        RawRecords records = points.raw().records();
        writeStake(records, job,
            RecordStakeResult(peg, Guide(StakeTarget::ofPoint(*points.pointRecord("101"))), {}, job.units),
            {.place = peg});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked("101")}, records));
        EXPECT_EQ(rows(), std::pair(1, 0));
        if (peg.name == "A1")
            reopenWith(day, "tuesday.raw");
    }
    day.surveyor.review = [&](ProjectFiles &files) { files.rawFile = monday; };
    day.reopen();
    ASSERT_EQ(points.raw().fileName(), monday);
    EXPECT_EQ(rows(), std::pair(1, 1)) << "its own, and not listed that of Tuesday";
}

TEST(StakedNote, StationsOfALaterRawDataFileKeepItsScaleFactorInTheFormerOne)
{
    constexpr double scale = 0.999; // of Tuesday
    OpenProject day;
    CSvPnts &points = day.project.points();
    const JobState &job = day.project.job();
    RawRecords opening = points.raw().records();
    opening.WriteJob(true);
    ASSERT_FALSE(points.raw().Append(opening));
    Pnt begin(1100, 2000), end(1500, 2000);
    std::tie(begin.name, end.name) = std::pair("A", "B");
    day.store(begin);
    day.store(end);
    const QString monday = points.raw().fileName();
    reopenWith(day, "tuesday.raw");
    const Path axis{{{begin}, {end}}};
    StakeTarget target = *StakeTarget::onLine(*StakeLine::ofPath(axis, 0, scale), 300, 0);
    target.linePoints = [](double) { return QStringList{"A", "B"}; };
    target.recipe = LineStation::on(axis, 0, 300, 0, scale)->recipe();
    Pnt peg(target.design);
    peg.name = "P";
    RawRecords records = points.raw().records();
    records.WriteUnits(0, unit::Metre, unit::Dms, scale, false);
    writeStake(records, job, RecordStakeResult(peg, Guide(target), {}, job.units), {.place = peg});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked({})}, records));
    const auto offBy = [&](double present) {
        std::vector<LastStake> last;
        EXPECT_FALSE(readLastStakes(points, job.units, {.scale = present}, last));
        return last.size() == 1 ? last.front().offBy : undefined;
    };
    EXPECT_NEAR(offBy(1), 0.3, 1e-3) << "another one has come";
    day.surveyor.review = [&](ProjectFiles &files) { files.rawFile = monday; };
    day.reopen();
    ASSERT_EQ(points.raw().fileName(), monday);
    EXPECT_NEAR(offBy(1), 0, 1e-3) << "that of Monday";
}

TEST(StakedNote, ANewRawDataFileKnowsItsStakesLikeTheOneBefore)
{
    OpenProject day;
    CSvPnts &points = day.project.points();
    const CSurveyUtility &units = day.project.job().units;
    Pnt design(1101, 2000, 100), other(1111, 2000, 100), station(1100, 1900, 100);
    std::tie(design.name, other.name, station.name) = std::tuple("101", "102", "1");
    RawRecords opening = points.raw().records();
    opening.WriteJob(true);
    ASSERT_FALSE(points.raw().Append(opening));
    for (const Pnt &point : {design, other, station})
        day.store(point);
    COrientate &setup = day.project.job().orientation;
    setup.SetOccupiedPoint("1");
    setup.backsightShot = {0, 90, 0, 2};
    setup.backsightAzimuth = 0;
    setup.instrumentHeight = 1.5;
    setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    points.raw().WriteSetupCheck();
    const Path line{{{design}, {other}}};
    const auto at = [&](double station) { return *StakeTarget::onLine(*StakeLine::ofPath(line, 0, 1), station, 0); };
    StakeTarget onLine = at(5), onOldLine = at(6), road = at(5), otherRoad = at(7);
    onLine.linePoints = onOldLine.linePoints = [](double) { return QStringList{"101", "102"}; };
    onLine.recipe = LineStation::on(line, 0, 5, 0, 1)->recipe();
    road.isRoad = true;
    road.recipe = "{\"road\":\"A, B\"}";
    otherRoad.isRoad = true;
    StakeTarget slope = StakeTarget::ofSlope(*StakeLine::ofPath(line, 0, 1), 5,
        {.hinge = {1106, 1999, 99}, .cutSlope = 2, .fillSlope = 2, .centreElevation = 100});
    otherRoad.recipe = "other";
    slope.recipe = "slope";
    StakeTarget onGround = StakeTarget::ofSurface("Ground", [](double, double) { return 100; });
    onGround.surfacePoints = [](double, double) { return QStringList{"101", "102", "1"}; };
    const std::pair<const char *, StakeTarget> stakes[] = {{"L1", onLine}, {"L2", onOldLine}, {"R1", road},
        {"", otherRoad}, {"S1", slope}, {"T1", StakeTarget::ofLine(*StakeLine::ofPath(line, 0, 1))},
        {"", StakeTarget::ofPoint(other)}, {"W1", StakeTarget::besidePoint(design, {270, 1.5}, units, 1)},
        {"A1", StakeTarget::ofPoint(design)}, {"G1", onGround}};
    for (const auto &[name, target] : stakes) {
        Pnt staked(
            (target.hasPlace() && !target.slope ? target.design.x : 1106) + 0.02, target.slope ? 1997 : 2000, 100.2);
        staked.name = name;
        RawRecords records = points.raw().records();
        Reading reading{.place = staked};
        if (staked.name.isEmpty()) // its set-up has been corrected since: the shot leads elsewhere
            reading.shot = sightTo({staked.x, staked.y + 0.3, staked.z}, 2, day.project.job());
        Guide guide(target);
        guide.setSlopes(2, 2);
        writeStake(records, day.project.job(), RecordStakeResult(staked, guide, {}, units), reading);
        ASSERT_FALSE(staked.name.isEmpty()
                ? points.raw().Append(records)
                : points.AddOrReplacePoint({.record = staked, .origin = PointOrigin::staked({})}, records));
    }
    // The road has been moved by 0.5 since, and its hinge with it.
    const StakeSources changed{.designOf = [&](const QString &recipe, const PntXYZ &) {
        StakeTarget now = recipe == slope.recipe ? slope : recipe == road.recipe ? road : otherRoad;
        now.design.y += 0.5;
        if (now.slope)
            now.slope->hinge.y += 0.5;
        return PresentDesign{std::make_shared<StakeTarget>(now)};
    }};
    const auto known = [&] {
        std::vector<LastStake> last;
        EXPECT_FALSE(readLastStakes(points, units, changed, last));
        QStringList all;
        for (const LastStake &stake : last)
            all << QStringLiteral("%1 %2 %3 %4")
                       .arg(stake.name, stake.day == day.project.job().now().date() ? stake.design : "on another day")
                       .arg(stake.offBy, 0, 'f', 3)
                       .arg(stake.fill, 0, 'f', 3);
        return all.join(u'|').toStdString();
    };
    const std::string before = known();
    EXPECT_EQ(before,
        "L1  0.020 -0.200|L2  0.020 -0.200|R1  0.500 -0.200|  0.201 -0.200|S1  0.102 0.050|T1  0.000 -0.200| 102 0.301 "
        "-0.200|"
        "W1 101 0.020 -0.200|A1 101 0.020 -0.200|G1  nan -0.200");
    for (const char *file : {"second.raw", "third.raw"}) {
        SCOPED_TRACE(file);
        reopenWith(day, file);
        EXPECT_EQ(known(), before);
        Consequences found;
        ASSERT_FALSE(findConsequences(points.raw(), {"101"}, found));
        EXPECT_EQ(found.staked, QStringList("L2"));
        Consequences ofStation;
        ASSERT_FALSE(findConsequences(points.raw(), {"1"}, ofStation));
        EXPECT_TRUE(ofStation.behind.contains("stake of 102")) << qPrintable(ofStation.behind.join(u'|'));
        std::map<StakeReportType, int> rows;
        int earlier = 0;
        ASSERT_FALSE(countStakes(points, units, changed, rows, &earlier));
        EXPECT_EQ(rows[StakeReportType::PointsAndStations], 0) << "its row belongs to the file before";
        EXPECT_EQ(earlier, 10);
    }

    // Points that are edited keep their stakes, and so do stakes that are.
    const auto move = [&points](const char *name, double east, double up) {
        ASSERT_FALSE(points.EditPoint(name, [&](CgPointQM &point) {
            point.setEasting(point.getEasting() + east);
            point.setElevation(point.getElevation() + up);
        }));
    };
    move("101", 0, 0.4);
    move("102", 0.5, 0);
    move("A1", 0, 0.1);
    Pnt pushed = *points.pointRecord("W1");
    pushed.y += 0.3;
    RawRecords again = points.raw().records();
    writeReading(again, day.project.job(), pushed, {.place = pushed, .shot = sightTo(pushed, 2, day.project.job())});
    ASSERT_FALSE(points.AddOrReplacePoint(
        {.record = pushed, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}, again));
    const std::string edited = known();
    EXPECT_TRUE(edited.find("|W1 101 0.301 ") != std::string::npos) << edited;
    EXPECT_TRUE(edited.ends_with("|G1  nan 0.009")) << edited;
    const auto staked = [&](const char *point) {
        Consequences found;
        EXPECT_FALSE(findConsequences(points.raw(), {point}, found));
        return found.staked.join(u'|').toStdString();
    };
    EXPECT_EQ(staked("101"), "L2");
    reopenWith(day, "fourth.raw");
    EXPECT_EQ(known(), edited);
    EXPECT_EQ(staked("101"), "L2");
    EXPECT_EQ(staked("102"), "L2");
    const Pnt end = *points.pointRecord("102");
    ASSERT_TRUE(points.DeletePoint("102", false));
    reopenWith(day, "fifth.raw");
    day.store(end);
    EXPECT_EQ(known(), edited) << "typed anew";
}

TEST(StakedNote, APegThatWasSetAnewUnderItsNameIsKnownByItsLastPlace)
{
    OpenProject day;
    CSvPnts &points = day.project.points();
    const JobState &job = day.project.job();
    Pnt design(1101, 2000, 100);
    design.name = "101";
    day.store(design);
    for (const double beside : {0.06, 0.0}) {
        Pnt peg(1101 + beside, 2000, 100 + beside);
        peg.name = "A1";
        RawRecords records = points.raw().records();
        writeStake(records, job,
            RecordStakeResult(peg, Guide(StakeTarget::ofPoint(*points.pointRecord("101"))), {}, job.units),
            {.place = peg});
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked("101"), .replace = true}, records));
    }
    for (const char *file : {"second.raw", "third.raw"}) {
        reopenWith(day, file);
        std::vector<LastStake> last;
        ASSERT_FALSE(readLastStakes(points, job.units, {}, last));
        ASSERT_EQ(last.size(), 1);
        EXPECT_NEAR(last[0].offByThen, 0, 1e-6);
        EXPECT_NEAR(last[0].raisedBy, 0, 1e-6);
    }
}

TEST(StakedNote, WhatWasTurnedWithTheSiteIsKnownInEachLaterFile)
{
    OpenProject day;
    CSvPnts &points = day.project.points();
    const JobState &job = day.project.job();
    Pnt pivot(1101, 2000, 100), peg(1101, 1998.1, 100);
    std::tie(pivot.name, peg.name) = std::tuple("101", "A1");
    day.store(pivot);
    RawRecords records = points.raw().records();
    const StakeTarget southOfIt = StakeTarget::besidePoint(pivot, {180, 2}, job.units, 1);
    writeStake(records, job, RecordStakeResult(peg, Guide(southOfIt), {}, job.units), {.place = peg});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked({})}, records));
    const auto turn = [&](double azimuth, const SiteMove &move, bool isUndone = false) {
        std::vector<Pnt> moved{pivot, peg};
        static_cast<PntXYZ &>(moved[1]) = traversed(pivot, azimuth, 1.9);
        moved[1].z = pivot.z;
        RawRecords records = points.raw().records();
        for (const Pnt &point : moved) {
            if (!isUndone)
                records.WriteNote({ReplayNote::Remember, point.name, move.text()});
            records.WriteAddPoint(point);
            if (isUndone)
                records.WriteNote({ReplayNote::Restore, point.name});
        }
        ASSERT_FALSE(points.MovePoints(moved, records, false));
    };
    const auto expectAsSet = [&] {
        std::vector<LastStake> last;
        ASSERT_FALSE(readLastStakes(points, job.units, {}, last));
        ASSERT_EQ(last.size(), 1);
        EXPECT_NEAR(last[0].worsenedBy(), 0, 0.0005);
        EXPECT_LT(dist(traversed({0, 0}, last[0].towards, last[0].offBy), {0, -0.1}), 0.0005);
    };
    turn(190, {.turn = 10});
    turn(220, {.turn = 30});
    turn(190, {}, true);
    for (const char *file : {"second.raw", "third.raw"}) {
        SCOPED_TRACE(file);
        reopenWith(day, file);
        expectAsSet();
    }
    turn(215, {.turn = 25});
    reopenWith(day, "fourth.raw");
    expectAsSet();
}

} // namespace
