#include "corrections/setuprecord.h"
#include "job/tests/jobfixture.h"
#include "survey/control/setupcorrection.h"

namespace {

/// Two shots from a set-up and a repetition of it, as the records tell them.
QStringList records(const QString &heights, const QString &station, const QString &points, const QString &azimuth,
    const QString &circle)
{
    const QStringList setup{"LS,HI" + heights + ",HR1.600", "OC," + station + ",--",
        "BK," + points + ",BS" + azimuth + ",BC" + circle, "BR," + points + ",AR" + circle + ",ZE90.00000,SD100.0000"};
    const QString shot = "SS," + points.section(',', 0, 0) + ",FP%1,AR45.00000,ZE90.00000,SD10.0000,--";
    return QStringList{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0", "SP,PN1,N 1000.0000,E 2000.0000,EL100.0000,--",
               "SP,PN2,N 1100.0000,E 2000.0000,EL100.0000,--", "SP,PN4,N 1080.0000,E 2060.0000,EL102.0000,--"}
    + setup + QStringList(shot.arg("A")) + QStringList("--QM:SameSetup") + setup + QStringList(shot.arg("B"));
}

} // namespace

// The file becomes the one of a surveyor who was right from the start.
TEST(SetupCorrection, MakesTheLastSetupThatOfTheSameSight)
{
    const QString on1 = "OP1,N 1000.0000,E 2000.0000,EL100.0000", on4 = "OP4,N 1080.0000,E 2060.0000,EL102.0000";
    const QStringList right = records("1.500", on1, "OP1,BP2", "0.00000", "0.00000");
    Job job;
    for (const auto &[name, north, east] : {std::tuple("1", 1000, 2000), {"2", 1100, 2000}, {"4", 1080, 2060}})
        job.points.add(name, east, north, 100);
    SetupRecord setup;
    setup.orientation.setPoints(&job.points);
    setup.orientation.SetOccupiedPoint("1");
    setup.orientation.SetBacksightPoint("2");
    setup.orientation.backsightShot = {0, 90, 100, 1.6};
    setup.orientation.instrumentHeight = 1.5;
    const struct {
        const char *wrong;
        QStringList lines;
    } rows[] = {
        {"the station", records("1.500", on4, "OP4,BP2", "288.26058", "0.00000")},
        {"the backsight", records("1.500", on1, "OP1,BP4", "36.52116", "0.00000")},
        {"the circle", records("1.500", on1, "OP1,BP2", "0.00000", "10.00000")},
        {"the height, too", records("1.800", on4, "OP4,BP2", "288.26058", "0.00000")},
        {"nothing", right},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.wrong);
        const auto correction = correctionOf(
            job.raw, row.lines, {lineOfLastSetup(row.lines), COrientate(), setup}, job.state, true, nullptr);
        ASSERT_TRUE(correction);
        const QStringList now = correct(job.raw, row.lines, *correction, nullptr).change().after;
        EXPECT_EQ(now.join('\n').replace("1.5000", "1.500").toStdString(), right.join('\n').toStdString());
    }
    setup.orientation.SetOccupiedPoint("4");
    const QStringList unknown = QStringList(right).filter(QRegularExpression("^(?!SP,PN4)"));
    EXPECT_FALSE(
        correctionOf(job.raw, unknown, {lineOfLastSetup(unknown), COrientate(), setup}, job.state, true, nullptr))
        << "no record tells where it is";
}

// The instrument stood elsewhere in between, so only the sight to its backsight tells.
TEST(SetupCorrection, FindsAFormerSetupThatItsOwnSightContradicts)
{
    Job job;
    for (const auto &[name, north, east] : {std::tuple("1", 1000, 2000), {"2", 1100, 2000}, {"4", 1080, 2060}})
        job.points.add(name, east, north, 100);
    const auto setUp = [](const QString &height, const QString &points, const QString &length) {
        return QStringList{"LS,HI" + height + ",HR1.500", "BK," + points + ",BS0.00000,BC0.00000",
            "BR," + points + ",AR0.00000,ZE90.00000,SD" + length, "SS,OP1,FPA,AR45.00000,ZE90.00000,SD10.0000,--"};
    };
    const QStringList elsewhere = setUp("1.500", "OP4,BP2", "63.2456"), right = setUp("1.500", "OP1,BP2", "100.0000");
    SetupRecord now;
    now.orientation.setPoints(&job.points);
    now.orientation.SetOccupiedPoint("1");
    now.orientation.SetBacksightPoint("2");
    now.orientation.backsightShot = {0, 90, 100, 1.5};
    now.orientation.instrumentHeight = 1.5;
    const struct {
        const char *first;
        QStringList lines;
        bool isWrong;
    } rows[] = {
        {"another station", setUp("1.500", "OP4,BP2", "100.0000") + elsewhere, true},
        {"another backsight", setUp("1.620", "OP1,BP4", "100.0000") + elsewhere, true},
        {"another height", setUp("1.800", "OP1,BP2", "100.0000") + elsewhere, true},
        {"a backsight that was renamed since", setUp("1.500", "OP1,BPB", "100.0000") + QStringList("--QM:Rename,B,2"),
            false},
        {"a height by 1 cm", setUp("1.510", "OP1,BP2", "100.0000") + elsewhere, true},
        {"a mark that was missed by 4 cm", setUp("1.500", "OP1,BP2", "99.9600") + elsewhere, false},
        {"a sight that fits neither", setUp("1.500", "OP1,BP4", "80.0000") + elsewhere, false},
        {"right", right + elsewhere, false},
        {"a peg that was set anew since",
            setUp("1.800", "OP1,BP2", "100.0000") + QStringList{"--QM:Replace,PN1", "SS,OP4,FP1,AR0.00000"}, false},
        {"wrong, and right since", setUp("1.500", "OP4,BP2", "100.0000") + right + elsewhere, false},
    };
    for (const auto &row : rows) {
        const auto wrong = findWrongSetup(row.lines, now, job.state);
        EXPECT_EQ(wrong.has_value(), row.isWrong) << row.first;
        if (wrong)
            EXPECT_EQ(wrong->line, 1) << row.first;
    }
    now.orientation.instrumentHeight = 1.53; // another day, on its tripod
    const auto wrong = findWrongSetup(setUp("1.800", "OP1,BP2", "100.0000"), now, job.state);
    ASSERT_TRUE(wrong);
    EXPECT_NEAR(wrong->right.orientation.instrumentHeight, 1.5, 0.0011) << "by its own sight";

    // The backsight has got another elevation since, and another station is as far away.
    job.points.add("5", 2100, 1100, undefined);
    now.orientation.SetOccupiedPoint("5");
    EXPECT_FALSE(findWrongSetup(setUp("1.600", "OP1,BP2", "100.0000"), now, job.state));
    EXPECT_TRUE(findWrongSetup(setUp("1.600", "OP4,BP2", "100.0000"), now, job.state));
}

