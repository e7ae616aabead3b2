#include "drawing/ndcmodel.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/replay/rawreplay.h"
#include "linework.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "silentsurveyor.h"

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <gtest/gtest.h>
#include <shapefil.h>

#include <map>
#include <random>

namespace {

struct Place {
    double x = 0, y = 0, z = 0;
    bool operator==(const Place &other) const
    {
        return std::abs(x - other.x) < 6e-5 && std::abs(y - other.y) < 6e-5 && std::abs(z - other.z) < 6e-5;
    }
};
using Points = std::map<std::string, Place>;

struct Site {
    Points points;
    LineWork lines;
    bool operator==(const Site &other) const = default;
};

std::ostream &operator<<(std::ostream &out, const Place &place)
{
    return out << place.x << ' ' << place.y << ' ' << place.z;
}

/// Applies a line that the worker has printed to the points and lines of `site`.
void applyWorkerLine(const QByteArray &line, Site &site)
{
    Points &points = site.points;
    for (const QByteArray &change : line.mid(2).split(' ')) {
        if (change.isEmpty())
            continue;
        if (change.startsWith('+')) {
            site.lines.insert(change.mid(1).toStdString());
            continue;
        }
        if (change.startsWith('-')) {
            const auto gone = site.lines.find(change.mid(1).toStdString());
            ASSERT_NE(gone, site.lines.end());
            site.lines.erase(gone);
            continue;
        }
        const qsizetype equals = change.indexOf('=');
        const std::string name = change.left(equals).toStdString();
        const QList<QByteArray> numbers = change.mid(equals + 1).split(',');
        if (numbers.size() == 3)
            points[name] = {numbers[0].toDouble(), numbers[1].toDouble(), numbers[2].toDouble()};
        else
            points.erase(name);
    }
}

Points inProject(const CQuillmarkDoc &project, CSvPnts &store)
{
    EXPECT_TRUE(project.isOpen());
    Points points;
    for (const CgPoint *point : store.collection()->points())
        points[point->getName().toStdString()] = {point->getEasting(), point->getNorthing(), point->getElevation()};
    return points;
}

/// Reads the points from the table, with a library that is independent of this program.
Points inTable(const QString &path)
{
    Points points;
    const DBFHandle table = DBFOpen(qPrintable(path), "rb");
    EXPECT_NE(table, nullptr);
    if (!table)
        return points;
    const int name = DBFGetFieldIndex(table, "NAME"), east = DBFGetFieldIndex(table, "EAST"),
              north = DBFGetFieldIndex(table, "NORTH"), up = DBFGetFieldIndex(table, "ELEVATION");
    for (int record = 0; record < DBFGetRecordCount(table); ++record) {
        if (DBFIsRecordDeleted(table, record))
            continue;
        const std::string key = QByteArray(DBFReadStringAttribute(table, record, name)).trimmed().toStdString();
        EXPECT_EQ(points.count(key), 0u) << key;
        points[key] = {DBFReadDoubleAttribute(table, record, east), DBFReadDoubleAttribute(table, record, north),
            DBFReadDoubleAttribute(table, record, up)};
    }
    DBFClose(table);
    return points;
}

LineWork inFigureTable(const QString &path)
{
    std::map<std::pair<int, int>, LineVertex> vertices;
    LineWork lines;
    const DBFHandle table = DBFOpen(qPrintable(path), "rb");
    EXPECT_NE(table, nullptr);
    if (!table)
        return lines;
    const int figure = DBFGetFieldIndex(table, "FIG_NUM"), number = DBFGetFieldIndex(table, "NODE_NUM"),
              kind = DBFGetFieldIndex(table, "NODE_TYPE"), point = DBFGetFieldIndex(table, "NODE_ID");
    for (int record = 0; record < DBFGetRecordCount(table); ++record) {
        if (DBFIsRecordDeleted(table, record))
            continue;
        const std::pair place{
            DBFReadIntegerAttribute(table, record, figure), DBFReadIntegerAttribute(table, record, number)};
        EXPECT_EQ(vertices.count(place), 0u) << place.first << '.' << place.second;
        vertices[place] = {QByteArray(DBFReadStringAttribute(table, record, point)).trimmed().toStdString(),
            DBFReadIntegerAttribute(table, record, kind)};
    }
    DBFClose(table);
    std::map<int, std::vector<LineVertex>> figures;
    for (const auto &[place, vertex] : vertices)
        figures[place.first].push_back(vertex);
    for (const auto &[id, chain] : figures)
        addSegments(lines, chain);
    return lines;
}

/// Returns the eastings that the worker has stored as attributes.
std::multimap<std::string, double> inAttributeTables(const QString &folder)
{
    std::multimap<std::string, double> values;
    for (const char *name : {"/TREE.dbf", "/POLE.dbf"}) {
        const DBFHandle table = DBFOpen(qPrintable(folder + name), "rb");
        for (int record = 0; table && record < DBFGetRecordCount(table); ++record) {
            if (DBFIsRecordDeleted(table, record))
                continue;
            const std::string point = DBFReadStringAttribute(table, record, 0);
            values.emplace(point, DBFReadDoubleAttribute(table, record, 1));
        }
        DBFClose(table);
    }
    return values;
}

struct NoPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
};

