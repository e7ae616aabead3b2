#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "jobfixture.h"
#include "units/unitcodes.h"

namespace {

GeodeticPosition raised(GeodeticPosition place, double metres)
{
    place.height += metres;
    return place;
}

constexpr PntXYZ errorOfAverage{4, -3, 5}, errorOfSecond{-2, 6, 1};
const GeodeticPosition mark{PositionConverted, 51.089, -115.359, 1310, {}},
    nextMark{PositionConverted, 51.0893, -115.359, 1312, {}}, target{PositionConverted, 51.092, -115.352, 1325, {}};

/// A base on a tripod and a rover that uses it, with their true positions and the recorded ones.
struct Crew : Job {
    enum Receiver { TellsBase, TellsMark, TellsVector };
    Crew(int unit, Receiver receiver) : receiver(receiver) { state.units.SetDistanceUnits(unit); }

    double shown(double metres) const { return state.units.fromMetres(metres); }
    /// Sets the true position of the antenna: 1.5 m above this mark.
    void setUp(const GeodeticPosition &on) { antenna = raised(on, 1.5); }
    void recordBase(const GeodeticPosition &place, double height, const BaseNote &note, bool isStartedAgain = true)
    {
        writeBaseNote(raw, note);
        raw.WriteAntenna(shown(height), shown(height), false, {});
        raw.WriteBasePosition(std::nullopt, place.latitude, place.longitude, shown(place.height));
        if (isStartedAgain)
            std::tie(sent, sentHeight) = std::pair(raised(place, height), height);
    }
    void measure(const QString &name, const std::optional<GnssPointRecord::Offset> &offset = std::nullopt)
    {
        const GeodeticPosition found = shifted(target, difference(earthCentred(sent), earthCentred(antenna)));
        GnssPointRecord record;
        record.latitude = found.latitude;
        record.longitude = found.longitude;
        record.height = found.height;
        record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        record.offset = offset;
        record.antennaHeight = 2;
        if (receiver == TellsVector) {
            const PntXYZ vector = difference(earthCentred(raised(found, 2)), earthCentred(sent));
            record.baseline = {vector.x, vector.y, vector.z};
        } else {
            record.reference = GnssPointRecord::Reference{
                "1", sent.latitude, sent.longitude, sent.height - (receiver == TellsMark ? sentHeight : 0), "RTCM3"};
        }
        raw.WriteGnssStatistics(makePoint(name, 0, 0, 0), shown(2), record);
        last = record;
    }
    /// Returns how far the last measurement is from the target when the rover itself moves it along with its base.
    double missOfRover()
    {
        GnssBases bases = replay(ReplayMode::RestoreState).bases;
        const GeodeticPosition there{PositionConverted, last.latitude, last.longitude, last.height, {}};
        return metresBetween(target, shifted(there, bases.shiftOf({bases.findBase(receivedBasePosition(last))})));
    }
    /// Returns the distance in metres between the point's position and `truth`.
    double miss(const QString &name, const GeodeticPosition &truth = target)
    {
        const auto position = replay(ReplayMode::RestoreState).positions.value(name);
        return metresBetween(truth,
            {PositionConverted, position.latitude, position.longitude, state.units.toMetres(position.height), {}});
    }

    Receiver receiver;
    GeodeticPosition antenna, sent;
    double sentHeight = 1.5; // of the antenna, as the base was told
    GnssPointRecord last;
};

} // namespace

TEST(GnssBases, WhatWasMeasuredGoesAlongWithItsBase)
{
    constexpr double exact = 0.0015; // metres: records round heights, also that of the base in the statistics
    for (const int unit : {int(unit::Metre), int(unit::UsFoot), int(unit::FootInches)}) {
        for (const Crew::Receiver receiver : {Crew::TellsBase, Crew::TellsMark, Crew::TellsVector}) {
            SCOPED_TRACE(QString("unit %1, receiver %2").arg(unit).arg(receiver).toStdString());
            Crew crew(unit, receiver);
            crew.setUp(mark);
            const GeodeticPosition average = shifted(mark, errorOfAverage);
            crew.recordBase(average, 1.5, {BaseNote::NewSetup, true});
            crew.raw.WriteGnssPoint(makePoint("BM", 0, 0, 0));
            crew.measure("day1");
            EXPECT_NEAR(crew.miss("day1"), std::hypot(4, 3, 5), exact);

            // Another base, whose error is its own.
            crew.setUp(nextMark);
            crew.recordBase(shifted(nextMark, errorOfSecond), 1.5, {BaseNote::NewSetup, true});
            crew.measure("next");

            // The first mark gets its known place, with a wrong height of the antenna; then that is corrected.
            crew.setUp(mark);
            const BaseReference first{0, average.latitude, average.longitude};
            crew.recordBase(mark, 1.8, {BaseNote::SameMark, false, first});
            crew.measure("day2");
            EXPECT_LT(crew.miss("day1"), exact);
            EXPECT_LT(crew.miss("BM", mark), exact);
            EXPECT_NEAR(crew.miss("day2"), 0.3, exact);
            crew.recordBase(mark, 1.5, {BaseNote::SameBase, false, {2, mark.latitude, mark.longitude}}, false);
            EXPECT_LT(crew.miss("day2"), exact);
            EXPECT_LT(crew.miss("day1"), exact) << "its antenna stood as it was measured";
            crew.measure("late"); // the base was not restarted, and still sends its old position
            EXPECT_LT(crew.miss("late"), exact);
            EXPECT_LT(crew.missOfRover(), exact);
            EXPECT_NEAR(crew.miss("next"), std::hypot(2, 6, 1), exact) << "nobody knows better";

            EXPECT_EQ(crew.replay(ReplayMode::RestoreState).bases.setups(), (std::vector{0, 1, 3}));
        }
    }
}

