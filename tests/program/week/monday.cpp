// A new project is created, and the files of the office are imported.
#include "days.h"
#include "steps.h"

namespace week {

static const QString exchange = "Import and export";

void makeProject(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    hand.tap("New").at("New project").type(Site::projectName).tap("Create");
    hand.at("Project files").tap("None").at("Feature codes").tap("Choose a file");
    crew.openFile("Choose a feature code list", "codes.csv").at("Project files").tap("None");
    crew.openFile("Choose a feature library", "library.fea").at("Project files").tap("Start work");
    hand.at("Units and scale");
    if (crew.site.trial == ProjectKind::Bearings)
        hand.select("Lengths", "US survey feet")
            .select("Length format", "Feet and inches")
            .select("Directions", "Quadrant bearing");
    if (crew.site.trial == ProjectKind::Awkward) {
        hand.select("Lengths", "US survey feet").select("Angles", "Gon").select("Directions", "Azimuth from south");
        hand.enter("Scale factor", "0.9996");
    }
    hand.tap("Use").at(Site::projectName).tap("Choose").at("Find system").type("32611").tap("Use");
    hand.at("Coordinate system").tap("Use");
    hand.at("Instrument").tap("No instrument");
}

void importControl(Crew &crew)
{
    crew.hand.menu(exchange, "Import points").at("Import points").tap("Choose a file");
    crew.openFile("*", "control.csv").at("Import points").tap("Import");
    crew.backToMap(); // the control points have their own grid, to which the site is fitted on Tuesday
    for (const Mark &mark : marks::control)
        crew.note(mark, "CTRL");
}

void mondayMorning(Crew &crew)
{
    makeProject(crew);
    importControl(crew);
    crew.hand.menu(exchange, "Import LandXML");
    crew.openFile("Import LandXML", "design.xml").at("Map layers").row("−  design.xml");
    crew.getKilled();
}

void storePlot(Crew &crew, const QString &layer)
{
    SurveyorHand &hand = crew.hand;
    crew.awaitRest().menu(exchange, "Import DXF");
    crew.openFile("Import DXF", "plot.dxf").at("Map layers").row(layer).tap("Done");
    hand.at({}).enter("Point", marks::plot[0].name).press(Qt::Key_Tab).picture("week-monday");
    hand.tapMap(crew.site.inProject((marks::plot[1].spot + marks::plot[2].spot) * 0.5)).tap("Store corners");
    hand.at("Store drawing line").tap("With line").at({}).tap("Done");
    for (const Mark &corner : marks::plot)
        crew.note(corner, "PLOT");
}

void mondayAfternoon(Crew &crew)
{
    crew.openProject().tap("No instrument");
    storePlot(crew, "+  design.xml");
    crew.goHome();
}

} // namespace week
