// Plays a short day that is cut off at each of its writing calls, or whose disk fails there. Does the same with each
// writing call when the project is opened after it.
#include "drawing/ndcmodel.h"
#include "faultydisk.h"
#include "foundation/files/overwriteguard.h"
#include "foundation/files/wholefile.h"
#include "linework.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "silentsurveyor.h"
#include "survey/cogo/boundary/linepartition.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

using Files = std::map<QString, QByteArray>;
using Outcomes = std::set<std::string>; // the contents that a project may have

struct Session {
    explicit Session(const QString &place) : project(settings, place + "_settings.ini", surveyor)
    {
        project.design().setScene(&map.scene());
    }

    bool store(const QString &name, double east, int command = NoLineCommand)
    {
        Pnt point(east, east * east, 10);
        point.name = name;
        point.code = "KERB";
        coding.topo().SetSelectionMode(command);
        return !coding.store({.record = point,
            .origin = PointOrigin::correction(),
            .replace = true,
            .line = coding.topo().joinWith("KERB")});
    }
    bool describe(const QString &name, double east, const FeatureValues &values)
    {
        coding.attributes().SetSelectedFeature(values);
        coding.attributes().PrepareAttributes(name);
        return store(name, east);
    }
    std::string contents()
    {
        std::multiset<std::string> parts;
        for (const auto &table : coding.attributes().tables()) {
            for (const TableRecord &record : table->records())
                parts.insert(table->name().toStdString() + record.bytes().simplified().toStdString());
        }
        for (const CgPoint *point : project.points().collection()->points())
            parts.insert(point->getName().toStdString() + '@' + std::to_string(point->getEasting()));
        std::string text;
        for (const std::string &part : parts)
            text += part + ' ';
        for (const std::string &line : lineWorkOf(coding.figures()))
            text += line + ' ';
        return text;
    }

    ProgramSettings settings;
    SilentSurveyor surveyor;
    NDCModel map;
    CQuillmarkDoc project;
    ProjectCoding coding{project, map, surveyor};
};

bool divideFirstLine(Session &s)
{
    const FigureVertex start = s.coding.figures().figures().front()->first();
    QStringList stored;
    const auto places = partitionPoints(*sideAt(*start.figure, 0), PartitionBy::Parts, 4, 1);
    return !StorePartition(s.project, s.coding, start, *places, stored);
}
bool undo(Session &s)
{
    const int before = s.project.points().GetCount();
    s.project.points().UndoLastPoint();
    return s.project.points().GetCount() < before;
}

using Day = std::vector<std::function<bool(Session &)>>;

const Day dayOfLines = {
    [](Session &s) { return s.store("1", 1, DrawLine); }, [](Session &s) { return s.store("2", 2, DrawLine); },
    [](Session &s) { return s.store("3", 3); }, divideFirstLine, undo, divideFirstLine,
    [](Session &s) { return s.store("2", 7); },
    [](Session &s) { return !s.project.points().RenamePoint("1", "a long name"); },
    [](Session &s) {
        return !s.project.points().EditPoints({"2", "3"}, [](CgPointQM &point) { point.setEasting(9); });
    },
    [](Session &s) { return s.project.points().DeletePoint("a long name", false); }, // and the whole line with it
};

const char featureLibrary[] = "$F1\nTREE,\n1,Kind,8,\n$F2\nPOLE,\n2,Height,1,20,0,0,\n";
constexpr int tree = 0, pole = 1;

const Day dayOfAttributes = {
    [](Session &s) {
        return s.describe("1", 1, {tree, {"Oak"}});
    },
    [](Session &s) {
        return s.describe("2", 2, {tree, {"Elm"}});
    },
    [](Session &s) {
        return s.describe("1", 3, {tree, {"Ash"}});
    },
    [](Session &s) {
        return s.describe("1", 3, {pole, {"7.5"}});
    }, // changes only the attributes, not the point
    [](Session &s) {
        return s.describe("1", 4, {tree, {"Yew"}});
    },
    [](Session &s) {
        s.project.points().UndoLastPoint();
        return s.project.points().pointRecord("1")->x == 3;
    },
    [](Session &s) { return !s.project.points().RenamePoint("1", "9"); },
    [](Session &s) { return s.project.points().DeletePoint("2", false); },
};

struct EveryWrite : testing::TestWithParam<bool> {
    EveryWrite()
    {
        const FaultyDisk quick([] { return true; });
        Session session(place);
        EXPECT_TRUE(session.project.CreateProject(place));
        if (hasAttributes) {
            session.project.settings().featureLibrary = folder.filePath("features.fea");
            EXPECT_FALSE(writeWholeFile(folder.filePath("features.fea"), featureLibrary));
            EXPECT_TRUE(session.project.SaveProjectIni());
        }
        session.project.OnCloseDocument();
        morning = files();
        EXPECT_TRUE(session.project.OnOpenDocument(place));
        after.push_back(session.contents());
        for (const auto &step : day) {
            EXPECT_TRUE(step(session));
            after.push_back(session.contents());
        }
    }

    Files files() const
    {
        Files found;
        for (const QString &name : QDir(place).entryList(QDir::Files)) {
            QFile file(place + '/' + name);
            if (file.open(QIODevice::ReadOnly))
                found[name] = file.readAll();
        }
        return found;
    }
    void put(const Files &files) const
    {
        QDir(place).removeRecursively();
        QDir().mkdir(place);
        for (const auto &[name, bytes] : files) {
            QFile file(place + '/' + name);
            EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        }
    }

