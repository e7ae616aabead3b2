#include "survey/control/prismcorrection.h"

#include "corrections/recordline.h"
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/notes/sightnote.h"
#include "job/replay/rawreplay.h"

#include <gtest/gtest.h>

// The backsight's prism is another one, the tape has no constant, and the next day begins without the prism.
TEST(PrismCorrection, ReachesAllDistancesThatWereMeasuredToThePrism)
{
    const QString sight = "AR0.00000,ZE90.00000,SD50.0000";
    const QStringList lines{"BR,OP1,BP2," + sight, "--Prism,Mini", "SS,OP1,FP3," + sight + ",--",
        "RS,PN4,CR0.00000,ZE90.00000,SD50.0000", "--Distance entered by hand", "LS,HI1.500,HR1.600",
        "SS,OP1,FP5," + sight + ",--", "SK,OP1,FP6," + sight + ",--", "SS,OP1,FP7,AR0.00000,ZE90.00000,SD0.0000,--",
        "--Prism,", "SS,OP1,FP8," + sight + ",--", "--Prism,Mini 2", "SS,OP1,FP9," + sight + ",--",
        "--Checked,PN4,N 1.0000,E 2.0000,EL3.0000," + sight};
    std::map<qsizetype, QString> expected;
    for (const qsizetype line : {2, 3, 7})
        expected.emplace(line, QString(lines[line]).replace("50.0000", "50.0175"));
    EXPECT_EQ(correctionOfPrism(lines, "Mini", 0.0175, JobState()).given, expected);
    // Another one was chosen: from a point on, but for what was taped.
    const std::vector<qsizetype> shots{2, 6, 10};
    expected = {
        {2, QString(lines[2]).replace("50.0000", "49.9825")}, {10, QString(lines[10]).replace("50.0000", "49.9825")}};
    EXPECT_EQ(correctionOfPrism(lines, shots, -0.0175, JobState()).given, expected);
    expected = {};
    for (const qsizetype line : {12, 13}) // the check of a known point behind it
        expected.emplace(line, QString(lines[line]).replace("50.0000", "49.9825"));
    EXPECT_EQ(correctionOfPrism(lines, std::vector<qsizetype>{12}, -0.0175, JobState()).given, expected);
}

// The office computes the point again from its rounds. Those to the backsight went to another prism.
TEST(PrismCorrection, ReachesTheRoundsOfThePoint)
{
    const QString sight = "AR0.00000,ZE90.00000,SD50.0000";
    const QStringList lines{"RB,OP1,BP2," + sight + ",HR1.600,--", "RF,OP1,FP3," + sight + ",HR1.600,--",
        "--Edited, was: RF", "RF,OP1,FP3," + sight + ",HR1.600,--", "--Corner", "SS,OP1,FP3," + sight + ",--",
        "RF,OP1,FP4," + sight + ",HR1.600,--", "SS,OP1,FP4," + sight + ",--"};
    std::map<qsizetype, QString> expected;
    for (const qsizetype line : {1, 3, 5})
        expected.emplace(line, QString(lines[line]).replace("50.0000", "50.0175"));
    EXPECT_EQ(correctionOfPrism(lines, std::vector<qsizetype>{5}, 0.0175, JobState()).given, expected);
}

TEST(PrismCorrection, ASetupToldAgainKeepsThePrismOfItsSight)
{
    const QString backsight = "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000",
                  shot = "SS,OP1,FP3,AR0.00000,ZE90.00000,SD50.0000,--";
    const QStringList lines{"--Prism,Round", backsight, "--Prism,Mini", shot, "--Former,L1.raw", backsight};
    const auto corrected = [&lines](const QString &prism) {
        std::vector<qsizetype> found;
        for (const auto &[line, record] : correctionOfPrism(lines, prism, 0.0175, JobState()).given)
            found.push_back(line);
        return found;
    };
    EXPECT_EQ(corrected("Mini"), std::vector<qsizetype>{3});
    EXPECT_EQ(corrected("Round"), (std::vector<qsizetype>{1, 5}));
}

