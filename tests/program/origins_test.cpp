// Every way in which points enter a project records how they were made. These tests check what follows from that while
// a kerb is being drawn.
#include "gnsscrew.h"
#include "gnssrover.h"
#include "job/points/pointstore.h"
#include "setupfixture.h"

#include "coding/templates/templatefile.h"
#include "datamodel/xml/enumerations.h"
#include "exchange/dxf/dxflinework.h"
#include "exchange/points/coordinateimport.h"
#include "job/notes/computednote.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/cogo/boundary/linepartition.h"
#include "survey/cogo/boundary/pattern.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/ui/coordaveragerdlg.h"
#include "survey/control/rawedit.h"
#include "uikit/ui/forms/valuecard.h"

namespace {

/// The line that is being drawn, and the content of its project.
class Kerb {
public:
    explicit Kerb(Workbench &bench) : m_bench(bench) { }
    QSet<QString> names() const
    {
        QSet<QString> all;
        for (const CgPoint *point : m_bench.points.collection()->points())
            all << point->getName();
        return all;
    }
    /// Describes a stored point, such as "measured, ground, in the line, KERB, from 1 2".
    QString kept(const QString &name) const
    {
        const CgPointQM &point = *m_bench.points.FindPoint(name);
        const bool isInLine = m_figure && m_bench.coding.figures().FindFigureById(m_figure)
            && m_bench.coding.figures().FindFigureById(m_figure)->hasPoint(name);
        const bool isGround = point.getDTMAttribute() != EnumDTMAttributeType::donotinclude;
        QStringList words{EnumSurveyRoleType::String(point.getRole()), isGround ? "ground" : "not ground",
            isInLine ? "in the line" : "beside it", point.getCode().isEmpty() ? "no code" : point.getCode()};
        if (const QStringList bases = basesOf(name); !bases.isEmpty())
            words << "from " + bases.join(' ');
        return words.join(", ");
    }
    QStringList basesOf(const QString &name) const
    {
        QStringList lines, bases;
        EXPECT_FALSE(readRawLines(m_bench.project.rawFile(), lines));
        for (const QString &line : std::as_const(lines)) {
            const auto note = ComputedNote::read(line.toUtf8());
            if (note && note->point == name)
                bases = note->bases;
        }
        return bases;
    }
    void drawKerb()
    {
        TopoState &topo = m_bench.coding.topo();
        topo.SelectFigure(nullptr);
        topo.SetDescription("KERB");
        const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);
        for (const double east : {1001, 1002})
            ASSERT_FALSE(
                m_bench.coding.store({.record = topo.nextPoint({east, 1990.0 + m_kerbs, 100}), .origin = measured}));
        ++m_kerbs;
        m_figure = m_bench.coding.figures().activeFigure()->id;
    }
    FigureVertex kerb() const { return m_bench.coding.figures().FindFigureById(m_figure)->first(); }

private:
    Workbench &m_bench;
    int m_figure = 0, m_kerbs = 0;
};

struct Origins : SetupFixture, Kerb, testing::WithParamInterface<ProjectKind> {
    Origins() : Kerb(bench) { }

