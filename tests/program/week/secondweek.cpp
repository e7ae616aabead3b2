// Corrections after the measurement: heights change, and another handheld takes over.
#include "days.h"
#include "instrument/ui/instrumenttools.h"
#include "steps.h"
#include "uikit/ui/lists/gridview.h"

#include <QLineEdit>

namespace week {

namespace {

constexpr Mark house[] = {{"H1", ground(20, 30)}, {"H2", ground(30, 30)}, {"H3", ground(34, 34)},
    {"H4", ground(30, 38)}, {"H5", ground(20, 38)}};
constexpr Mark tree{"TREE", ground(10, 40)};
constexpr Mark wall[] = {{"W1", ground(-10, 35)}, {"W2", ground(-20, 38)}};
constexpr Mark kerb[] = {{"K1", ground(0, -30)}, {"K2", ground(15, -31)}, {"K3", ground(30, -30)}};

SurveyorHand &chooseInstrument(Crew &crew)
{
    const auto choose = [&crew] { crew.bench.subjects.get<InstrumentTools>().ChooseInstrument(); };
    return crew.awaitRest().then(choose).at("Instrument");
}

void correctTargetHeight(Crew &crew, double instrument, double wrong, double right)
{
    const auto record = [&crew](double metres) {
        return QString::number(metres / crew.site.metresPerUnit, 'f', crew.site.isPlain() ? 3 : 4);
    };
    crew.hand.menu("Survey", "Raw data file").at("Raw data file");
    crew.hand.row("LS,HI" + record(instrument) + ",HR" + record(wrong)).tap("Edit");
    crew.hand.enter("Record", "LS,HI" + record(instrument) + ",HR" + record(right)).tap("Apply").see("backup");
    crew.hand.tap("Change").tap("Recompute").tap("Done");
    crew.backToMap();
}

/// Corrects the last record of the rover's antenna height.
void correctAntennaHeight(Crew &crew, double wrong, double right)
{
    const auto record
        = [&crew](double metres) { return "AH,DC2,MA" + QString::number(metres / crew.site.metresPerUnit, 'f', 3); };
    crew.hand.menu("Survey", "Raw data file").at("Raw data file").then([&crew, start = record(wrong)] {
        auto *records = crew.bench.frame.pages().top()->findChild<GridView *>();
        const QAbstractItemModel &rows = *records->model();
        records->selectRow(rows.match(rows.index(0, 0), Qt::DisplayRole, start, 1, Qt::MatchStartsWith).value(0).row());
    });
    crew.hand.tap("Edit").then([&crew, before = record(wrong), after = record(right)] {
        for (auto *field : crew.bench.frame.pages().top()->findChildren<QLineEdit *>())
            field->setText(field->text().replace(before, after));
    });
    crew.hand.tap("Apply").see("backup").tap("Change");
    crew.hand.at("Raw data file").tap("Recompute").tap("Done");
    crew.backToMap();
}

/// Ends the day. Recomputing the project must not fail.
void endDay(Crew &crew)
{
    crew.awaitRest().then([&crew] { EXPECT_FALSE(crew.bench.project.Replay(ReplayMode::RecomputeAll)); });
    crew.goHome();
}

void measureHouse(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    makeLineCode(crew, "HOUSE");
    for (const Mark &mark : house) {
        crew.shoot(mark.spot).at("New point");
        if (&mark == house + 2)
            hand.tap("Arc");
        crew.store(mark, "HOUSE");
    }
    hand.tap("Current line").at("Lines").row("HOUSE").tap("Close loop").tap("Done");
    crew.chooseCode("TREE");
    crew.shoot(tree.spot).at("New point").enter("Name", tree.name).tap("Attributes");
    hand.at("Attributes of TREE").enter("Girth", "2.25").tap("Use");
    crew.store(tree, "TREE");
    crew.awaitRest().menu("Survey", "Add a comment").at("Add a comment").type("Wind").press(Qt::Key_Return);
    crew.backToMap();
    for (const Mark &mark : wall) { // the pole is half a metre longer than the height that is typed
        crew.shoot(mark.spot).at("New point").enter("Target height", "1.3 m");
        crew.store({mark.name, mark.spot + Spot{0, 0, 0.5}}, "NAIL");
    }
}

void measureKerb(Crew &crew)
{
    crew.awaitFix().tap("Antenna height").at("Antenna");
    crew.hand.enter("Antenna height", "2.05 m").tap("Done");
    makeLineCode(crew, "KERB");
    for (const Mark &mark : kerb) {
        crew.occupy(mark.spot).tap("Accept").at("New point").enter("Name", mark.name).tap("Attributes: 1 missing");
        crew.hand.at(QString("Attributes of ") + mark.name)
            .enter("Height", "0.12")
            .select("Kind", "Concrete")
            .tap("Use");
        crew.store({mark.name, mark.spot + Spot{0, 0, 0.1}}, "KERB");
    }
}

} // namespace

void houseDay(Crew &crew)
{
    makeProject(crew);
    importControl(crew);
    chooseInstrument(crew);
    makeStationProfile(crew);
    useOwnPole(crew);
    crew.setUp(marks::control[0], 1.55, marks::control[1]);
    measureHouse(crew);
    chooseInstrument(crew);
    makeRoverProfile(crew);
    connectToCaster(crew);
    fitToControl(crew);
    measureKerb(crew);
    endDay(crew);
}

/// Works from a free station between points that both instruments have measured.
void resectionDay(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    const Mark freeStation{"FREE", ground(5, 5)}, stake{"1502", marks::plot[1].spot + Spot{0.02, -0.01, 0.05}};
    crew.openProject();
    crew.connectStation().see("last set up on point C1").tap("Set up again");
    correctAntennaHeight(crew, 2.05, roverPoleMetres);
    for (const Mark &mark : kerb)
        crew.note(mark, "KERB");
    useOwnPole(crew);
    crew.chooseMode("Resection").enter("Instrument height", "1.6 m");
    crew.placeTripod(freeStation.spot, 1.6);
    for (int face = 1; const Mark &known : {house[0], kerb[1], marks::control[2], kerb[0]}) {
        hand.enter("Known point", known.name);
        crew.shoot(known.spot, face = 3 - face);
        crew.awaitRest();
    }
    hand.tap("Accept");
    crew.store(freeStation, "NAIL").at("Backsight summary").tap("Accept");
    storePlot(crew, "−  plot.dxf");
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", marks::plot[1].name).tap("Stake");
    crew.shoot(stake.spot);
    crew.awaitRest().tap("Store").at("Staked point").tap("Change");
    crew.store(stake, "NAIL").at("Stake points").tap("Cancel");
    crew.backToMap();
    correctTargetHeight(crew, 1.55, 1.3, Crew::prismPoleMetres);
    for (const Mark &mark : wall)
        crew.note(mark, "NAIL");
    endDay(crew);
}

/// Two points are renamed, and new points get their old names.
void renamingDay(Crew &crew)
{
    crew.openProject();
    crew.connectStation().see("last set up on point FREE").tap("Set up again").at({}).then([&crew] {
        EXPECT_FALSE(crew.bench.points.RenamePoint("K1", "K9"));
        EXPECT_FALSE(crew.bench.points.RenamePoint("H1", "H9"));
    });
    crew.note({"K9", kerb[0].spot}, "KERB");
    crew.note({"H9", house[0].spot}, "HOUSE");
    crew.setUp(marks::control[2], 1.5, marks::control[3]);
    crew.chooseCode("NAIL");
    for (const Mark &mark : {kerb[0], house[0]}) {
        crew.shoot(mark.spot);
        crew.store(mark, "NAIL");
    }
    exportEverything(crew);
    endDay(crew);
}

/// The project is continued on a handheld that has neither the instruments nor the surveyor's settings.
void otherHandheldDay(Crew &crew)
{
    const Mark last{"LAST", ground(12, 12)};
    crew.openProject();
    makeStationProfile(crew);
    crew.hand.at("Set-up").see("last set up on point C3").tap("Set up again");
    useOwnPole(crew);
    crew.setUp(marks::control[0], 1.5, marks::control[3]);
    crew.chooseCode("NAIL");
    crew.shoot(last.spot);
    crew.store(last, "NAIL");
    endDay(crew);
}

void lostTable(Crew &crew)
{
    openWithoutTable(crew);
    crew.goHome();
}

} // namespace week
