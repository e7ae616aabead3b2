// Tests projects on media that are full, removed or read-only.
#include "job/replay/rawreplay.h"
#include "project/basischange.h"
#include "project/editmark.h"
#include "project/projectdesign.h"
#include "silentsurveyor.h"
#include "support/lostmedium.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

PointToStore pointOf(int number)
{
    Pnt point(number, 2 * number, 3);
    point.name = QString::number(number);
    return {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround)};
}

/// While this object exists, files cannot grow beyond `size`, as on a full card.
class FullMedium {
public:
    explicit FullMedium(rlim_t size)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit{size, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullMedium() { setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before{};
};

struct Medium : testing::Test {
    // QUILLMARK_SMALL_DISK can name a folder on a small disk, for a test on a real one.
    QTemporaryDir folder{qEnvironmentVariable("QUILLMARK_SMALL_DISK", QDir::tempPath()) + "/medium-XXXXXX"};
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};

    int storeUntilFull()
    {
        int stored = 0;
        for (; stored < 100000; ++stored) {
            if (const auto failure = project.points().AddOrReplacePoint(pointOf(stored + 1))) {
                EXPECT_FALSE(failure->text.isEmpty());
                return stored;
            }
        }
        return stored;
    }
    /// Checks that the project, its table and its records agree on the points from 1 to `count`.
    void expectPoints(int count)
    {
        EXPECT_EQ(project.points().GetCount(), count);
        for (int i = 1; i <= count; ++i)
            EXPECT_TRUE(project.points().PointExists(QString::number(i))) << i;
        ReplayResult result;
        ASSERT_FALSE(project.rawFile().Replay(ReplayMode::RecomputeAll, result));
        EXPECT_EQ(result.points.size(), static_cast<std::size_t>(count));
        EXPECT_TRUE(result.damaged.empty());
    }
};

TEST_F(Medium, AFullCardRefusesThePointAndKeepsTheOthers)
{
    ASSERT_TRUE(project.CreateProject(place)) << qPrintable(surveyor.messages.join('\n'));
    int stored = 0;
    if (qEnvironmentVariableIsSet("QUILLMARK_SMALL_DISK")) {
        stored = storeUntilFull();
        expectPoints(stored);
    } else {
        const FullMedium full(40 * 1024); // the table reaches this first, since its records are longer
        stored = storeUntilFull();
        expectPoints(stored);
    }
    EXPECT_GT(stored, 10);
    EXPECT_TRUE(project.points().AddOrReplacePoint(
        {.record = pointOf(1).record, .origin = PointOrigin::typed(), .replace = false}));
    project.OnCloseDocument();
    surveyor.messages.clear();
    ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
    expectPoints(stored);
}

TEST_F(Medium, AFullCardForTheRecordsLeavesTheTableAlone)
{
    ASSERT_TRUE(project.CreateProject(place));
    project.rawFile().WriteComment(QString(900, 'x'));
    for (int i = 0; i < 60; ++i)
        project.rawFile().WriteComment(QString(900, 'x')); // makes the records longer than the table will be
    const int stored = [this] {
        const FullMedium full(static_cast<rlim_t>(QFileInfo(place + "/Site.raw").size() + 500));
        return storeUntilFull();
    }();
    EXPECT_GT(stored, 3);
    EXPECT_LT(stored, 20);
    expectPoints(stored);
    EXPECT_FALSE(project.points().AddOrReplacePoint(pointOf(stored + 1))) << "there is room again";
    expectPoints(stored + 1);
}

TEST_F(Medium, AStickThatIsPutBackGoesOnWhereItWas)
{
    ASSERT_TRUE(project.CreateProject(place));
    const auto store = [&](int number) { return project.points().AddOrReplacePoint(pointOf(number)); };
    const QString aside = folder.filePath("aside");
    const auto putBack = [&] {
        QDir().mkdir(place);
        for (const QString &name : QDir(aside).entryList(QDir::Files))
            EXPECT_TRUE(QFile::copy(aside + '/' + name, place + '/' + name));
    };
    for (int stored = 1; stored <= 9; stored += 3) {
        ASSERT_FALSE(store(stored));
        invalidateOpenFiles(place);
        ASSERT_TRUE(QDir().rename(place, aside));
        const auto lost = store(stored + 1);
        ASSERT_TRUE(lost);
        EXPECT_TRUE(lost->text.contains("back in")) << qPrintable(lost->text);
        EXPECT_TRUE(store(stored + 1));
        putBack();
        QDir(aside).removeRecursively();
        const auto found = store(stored + 1);
        ASSERT_FALSE(found) << qPrintable(found->text);
        ASSERT_FALSE(store(stored + 2));
        expectPoints(stored + 2);
    }
    project.OnCloseDocument();
    ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
    expectPoints(9);

    // Meanwhile, somebody else has changed the files on the stick.
    ASSERT_TRUE(QDir().rename(place, aside));
    putBack();
    QFile records(place + "/Site.raw");
    ASSERT_TRUE(records.open(QIODevice::Append) && records.write("--office\n") > 0);
    records.close();
    const auto changed = store(10);
    ASSERT_TRUE(changed);
    EXPECT_TRUE(changed->text.contains("Open the project again"));
    EXPECT_FALSE(project.rawFile().isInPlace());
    ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
    EXPECT_FALSE(store(10));
    expectPoints(10);
}

TEST_F(Medium, AProjectOfThatNameOnAnotherCardIsLeftAsItIs)
{
    const QString away = folder.filePath("away"), other = folder.filePath("other");
    const auto files = [this] {
        std::map<QString, QByteArray> all;
        for (const QFileInfo &each : QDir(place).entryInfoList(QDir::Files)) {
            QFile file(each.filePath());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            all[each.fileName()] = file.readAll();
        }
        return all;
    };
    for (const bool isOther : {true, false}) {
        ASSERT_TRUE(project.CreateProject(place));
        for (int i = 1; i <= 3; ++i) {
            PointToStore point = pointOf(i);
            point.record.x += isOther;
            ASSERT_FALSE(project.points().AddOrReplacePoint(point));
        }
        UnitChoice units = project.units();
        units.distanceDecimals = isOther ? 2 : 4;
        units.scaleFactor = isOther ? 0.9996 : 1;
        ASSERT_FALSE(project.changeBasis({.units = units}));
        ASSERT_FALSE(project.design().SaveDesign());
        if (isOther) {
            project.OnCloseDocument();
            ASSERT_TRUE(QDir().rename(place, other));
        }
    }
    invalidateOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, away) && QDir().rename(other, place));
    const auto before = files();
    EXPECT_TRUE(project.points().AddOrReplacePoint(pointOf(4)));
    EXPECT_TRUE(project.design().SaveDesign());
    EXPECT_TRUE(project.rawFile().BackupFile({"--edited"}));
    EXPECT_TRUE(project.rawFile().readRecords(
        [](qint64 line, QByteArrayView, bool) { ADD_FAILURE() << "reads line " << line << " of the other project"; }));
    EXPECT_TRUE(project.Replay(ReplayMode::RestoreState));
    EXPECT_EQ(project.units().scaleFactor, 1);
    EXPECT_FALSE(project.SaveProjectIni());
    project.setJobTexts({"crew"});
    surveyor.messages.clear();
    project.OnCloseDocument();
    EXPECT_TRUE(files() == before);
    ASSERT_TRUE(project.OnOpenDocument(place));
    EXPECT_TRUE(surveyor.messages.isEmpty()) << qPrintable(surveyor.messages.join('\n'));
    EXPECT_EQ(project.units().distanceDecimals, 2);
    expectPoints(3);
}

