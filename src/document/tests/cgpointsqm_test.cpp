#include "document/points/cgpointsqm.h"

#include "datamodel/xml/fstream.h"
#include "document/lxdocqm.h"
#include "units/surveyutility.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

/// Rules in which trees have a style of their own and stay out of surfaces.
struct Trees : PointRules {
    scene::Key treeStyle = 0;
    bool hasFeature(const QString &code) const override { return code == "TREE"; }
    scene::Key styleOf(const QString &code) const override { return code == "TREE" ? treeStyle : 0; }
    bool staysOutOfSurfaces(const QString &code) const override { return code == "TREE"; }
};

struct PointSet : testing::Test {
    PointSet()
    {
        document.setScene(&map);
        document.setSegmentKey(map.segment(map.root(), "project"));
        rules.treeStyle = map.segment(map.root(), {"featurecodes", "TREE"});
        rules.units = &units;
        set = std::make_unique<CgPointsQM>(&document);
        set->setRules(&rules);
        set->CreatePointsSegment("Site");
        EXPECT_FALSE(set->OpenPointTable(folder.filePath("p.dbf")));
    }
    CgPointQM &add(const QString &name, double east, double north, const QString &code = {}, int role = 0)
    {
        auto point = std::make_unique<CgPointQM>(set.get());
        point->setName(name);
        point->setCode(code);
        point->setRole(role);
        point->setEasting(east);
        point->setNorthing(north);
        set->beginStep();
        EXPECT_FALSE(set->AddPoint(std::move(point)));
        EXPECT_FALSE(set->commitStep());
        return *set->point(name);
    }
    scene::Key segmentOf(const CgPointQM &point) const { return map.parent(point.segmentKey()); }

    QTemporaryDir folder;
    CSurveyUtility units;
    Trees rules;
    scene::Scene map;
    LXDocQM document;
    std::unique_ptr<CgPointsQM> set;
};

TEST_F(PointSet, PointsOfOneCodeShareALook)
{
    CgPointQM &tree = add("1", 10, 20, "TREE"), &other = add("2", 11, 20, "TREE"), &plain = add("3", 12, 20),
              &unknown = add("4", 13, 20, "XYZ");
    EXPECT_EQ(segmentOf(tree), segmentOf(other));
    EXPECT_EQ(map.style(segmentOf(tree)), rules.treeStyle);
    EXPECT_EQ(segmentOf(plain), segmentOf(unknown));
    EXPECT_NE(segmentOf(plain), segmentOf(tree));
    EXPECT_EQ(set->FindPointByMarker(plain.segmentKey()), &plain);
    EXPECT_DOUBLE_EQ(map.points(tree.segmentKey())[0].x, 10);
    rules.fadeStakedOut = true;
    tree.setRole(EnumSurveyRoleType::stakedOut);
    set->ApplyFeatureStyles();
    EXPECT_NE(segmentOf(tree), segmentOf(other));
    rules.showStakedStoredPoints = false;
    tree.setRole(EnumSurveyRoleType::storedDuringStakeOut);
    tree.CreateMarker();
    EXPECT_EQ(tree.segmentKey(), 0u);
}

TEST_F(PointSet, ADroppedStepLeavesEverythingAsItWas)
{
    CgPointQM &first = add("1", 1, 1), &second = add("2", 2, 2);
    const long record = second.tableRecord();
    set->beginStep();
    CgPointQM changed;
    changed.Assign(first);
    changed.setName("7");
    changed.setEasting(99);
    ASSERT_FALSE(set->ReplacePoint(first, changed));
    ASSERT_FALSE(set->RemovePoint(second));
    auto added = std::make_unique<CgPointQM>();
    added->setName("8");
    ASSERT_FALSE(set->AddPoint(std::move(added)));
    EXPECT_EQ(set->point("7"), &first);
    EXPECT_EQ(set->point("2"), nullptr);
    set->rollBackStep();
    EXPECT_EQ(set->points().size(), 2);
    EXPECT_EQ(set->point("1"), &first);
    EXPECT_DOUBLE_EQ(first.getEasting(), 1);
    EXPECT_EQ(set->pointOfRecord(record), set->point("2"));
    EXPECT_EQ(set->point("8"), nullptr);
    EXPECT_EQ(set->nextPoint(first), set->point("2"));
}

