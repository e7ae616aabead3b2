#include "program.h"

#include "drawing/ndcmodel.h"
#include "job/jobstate.h"
#include "shell/keymap.h"
#include "shell/report.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/tools/selectlinebar.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/tools/viewbars.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"

namespace {

/// A complete tool. It computes a point by direction and distance from the middle between two others.
class BesideBar : public ToolBar {
public:
    static constexpr BarMode barMode = PatternMode;

    explicit BesideBar(Workbench &bench) : ToolBar(bench, barMode)
    {
        m_from = addField<PointField>("From");
        m_to = addField<PointField>("To");
        m_direction = addField<DirectionField>("Direction");
        m_distance = addField<DistanceField>("Distance");
        addOutcome();
        addStoreButton();
        addDoneButton();
    }

protected:
    Outcome recompute(scene::Key sketch) override
    {
        const auto from = m_from->point(), to = m_to->point();
        const auto direction = m_direction->value(), distance = m_distance->value();
        if (!from || !to || !direction || !distance)
            return {.text = "Something is missing."};
        const PntXYZ middle{(from->x + to->x) / 2, (from->y + to->y) / 2};
        m_result = traversed(middle, *direction, *distance, m_bench.job.scale.cogoCalc_getScaleFactor());
        m_bench.model.InsertSketchLine(sketch, middle, m_result, {.hasArrow = true});
        return {coordinatesText(m_bench.units, m_result), true};
    }
    void store() override { storeComputedPoint(m_bench, m_result); }

private:
    PointField *m_from, *m_to;
    DirectionField *m_direction;
    DistanceField *m_distance;
    PntXYZ m_result;
};

struct Tools : testing::Test {
    Tools()
    {
        const auto open = [this] { ToolBar::of<BesideBar>(bench).open(); };
        bench.menu.bind(MenuId::Pattern, open);
        bench.keys.bindWhenIdle(KeyId::Inverse, open);
    }
    void begin(const QString &name, ProjectKind trial)
    {
        program.newProject(name, trial);
        program.addPoint("A", a);
        program.addPoint("B", b);
        program.addPoint("C", c);
    }

    const PntXYZ a{2500000, 5400000, 10}, b{2500300, 5400400, 20}, c{2500300, 5400000};
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
};

} // namespace

TEST_F(Tools, AToolGoesFromItsMenuEntryToTheStoredPoint)
{
    const struct {
        const char *project;
        ProjectKind trial;
        const char *east;
        double scale;
    } rows[] = {{"Plain", ProjectKind::Plain, "90", 1}, {"Awkward", ProjectKind::Awkward, "300", 0.9996},
        {"Bearings", ProjectKind::Bearings, "N90E", 1}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.project);
        begin(row.project, row.trial);
        hand.menu("Survey", "Point pattern").see("Something is missing"); // nothing is left of the previous project
        hand.tapMap(a).tapMap(b).enter("Direction", row.east).enter("Distance", "100").picture("tool");
        hand.at({}).tap("Store").at("New point").enter("Name", "N").tap("Store");
        hand.at({}).tap("Done").at("Menu").tap("Map");
        ASSERT_TRUE(program.run());
        const Pnt stored = bench.points.pointRecord("N").value();
        EXPECT_NEAR(stored.x, 2500150 + 100 * row.scale, 1e-6);
        EXPECT_NEAR(stored.y, 5400200, 1e-6);
        EXPECT_FALSE(isDefined(stored.z));
    }
}