/// Returns the points that follow from the records alone.
Points inRecords(const CTDSRaw &raw)
{
    const NoPoints none;
    RawReplay replay(none, JobState(), ReplayMode::RecomputeAll);
    do {
        replay.beginPass();
        EXPECT_FALSE(raw.readRecords([&](qint64 line, QByteArrayView record, bool isDamaged) {
            EXPECT_FALSE(isDamaged) << line;
            replay.read(record);
        }));
    } while (replay.needsAnotherPass());
    const ReplayResult result = replay.finish();
    EXPECT_TRUE(result.damaged.empty());
    Points points;
    for (const ReplayedPoint &point : result.points)
        points[point.record.name.toStdString()] = {point.record.x, point.record.y, point.record.z};
    return points;
}

struct Office : testing::Test {
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    NDCModel map;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    ProjectCoding coding{project, map, surveyor};

    Office() { project.design().setScene(&map.scene()); }
    Site found() { return {inProject(project, project.points()), lineWorkOf(coding.figures())}; }
    /// Checks that the project, its records and its table all hold the expected content. Closes the project.
    void expectEverywhere(const Site &expected)
    {
        EXPECT_EQ(found().points, expected.points);
        EXPECT_EQ(found().lines, expected.lines);
        EXPECT_EQ(inRecords(project.rawFile()), expected.points) << "the raw data file tells another story";
        EXPECT_TRUE(project.report().damagedRecords.empty());
        project.OnCloseDocument();
        EXPECT_EQ(inTable(place + "/Site.dbf"), expected.points);
    }
};

// The environment variable QUILLMARK_POINTS sets the number of points. The default keeps the test short.
TEST_F(Office, LinesAndArcsAgreeEverywhere)
{
    const int count
        = qEnvironmentVariableIntValue("QUILLMARK_POINTS") ? qEnvironmentVariableIntValue("QUILLMARK_POINTS") : 1000;
    QProcess worker;
    worker.start(WORKER, {place, "1", QString::number(count)});
    ASSERT_TRUE(worker.waitForFinished(300000));
    ASSERT_EQ(worker.exitCode(), 0);
    Site expected;
    for (const QByteArray &line : worker.readAll().split('\n')) {
        if (line.startsWith('b'))
            applyWorkerLine(line, expected);
    }
    EXPECT_GE(expected.points.size(), static_cast<std::size_t>(count));
    EXPECT_GT(expected.lines.size(), expected.points.size() / 20);
    ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
    expectEverywhere(expected);
    EXPECT_EQ(inFigureTable(place + "/Site_figures.dbf"), expected.lines);
    std::printf("%zu points, %zu pieces of line work\n", expected.points.size(), expected.lines.size());
}

// The environment variable QUILLMARK_KILLS sets how often the worker is killed. The default keeps the test short.
TEST_F(Office, EveryAcknowledgedPointSurvivesAKill)
{
    const int kills
        = qEnvironmentVariableIntValue("QUILLMARK_KILLS") ? qEnvironmentVariableIntValue("QUILLMARK_KILLS") : 25;
    ASSERT_TRUE(project.CreateProject(place));
    const QString library = project.settings().featureLibrary = folder.filePath("features.fea");
    ASSERT_FALSE(writeWholeFile(library, "$F1\nTREE,\n2,East,4,9999,0,0,\n$F2\nPOLE,\n2,East,4,9999,0,0,\n"));
    ASSERT_TRUE(project.SaveProjectIni());
    project.OnCloseDocument();
    std::mt19937 random(7);
    Site expected;
    int acknowledged = 0, interrupted = 0, corrected = 0;
    for (int kill = 0; kill < kills && !HasFailure(); ++kill) {
        SCOPED_TRACE(kill);
        QProcess worker;
        worker.start(WORKER, {place, QString::number(kill)});
        ASSERT_TRUE(worker.waitForReadyRead(20000)) << worker.exitCode();
        QThread::usleep(random() % 150000);
        worker.kill();
        worker.waitForFinished();
        QList<QByteArray> lines = worker.readAll().split('\n');
        lines.removeLast(); // cut off, or empty
        QByteArray pending;
        for (const QByteArray &line : lines) {
            ASSERT_FALSE(line.startsWith('f')) << line.constData();
            if (line.startsWith('b'))
                pending = line;
            if (line.startsWith('d')) {
                applyWorkerLine(pending, expected);
                pending.clear();
                ++acknowledged;
            }
        }
        ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.messages.join('\n'));
        if (!pending.isEmpty()) {
            // The change in progress has been made as a whole or not at all.
            Site changed = expected;
            applyWorkerLine(pending, changed);
            ++interrupted;
            if (found() == changed)
                expected = changed;
        }
        SCOPED_TRACE("under way: " + pending.toStdString());
        corrected += project.report().interruptedPoint.has_value();
        std::multimap<std::string, double> described;
        for (const auto &[name, at] : expected.points) {
            if (project.points().pointRecord(QString::fromStdString(name)).value_or(Pnt()).code == "KERB")
                described.emplace(name, at.x);
        }
        expectEverywhere(expected);
        EXPECT_EQ(inAttributeTables(place), described);
    }
    EXPECT_EQ(surveyor.messages.size(), corrected) << qPrintable(surveyor.messages.join('\n'));
    RecordProperty("acknowledged", acknowledged);
    std::printf(
        "%d changes acknowledged, %d under way when killed, records corrected %d times, %zu points, %zu pieces of line "
        "work\n",
        acknowledged, interrupted, corrected, expected.points.size(), expected.lines.size());
}

} // namespace
