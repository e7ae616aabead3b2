#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "kit/scene/labels.h"
#include "kit/scene/scene.h"
#include "mapview/documentmap.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>
#include <random>

using namespace scene;

namespace {

struct PointLabels : testing::Test {
    PointLabels()
    {
        document.setScene(&drawing);
        document.setSegmentKey(drawing.segment(drawing.root()));
        document.cgPoints().setSegmentKey(drawing.segment(document.segmentKey()));
        rules.units = &units;
        set.setRules(&rules);
        document.cgPoints().SetActiveSet(&set);
        document.cgPoints().raiseBits(Object::visible);
        set.CreatePointsSegment("points");
        host.setDocument(&document);
    }
    ~PointLabels() override { document.cgPoints().SetActiveSet(nullptr); }
    CgPointQM &add(const QString &name, double east, double north, double elevation = undefined)
    {
        auto point = set.newPoint();
        point->setName(name);
        point->setCode("TREE");
        point->setEasting(east);
        point->setNorthing(north);
        point->setElevation(elevation);
        auto &stored = static_cast<CgPointQM &>(*set.points().append(std::move(point)));
        set.drawMarker(stored);
        return stored;
    }
    std::vector<MapLabel> labels(const QSizeF &window, bool all = true, const QList<QRectF> &writing = {})
    {
        Camera camera;
        camera = camera.moved({50, 50, 0});
        camera.width = camera.height = 100;
        return host.DrawPointLabels(View(camera, window), all, scene::Labels::fontOf({}), {}, writing);
    }
    QStringList texts(const QSizeF &window, bool all = true)
    {
        QStringList found;
        for (const MapLabel &label : labels(window, all))
            found << label.text;
        return found;
    }

    scene::Scene drawing;
    CSurveyUtility units;
    PointRules rules;
    LXDocQM document;
    CgPointsQM set{&document.cgPoints()};
    struct : DocumentMapHost {
        QStringList station;
        QStringList GetAlwaysLabelled() const override { return station; }
    } host;
};

} // namespace

TEST_F(PointLabels, StandBesidePointsInView)
{
    add("1042", 50, 50, 12.5);
    add("1043", 150, 50);
    EXPECT_EQ(texts({400, 400}), QStringList{"1042"});
    host.setLabels({.names = true, .codes = true, .elevations = true});
    EXPECT_EQ(texts({400, 400}), (QStringList{"1042", "TREE", units.FormatDistance(12.5)}));
    EXPECT_EQ(texts({400, 400}, false), QStringList()) << "neither station nor target";
    host.setLabels({.names = false});
    EXPECT_EQ(texts({400, 400}), QStringList());
}

TEST_F(PointLabels, AnElevationNeverLiesOverAnotherPoint)
{
    host.setLabels({.names = true, .elevations = true});
    add("1", 40, 50, 11);
    add("2", 50, 50, 12); // 40 pixels to the right of point 1
    add("3", 80, 50, 13);
    EXPECT_EQ(texts({400, 400}), (QStringList{"3", units.FormatDistance(13), "2", "1", units.FormatDistance(11)}));
}

TEST_F(PointLabels, NeitherCoverEachOtherNorSeemAnotherPoints)
{
    std::mt19937 random(7);
    QList<QPointF> crosses;
    for (int i = 0; i < 300; ++i) {
        const QPointF at(double(random() % 10'000) / 100, double(random() % 10'000) / 100);
        add(QString::number(1000 + i), at.x(), at.y(), 112.5);
        crosses << QPointF(at.x(), 100 - at.y()) * 4.8;
    }
    std::size_t thinned = 0;
    for (const bool thinOut : {true, false}) {
        host.setLabels({.names = true, .codes = true, .elevations = thinOut, .thinOut = thinOut});
        QList<QRectF> places;
        for (const MapLabel &label : labels({480, 480})) {
            const QRectF place = scene::Labels::bounds(label.at, label.text, {.alignment = label.alignment});
            EXPECT_TRUE(QRectF(-1, -1, 482, 482).contains(place));
            const QRectF inner = place.adjusted(0, 0.01, 0, -0.01);
            EXPECT_TRUE(std::ranges::none_of(places, [&](const QRectF &other) { return other.intersects(inner); }));
            places << place;
            const auto away = [&](const QPointF &cross) {
                return std::hypot(std::max({place.left() - cross.x(), cross.x() - place.right(), 0.0}),
                    std::max({place.top() - cross.y(), cross.y() - place.bottom(), 0.0}));
            };
            constexpr double unseen = 2;
            if (const int number = label.text.toInt())
                EXPECT_LE(away(crosses[number - 1000]), away(*std::ranges::min_element(crosses, {}, away)) + unseen)
                    << number;
        }
        EXPECT_GT(std::size_t(places.size()), std::max<std::size_t>(thinned, 30));
        thinned = std::size_t(places.size());
    }
}

