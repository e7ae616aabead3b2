// Opens damaged and hostile project folders. Checks what the surveyor is told, and that no file is made worse.
#include "job/jobstate.h"
#include "program.h"
#include "project/ui/memorycheck.h"
#include "project/ui/projectprogress.h"
#include "shell/ui/subjects/projecttools.h"
#include "support/lostmedium.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

#include <QDir>
#include <QLabel>
#include <QTest>
#include <QTimer>

#include <sys/stat.h>

namespace {

constexpr int pointCount = 20;

QByteArray read(const QString &path)
{
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void write(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
}

struct Damage {
    const char *name;
    const char *file;
    std::function<void(const QString &path)> harm;
    const char *told;
    const char *keptAs = nullptr; // name under which the damaged file is kept if the surveyor agrees to the repair
    bool isAsked = false;
};

std::function<void(const QString &)> edit(void (*change)(QByteArray &))
{
    return [change](const QString &path) {
        QByteArray bytes = read(path);
        change(bytes);
        write(path, bytes);
    };
}

QString outsideOf(const QString &path) { return QFileInfo(path).path() + "/../precious.txt"; }

void makeLink(const QString &path)
{
    QFile::remove(path);
    EXPECT_TRUE(QFile::link(outsideOf(path), path));
}

void makePipe(const QString &path)
{
    QFile::remove(path);
    EXPECT_EQ(mkfifo(qPrintable(path), 0600), 0);
}

const auto emptied = edit([](QByteArray &bytes) { bytes.clear(); });
const auto removed = [](const QString &path) { QFile::remove(path); };

const Damage damages[] = {
    {"table cut short", "Site.dbf", edit([](QByteArray &b) { b.truncate(5000); }), "Site.dbf is damaged",
        "Site_damaged.dbf", true},
    {"sector of zeros", "Site.dbf", edit([](QByteArray &b) { b.replace(2048, 512, QByteArray(512, 0)); }),
        "Site.dbf is damaged", "Site_damaged.dbf", true},
    {"zeros in the last record", "Site.dbf",
        edit([](QByteArray &b) { b.replace(b.size() - 380, 380, QByteArray(380, 0)); }), "Site.dbf is damaged",
        "Site_damaged.dbf", true},
    {"lower count", "Site.dbf", edit([](QByteArray &b) { b[4] = 10; }), "Site.dbf is damaged", "Site_damaged.dbf",
        true},
    {"higher count", "Site.dbf", edit([](QByteArray &b) { b[5] = 1; }), "Site.dbf is damaged", "Site_damaged.dbf",
        true},
    {"letter in a number", "Site.dbf", edit([](QByteArray &b) { b.replace("5002.000000", "50x2.000000"); }),
        "Site.dbf is damaged", "Site_damaged.dbf", true},
    {"table lost", "Site.dbf", removed, "is missing", nullptr, true},
    {"code page lost", "Site.cpg", removed, "Site.cpg was missing"},
    {"figures cut short", "Site_figures.dbf", edit([](QByteArray &b) { b.chop(100); }), "Lines that can still be read",
        "Site_figures_damaged.dbf", true},
    {"figures lost", "Site_figures.dbf", removed, "lines with it"},
    {"system spoiled", "Site.raw", edit([](QByteArray &b) { b.replace("ZNUTM83-12", "Z#UTM83-12"); }),
        "Choose the project's coordinate system again"},
    {"record spoiled", "Site.raw", edit([](QByteArray &b) { b.replace("N 5002", "N 50x2"); }), "skipped: 1 (line"},
    {"records emptied", "Site.raw", emptied, "raw data file was empty"},
    {"settings emptied", "Site.ini", emptied, "settings file was empty"},
    {"two million decimals", "Site.ini", edit([](QByteArray &b) { b.replace("AnglePrec=", "AnglePrec=200000"); }),
        "units or decimals"},
    {"library without an end", "Site.ini",
        edit([](QByteArray &b) { b.replace("FEATURELIST=", "FEATURELIST=/proc/self/pagemap"); }), "too large"},
    {"design spoiled", "Site.xml", [](const QString &path) { write(path, "<LandXML><Alignm"); }, "without its design",
        "Site_damaged.xml"},
    {"settings are a link", "Site.ini", makeLink, "links or special files"},
    {"history is a link", "CogoCalcs.txt", makeLink, "links or special files"},
    {"code list is a pipe", "Site_automap.csv", makePipe, "links or special files"},
};

struct DamagedFolder : testing::Test {
    /// Creates a project, and copies its files as they are during work.
    DamagedFolder()
    {
        program.newProject("Site", ProjectKind::Awkward);
        program.addPoint("Tür", {1000, 5000, 10});
        for (int i = 1; i < pointCount; ++i)
            program.addPoint(QString::number(i), {1000.0 + i, 5000.0 + i, 10});
        program.addFigure({{"1", Straight}, {"2", Straight}, {"3", Straight}});
        project.rawFile().WriteCoordSys("UTM", "UTM83-11");
        project.rawFile().WriteCoordSys("UTM", "UTM83-12");
        project.rawFile().WriteVerticalAdjust({}, "Ellipsoidal");
        for (const QString &name : QDir(folder).entryList(QDir::Files))
            sound[name] = read(folder + name);
        // Another project, with other units, is open before the damaged one.
        program.newProject("Other");
    }

    void restore()
    {
        project.OnCloseDocument();
        QDir(folder).removeRecursively();
        QDir().mkdir(folder);
        for (const auto &[name, bytes] : sound)
            write(folder + name, bytes);
        write(outsideOf(folder + "x"), "precious");
    }

    /// Opens the project and gives this answer to every question. Returns all texts of the prompts.
    QString open(bool agrees)
    {
        QString told;
        QObject surveyor;
        const std::function<void()> answer = [&] {
            QTimer::singleShot(2, &surveyor, answer);
            CXGDialog *page = program.app.frame().pages().top();
            if (!page)
                return;
            const bool isPrompt = qobject_cast<CPrompt *>(page);
            for (const QLabel *label : isPrompt ? page->findChildren<QLabel *>() : QList<QLabel *>())
                told += label->text() + '\n';
            (isPrompt && !agrees && page->cancelButton()->isVisible() ? page->cancelButton() : page->okButton())
                ->click();
        };
        answer();
        OpenProject(program.bench(), folder);
        return told;
    }

    Program program;
    CQuillmarkDoc &project = program.bench().project;
    QString folder = program.projectFolder("Site") + '/';
    std::map<QString, QByteArray> sound;
};

TEST_F(DamagedFolder, IsToldAndNeverMadeWorse)
{
    restore();
    EXPECT_EQ(open(true).toStdString(), "") << "a sound copy opens without a word";
    for (const Damage &damage : damages) {
        SCOPED_TRACE(damage.name);
        restore();
        damage.harm(folder + damage.file);
        const QByteArray harmed = read(folder + damage.file);
        if (damage.isAsked) {
            EXPECT_TRUE(open(false).contains(damage.told));
            EXPECT_EQ(read(folder + damage.file), harmed);
        }
        const QString told = open(true);
        EXPECT_TRUE(told.contains(damage.told)) << qPrintable(told);
        ASSERT_TRUE(project.isOpen()) << qPrintable(told);
        EXPECT_EQ(project.points().GetCount(), pointCount);
        EXPECT_TRUE(project.points().PointExists("Tür"));
        EXPECT_EQ(project.points().pointRecord("2").value_or(Pnt()).y, 5002);
        EXPECT_EQ(project.job().units.GetDistanceUnits(), unit::UsFoot);
        EXPECT_NE(project.job().coordinateSystem, "UTM83-11");
        project.OnCloseDocument();
        if (damage.keptAs) {
            EXPECT_EQ(read(folder + damage.keptAs), harmed);
        }
        const bool harmsRecords = damage.file == QLatin1String("Site.raw");
        EXPECT_TRUE(read(folder + "Site.raw").startsWith(harmsRecords ? harmed : sound["Site.raw"]));
        EXPECT_FALSE(read(folder + "Site.raw").contains("DP,"));
        EXPECT_EQ(read(outsideOf(folder + "x")), "precious");
    }
}

TEST_F(DamagedFolder, ASlowOpeningShowsItsProgress)
{
    const ProjectProgress impatient(project, program.app.frame(), 0);
    int shown = 0;
    QObject watcher;
    QObject::connect(&project, &CQuillmarkDoc::progressed, &watcher,
        [&] { shown += program.app.frame().findChild<CProgressWnd *>() != nullptr; });
    open(true);
    EXPECT_GT(shown, 0);
    EXPECT_EQ(program.app.frame().findChild<CProgressWnd *>(), nullptr);
}

TEST(SignOfWork, IsNotForTheWorkThatComesAfterwards)
{
    Program program;
    Workbench &bench = program.bench();
    program.newProject("Site");
    constexpr int delayMs = 5;
    const ProjectProgress patient(bench.project, bench.frame, delayMs);
    bool isShown = true;
    const auto work = [&bench](int ms) {
        const Progress::Part part(bench.project.rawFile().progress());
        QTest::qSleep(ms);
    };
    work(2 * delayMs);
    const auto readOn = [&] {
        work(1);
        isShown = bench.frame.findChild<CProgressWnd *>() != nullptr;
    };
    QMetaObject::invokeMethod(&bench.frame, readOn, Qt::QueuedConnection);
    QCoreApplication::processEvents();
    EXPECT_FALSE(isShown);
}

TEST(LowMemory, IsToldAboveTheProgressAndTheProjectOpens)
{
    Program program;
    Workbench &bench = program.bench();
    program.newProject("Site");
    program.addPoint("1", {1000, 2000, 10});
    program.newProject("Other");
    const ProjectProgress impatient(bench.project, bench.frame, 0);
    bench.subjects.get<MemoryCheck>().freeBytes = [&] { return bench.frame.findChild<CProgressWnd *>() ? 0 : 1 << 30; };
    SurveyorHand &hand = program.hand;
    hand.tap("Menu").at("Menu").tap("Projects").at("Projects").row("Site").tap("Open");
    hand.at("Project files").tap("Start work").at("Memory is low").then([&] {
        const QWidget *underFinger = bench.frame.childAt(bench.frame.width() / 2, bench.frame.height() - 30);
        EXPECT_TRUE(bench.frame.pages().top()->isAncestorOf(underFinger));
    });
    hand.tap("Do not check again").tap("Continue").at("Instrument").then([&] {
        bench.frame.pages().top()->EndDialog(CXGDialog::Cancel);
    });
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.points.PointExists("1"));
}

TEST(AnotherCard, ShowsNothingOfItsProjectOfThatName)
{
    Program program;
    const QString place = program.projectFolder("Yard");
    for (const char *point : {"theirs", "ours"}) {
        program.newProject("Yard");
        program.addPoint(point, {1000, 2000, 10});
        if (point == QLatin1String("theirs")) {
            program.bench().project.OnCloseDocument();
            ASSERT_TRUE(QDir().rename(place, place + "-theirs"));
        }
    }
    invalidateOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, place + "-ours") && QDir().rename(place + "-theirs", place));
    SurveyorHand &hand = program.hand;
    hand.menu("Survey", "Raw data file").at("Raw data file").see("changed outside the program").tap("Continue");
    hand.until("an empty list", [&] {
        const auto *records = program.app.frame().pages().top()->findChild<GridView *>();
        return records && records->model()->rowCount() == 0;
    });
    hand.tap("Done").at("Menu").tap("Map").at({}).menu("Data", "Points").at("Points").row("2000.000").tap("Edit");
    hand.at("Edit point").tap("Add note").see("changed outside the program").tap("Continue").tap("Cancel");
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({}).menu("Import and export", "Shots as SDR33");
    hand.at("Shots as SDR33").tap("Save").see("changed outside the program").tap("Continue");
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(QFile::exists(place + "/Yard.sdr"));
}