// A pole keeps its height when another prism is put on it, and the backsight has one of its own.
TEST(PrismCorrection, EndsWhereAnotherPrismWasChosen)
{
    const QString shot = "SS,OP1,FP3,AR0.00000,ZE90.00000,SD50.0000,--", fixed = "--Target: Fixed constant 17.5mm",
                  round = "--Target: Round constant 0.0mm";
    const QStringList lines{fixed, "RS,PN1,CR0.00000,ZE90.00000,SD50.0000", round,
        "RS,PN2,CR0.00000,ZE90.00000,SD50.0000", shot, fixed, "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000", round, shot,
        "--Target: 360 constant 23.1mm", shot, "--Prism,Mini", shot, "--Prism,", shot, round, shot};
    const ChosenPrisms prisms(lines);
    std::vector<int> choices;
    for (const qsizetype line : {3, 4, 8, 10, 12, 14, 16})
        choices.push_back(prisms.choiceOf(line));
    EXPECT_EQ(choices, (std::vector{0, 1, 1, 2, 3, 4, 5}));
    EXPECT_TRUE(prisms.isAlike(3, 4));
    EXPECT_FALSE(prisms.isAlike(1, 4));
}

// Measured 17.5 mm short from K1, with the walls' ends at full metres. A corner does not move along its own sight.
TEST(PrismCorrection, FindsACornerAgainFromItsLongerSights)
{
    const QString a1 = "--HI1.500,HR1.600,AR37.52299,ZE89.35415,SD42.4100,--Pnt 1 of Line",
                  a2 = "--HI1.500,HR1.600,AR51.54404,ZE89.42188,SD58.2928,--Pnt 2 of Line",
                  station = "OC,OPK1,N 1000.0000,E 2000.0000,EL100.0000,--";
    const struct {
        const char *name;
        QStringList comments;
        QString sight, point;
        double north, east;
    } rows[] = {
        {"distances",
            {"--Line and distance offset", a1, a2, "--Along the line, to the right: 23.0000",
                "--Behind the line: 0.0000", "--Above the line: 0.0000"},
            "AR53.2152959,ZE89.4304007,SD60.8874", "N 1029.9915,E 2052.9876", 1030, 2053},
        {"two lines",
            {"--Two-line intersection", a2, "--HI1.500,HR1.600,AR47.07159,ZE89.43157,SD61.5949,--Pnt 2 of Line 1",
                "--HI1.500,HR1.600,AR28.24456,ZE89.40011,SD51.5973,--Pnt 1 of Line 2",
                "--HI1.500,HR1.600,AR39.12259,ZE89.43027,SD60.8109,--Pnt 2 of Line 2"},
            "AR42.5040546,ZE89.4412401,SD65.2826", "N 1041.9889,E 2049.9866", 1042, 2050},
        {"foot",
            {"--Perpendicular point on a line", a1, a2,
                "--HI1.500,HR1.600,AR56.18358,ZE89.36564,SD44.7049,--Third point"},
            "AR46.0010720,ZE89.3922369,SD49.9807", "N 1029.9893,E 2039.9827", 1030, 2040},
        {"foot of a known point",
            {"--Perpendicular point on a line", a1, a2, "--SP,PNq5,N 1020.0000,E 2040.0000,EL100.2000,--Third point"},
            "AR46.0049368,ZE89.3922678,SD49.9932", "N 1029.9893,E 2039.9983", 1030, 2040},
        {"sight",
            {"--Line and angle offset", a1, a2, "--HI1.500,HR1.600,AR48.35172,ZE89.40380,--Angle Offset",
                "LS,HI1.5,HR1.6"},
            "AR48.3517200,ZE89.4038055,SD53.2372", "N 1029.9900,E 2043.9853", 1030, 2044},
    };
    const JobState job;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        QStringList lines = QStringList(station) + row.comments;
        const qsizetype sight = lines.size(), point = sight + 1;
        lines << "--SI,PNP," + row.sight << "SP,PNP," + row.point + ",EL100.1999,--";
        EXPECT_EQ(ChosenPrisms(lines).choiceOf(point), 1);
        const auto correctBy = [&](double by) {
            const PrismCorrection correction = correctionOfPrism(lines, std::vector{point}, by, job);
            EXPECT_EQ(correction.left, QStringList());
            for (const auto &[line, record] : correction.given)
                lines[line] = record;
            const auto note = SightNote::read(lines[sight].toUtf8()).value();
            const double azimuth
                = degToRad(recordedAngle(7.07301, job.units) + recordedAngle(note.shot.horizontal, job.units)),
                across = note.shot.slope * std::sin(degToRad(recordedAngle(note.shot.zenith, job.units)));
            return std::pair(1000 + across * std::cos(azimuth), 2000 + across * std::sin(azimuth));
        };
        const auto [north, east] = correctBy(0.0175);
        EXPECT_NEAR(north, row.north, 0.0003);
        EXPECT_NEAR(east, row.east, 0.0003);
        correctBy(-0.0175); // it was right
        EXPECT_NEAR(numberIn(lines[sight], 4), numberIn("--SI,PNP," + row.sight, 4), 0.0002);
        // With sights at several heights it follows none, and goes along with the shot before it.
        QStringList alone = QStringList("SS,OPK1,FPA1,AR37.52299,ZE89.35415,SD42.4100,--") + lines;
        alone.removeAt(sight + 1);
        EXPECT_EQ(correctionOfPrism(alone, std::vector<qsizetype>{0}, 0.0175, job).left, QStringList("P"));
        // Nobody knows any more how it was found.
        lines[1] = "--Corner";
        const PrismCorrection unknown = correctionOfPrism(lines, std::vector{point}, 0.0175, job);
        EXPECT_TRUE(unknown.given.empty());
        EXPECT_EQ(unknown.left, QStringList("P"));
    }
}

