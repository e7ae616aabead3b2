// The total station is set up by a resection from the rover's points, measures a traverse, and takes offsets.
#include "days.h"
#include "steps.h"
#include "totalstation/models/modelids.h"
#include "totalstation/t2.h"

namespace week {

namespace {

using marks::nails;
using marks::stations;

/// The traverse runs from the free station to the first nail. The direction from there to the third nail closes the
/// angles.
const Mark traverse[] = {stations[0], stations[1], stations[2], {"T3", nails[0].spot}, {"T4", nails[2].spot}};
constexpr size_t closingStation = 3;

// The traverse is measured with exactly the errors that its adjustment assumes, so that the adjusted points are the
// true ones: each angle is too large by the same amount, and each metre of a leg drifts by the same amount.
constexpr double angleError = 20.0 / 3600;
constexpr Spot driftPerMetre{0.0002, -0.0001, 0.00015};

Spot driftedLeg(size_t from)
{
    const Spot leg = traverse[from + 1].spot - traverse[from].spot;
    return from < closingStation ? leg + driftPerMetre * leg.length() : leg;
}

/// Returns how far the drift has turned the backsight of this station to the right.
double turnAt(size_t station)
{
    return station ? driftedLeg(station - 1).azimuth() - (traverse[station].spot - traverse[station - 1].spot).azimuth()
                   : 0;
}

/// Returns where a spot that is seen from this station is computed before the adjustment.
Spot unadjusted(size_t station, const Spot &spot)
{
    Spot from = traverse[0].spot;
    for (size_t leg = 0; leg < station; ++leg)
        from = from + driftedLeg(leg).turnedRight(angleError * double(leg + 1));
    return from + (spot - traverse[station].spot).turnedRight(turnAt(station) + angleError * double(station));
}

void measureLeg(Crew &crew, size_t from)
{
    const Spot sighted = traverse[from].spot + driftedLeg(from).turnedRight(angleError - turnAt(from));
    crew.shoot(sighted, from % 2 ? 2 : 1);
    crew.store({traverse[from + 1].name, unadjusted(from, sighted)}, "NAIL", "Traverse");
}

} // namespace

void makeStationProfile(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    hand.tap("Total station").tap("New").at("New profile").type("Robot").tap("Add").at("Model and port");
    hand.select("Manufacturer", t2::GetMakeName(t2::model::TpsRobot))
        .select("Model", t2::GetModelName(t2::model::TpsRobot));
    hand.select("Port", "Cable or network 3")
        .enter("Device", crew.orders.station)
        .tap("Connect")
        .at("Level")
        .tap("Done");
}

void useOwnPole(Crew &crew)
{
    crew.hand.at({}).tap("Target").at("Targets").enter("Target height", QString("%1 m").arg(Crew::prismPoleMetres));
    crew.hand.tap("Use").at({});
}

namespace {

void resect(Crew &crew)
{
    crew.chooseMode("Resection").enter("Instrument height", "1.55 m");
    crew.placeTripod(stations[0].spot, 1.55);
    for (int face = 1; const Mark &known : {nails[0], nails[1], marks::kerb[4], nails[2]}) {
        crew.hand.enter("Known point", known.name);
        crew.shoot(known.spot, face = 3 - face);
        crew.awaitRest();
    }
    crew.hand.picture("week-resection").tap("Accept");
    crew.store(stations[0], "NAIL").at("Backsight summary").tap("Accept");
}

const Mark hiddenCorner{"301", ground(70, -20)}, treeCentre{"302", ground(45, -12)}, lastShot{"303", ground(50, 70)};

/// Measures two hidden points by offsets, both from the second station.
void takeOffsets(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    const Spot station = stations[1].spot;
    // The corner is 0.5 m beyond the prism and 2 m to the right of it.
    const Spot toCorner = hiddenCorner.spot - station;
    const double along = std::sqrt(std::pow(toCorner.length(), 2) - 2 * 2);
    const Spot toPrism
        = Spot{0, along - 0.5, toCorner.up}.turnedRight(toCorner.azimuth() - qRadiansToDegrees(std::atan2(2, along)));
    crew.chooseMode("Distance offset");
    crew.shoot(station + toPrism).at("Distance offset").enter("Along the sight", "0.5 m").enter("Sideways", "2 m");
    hand.tap("Use");
    crew.store({hiddenCorner.name, unadjusted(1, hiddenCorner.spot)}, "NAIL");

    crew.chooseMode("Angle offset").at("Angle offset").tap("Sight");
    crew.shoot(treeCentre.spot, 2).at("Angle offset").tap("Prism");
    const Spot besideTree = treeCentre.spot + Spot{0.7, 0, 0}.turnedRight((treeCentre.spot - station).azimuth());
    crew.shoot(besideTree).at("Angle offset").tap("Accept");
    hand.at("New point").enter("Name", treeCentre.name).enter("Code", "TREE").tap("Attributes");
    hand.at("Attributes of 302").enter("Girth", "2.25").tap("Use");
    crew.store({treeCentre.name, unadjusted(1, treeCentre.spot)}, "TREE").at("Angle offset").tap("Done");
    crew.chooseMode("Point");
}

/// The typed target height is 0.5 m too small, which is only found on Thursday.
const Mark topTooHigh{marks::heapTop.name, marks::heapTop.spot + Spot{0, 0, 0.5}};

void measureHeap(Crew &crew)
{
    crew.shoot(marks::heapTop.spot).at("New point").enter("Target height", "1.3 m");
    crew.store({topTooHigh.name, unadjusted(2, topTooHigh.spot)}, "HEAP");
    crew.shoot(lastShot.spot).at("New point").enter("Name", lastShot.name).enter("Target height", "1.8 m");
    crew.hand.tap("Add note").at("Note of point").enter("Note", "in the gate post, 5 cm deep").tap("Use");
    crew.store({lastShot.name, unadjusted(2, lastShot.spot)}, "NAIL");
}

void adjustTraverse(Crew &crew)
{
    SurveyorHand &hand = crew.hand;
    crew.awaitRest().menu("Survey", "Traverse").at("Traverse").tap("Report");
    hand.at("Traverse closure").picture("week-closure");
    for (const char *adjustment : {"Angles", "Coordinates", "Elevations"})
        hand.tap(adjustment).at("Adjust the traverse").tap("Adjust").at("Traverse closure");
    hand.picture("week-adjusted").tap("Done").at("Traverse").tap("Done");
    crew.backToMap();
    for (const Mark &mark : traverse)
        crew.note(mark, "NAIL");
    crew.note(hiddenCorner, "NAIL");
    crew.note(treeCentre, "TREE");
    crew.note(topTooHigh, "HEAP");
    crew.note(lastShot, "NAIL");
}

} // namespace

void wednesdayMorning(Crew &crew)
{
    crew.openProject();
    makeStationProfile(crew);
    useOwnPole(crew);
    resect(crew);
    measureLeg(crew, 0);
    crew.setUp(traverse[1], 1.62, traverse[0]);
    crew.getKilled();
}

// The instrument was not moved, so the set-up of the morning still holds.
void wednesdayAfternoon(Crew &crew)
{
    crew.openProject();
    crew.connectStation().see("last set up on point T1").tap("Still there");
    takeOffsets(crew);
    measureLeg(crew, 1);
    crew.setUp(traverse[2], 1.48, traverse[1], 2);
    measureHeap(crew);
    measureLeg(crew, 2);
    crew.setUp(traverse[3], 1.51, traverse[2]);
    measureLeg(crew, 3);
    adjustTraverse(crew);
    crew.hand.picture("week-wednesday");
    crew.goHome();
}

} // namespace week