TEST_F(PointLabels, TheStationAndThenTheNewestPointAreLeftOutLast)
{
    for (const char *name : {"1", "2", "3"})
        add(name, 50, 50);
    EXPECT_EQ(texts({400, 400}), QStringList{"3"});
    host.station = {"2"};
    EXPECT_EQ(texts({400, 400}), QStringList{"2"});
    EXPECT_EQ(texts({400, 400}, false), QStringList{"2"});
}

TEST_F(PointLabels, StandOnTheSideThatHasRoom)
{
    const auto bounds = [](const MapLabel &label) {
        return scene::Labels::bounds(label.at, label.text, {.alignment = label.alignment});
    };
    const auto pixelOf = [](const QPointF &point) { return QPointF(4 * point.x(), 4 * (100 - point.y())); };
    const QPointF station(40, 50), beside(49, 51), other(57, 50), far(20, 20);
    add("S1", station.x(), station.y());
    add("101", beside.x(), beside.y());
    add("102", other.x(), other.y());
    add("far", far.x(), far.y());
    host.station = {"S1"};
    const QRectF written(pixelOf(far) + QPointF(6, -20), QSizeF(60, 20));
    const auto found = labels({400, 400}, true, {written});
    EXPECT_EQ(found.size(), 4u);
    for (const MapLabel &label : found) {
        EXPECT_FALSE(bounds(label).intersects(written)) << label.text.toStdString();
        for (const QPointF &point : {station, beside, other, far})
            EXPECT_FALSE(bounds(label).contains(pixelOf(point))) << label.text.toStdString();
    }
    const auto always = labels({400, 400}, false);
    ASSERT_EQ(always.size(), 1u);
    EXPECT_EQ(always.front().at, found.front().at) << "it is painted twice";
}

TEST_F(PointLabels, TheStationIsNamedAlsoAmongNeighbours)
{
    add("S1", 50, 50);
    for (int step = 0; step < 12; ++step) // a ring of points, 20 pixels away
        add("N", 50 + 5 * std::sin(step * M_PI / 6), 50 + 5 * std::cos(step * M_PI / 6));
    EXPECT_FALSE(texts({400, 400}).contains("S1"));
    host.station = {"S1"};
    EXPECT_EQ(texts({400, 400}).count("S1"), 1);
}

TEST_F(PointLabels, OwnNamesReplaceTheTextsOfADrawing)
{
    add("far", 20, 20);
    EXPECT_EQ(labels({400, 400}, true, {{0, 0, 400, 400}}).size(), 1u);
}

TEST_F(PointLabels, AStakeLeavesItsDesignPointTheName)
{
    add("203", 50, 50);
    add("206", 50.01, 50).setRole(EnumSurveyRoleType::storedDuringStakeOut);
    add("207", 20, 20).setRole(EnumSurveyRoleType::storedDuringStakeOut);
    EXPECT_EQ(texts({400, 400}), (QStringList{"203", "207"}));
}

TEST_F(PointLabels, KnowThePointOfAMarkerAlsoAfterChanges)
{
    for (int i = 0; i < 20; ++i)
        add(QString::number(i), 10 + i, 50);
    texts({400, 400});
    CgPointQM &late = add("late", 50, 60);
    EXPECT_EQ(host.FindPointByMarker(set, late.segmentKey()), &late);
    late.setEasting(51);
    set.drawMarker(late); // creates a new marker
    EXPECT_EQ(host.FindPointByMarker(set, late.segmentKey()), &late);
    const Key gone = late.segmentKey();
    set.points().take(&late).reset();
    EXPECT_EQ(host.FindPointByMarker(set, gone), nullptr);
    EXPECT_FALSE(texts({400, 400}).contains("late"));
}