// Measured 17.5 mm short to the corner and along its wall, which runs to the east. The station is at 4990, 5010.
TEST(PrismCorrection, FindsAStationAgainFromItsCorner)
{
    const QString origin = "AR315.00000,ZE90.00000,SD14.1246", baseline = "AR63.26058,ZE90.00000,SD22.3432",
                  station = "SP,PN1,N 4990.0109,E 5009.9861,EL100.0000,--";
    const QStringList sights{
        "--HI1.500,HR1.500," + origin + ",--Pnt for Origin", "--HI1.500,HR1.500," + baseline + ",--Pnt on Baseline"};
    const auto setUp = [&origin](const QString &backsight) {
        return QStringList{"LS,HI1.500,HR1.500", "OC,OP1,N 4990.0109,E 5009.9861,EL100.0000,--",
            "BK,OP1,BP" + backsight + ",BS315.00313,BC315.00000", "BR,OP1,BP" + backsight + ',' + origin,
            "SS,OP1,FPA,AR315.00000,ZE90.00000,SD10.0000,--"};
    };
    const struct {
        const char *what;
        QStringList lines;
        bool isByAzimuth;
    } rows[] = {
        {"a room",
            QStringList{station, "--Occupy room", "--N 5000.0000,E 5000.0000,EL100.0000,--Origin Pnt"} + sights
                + setUp("0"),
            true},
        {"a line", QStringList{station, "SP,PN2,N 5000.0000,E 5000.0000,EL100.0000,--"} + sights + setUp("2"), false},
    };
    for (const auto &[what, lines, isByAzimuth] : rows) {
        SCOPED_TRACE(what);
        const qsizetype setup = lines.size() - 3;
        const auto found = ChosenPrisms(lines).sightsOfStation(lines, lines.size() - 1);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->toldAgain().size(), 3) << "both comments and the backsight";
        auto given = correctionOfPrism(lines, found->toldAgain(), 0.0175, JobState()).given;
        EXPECT_NEAR(numberIn(given[0], northField), 4990, 0.0002);
        EXPECT_NEAR(numberIn(given[0], eastField), 5010, 0.0002);
        EXPECT_EQ(given.contains(setup), isByAzimuth) << "else its direction is told by its points";
        if (isByAzimuth)
            EXPECT_NEAR(numberIn(given[setup], 3), 315, 0.0001);
    }
    QStringList moved = rows[0].lines;
    moved[0].replace("N 4990.0109", "N 4990.5000"); // by hand, since
    const auto correction
        = correctionOfPrism(moved, ChosenPrisms(moved).sightsOfStation(moved, 7)->toldAgain(), 0.0175, JobState());
    EXPECT_EQ(correction.left, QStringList("1"));
    EXPECT_FALSE(correction.given.contains(0));
}
