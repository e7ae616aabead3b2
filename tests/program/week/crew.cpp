#include "crew.h"

#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/kitservices.h"

#include <QApplication>
#include <QRegularExpression>

namespace week {

Crew::Crew(const Orders &orders) : orders(orders), site(orders.trial, orders.home), program(orders.home)
{
    gnss().Clock.speedUpPauses(30);
    bench.subjects.get<TotalStationTools>().clock().speedUpPauses(25);
    hand.at("Tip").tap("Begin").at("Projects");
}

Instruments &Crew::instruments() const { return bench.subjects.get<InstrumentTools>().instruments(); }

G2 &Crew::gnss() const { return bench.subjects.get<GnssTools>().gnss(); }

void Crew::ask(Request request, const Spot &spot, double number, const QString &words)
{
    hand.then([=] {
        if (request == Request::Kill && testing::UnitTest::GetInstance()->Failed())
            std::_Exit(1);
        std::printf(
            "@ %d %.9f %.9f %.9f %.9f %s\n", int(request), spot.east, spot.north, spot.up, number, qPrintable(words));
        std::fflush(stdout);
        if (std::getchar() == EOF)
            std::_Exit(1);
    });
}

// ---- The program

SurveyorHand &Crew::openProject() { return hand.tap("Open").at("Project files").tap("Start work").at("Instrument"); }

void Crew::getKilled() { ask(Request::Kill); }

void Crew::goHome() { hand.at({}).tap("Menu").at("Menu").tap("Exit").at(Site::projectName).tap("Exit"); }

SurveyorHand &Crew::openFile(const QString &title, const QString &officeFile)
{
    hand.at(title).then([=, this] { program.chooseFile(site.officeFile(officeFile)); }).tap("Open");
    // The stick of the office is removed again.
    return hand.at(hand.anyPage).then([] { KitServices::current().SetExchangeFolder({}); });
}

SurveyorHand &Crew::chooseCode(const QString &code)
{
    return hand.at({}).tap("Code").at("Codes").row(code).tap("Use").at({});
}

SurveyorHand &Crew::chooseMode(const QString &mode)
{
    return awaitRest().tap("Menu").at("Menu").tap("Set up and measure").at("*").tap(mode).at({});
}

SurveyorHand &Crew::store(const Mark &mark, const QString &code, const QString &button)
{
    hand.at("New point").enter("Name", mark.name).enter("Code", code).tap(button).at("*");
    hand.until(QString("the point ") + mark.name, [=, this] { return bench.points.PointExists(mark.name); });
    note(mark, code);
    return hand.at({});
}

void Crew::note(const Mark &mark, const QString &code)
{
    ask(Request::NotePoint, mark.spot, 0, mark.name + (' ' + code));
}

SurveyorHand &Crew::expectFigure(const QString &label, double value, double tolerance)
{
    return hand.then([=, this] {
        const QString text = dynamic_cast<const ResultPage *>(bench.frame.pages().top())->sheet().text();
        const QString figure = QRegularExpression(label + " *(-?[0-9.]+)").match(text).captured(1);
        EXPECT_NEAR(figure.isEmpty() ? undefined : figure.toDouble(), value, tolerance) << qPrintable(text);
    });
}

SurveyorHand &Crew::awaitRest()
{
    return hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
}

SurveyorHand &Crew::awaitBar()
{
    return hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
}

// ---- The rover

void Crew::connectRover()
{
    hand.at("Instrument").tap("GNSS rover").tap("Connect").at("GNSS receiver").see("Start logging").tap("Later");
    hand.at("Correction link").tap("Connect").at("Mountpoint").tap("Connect to 'HILL'");
    awaitFix();
}

SurveyorHand &Crew::awaitFix()
{
    return hand.at({}).until("a fix", [this] { return gnss().GetSolutionStatus() == SOLUTION_FIXED; });
}

SurveyorHand &Crew::occupy(const Spot &spot)
{
    awaitBar();
    ask(Request::CarryRover, spot);
    hand.until("the new position", [this, place = site.onEarth(spot)] {
        const auto live = instruments().current().live();
        return live
            && std::hypot(live->gnss->latitude - place.latitude, live->gnss->longitude - place.longitude) < 1e-6;
    });
    return hand.tap("Measure").at("Measure");
}

// ---- The total station

SurveyorHand &Crew::connectStation()
{
    return hand.at("Instrument").tap("Total station").tap("Connect").at("Level").tap("Done").at("Set-up");
}

void Crew::placeTripod(const Spot &spot, double heightMetres) { ask(Request::PlaceTripod, spot, heightMetres); }

SurveyorHand &Crew::shoot(const Spot &footOfPole, int face)
{
    awaitBar();
    ask(Request::AimAtPrism, footOfPole + Spot{0, 0, prismPoleMetres}, face);
    return hand.tap("Measure");
}

void Crew::setUp(const Mark &station, double heightMetres, const Mark &backsight, int face)
{
    chooseMode("Set up").at("Set up");
    placeTripod(station.spot, heightMetres);
    hand.enter("Station point", station.name).enter("Instrument height", QString("%1 m").arg(heightMetres));
    hand.tap("Point").enter("Backsight point", backsight.name).tap("Accept");
    shoot(backsight.spot, face).at("Backsight summary").tap("Accept").at({});
}

} // namespace week