TEST_F(Medium, AnEditWithoutRoomLeavesNothingBehind)
{
    ASSERT_TRUE(project.CreateProject(place));
    ASSERT_FALSE(project.points().AddOrReplacePoint(pointOf(1)));
    const auto edit = [this] {
        return editMarked(project, [](CTDSRaw &raw) {
            QStringList lines;
            std::ignore = raw.readRecords([&](qint64, QByteArrayView line, bool) { lines << recordText(line); });
            return raw.BackupFile(lines << "--edited");
        });
    };
    const auto editWithoutRoom = [&] {
        const FullMedium full(rlim_t(project.rawFile().size())); // leaves room for the backup only
        return edit();
    };
    const QStringList before = QDir(place).entryList(QDir::Files);
    EXPECT_TRUE(editWithoutRoom());
    EXPECT_EQ(QDir(place).entryList(QDir::Files), before);
    EXPECT_FALSE(edit());
    EXPECT_TRUE(hasEditMark(project.place()));
    EXPECT_TRUE(editWithoutRoom());
    EXPECT_TRUE(hasEditMark(project.place())) << "the points still wait for the first edit";
}

/// Runs `part` as a user without permission to write everywhere, and returns its result.
int asOrdinaryUser(const std::function<int()> &part)
{
    const pid_t child = fork();
    if (child == 0) {
        if (getuid() == 0 && (setgid(65534) != 0 || setuid(65534) != 0))
            _exit(99);
        _exit(part());
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 98;
}

TEST_F(Medium, AReadOnlyProjectIsLeftAsItIs)
{
    ASSERT_TRUE(project.CreateProject(place));
    for (int i = 1; i <= 5; ++i)
        ASSERT_FALSE(project.points().AddOrReplacePoint(pointOf(i)));
    project.OnCloseDocument();
    const QStringList files = QDir(place).entryList(QDir::Files);
    chmod(qPrintable(folder.path()), 0777);
    chmod(qPrintable(folder.filePath("settings.ini")), 0666);
    chmod(qPrintable(place), 0555);
    for (const QString &file : files)
        chmod(qPrintable(place + '/' + file), 0444);
    surveyor.messages.clear();
    EXPECT_EQ(asOrdinaryUser([this] {
        return project.OnOpenDocument(place) ? 1 : surveyor.messages.size() == 1 ? 0 : 2;
    }),
        0);
    chmod(qPrintable(place), 0777);
    // The folder is writable, but the table is not.
    EXPECT_EQ(asOrdinaryUser([this] {
        return project.OnOpenDocument(place) ? 1 : surveyor.messages.size() == 1 ? 0 : 2;
    }),
        0);
    for (const QString &file : files)
        chmod(qPrintable(place + '/' + file), 0644);
    EXPECT_EQ(QDir(place).entryList(QDir::Files), files);
    ASSERT_TRUE(project.OnOpenDocument(place));
    expectPoints(5);
}

} // namespace
