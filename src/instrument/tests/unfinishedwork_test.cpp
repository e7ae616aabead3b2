#include "instrument/instruments.h"
#include "instrument/unfinishedwork.h"
#include "instrument/unsavedwork.h"
#include "project/tests/projectfixture.h"
#include "support/fakeinstrument.h"
#include "support/lostmedium.h"

#include <QCoreApplication>
#include <QTest>

namespace {

struct Method : MeasureTool {
    QString caption() const override { return {}; }
    Want want() const override { return {}; }
    bool take(const Reading &) override { return true; }
    void leave() override { shots = 0; }
    QString unstored() const override { return shots ? QString::number(shots) : QString(); }
    void exchange(UnsavedWork &work) override { work.field("shots", shots); }
    int shots = 0;
};

/// A run of the program. If it is destroyed without closing the project, it was interrupted by a power failure.
struct ProgramRun {
    explicit ProgramRun(Office &office) : project(office.settings, office.settingsFile(), office.surveyor)
    {
        instruments.addTool(MeasureMode::AngleOffset, method);
        instruments.setCurrent(&station);
        const QString folder = office.folderOfProject();
        EXPECT_TRUE(QDir(folder).exists() ? project.OnOpenDocument(folder) : project.CreateProject(folder));
    }
    void measure()
    {
        instruments.SetMeasureMode(MeasureMode::AngleOffset);
        method.shots = 2;
        letKeep();
    }
    void letKeep()
    {
        emit instruments.changed();
        QCoreApplication::processEvents();
    }
    /// Returns the number of shots with which the surveyor continues.
    int found()
    {
        letKeep(); // must not overwrite the file before it was restored
        work.restore();
        QCoreApplication::processEvents();
        return method.shots;
    }

    CQuillmarkDoc project;
    FakeInstrument station{InstrumentKind::TotalStation};
    Method method;
    Instruments instruments;
    UnfinishedWork work{project, instruments};
};

TEST(UnfinishedWork, OutlastsTheProgramUntilTheSurveyorGivesItUp)
{
    Office office;
    ProgramRun(office).measure();
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(ProgramRun(office).found(), 2) << "cut off again";
    {
        ProgramRun run(office);
        EXPECT_EQ(run.found(), 2);
        EXPECT_TRUE(run.instruments.LeaveMode());
        run.letKeep();
    }
    EXPECT_EQ(ProgramRun(office).found(), 0);
}

TEST(UnfinishedWork, OfAProjectOnAnotherCardStays)
{
    Office office;
    const QString place = office.folderOfProject(), other = place + "-other";
    ProgramRun(office).measure();
    ASSERT_TRUE(QDir().rename(place, other));
    {
        ProgramRun run(office);
        run.project.rawFile().WriteComment("another day");
        invalidateOpenFiles(place);
        ASSERT_TRUE(QDir().rename(place, place + "-out") && QDir().rename(other, place));
        run.method.shots = 1;
        run.letKeep();
        run.project.OnCloseDocument();
    }
    EXPECT_EQ(ProgramRun(office).found(), 2);
}

TEST(UnfinishedWork, IsWrittenOnceTheCardIsBack)
{
    Office office;
    const QString place = office.folderOfProject();
    {
        ProgramRun run(office);
        int noticeCount = 0;
        QObject::connect(&run.instruments, &Instruments::failed, &run.work, [&noticeCount] { ++noticeCount; });
        invalidateOpenFiles(place);
        ASSERT_TRUE(QDir().rename(place, place + "-out"));
        run.measure();
        run.letKeep();
        EXPECT_EQ(noticeCount, 1);
        ASSERT_TRUE(QDir().rename(place + "-out", place));
        EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(run.project.MakeProjectPath("_measuring.json")); }))
            << "nothing happens until the power fails";
    }
    EXPECT_EQ(ProgramRun(office).found(), 2);
}

TEST(UnfinishedWork, EndsWithTheProject)
{
    Office office;
    {
        ProgramRun run(office);
        run.measure();
        run.project.OnCloseDocument(); // the surveyor has agreed to lose the shots
    }
    EXPECT_EQ(ProgramRun(office).found(), 0);
}

} // namespace
