// Plays a working week in the whole program. week/README.md describes the week and the structure of the test.
#include "week/days.h"
#include "week/deliveries.h"
#include "week/field.h"
#include "week/office.h"

#include <QApplication>
#include <QDir>

using namespace week;

namespace {

struct Shift {
    const char *name;
    void (*work)(Crew &);
};
const Shift shifts[] = {{"Monday morning", mondayMorning}, {"Monday afternoon", mondayAfternoon},
    {"Tuesday morning", tuesdayMorning}, {"Tuesday afternoon", tuesdayAfternoon},
    {"Wednesday morning", wednesdayMorning}, {"Wednesday afternoon", wednesdayAfternoon},
    {"Thursday morning", thursdayMorning}, {"Thursday afternoon", thursdayAfternoon}, {"Friday morning", fridayMorning},
    {"Friday afternoon", fridayAfternoon}, {"Saturday", saturday}};

const Shift secondWeek[] = {{"house", houseDay}, {"resection", resectionDay}, {"renaming", renamingDay},
    {"other handheld", otherHandheldDay}, {"lost table", lostTable}};

/// Works a shift, and checks that the table then has the true points and no others. Each morning ends with the program
/// killed.
void workShift(Field &field, const QString &name)
{
    SCOPED_TRACE(name.toStdString());
    ASSERT_EQ(field.runShift(name), name.endsWith("morning") ? Field::Killed : Field::WentHome);
    expectTruePoints(field.site(), field.fieldNotes());
}

class Week : public testing::TestWithParam<ProjectKind> { };

INSTANTIATE_TEST_SUITE_P(Program, Week,
    testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings), [](const auto &row) {
        return row.param == ProjectKind::Plain ? "Plain" : row.param == ProjectKind::Awkward ? "Awkward" : "Bearings";
    });

TEST_P(Week, EveryPointIsTrueAndEveryExportAgrees)
{
    QTemporaryDir home;
    home.setAutoRemove(!qEnvironmentVariableIsSet("QUILLMARK_KEEP"));
    const Site site(GetParam(), home.path());
    if (!home.autoRemove())
        qInfo("The project stays in %s", qPrintable(site.projectFolder()));
    writeOfficeFiles(site);
    Field field(site);
    for (const auto &shift : std::span(shifts).first(std::size(shifts) - 1)) {
        workShift(field, shift.name);
        ASSERT_FALSE(HasFailure());
    }
    expectExportsAgree(site);
    removeExports(site);

    const PointTable friday = readPointTable(site);
    ASSERT_TRUE(QFile::remove(site.projectFile(".dbf")));
    ASSERT_NO_FATAL_FAILURE(workShift(field, "Saturday"));
    expectSameTable(friday, readPointTable(site));
    expectExportsAgree(site);
}

/// Deletes everything that the program has written, except the project.
void changeHandheld(const QString &home)
{
    for (const QFileInfo &entry : QDir(home).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
        if (entry.isFile())
            EXPECT_TRUE(QFile::remove(entry.filePath()));
        else if (entry.fileName() != "Office" && entry.fileName() != "Projects")
            EXPECT_TRUE(QDir(entry.filePath()).removeRecursively());
}

TEST(SecondWeek, ChangesReachAllThatRestsOnThem)
{
    QTemporaryDir home;
    const Site site(ProjectKind::Awkward, home.path());
    writeOfficeFiles(site);
    Field field(site);
    const std::span days(secondWeek);
    for (const auto &day : days.first(3))
        ASSERT_NO_FATAL_FAILURE(workShift(field, day.name));
    expectPointsGoOut(site);

    changeHandheld(home.path());
    ASSERT_NO_FATAL_FAILURE(workShift(field, days[3].name));
    const PointTable before = readPointTable(site);
    ASSERT_TRUE(QFile::remove(site.projectFile(".dbf")));
    ASSERT_NO_FATAL_FAILURE(workShift(field, days[4].name));
    expectSameTable(before, readPointTable(site));
}

} // namespace

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    QApplication app(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    const auto orders = Orders::fromArguments(app.arguments());
    if (!orders)
        return RUN_ALL_TESTS();
    Crew crew(*orders);
    for (const auto &week : {std::span<const Shift>(shifts), std::span<const Shift>(secondWeek)})
        for (const auto &shift : week)
            if (orders->shift == shift.name)
                shift.work(crew);
    EXPECT_TRUE(crew.program.run());
    return testing::UnitTest::GetInstance()->Failed();
}
