// A wrong target height is corrected in the raw data file, and the heap's volume is computed.
#include "days.h"
#include "uikit/ui/lists/gridview.h"

#include <QTest>

namespace {

QString heightsRecord(const Site &site, double targetMetres)
{
    const auto length = [&](double metres) { return QString::number(metres / site.metresPerUnit, 'f', site.isPlain() ? 3 : 4); };
    return "LS,HI" + length(1.48) + ",HR" + length(targetMetres);
}

void switchSurfaceOn(Crew &crew, const QString &name)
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
    hand.menu("Data", "Surfaces");
    switchSurfaceOn(crew, "Point Database");
    switchSurfaceOn(crew, "Old ground");
    hand.tap("Volume").at("Volume").select("Top surface", "Point Database").select("Compute to", "A second surface");
    hand.tap("Inside a boundary").tap("Define Volume Area").at({});
    hand.tapMap(crew.site.inProject((marks::toe[0].spot + marks::toe[1].spot) * 0.5)).see("Boundary: ").tap("Done");
    hand.at("Volume").tap("Compute").at("Computed volume").picture("week-volume");
    const double cubicUnit = std::pow(crew.site.metresPerUnit, 3);
    crew.expectFigure("Net:", 600 / cubicUnit, 0.2 / cubicUnit).tap("Back");
    hand.at("Volume").tap("Done").at("Surfaces").tap("Done").at({}).picture("week-surface");
}

} // namespace

// Killed between the correction and the recomputing.
void thursdayMorning(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject().tap("None").tap("No instrument").menu("Survey", "Raw data");
    hand.at("Raw data file").row(heightsRecord(crew.site, 1.3)).tap("Edit");
    hand.enter("Record", heightsRecord(crew.site, Crew::prismPoleMetres)).tap("Apply").see("backup").tap("Yes");
    hand.row(heightsRecord(crew.site, Crew::prismPoleMetres));
    crew.getKilled();
}

void thursdayAfternoon(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject().at("*").see("have not followed yet").tap("Continue");
    hand.at("Instrument").tap("None").tap("No instrument").menu("Survey", "Raw data");
    hand.at("Raw data file").tap("Recompute").tap("Done");
    crew.backToMap();
    crew.note(marks::heapTop, "HEAP");
    computeVolume(crew);
    crew.goHome();
}