TEST_F(PointSet, APointIsWhereItWillBeAfterTheNextOpening)
{
    // How points on a circle are joined to triangles may depend on the last bit of a coordinate.
    constexpr int count = 300;
    const auto name = [](int i) { return QStringLiteral("A%1").arg(i); };
    set->beginStep();
    for (int i = 0; i < count; ++i) {
        auto point = std::make_unique<CgPointQM>(set.get());
        point->setName(name(i));
        point->setEasting(500'000 + 50 * std::cos(i * 0.021));
        point->setNorthing(-5.4e6 * std::sin(i * 0.021));
        ASSERT_FALSE(set->AddPoint(std::move(point)));
        CgPointQM moved;
        moved.Assign(*set->point(name(i)));
        moved.setNorthing(moved.getNorthing() / 3);
        moved.setElevation(i / 7.0);
        ASSERT_FALSE(i % 2 ? set->ReplacePoint(*set->point(name(i)), moved) : std::nullopt);
    }
    ASSERT_FALSE(set->commitStep());
    std::vector<PntXYZ> places(count);
    for (int i = 0; i < count; ++i)
        places[i] = set->point(name(i))->NewPnt();
    set.reset();
    CgPointsQM again;
    ASSERT_FALSE(again.OpenPointTable(folder.filePath("p.dbf")));
    ASSERT_FALSE(again.LoadPoints());
    for (int i = 0; i < count; ++i) {
        const PntXYZ place = again.point(name(i))->NewPnt();
        EXPECT_EQ(place.x, places[i].x);
        EXPECT_EQ(place.y, places[i].y);
        EXPECT_EQ(isDefined(place.z), i % 2 == 1);
        EXPECT_TRUE(place.z == places[i].z || i % 2 == 0) << i;
    }
}

TEST_F(PointSet, IsLoadedByNameWhateverTheOrderInTheFile)
{
    constexpr int count = 3000; // enough to be read by several threads
    const auto name = [](int i) { return (i % 3 ? QStringLiteral("%1") : QStringLiteral("Ä%1")).arg(i * 977 % count); };
    set->beginStep();
    set->beginBulkAdd(count);
    for (int i = 0; i < count; ++i) {
        auto point = std::make_unique<CgPointQM>(set.get());
        point->setName(name(i));
        point->setCode(i % 4 ? i % 4 == 1 ? "TREE" : "KERB, left" : "");
        point->setDesc(i % 8 ? "" : "described");
        point->setNote(i % 5 ? "" : "naß " + QString(60, u'n'));
        point->setRole(i % 9);
        point->setEasting(i);
        point->setNorthing(-i);
        if (i % 7 == 0)
            point->SetStakeOrder(i + 1);
        ASSERT_FALSE(set->AddPoint(std::move(point)));
    }
    ASSERT_FALSE(set->commitStep());
    set->beginStep();
    for (int i = 0; i < count; i += 11)
        ASSERT_FALSE(set->RemovePoint(*set->point(name(i))));
    ASSERT_FALSE(set->commitStep());
    const auto told = [](const CgPointQM &point) {
        const Pnt record = point.NewPnt();
        return QStringLiteral("%1: %2, %3, %4, %5, %6, %7 %8, %9")
            .arg(record.name, record.code, record.note, point.getTimeStamp())
            .arg(point.getRole())
            .arg(point.GetStakeOrder())
            .arg(record.x)
            .arg(record.y)
            .arg(record.id)
            .toStdString();
    };
    std::vector<std::string> expected;
    for (const CgPointQM *point = set->firstPoint(); point; point = set->nextPoint(*point))
        expected.push_back(told(*point));
    set = std::make_unique<CgPointsQM>(&document);
    set->setRules(&rules);
    set->CreatePointsSegment("Site");
    ASSERT_FALSE(set->OpenPointTable(folder.filePath("p.dbf")));
    ASSERT_FALSE(set->LoadPoints());
    std::vector<std::string> loaded;
    for (CgPoint *each : set->points()) {
        const auto &point = static_cast<const CgPointQM &>(*each);
        loaded.push_back(told(point));
        EXPECT_EQ(map.style(segmentOf(point)), point.getCode() == "TREE" ? rules.treeStyle : 0);
        EXPECT_EQ(map.points(point.segmentKey())[0].x, point.getEasting());
        EXPECT_EQ(set->pointOfRecord(point.tableRecord()), &point);
    }
    ASSERT_EQ(loaded.size(), expected.size());
    for (std::size_t i = 0; i < loaded.size(); ++i)
        ASSERT_EQ(loaded[i], expected[i]);
}

TEST_F(PointSet, FindsPointsByPlace)
{
    add("1", 10, 20);
    add("2", 10, 21);
    EXPECT_EQ(set->FindNearestPoint(5, 20.4, 10)->getName(), "1");
    EXPECT_EQ(set->FindNearestPoint(0.3, 20.4, 10), nullptr);
    EXPECT_EQ(set->FindNearestPointTo(5, *set->point("1"))->getName(), "2");
    EXPECT_EQ(set->FindPointByCoords({10.0001, 20.0001})->getName(), "1");
    EXPECT_EQ(set->FindPointByCoords({10.00011, 20}), nullptr);
    EXPECT_EQ(set->FindPointByCoords({10, 20, 5}), nullptr) << "the point has no elevation";
    set->point("1")->setElevation(5);
    EXPECT_EQ(set->FindPointByCoords({10, 20, 5.0001})->getName(), "1");
    EXPECT_EQ(set->FindPointByCoords({10, 20, 6}), nullptr);
    EXPECT_EQ(set->FindPointByCoords({10, 20})->getName(), "1") << "corners of a parcel have no elevation";
}

TEST_F(PointSet, WritesWhatOtherProgramsExpect)
{
    CgPointQM &tree = add("a&b", 10, 20, "TREE", EnumSurveyRoleType::measured), &plain = add("2", 1, 2);
    tree.setNote("by the road");
    plain.setElevation(3);
    plain.setDTMAttribute(EnumDTMAttributeType::spot);
    const auto written = [](const CgPoint &point) {
        QByteArray xml;
        {
            FStream out(xml);
            point.toXml(out);
            EXPECT_FALSE(out.commit());
        }
        return xml;
    };
    const QByteArray xml = written(tree);
    for (const char *part : {"name=\"a&amp;b\"", "desc=\"by the road\"", "code=\"TREE\"",
             "DTMAttribute=\"donotinclude\"", "role=\"measured\""})
        EXPECT_TRUE(xml.contains(part)) << part << " in " << xml.constData();
    EXPECT_TRUE(written(plain).contains("DTMAttribute=\"spot\""));
    plain.setDTMAttribute(EnumDTMAttributeType::determinebyfeature);
    EXPECT_TRUE(written(plain).contains("DTMAttribute=\"ground\""));
    EXPECT_TRUE(written(add("TP 7", 3, 4)).contains("name=\"TP_7\""));
    rules.codeBeforeName = true;
    EXPECT_TRUE(written(tree).contains("name=\"TREEa&amp;b\""));
    EXPECT_TRUE(written(plain).contains("name=\"NODESC2\""));
    EXPECT_EQ(plain.getName(), "2");

    QSet<QString> names;
    std::vector<CgPointQM *> points;
    for (const auto &[code, name] : {std::pair("W", "21"), {"W2", "1"}, {"W 2", "10"}, {"W", "2 10"}, {"W", "_210"}})
        points.push_back(&add(name, 0, 0, code));
    for (const CgPointQM *point : points)
        names << point->nameInFile();
    EXPECT_EQ(names.size(), 5) << "lines refer to their points by these names";
}

TEST(SurveyPoint, MovesByDirectionAndDistance)
{
    CgPointQM point;
    point.setEasting(100);
    point.setNorthing(200);
    point.setElevation(10);
    CgPointQM target;
    point.SetFromDirectionDistance(50, 90, 1, &target);
    EXPECT_NEAR(target.getEasting(), 150, 1e-9);
    EXPECT_NEAR(target.getNorthing(), 200, 1e-9);
    EXPECT_DOUBLE_EQ(target.getElevation(), 10);
    point.SetFromSlopeDistance(10, 0, 60);
    EXPECT_NEAR(point.getNorthing(), 208.660254, 1e-6);
    EXPECT_NEAR(point.getElevation(), 15, 1e-9);
}

} // namespace
