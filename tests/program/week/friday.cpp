// Points and the road are staked, and the week's work is exported. On Saturday it is exported again, from a rebuilt
// table.
#include "days.h"
#include "stakes.h"
#include "steps.h"

#include "shell/ui/mainframe.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

namespace week {

namespace {

const QString roadPage = "Stake Main";

void stakeCorner(Crew &crew, const stakes::CornerStake &stake)
{
    const Spot spot = stake.corner.spot + stake.miss;
    crew.hand.at("Stake points").enter("Point", stake.corner.name).tap("Stake");
    crew.shoot(spot);
    crew.awaitRest().picture("week-stake").tap("Store").at("Staked point").tap("Change");
    crew.store({stake.name, spot}, "NAIL");
}

void stakeRoadPoint(Crew &crew, const stakes::RoadStake &stake)
{
    SurveyorHand &hand = crew.hand;
    const Spot spot = crew.site.spotOf(stake.place(crew.site));
    hand.at(roadPage).enter("Station", QString::number(stake.station));
    hand.enter("Offset, right +", QString::number(stake.offset)).press(Qt::Key_Tab).tap("Stake");
    crew.occupy(spot).tap("Accept").at("Staked station").tap("Change");
    crew.store({stake.name, spot}, "NAIL");
}

void saveCutSheet(Crew &crew, const QString &layout, const QString &file)
{
    crew.hand.at("Cut sheet").row(layout).tap("Save").at("Save cut sheet").enter("File name", file).press(Qt::Key_Tab);
    crew.hand.tap("Save").at("File " + file).picture("week-" + file).tap("Done");
}

/// Waits for the notice that the file was written. If it also says what the file lacks, it stays until it is closed.
void readOutcome(Crew &crew, const QString &file)
{
    crew.hand.at(SurveyorHand::anyPage).see(file + " was written").then([&crew] {
        if (auto *notice = dynamic_cast<CPrompt *>(crew.bench.frame.pages().top()))
            notice->cancelButton()->click();
    });
}

} // namespace

void exportEverything(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    const QString page = "Import and export";
    hand.menu("Stake out", "Cut sheet");
    saveCutSheet(crew, "Points and stations", stakes::cutSheet);
    hand.at("Cut sheet").tap("Done");
    hand.menu(page, "Export DXF").at("Export DXF").tap("Export").tap("Save");
    readOutcome(crew, ".dxf");
    hand.menu(page, "Export shapefiles");
    readOutcome(crew, "Shapefiles");
    for (const auto &[entry, file] :
        {std::pair{"Points as field book", ".fbk"}, {"Shots as SDR33", ".sdr"}, {"Export LandXML", "_export.xml"}}) {
        hand.menu(page, entry).at(entry).tap("Save");
        readOutcome(crew, file);
    }
    crew.backToMap();
}

void fridayMorning(Crew &crew)
{
    crew.openProject();
    crew.connectStation().see("last set up on point T3").tap("Set up again");
    crew.setUp(marks::stations[1], 1.57, marks::control[2]);
    crew.hand.menu("Stake out", "Points");
    for (const stakes::CornerStake &stake : stakes::corners)
        stakeCorner(crew, stake);
    crew.hand.at("Stake points");
    crew.getKilled();
}

void fridayAfternoon(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject();
    crew.connectRover();
    hand.menu("Stake out", "Road").at("Roads").row("Main").tap("Open").at("Road: Main").tap("Stake");
    for (const stakes::RoadStake &stake : stakes::road)
        stakeRoadPoint(crew, stake);
    hand.at(roadPage).tap("Done").at({}).picture("week-friday");
    exportEverything(crew);
    crew.goHome();
}

void openWithoutTable(Crew &crew)
{
    crew.hand.tap("Open").at("Project files").tap("Start work").at("*").see("is missing").press(Qt::Key_Return);
    crew.hand.tap("Continue").at("Instrument").tap("None").tap("No instrument");
}

void saturday(Crew &crew)
{
    openWithoutTable(crew);
    exportEverything(crew);
    crew.goHome();
}

} // namespace week