TEST(ProjectChange, ANewProjectBeginsWhereAPowerCutHasStoppedIt)
{
    Program program;
    program.newProject("Site");
    program.bench().settings->program.showUnitSettings = true;
    SurveyorHand &hand = program.hand;
    const QString folder = program.projectFolder("Third"), settings = folder + "/Third.ini";
    QByteArray stored;
    hand.then([&] { EXPECT_FALSE(NewProject(program.bench(), folder)); });
    hand.at("Project files").then([&] { stored = read(settings); }).tap("Cancel").at({}).then([&] {
        ASSERT_TRUE(QDir().mkpath(folder)); // as the next start finds it
        write(settings, stored);
    });
    hand.then([&] { EXPECT_TRUE(OpenProject(program.bench(), folder)); });
    hand.at("Project files").tap("Start work").at("Units and scale").tap("Use").at("Third").tap("Later");
    hand.at({}).then([] {});
    ASSERT_TRUE(program.run());
}

TEST(ProjectChange, KeepsJobInformationAndUnitsAndNeverRunsWithoutAProject)
{
    Program program;
    program.newProject("Site", ProjectKind::Awkward);
    program.newProject("Other");
    CQuillmarkDoc &project = program.bench().project;
    SurveyorHand &hand = program.hand;
    hand.then([&] { OpenProject(program.bench(), program.projectFolder("Site")); });
    hand.at("Project files").tap("Project information");
    hand.at("Project information").see("°F").type("Ann and Bo").tap("Save");
    hand.at("Project files").tap("Start work");
    hand.at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(project.settings().jobTexts[0], "Ann and Bo");
    EXPECT_EQ(project.job().units.GetAngleDecimals(), 4);
    const QByteArray records = read(project.rawFile().fileName());
    EXPECT_TRUE(records.contains("Ann and Bo"));
    EXPECT_TRUE(records.startsWith("--Quillmark v ")) << records.constData();

    hand.at({}).tap("Menu");
    hand.at("Menu").tap("Projects");
    hand.at("Projects").tap("New");
    hand.at("New project").type("Third").tap("Create");
    hand.at("Project files").tap("Cancel");
    hand.at("Projects").tap("Exit");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !program.app.frame().isVisible(); }));
}

} // namespace
