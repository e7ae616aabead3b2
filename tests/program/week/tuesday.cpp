// The rover gets corrections from a caster, is fitted to the site's control points, and measures coded lines.
#include "days.h"
#include "program/treesteps.h"
#include "steps.h"

namespace week {

void makeRoverProfile(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    const QString menu = "GNSS profile", receiver = "Receiver and port";
    hand.tap("GNSS rover").tap("Edit").at(menu).tap("Receiver and port");
    hand.at(receiver)
        .select("Manufacturer", "Altus")
        .select("Model", "APS-3 Rev 2")
        .select("Port", "Cable or network 2");
    hand.enter("Device", crew.orders.correctionPort).tap("Done").at(menu).tap("Receiver and port");
    hand.at(receiver).select("Port", "Cable or network 1").enter("Device", crew.orders.receiver).tap("Connect");
    hand.at("GNSS receiver").see("Start logging").tap("Later");
}

void connectToCaster(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    hand.at("Correction link").select("Link", "Handheld's internet").tap("Settings").at("Correction source");
    selectInTree(crew.program, "Data Port", "Cable or network 2");
    selectInTree(crew.program, "Source Type", "NTRIP caster");
    typeInTree(crew.program, "Address", "127.0.0.1");
    typeInTree(crew.program, "Port", crew.orders.casterPort);
    typeInTree(crew.program, "User name", "anna");
    typeInTree(crew.program, "Password", "sesame").tap("Done");
    hand.at("Correction link").tap("Connect").at("Mountpoint").tap("Choose from the caster's list");
    hand.at("Mountpoints").row("HILL").tap("Use").see("(HILL)").tap("Connect");
    crew.awaitFix()
        .tap("Tasks")
        .at("GNSS tasks")
        .tap("Tolerances: Autonomous")
        .at("Tolerances in use")
        .tap("RTK fixed");
    hand.at({}).tap("Tasks").at("GNSS tasks").tap("Antenna height");
    hand.at("Antenna").enter("Antenna height", QString("%1 m").arg(roverPoleMetres)).tap("Done");
}

void fitToControl(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.chooseMode("Fit to control");
    for (int pairs = 0; const Mark &mark : marks::control) {
        crew.occupy(mark.spot).tap("Accept").at("Point pair").see("as a point").tap("Skip");
        hand.enter("Control point", mark.name).tap("Store").at("Point pairs").tap("Compute");
        if (++pairs < 3)
            hand.tap("Continue"); // too few pairs for a full fit
        hand.at("Point pairs").picture("week-fit").tap("Done").at("Fit to control").tap("Done");
    }
    crew.chooseMode("Point");
}

void makeLineCode(Crew &crew, const QString &code)
{
    crew.hand.at({}).tap("Code").at("Codes").type(code).tap("New").at("New code").press(Qt::Key_Return);
    crew.hand.at("Code").tap("Join points into lines").tap("Save").at("Codes").tap("Use");
}

namespace {

/// Measures a point of the kerb with its attributes, up to the point dialog. The kerb is 0.11 high at 101, 0.12 at 102,
/// and so on.
void measureKerb(Crew &crew, const Mark &mark)
{
    crew.occupy(mark.spot).tap("Accept").at("New point").enter("Name", mark.name).tap("Attributes: 1 missing");
    crew.hand.at(QString("Attributes of ") + mark.name).enter("Height", QString("0.1") + mark.name[2]);
    crew.hand.select("Kind", "Concrete").tap("Use").at("New point");
}

void measure(Crew &crew, std::span<const Mark> marks, const QString &code)
{
    for (const Mark &mark : marks) {
        crew.occupy(mark.spot).tap("Accept");
        crew.store(mark, code);
    }
}

} // namespace

void tuesdayMorning(Crew &crew)
{
    crew.openProject();
    makeRoverProfile(crew);
    connectToCaster(crew);
    fitToControl(crew);
    makeLineCode(crew, "KERB");
    for (const Mark &mark : std::span(marks::kerb).first(3)) {
        measureKerb(crew, mark);
        crew.store(mark, "KERB");
    }
    measureKerb(crew, marks::kerb[3]);
    crew.getKilled();
}

void tuesdayAfternoon(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.openProject();
    crew.connectRover();
    hand.tap("Current line").at("Lines").row("KERB").tap("Use");
    for (const Mark &mark : std::span(marks::kerb).last(2)) {
        measureKerb(crew, mark);
        crew.store(mark, "KERB");
    }
    hand.tap("Join with a line");
    makeLineCode(crew, "TOE");
    measure(crew, marks::toe, "TOE");
    hand.tap("Current line").at("Lines").row("TOE").tap("Close loop").tap("Done");
    crew.chooseCode("NAIL");
    measure(crew, marks::nails, "NAIL");
    hand.picture("week-tuesday");
    crew.goHome();
}

} // namespace week
