// A base whose place or height was given wrongly: what rovers have measured from it follows once that is corrected.
#include "gnss/base/tests/basecrew.h"

TEST(BaseCourse, ItsMeasurementsFollowTheHeightOfItsAntenna)
{
    Crew crew;
    crew.setPole(2.345); // the crew has entered 2 m
    crew.type("1", crew.onGrid(crew.mark));
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = crew.mark, .origin = BasePlace::OnGrid, .point = "1"}));
    crew.start();
    crew.expectMisfit(-0.345);
    crew.measure("A", crew.at(100, 50, 2));
    EXPECT_GT(std::abs(crew.points.pointRecord("A")->z - crew.onGrid(crew.truth["A"]).z), 0.3);
    crew.setHeight(2.345);
    EXPECT_EQ(crew.answers.log, QStringList("corrected"));
    crew.expectTruth("corrected");
    crew.measure("B", crew.at(-100, 50, 2)); // the receiver still sends the old place
    crew.expectTruth("measured before the base was started again");
    EXPECT_TRUE(crew.base->check().isOutdated());
    crew.start();
    crew.expectMisfit(0);
    crew.measure("C", crew.at(-10, 50, 2));
    crew.expectTruth("started again");
}

TEST(BaseCourse, ItsMeasurementsFollowItsPoint)
{
    Crew crew;
    const PntXYZ right = crew.onGrid(crew.mark), wrong{right.x + 1, right.y - 2, right.z + 0.5};
    crew.type("1", wrong);
    crew.connect();
    const GeodeticPosition given = crew.at(1, -2, 0.5);
    ASSERT_TRUE(crew.base->setUp({.mark = given, .origin = BasePlace::OnGrid, .point = "1"}));
    crew.start();
    crew.measure("A", crew.at(100, 50, 2));
    Pnt corrected(right);
    corrected.name = "1";
    ASSERT_FALSE(crew.project.correctPlaces({corrected}));
    EXPECT_TRUE(crew.project.recomputed().moved.contains("A"));
    crew.expectTruth("corrected");
    EXPECT_TRUE(crew.base->check().isOutdated());
    crew.measure("B", crew.at(-100, 50, 2));
    crew.expectTruth("measured since");
}

TEST(BaseCourse, WhoseReceiverIsFarAwayIsNotSetUp)
{
    Crew crew;
    crew.connect();
    ASSERT_TRUE(crew.run(g2tasks::measureOwnPosition()));
    EXPECT_FALSE(crew.base->setUp({.mark = crew.at(2000, 0, 0), .origin = BasePlace::Known}));
    EXPECT_EQ(crew.answers.log, QStringList("too far"));
    EXPECT_TRUE(crew.base->lacksPlace());
}

TEST(BaseCourse, IsKnownToTheNextRunOfTheProgram)
{
    Crew crew;
    crew.startOnPoint();
    crew.restart();
    crew.expectPhase(BaseCourse::OutOfReach);
    crew.connect();
    crew.expectPhase(BaseCourse::Sending);
    ASSERT_NE(crew.base->place(), nullptr);
    EXPECT_EQ(crew.base->place()->point, "1");
}