TEST_F(Tools, TheNestedPointChooserLeadsBackToTheTool)
{
    begin("Nested", ProjectKind::Plain);
    hand.menu("Survey", "Point pattern").then([&] {
        bench.frame.toolbar(PatternMode)->findChild<PointField *>()->RunMode(CEditEx::FromPointList);
    });
    hand.tapMap(c).see("2500300").picture("select-point").tap("Use");
    hand.enter("To", "B").enter("Direction", "A..B").enter("Distance", "0").see("5400200");
    // If a point is deleted while the tool is open, Store is disabled.
    hand.then([&] { bench.points.DeletePoint("C", false); }).see("Something is missing");
    hand.press(Qt::Key_Escape).at("Menu").tap("Map");
    // A tool that was opened by its key does not open the menu when it ends.
    hand.at({}).press(Qt::Key_B).tap("Done").tap("Menu").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_F(Tools, ADialogStepsAsideForAPointAndForALook)
{
    begin("Aside", ProjectKind::Plain);
    CXGDialog dialog(&bench.frame);
    dialog.SetTitle("Form");
    auto *field = addField<PointField>(*dialog.form(), "Where", bench.units);
    hand.then([&] { dialog.DoModal(); }).at("Form").then([&] { field->RunMode(CEditEx::FromPointList); });
    // Another dialog opens and closes while the first one is hidden.
    hand.at({}).tap("List").at("Points").tap("Cancel").at({}).tapMap(b).tap("Use");
    hand.at("Form").then([&] { ToolBar::of<CMapViewBar>(bench).Activate(); });
    hand.at({}).tap("Back").at("Form").then([&] { dialog.EndDialog(CXGDialog::Ok); });
    ASSERT_TRUE(program.run());
    EXPECT_EQ(field->name(), "B");
    EXPECT_TRUE(bench.frame.isIdle());
}

TEST_F(Tools, APickMayBeginAnother)
{
    begin("Picks", ProjectKind::Plain);
    std::vector<MapPick> picks;
    PickReceiver receiver = [&](const MapPick &pick) {
        picks.push_back(pick);
        if (picks.size() == 1)
            bench.frame.pick(PickMode::Places, {}, receiver);
        return false;
    };
    bench.frame.pick(PickMode::Points, {}, receiver);
    hand.tapMap(a).tapMap({2500100, 5400300}).until("two picks", [&] { return picks.size() == 2; });
    ASSERT_TRUE(program.run());
    EXPECT_EQ(picks[0].point.name, "A");
    EXPECT_EQ(picks[1].kind, MapPick::Place);
    EXPECT_LT(dist(picks[1].point, {2500100, 5400300}), 3);
    EXPECT_FALSE(bench.frame.isPicking());
}

TEST_F(Tools, AChosenLineIsACopy)
{
    begin("Lines", ProjectKind::Plain);
    const int figure = program.addFigure({{"A", Straight}, {"B", Straight}, {"C", Straight}});
    QStringList taken;
    const auto choose = [&] {
        ToolBar::of<CSelectLineToolbar>(bench).start([&](const std::optional<MapPick> &line) {
            QString names;
            for (const PathVertex &vertex : line ? line->path.vertices : std::vector<PathVertex>())
                names += vertex.point.name + QString::number(vertex.kind);
            taken << names;
        });
    };
    const PntXYZ onSecond{2500300, 5400200};
    hand.then(choose).tapMap(onSecond).see("from A to C, 900.000m").tap("Reverse").picture("select-line").tap("Use");
    hand.then(choose).select("Select", "Segment").tapMap(onSecond).tap("Reverse").see("400.000m").tap("Use");
    hand.then(choose).tapMap(onSecond).tap("Reverse").tap("Cancel");
    hand.then(choose).select("Select", "From points").select("Type", "Arc to the left");
    hand.tapMap(a).tapMap(b).tapMap(c).picture("select-arc").tap("Use");
    hand.then(choose).select("Select", "From points").select("Type", "Arc to the left");
    hand.tapMap(a).tapMap(b).tapMap(c).tap("Reverse").tap("Use");
    hand.until("five answers", [&] { return taken.size() == 5; });
    ASSERT_TRUE(program.run());
    // Seen from C, A lies to the west and B to the north, so the arc to the left is the longer one.
    EXPECT_EQ(taken, (QStringList{"C0B0A0", "C0B0", "", "A0C2B0", "B0C2A0"}));
    program.reopenProject();
    EXPECT_EQ(bench.coding.figures().FindFigureById(figure)->first()->point.name, "A");
}

TEST_F(Tools, PointsAndTheirFiguresAreOneStep)
{
    begin("Step", ProjectKind::Plain);
    CFigures &figures = bench.coding.figures();
    const auto store = [&](const QString &newName, const QString &otherEnd) {
        Pnt point(2500100, 5400100), other;
        point.name = newName;
        other.name = otherEnd;
        std::vector<std::unique_ptr<figure_rec>> lines;
        lines.push_back(Path{{{point}, {bench.points.pointRecord("B").value()}}}.toFigure());
        lines.push_back(Path{{{point}, {other}}}.toFigure());
        return figures.StoreWithPoints({{.record = point, .origin = PointOrigin::typed()}}, std::move(lines));
    };
    EXPECT_TRUE(store("X", "nowhere"));
    EXPECT_TRUE(store("C", "A")) << "the name is taken";
    EXPECT_FALSE(store("Y", "A"));
    for (const bool isReopened : {false, true}) {
        if (isReopened)
            program.reopenProject();
        EXPECT_EQ(bench.points.GetCount(), 4);
        ASSERT_EQ(figures.GetFigureCount(), 2);
        EXPECT_EQ(figures.figures().back()->last()->point.x, a.x);
    }
}
