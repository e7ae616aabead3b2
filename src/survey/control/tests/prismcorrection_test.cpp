#include "survey/control/prismcorrection.h"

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
    EXPECT_EQ(correctionOfPrism(lines, "Mini", 0.0175).given, expected);
    // Another one was chosen: from a point on, but for what was taped.
    const std::vector<qsizetype> shots{2, 6, 10};
    expected = {
        {2, QString(lines[2]).replace("50.0000", "49.9825")}, {10, QString(lines[10]).replace("50.0000", "49.9825")}};
    EXPECT_EQ(correctionOfPrism(lines, shots, -0.0175).given, expected);
    expected = {};
    for (const qsizetype line : {12, 13}) // the check of a known point behind it
        expected.emplace(line, QString(lines[line]).replace("50.0000", "49.9825"));
    EXPECT_EQ(correctionOfPrism(lines, std::vector<qsizetype>{12}, -0.0175).given, expected);
}

TEST(PrismCorrection, ASetupToldAgainKeepsThePrismOfItsSight)
{
    const QString backsight = "BR,OP1,BP2,AR0.00000,ZE90.00000,SD100.0000",
                  shot = "SS,OP1,FP3,AR0.00000,ZE90.00000,SD50.0000,--";
    const QStringList lines{"--Prism,Round", backsight, "--Prism,Mini", shot, "--Former,L1.raw", backsight};
    const auto corrected = [&lines](const QString &prism) {
        std::vector<qsizetype> found;
        for (const auto &[line, record] : correctionOfPrism(lines, prism, 0.0175).given)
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