// The pole had one height, whatever was typed. Both sights are the same at once; another day the mark's elevation
// tells.
TEST(SetupCorrection, FindsAFormerSetupWithAnotherPoleUnderTheSamePrism)
{
    Job job;
    for (const auto &[name, north] : {std::pair("1", 1000), {"2", 1100}})
        job.points.add(name, 2000, north, 100);
    const auto setUp = [](const char *instrument, const char *pole, const char *zenith) {
        return QStringList{QString("LS,HI%1,HR%2").arg(instrument, pole), "BK,OP1,BP2,BS0.00000,BC0.00000",
            QString("BR,OP1,BP2,AR0.00000,ZE%1,SD100.0000").arg(zenith)};
    };
    SetupRecord now{.orientation = COrientate(&job.points)};
    now.orientation.SetOccupiedPoint("1");
    now.orientation.SetBacksightPoint("2");
    now.orientation.backsightShot = {0, 90, 100, 1.5};
    now.orientation.instrumentHeight = 1.5;
    const struct {
        const char *what;
        QStringList lines;
        bool isWrong;
    } rows[] = {
        {"by 2 cm, at once", setUp("1.500", "1.520", "90.00000"), true},
        {"by 30 cm, from another tripod", setUp("1.600", "1.800", "90.03260"), true},
        {"another pole, rightly", setUp("1.500", "1.800", "89.49410"), false},
        {"right since", setUp("1.500", "1.800", "90.00000") + setUp("1.500", "1.500", "90.00000"), false},
    };
    for (const auto &row : rows) {
        const auto wrong = findWrongSetup(row.lines, now, job.state);
        ASSERT_EQ(wrong.has_value(), row.isWrong) << row.what;
        if (wrong)
            EXPECT_EQ(wrong->targetHeight, 1.5) << row.what;
    }
    now.orientation.backsightShot.targetHeight = 1.53;
    const auto wrong = findWrongSetup(setUp("1.600", "1.800", "90.03260"), now, job.state);
    ASSERT_TRUE(wrong);
    EXPECT_NEAR(wrong->targetHeight, 1.5, 0.0011) << "another day, by its own sight";
}

// The same prism cannot stand in two directions. One at another distance may.
TEST(SetupCorrection, FindsAFormerSetupWithAnotherAzimuthToTheSamePrism)
{
    Job job;
    job.points.add("1", 2000, 1000, 100);
    const auto setUp = [](const char *station, const char *azimuth, const char *length) {
        const QString points = QStringLiteral(",OP%1,BP0,").arg(station);
        return QStringList{"LS,HI1.500,HR1.600", "BK" + points + "BS" + azimuth + ",BC0.00000",
            "BR" + points + "AR0.00000,ZE90.00000,SD" + length};
    };
    SetupRecord now{.orientation = COrientate(&job.points), .isByAzimuth = true};
    now.orientation.SetOccupiedPoint("1");
    now.orientation.backsightShot = {30, 90, 100, 1.7};
    now.orientation.instrumentHeight = 1.6;
    now.orientation.backsightAzimuth = 0;
    const struct {
        const char *what;
        QStringList lines;
        bool isWrong;
    } rows[] = {
        {"another azimuth", setUp("1", "10.00000", "100.0000") + setUp("4", "50.00000", "100.0000"), true},
        {"another prism", setUp("1", "10.00000", "90.0000"), false},
        {"right since", setUp("1", "10.00000", "100.0000") + setUp("1", "0.00000", "100.0000"), false},
    };
    for (const auto &row : rows) {
        const auto wrong = findWrongSetup(row.lines, now, job.state);
        ASSERT_EQ(wrong.has_value(), row.isWrong) << row.what;
        if (wrong)
            EXPECT_NEAR(wrong->before.backsightAzimuth, 10, 1e-9);
    }
}