    void shot(const PntXYZ &place)
    {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(place)); }).tap("Measure");
    }
    void findStation(const char *instrumentHeight)
    {
        chooseMode("Resection").enter("Instrument height", instrumentHeight);
        for (const auto &[name, place] : {std::pair{"2", backsightMark}, {"3", PntXYZ{1080, 1930, 103}}}) {
            hand.enter("Known point", name);
            shot(place);
            hand.until("the shot", [this] { return !instruments().current().isMeasuring(); });
        }
        hand.tap("Accept");
        store();
        hand.at("Backsight summary").tap("Accept");
    }
    void store(const char *button = "Store") { hand.at("New point").tap(button); }
    void markLine()
    {
        chooseMode("Reference line")
            .at("Reference line")
            .enter("Direction", GetParam() == ProjectKind::Bearings ? "N0E" : "0")
            .enter("First point to A", "10 m");
        hand.enter("A to B", "20 m").enter("B to second point", "30 m").tap("First point");
        shot({1015, 1980, 101});
        hand.at("Reference line").tap("Second point");
        shot({1015, 2040, 102});
        hand.at("Reference line").enter("Instrument height", "1.5 m").tap("Accept");
    }
    void occupyRoom()
    {
        chooseMode("Set up from a corner").at("Set up from a corner").tap("Set up");
        hand.at("Set up from a corner").enter("Instrument height", "1.5 m").enter("Origin easting", "2100 m");
        hand.enter("Origin northing", "2500 m").enter("Origin elevation", "10 m").tap("Observe");
        shot({990, 2005, 101});
        hand.until("the shot", [this] { return !instruments().current().isMeasuring(); });
        shot({1020, 2005, 100});
        hand.at("Set up from a corner").tap("Accept").at("Station in the room").tap("Store");
    }
    QString file(const char *name, const QByteArray &contents) const
    {
        QFile file(bench.project.place().file(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(contents);
        return file.fileName();
    }
    void import(int role)
    {
        CoordinateImport list(bench.points, bench.job);
        ASSERT_FALSE(list.open(file("-list.txt", QByteArray::number(700 + role) + ",2050,1050,98.5,TREE\n")));
        CoordinateImport::Result result;
        ASSERT_FALSE(list.run({.layout = list.likelyLayout(), .role = role}, result));
    }

    void average(const QStringList &points)
    {
        hand.at({}).then([=, this] { CCoordAveragerDlg(bench, points).DoModal(); }).at("Average points");
        hand.tap("Store mean");
        store();
    }

    QStringList stored;
};

const struct Door {
    const char *name;
    const char *kept;
    std::function<void(Origins &)> store;
} doors[] = {
    {"a side shot", "measured, ground, in the line, KERB",
        [](Origins &o) {
            o.shoot({1020, 2020, 100}), o.hand.tap("Store");
        }},
    {"a traverse leg", "measured, ground, beside it, KERB",
        [](Origins &o) {
            o.shoot({1030, 2020, 100}), o.hand.tap("Traverse");
        }},
    {"a leg with a code of its own", "measured, ground, beside it, TREE",
        [](Origins &o) {
            o.shoot({1035, 2020, 100}), o.hand.enter("Code", "TREE").tap("Traverse");
        }},
    {"a check shot", "measured, ground, beside it, KERB",
        [](Origins &o) {
            o.chooseMode("Check a point").type("2").press(Qt::Key_Return);
            o.shot(backsightMark);
            o.hand.at("Check a point").tap("Store point");
            o.store();
            o.hand.at({}).press(Qt::Key_Escape);
            o.hand.until("the end", [&o] { return o.instruments().mode() == MeasureMode::StorePoint; });
        }},
    {"a target of sets", "measured, ground, beside it, KERB",
        [](Origins &o) {
            o.chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets");
            o.hand.enter("New target", "60").tap("Add").tap("Observe");
            o.shot({1040, 2020, 100});
            o.hand.at("Multiple sets").tap("Review").at("Observations").tap("Accept");
            o.store();
            o.hand.at("Multiple sets").tap("Done");
        }},
    {"a remote height", "measured, not ground, in the line, KERB",
        [](Origins &o) {
            o.chooseMode("Remote height").at("Remote height").tap("Prism");
            o.shot({1030, 2010, 100});
            o.hand.at("Remote height").tap("Sight");
            o.shot({1030, 2010, 110});
            o.hand.at("Remote height").tap("Accept").at("New point").until("the page to say so", [&o] {
                QStringList texts;
                for (auto *card : o.bench.frame.pages().top()->findChildren<ValueCard *>())
                    card->mapTexts([&](const QString &text) { return texts << text, text; });
                return texts.contains("Surface"); // label of the value "Not in surfaces"
            });
            o.store();
            o.hand.at("Remote height").tap("Done");
        }},
    {"a free station", "measured, ground, beside it, KERB", [](Origins &o) { o.findStation("1.5 m"); }},
    {"a station in a room", "measured, ground, beside it, KERB", [](Origins &o) { o.occupyRoom(); }},
    {"a reference line",
        "calculated, ground, beside it, no code, from the mark\n"
        "calculated, ground, beside it, no code\n"
        "calculated, ground, beside it, no code",
        [](Origins &o) { o.markLine(); }},
    {"typed", "user entered point, ground, in the line, KERB",
        [](Origins &o) {
            o.hand.at({}).then([&o] { EnterNewPoint(o.bench, {}); }).at("New point");
            o.hand.enter("Northing", "2100").enter("Easting", "1100").enter("Elevation", "101").tap("Store");
        }},
    {"of a design", "user entered point, ground, beside it, KERB",
        [](Origins &o) {
            const MapPick pick{.origin = MapPick::Design, .point = Pnt(1060, 2060, 98.5)};
            o.hand.at({}).then([&o, pick] { projectPointOf(o.bench, pick, "Design"); }).at("Design").tap("Store");
            o.store();
        }},
    {"computed", "calculated, ground, beside it, KERB, from 1 2",
        [](Origins &o) {
            o.hand.at({}).then([&o] { storeComputedPoint(o.bench, {1070, 2070, 100}, {"1", "2"}); });
            o.store();
        }},
    {"a pattern", "user entered point, ground, beside it, no code, from 1",
        [](Origins &o) {
            ASSERT_FALSE(
                storePattern(o.bench.project, {{1, 2}, {3, 4}}, *o.bench.points.pointRecord("1"), 0, {"1"}, o.stored));
        }},
    {"a template", "user entered point, ground, beside it, no code, from 2",
        [](Origins &o) {
            CTemplateFile contents;
            contents.readText("Points_Start\nPoint,R,50,70,5,\nPoint,2,60,74,6.5,\nPoints_End\n");
            const Pnt target = *o.bench.points.pointRecord("2");
            contents.Place(target, 30);
            ASSERT_FALSE(
                contents.StoreToJob(target, {}, o.bench.points, o.bench.coding.figures(), o.bench.coding.topo()));
        }},
    {"a line beside the kerb", "user entered point, ground, beside it, KERB, from the kerb",
        [](Origins &o) {
            const Path kerb = *o.kerb().figure;
            Path copy = withoutNames(kerb);
            for (PathVertex &vertex : copy.vertices)
                vertex.point.y += 0.4;
            const StoreLinesOptions how{.sourcePoints = {kerb.vertices[0].point.name, kerb.vertices[1].point.name}};
            ASSERT_FALSE(storeLines(o.bench.project, o.bench.coding, {copy}, how, o.stored));
        }},
    {"a part of the kerb", "user entered point, ground, in the line, no code, from the kerb",
        [](Origins &o) {
            const FigureVertex start = o.kerb();
            const auto half = partitionPoints(*sideAt(*start.figure, 0), PartitionBy::Parts, 2, 1);
            ASSERT_FALSE(StorePartition(o.bench.project, o.bench.coding, start, *half, o.stored));
        }},
    {"a line of a drawing", "null, ground, beside it, KERB",
        [](Origins &o) {
            const Path line{{{Pnt(1080, 2080, 50)}, {Pnt(1090, 2080, 50)}}};
            ASSERT_FALSE(CreatePointsFromLinework(o.bench.project, o.bench.coding, line, false, o.stored));
        }},
    {"a list of points", "user entered point, ground, beside it, TREE",
        [](Origins &o) { o.import(EnumSurveyRoleType::userEnteredPoint); }},
    {"a list of control points", "control point, ground, beside it, TREE",
        [](Origins &o) { o.import(EnumSurveyRoleType::controlPoint); }},
    {"a list to stake out", "to stake out, ground, beside it, TREE",
        [](Origins &o) { o.import(EnumSurveyRoleType::toStakeOut); }},
    {"a list of stakes", "staked out, ground, beside it, TREE",
        [](Origins &o) { o.import(EnumSurveyRoleType::storedDuringStakeOut); }},
    {"a mean", "calculated, ground, beside it, KERB, from 2 3",
        [](Origins &o) {
            o.average({"2", "3"});
        }},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, Origins, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

TEST_P(Origins, DecideWhatHappensToEachPoint)
{
    begin("Doors", GetParam());
    program.addPoint("3", station.inProject({1080, 1930, 103}));
    station.setUp();
    ASSERT_FALSE(bench.coding.codes().addToList("KERB"));
    ASSERT_FALSE(bench.coding.codes().automap().find("KERB")->SetConnect(true));
    ASSERT_FALSE(bench.coding.codes().addToList("TREE"));
    std::vector<std::pair<QString, QString>> all;
    for (const Door &door : doors) {
        SCOPED_TRACE(door.name);
        drawKerb();
        const QString ends = kerb()->point.name + ' ' + kerb().next()->point.name;
        const QSet<QString> before = names();
        door.store(*this);
        ASSERT_TRUE(run());
        QStringList stored = (names() - before).values();
        ASSERT_FALSE(stored.isEmpty());
        std::ranges::sort(
            stored, {}, [this](const QString &name) { return bench.points.FindPoint(name)->tableRecord(); });
        const QStringList rows
            = QString(door.kept).replace("the kerb", ends).replace("the mark", stored.value(1)).split('\n');
        for (qsizetype i = 0; i < stored.size(); ++i) {
            EXPECT_EQ(kept(stored[i]).toStdString(), rows.value(i, rows.last()).toStdString());
            all.emplace_back(stored[i], kept(stored[i]));
        }
    }
    // The records tell this, too.
    program.reopenProject();
    ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    const auto ground = [this](const QString &name) {
        return bench.points.FindPoint(name)->getDTMAttribute() != EnumDTMAttributeType::donotinclude;
    };
    for (const auto &[name, was] : all)
        EXPECT_EQ(ground(name), !was.contains("not ground")) << qPrintable(name);
}

TEST_P(Origins, AControlPairIsMeasuredForItself)
{
    const GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    program.newProject("Doors", GetParam());
    rover.useSystem();
    program.addPoint("1", {1000, 2000, 100});
    ASSERT_FALSE(bench.coding.codes().addToList("KERB"));
    ASSERT_FALSE(bench.coding.codes().automap().find("KERB")->SetConnect(true));
    rover.connectByTaps();
    drawKerb();
    hand.at({})
        .tap("Point")
        .at("Set up and measure")
        .tap("Fit to control")
        .at({})
        .tap("Measure")
        .at("Measure")
        .tap("Accept");
    hand.at("Point pair").tap("Store").at("New point").enter("Name", "60").tap("Store");
    hand.at("Point pair").enter("Control point", "1").tap("Store").at("Point pairs").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(kept("60").toStdString(), "measured, ground, beside it, KERB");
}

TEST(Origin, ABaseStandsBesideTheLine)
{
    GnssCrew base(InstrumentKind::GnssReference);
    base.localise();
    ASSERT_FALSE(base.bench.coding.codes().addToList("KERB"));
    ASSERT_FALSE(base.bench.coding.codes().automap().find("KERB")->SetConnect(true));
    Kerb line(base.bench);
    line.drawKerb();
    base.connect();
    base.awaitPosition().tap("Measure").at("Base on a known position").select("Entry", "Grid");
    base.hand.enter("Northing", "10000").enter("Easting", "5000").enter("Elevation", "100").tap("Use");
    base.hand.see("Store the base position").tap("Store").at("Base point").enter("Name", "7").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    EXPECT_EQ(line.kept("7").toStdString(), "measured, ground, beside it, KERB");
}