    /// Checks that the folder opens with one of the outcomes, and that its records give the same.
    void expectWhole(const Files &left, const Outcomes &outcomes)
    {
        if (HasFailure() || !checked.insert({left, outcomes}).second)
            return;
        put(left);
        const FaultyDisk quick([] { return true; });
        Session session(place);
        ASSERT_TRUE(session.project.OnOpenDocument(place)) << qPrintable(session.surveyor.messages.join('\n'));
        const std::string found = session.contents();
        EXPECT_TRUE(outcomes.contains(found)) << found << "\nin place of\n"
                                              << *outcomes.begin() << '\n'
                                              << *outcomes.rbegin();
        ASSERT_FALSE(session.project.Replay(ReplayMode::RecomputeAll));
        EXPECT_EQ(session.contents(), found) << "recomputed";
        EXPECT_EQ(int(session.project.report().recomputedPoints), session.project.points().GetCount());
    }

    /// Tests the opening of the folder: cut off at each writing call, and with each of these calls failing.
    void disturbOpening(const Files &left, const Outcomes &outcomes)
    {
        std::vector<Files> cutOff;
        open(left, [&] {
            cutOff.push_back(files());
            return true;
        });
        for (std::size_t failing = 0; failing < cutOff.size(); ++failing) {
            SCOPED_TRACE("call " + std::to_string(failing) + " of the opening");
            expectWhole(cutOff[failing], outcomes);
            open(left, [&, call = std::size_t(0)]() mutable { return call++ != failing; });
            expectWhole(files(), outcomes);
        }
    }
    void open(const Files &left, const std::function<bool()> &mayWrite)
    {
        put(left);
        const FaultyDisk disk(mayWrite);
        Session(place).project.OnOpenDocument(place);
    }

    /// Performs the steps of the day until one fails. Returns the number of steps that succeeded.
    std::size_t work(const std::function<bool(std::size_t step)> &mayWrite)
    {
        put(morning);
        std::size_t done = 0;
        Session session(place);
        EXPECT_TRUE(session.project.OnOpenDocument(place));
        const FaultyDisk disk([&] { return mayWrite(done); });
        while (done < day.size() && day[done](session))
            ++done;
        EXPECT_EQ(session.contents(), after[done]);
        session.project.OnCloseDocument();
        return done;
    }

    const bool hasAttributes = GetParam();
    const Day &day = hasAttributes ? dayOfAttributes : dayOfLines;
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    Files morning;
    std::vector<std::string> after; // contents after 0, 1, 2 ... steps
    std::set<std::pair<Files, Outcomes>> checked;
};

TEST_P(EveryWrite, MayBeTheLastOfTheDayAndOfTheOpeningAfterIt)
{
    std::vector<std::pair<Files, std::size_t>> cutOff;
    work([&](std::size_t step) {
        if (step < day.size() && (cutOff.empty() || cutOff.back().first != files()))
            cutOff.emplace_back(files(), step);
        return true;
    });
    ASSERT_GT(cutOff.size(), 3 * day.size()) << "the calls are not seen";
    for (const auto &[left, step] : cutOff) {
        SCOPED_TRACE("cut off in step " + std::to_string(step));
        if (!HasFailure())
            disturbOpening(left, {after[step], after[step + 1]});
    }
}

TEST_P(EveryWrite, MayFailOnceOrFromThenOn)
{
    int calls = 0;
    work([&](std::size_t) { return ++calls > 0; });
    for (int failing = 0; failing < calls && !HasFailure(); ++failing) {
        SCOPED_TRACE("call " + std::to_string(failing));
        int call = 0;
        std::size_t done = work([&](std::size_t) { return call++ != failing; });
        expectWhole(files(), {after[done]});
        // On a disk that is gone, not even the failed step can be undone.
        call = 0;
        done = work([&](std::size_t) { return call++ < failing; });
        expectWhole(files(), {after[done], after[std::min(done + 1, day.size())]});
    }
}

TEST_P(EveryWrite, OfARebuildLeavesAProjectThatCanStillBeRebuilt)
{
    work([](std::size_t) { return true; });
    Files damaged = files();
    damaged["Site.dbf"].chop(100);
    disturbOpening(damaged, {after.back()});
    damaged.erase("Site.dbf");
    disturbOpening(damaged, {after.back()});
}

TEST(WholeFile, CanBeSavedAgainWhicheverWriteFailed)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("codes.csv");
    OverwriteGuard guard(folder.path(), [] { return std::nullopt; });
    guardFile(path);
    for (int failing = 1, calls = 0; calls + 1 >= failing; ++failing) {
        SCOPED_TRACE(failing);
        calls = 0;
        {
            const FaultyDisk disk([&] { return ++calls != failing; });
            std::ignore = writeWholeFile(path, "codes " + QByteArray::number(failing));
        }
        EXPECT_FALSE(writeWholeFile(path, "more codes " + QByteArray::number(failing)));
    }
}

INSTANTIATE_TEST_SUITE_P(
    Day, EveryWrite, testing::Bool(), [](const auto &day) { return day.param ? "OfAttributes" : "OfLines"; });

} // namespace