TEST(GnssBases, ABaseSendsTheHeightWithWhichItWasStarted)
{
    for (const Crew::Receiver receiver : {Crew::TellsBase, Crew::TellsMark, Crew::TellsVector}) {
        Crew crew(unit::Metre, receiver);
        crew.setUp(mark);
        crew.recordBase(mark, 1.8, {});
        crew.recordBase(mark, 1.5, {BaseNote::SameBase, false, {0, mark.latitude, mark.longitude}}, false);
        crew.measure("T1");
        EXPECT_LT(crew.miss("T1"), 0.0015) << receiver;
    }
}

TEST(GnssBases, APointBesideThePoleKnowsItsBase)
{
    Crew crew(unit::Metre, Crew::TellsBase);
    crew.setUp(mark);
    crew.recordBase(mark, 1.5, {});
    crew.measure("TREE", GnssPointRecord::Offset{90, 90, 1.5});
    const ReplayResult replayed = crew.replay(ReplayMode::RestoreState);
    EXPECT_FALSE(replayed.positions.contains("TREE")) << "only a coordinate system would tell where it is";
    EXPECT_EQ(replayed.basesOfOffsets.value("TREE").baseRecord, 0);
}

TEST(GnssBases, AWrongHeightUnderAnAverageMovesItsMark)
{
    Crew crew(unit::Metre, Crew::TellsBase);
    crew.setUp(mark);
    const GeodeticPosition found = shifted(raised(mark, 1.5), errorOfAverage); // the averaged position of the antenna
    crew.recordBase(raised(found, -1.9), 1.9, {BaseNote::NewSetup, true});
    crew.raw.WriteGnssPoint(makePoint("BM", 0, 0, 0));
    crew.measure("T1");
    const double before = crew.miss("T1");
    crew.recordBase(raised(found, -1.5), 1.5, {BaseNote::SameBase, true, {0, found.latitude, found.longitude}});
    EXPECT_NEAR(crew.miss("T1"), before, 0.001);
    EXPECT_LT(crew.miss("BM", raised(found, -1.5)), 0.001);
}

TEST(GnssBases, OfOthersStayWhereTheyAre)
{
    Crew crew(unit::Metre, Crew::TellsBase);
    crew.setUp(mark);
    crew.recordBase(mark, 1.5, {});
    crew.antenna = crew.sent = raised(nextMark, 20); // the base of a network
    crew.measure("T1");
    const BaseReference first{0, mark.latitude, mark.longitude};
    crew.recordBase(shifted(mark, errorOfAverage), 1.5, {BaseNote::SameBase, false, first}, false);
    EXPECT_LT(crew.miss("T1"), 0.001);
}

TEST(GnssBases, MayStandOnAPointNamedZero)
{
    Job job;
    for (const char *point : {"0", "", "7"}) {
        RecordedBase{.mark = mark, .antennaHeight = 1.5, .measuredHeight = 1.5, .point = point}.write(job.raw);
        const GnssBases bases = job.replay(ReplayMode::RestoreState).bases;
        EXPECT_EQ(bases[bases.last()].point, point);
    }
}

TEST(GnssBases, APairKeepsItsBaseInAnotherSystem)
{
    Crew crew(unit::Metre, Crew::TellsBase);
    crew.setUp(mark);
    crew.recordBase(mark, 1.5, {});
    crew.measure("T1");
    structPntPairs pair = newPair("C");
    pair.sourceNorth = pair.sourceEast = pair.sourceElevation = 1;
    crew.raw.WriteControlPoint(pair);
    crew.raw.WriteReferencePoint(pair);
    crew.setUp(nextMark);
    crew.recordBase(nextMark, 1.5, {});
    pair.sourceNorth = 2;
    crew.raw.WriteReferencePoint(pair); // as after a change of the coordinate system
    EXPECT_EQ(crew.replay(ReplayMode::RestoreState).basesOfPairs["C"].baseRecord, 0);
}

TEST(GnssBases, ALaterPassRemembersNoAntennaOfTheOneBefore)
{
    Crew crew(unit::Metre, Crew::TellsBase);
    crew.setUp(mark);
    crew.sent = crew.antenna;
    crew.raw.WriteBasePosition(std::nullopt, mark.latitude, mark.longitude, mark.height); // without its antenna
    crew.measure("T1");
    crew.recordBase(mark, 1.9, {BaseNote::SameBase, false, {0, mark.latitude, mark.longitude}});
    crew.raw.WriteStorePoint(makePoint("9", 1, 2, 3));
    crew.raw.WriteAddPoint(makePoint("9", 2, 2, 3)); // makes a second pass necessary
    const double once = crew.replay(ReplayMode::RestoreState).positions["T1"].height,
                 twice = crew.replay(ReplayMode::RecomputeAll).positions["T1"].height;
    EXPECT_NEAR(once, target.height + 1.9, 0.001);
    EXPECT_EQ(once, twice);
}
