#include "survey/control/prismcorrection.h"

#include <gtest/gtest.h>

// The backsight's prism is another one, the tape has no constant, and the next day begins without the prism.
TEST(PrismCorrection, ReachesAllDistancesThatWereMeasuredToThePrism)
{
    const QString sight = "AR0.00000,ZE90.00000,SD50.0000";
    const QStringList lines{"BR,OP1,BP2," + sight, "--Prism,Mini", "SS,OP1,FP3," + sight + ",--",
        "RS,PN4,CR0.00000,ZE90.00000,SD50.0000", "--Distance entered by hand", "LS,HI1.500,HR1.600",
        "SS,OP1,FP5," + sight + ",--", "SK,OP1,FP6," + sight + ",--", "SS,OP1,FP7,AR0.00000,ZE90.00000,SD0.0000,--",
        "--Prism,", "SS,OP1,FP8," + sight + ",--", "--Prism,Mini 2", "SS,OP1,FP9," + sight + ",--"};
    std::map<qsizetype, QString> expected;
    for (const qsizetype line : {2, 3, 7})
        expected.emplace(line, QString(lines[line]).replace("50.0000", "50.0175"));
    EXPECT_EQ(correctionOfPrism(lines, "Mini", 0.0175).given, expected);
}
