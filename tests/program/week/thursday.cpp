// A wrong target height is corrected in the raw data file, the volume of the heap is computed, and the plot is divided.
#include "days.h"
#include "mapview/ndcview.h"
#include "uikit/ui/lists/gridview.h"

#include <QTest>

namespace week {

namespace {

QString heightsRecord(const Site &site, double targetMetres)
{
    const auto length
        = [&](double metres) { return QString::number(metres / site.metresPerUnit, 'f', site.isPlain() ? 3 : 4); };
    return "LS,HI" + length(1.48) + ",HR" + length(targetMetres);
}

void switchSurfaceOff(Crew &crew, const QString &name)
{
    crew.hand.at("Surfaces").row(name).then([&crew] {
        auto *list = crew.bench.frame.pages().top()->findChild<QTableView *>();
        const QModelIndex box = list->currentIndex().siblingAtColumn(1);
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(box).center());
    });
}

void computeVolume(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    hand.menu("Data", "Surfaces").at("Surfaces").row("Points").row("Old ground");
    hand.tap("Volume").at("Volume").select("Top surface", "Points").select("Compute to", "A second surface");
    hand.tap("Inside a boundary").tap("Define Volume Area").at({});
    hand.then([&crew] {
        crew.program.bench().map.ZoomToStakeTarget(
            crew.site.inProject(marks::toe[0].spot), crew.site.inProject(marks::toe[2].spot));
    });
    for (const Mark &corner : marks::toe)
        hand.tapMap(crew.site.inProject(corner.spot));
    hand.see("Corners of the boundary: 4").tap("Done");
    hand.at("Volume").tap("Compute").at("Computed volume").picture("week-volume");
    const double cubicUnit = std::pow(crew.site.metresPerUnit, 3);
    crew.expectFigure("Net", 600 / cubicUnit, 0.2 / cubicUnit).tap("Back");
    hand.at("Volume").tap("Done").at("Surfaces").tap("Done").at({}).picture("week-surface");
    hand.menu("Data", "Surfaces"); // Friday's drawing must have no contours
    switchSurfaceOff(crew, "Points");
    switchSurfaceOff(crew, "Old ground");
    hand.tap("Done").at({});
}

/// Divides the plot. A line from west to east, halfway up, leaves 1,425 of its 2,700 square metres to the north.
void cutOffArea(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    const double squareUnit = std::pow(crew.site.metresPerUnit, 2);
    hand.menu("Calculations", "Area").at("Area").tap("Outline").at({});
    for (const char *corner : {"502", "503", "504", "501"}) // the cut replaces the closing edge
        hand.enter("Point", corner).press(Qt::Key_Return);
    hand.see("Area " + QString::number(int(2700 / squareUnit + 0.01))).tap("Result").at("Area").tap("Partition");
    hand.select("Cut by", "Direction")
        .enter("Direction",
            crew.site.trial == ProjectKind::Awkward ? "300"
                : crew.site.isPlain()               ? "90"
                                                    : "N90E");
    hand.enter("Area to keep", QString::number(1425 / squareUnit, 'f', 3)).tap("Compute");
    hand.see("Area kept with the two new points").picture("week-area").tap("Store 1");
    crew.store({"601", ground(115, 20)}, "PLOT").at("Area").tap("Store 2");
    crew.store({"602", ground(70, 20)}, "PLOT").at("Area").tap("Done");
    crew.backToMap();
}

} // namespace

// The program is killed between the correction and the recomputing.
void thursdayMorning(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject().tap("None").tap("No instrument").menu("Survey", "Raw data file");
    hand.at("Raw data file").row(heightsRecord(crew.site, 1.3)).tap("Edit");
    hand.enter("Record", heightsRecord(crew.site, Crew::prismPoleMetres)).tap("Apply").see("backup").tap("Change");
    hand.row(heightsRecord(crew.site, Crew::prismPoleMetres));
    crew.getKilled();
}

void thursdayAfternoon(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject().at("*").see("The points have now been updated").tap("Continue");
    hand.at("Instrument").tap("None").tap("No instrument").at({});
    crew.note(marks::heapTop, "HEAP");
    computeVolume(crew);
    cutOffArea(crew);
    crew.goHome();
}

} // namespace week
