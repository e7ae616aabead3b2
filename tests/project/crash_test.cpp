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

std::ostream &operator<<(std::ostream &out, const Place &place)
{
    return out << place.x << ' ' << place.y << ' ' << place.z;
}

/// What a line of the worker means for the points.
void takeOver(const QByteArray &line, Points &points)
{
    for (const QByteArray &change : line.mid(2).split(' ')) {
        if (change.isEmpty())
            continue;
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

/// Read by a library that knows nothing of this program.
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

struct NoPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
};

/// The points that the records alone give.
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
    } while (replay.needsSecondPass());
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
};

// QUILLMARK_KILLS sets how often; the usual number keeps the test short.
TEST_F(Office, EveryAcknowledgedPointSurvivesAKill)
{
    const int kills
        = qEnvironmentVariableIntValue("QUILLMARK_KILLS") ? qEnvironmentVariableIntValue("QUILLMARK_KILLS") : 25;
    CQuillmarkDoc project(settings, folder.filePath("settings.ini"), surveyor);
    ASSERT_TRUE(project.CreateProject(place));
    project.OnCloseDocument();
    std::mt19937 random(7);
    Points expected;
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
                takeOver(pending, expected);
                pending.clear();
                ++acknowledged;
            }
        }
        ASSERT_TRUE(project.OnOpenDocument(place)) << qPrintable(surveyor.told.join('\n'));
        const Points found = inProject(project, project.points());
        if (!pending.isEmpty()) {
            // The change that was under way has happened as a whole or not at all.
            Points changed = expected;
            takeOver(pending, changed);
            ++interrupted;
            if (found == changed)
                expected = changed;
        }
        EXPECT_EQ(found, expected);
        EXPECT_EQ(inRecords(project.rawFile()), expected) << "the raw data file tells another story";
        EXPECT_TRUE(project.report().damagedRecords.empty());
        corrected += project.report().interruptedPoints > 0;
        project.OnCloseDocument();
        EXPECT_EQ(inTable(place + "/Site.dbf"), expected);
    }
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
    RecordProperty("acknowledged", acknowledged);
    std::printf("%d changes acknowledged, %d under way when killed, records corrected %d times, %zu points\n",
        acknowledged, interrupted, corrected, expected.size());
}

} // namespace
