#include "kit/scene/scene.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace scene;

TEST(Scene, GivesBackExactlyTheCoordinatesItWasGiven)
{
    Scene scene;
    const Point given{500000.1234, 5538630.7027, 100.004};
    const Key marker = scene.insertMarker(scene.segment(scene.root(), "points"), given);
    ASSERT_EQ(scene.points(marker).size(), 1u);
    EXPECT_EQ(scene.points(marker)[0], given);

    const Key unlevelled = scene.insertMarker(scene.root(), {1, 2, std::nan("")});
    EXPECT_TRUE(std::isnan(scene.points(unlevelled)[0].z));
    EXPECT_EQ(scene.insertMarker(scene.root(), {std::nan(""), 2, 3}), 0u);
}

TEST(Scene, OpensNamedSegmentsOnceAndNamelessOnesAnew)
{
    Scene scene;
    const Key sketch = scene.segment(scene.root(), {"workarea", "sketch"});
    EXPECT_EQ(scene.segment(scene.root(), {"workarea", "sketch"}), sketch);
    EXPECT_EQ(scene.find(scene.root(), "workarea"), scene.parent(sketch));
    EXPECT_EQ(scene.find(scene.root(), {"workarea", "markers"}), 0u);
    EXPECT_NE(scene.segment(sketch), scene.segment(sketch));
    scene.remove(scene.parent(sketch));
    EXPECT_FALSE(scene.exists(sketch));
    EXPECT_EQ(scene.find(scene.root(), "workarea"), 0u);
    EXPECT_EQ(scene.segment(sketch, "late"), 0u);
    scene.attributes(sketch).lineWeight = 3; // must do no harm
}

// Compares random insertions, extensions and deletions with a simple list of the expected lines.
TEST(Scene, KeepsEveryKeyRightWhileOthersComeAndGo)
{
    Scene scene;
    std::mt19937 random(7);
    const Key places[] = {scene.segment(scene.root(), "a"), scene.segment(scene.root(), "b")};
    struct Line {
        Key key;
        std::vector<Point> points;
    };
    std::vector<Line> alive;
    std::vector<Key> gone;
    for (int step = 0; step < 30000; ++step) {
        const unsigned randomState = random() % 10;
        const Point p{double(random() % 100000), double(random() % 100000), double(step)};
        if (randomState < 4 || alive.empty()) {
            alive.push_back({scene.insertPolyline(places[random() % 2], {&p, 1}), {p}});
        } else if (randomState < 6) {
            Line &line = alive[random() % alive.size()];
            ASSERT_TRUE(scene.append(line.key, p));
            line.points.push_back(p);
        } else {
            const std::size_t index = random() % alive.size();
            scene.remove(alive[index].key);
            gone.push_back(alive[index].key);
            alive.erase(alive.begin() + index);
        }
    }
    for (const Line &line : alive) {
        const auto points = scene.points(line.key);
        ASSERT_EQ(std::vector<Point>(points.begin(), points.end()), line.points);
    }
    for (const Key key : gone)
        ASSERT_FALSE(scene.exists(key));
    EXPECT_EQ(scene.items(places[0]).size() + scene.items(places[1]).size(), alive.size());
}

TEST(Scene, LeadsFromAnItemToItsOwner)
{
    Scene scene;
    const Key figure = scene.segment(scene.root(), "figure");
    scene.setOwner(figure, 77);
    const Key piece = scene.insertLine(scene.segment(figure), {0, 0, 0}, {1, 1, 0});
    EXPECT_EQ(scene.owner(piece), 77u);
    scene.setOwner(piece, 78);
    EXPECT_EQ(scene.owner(piece), 78u);
    scene.remove(figure);
    EXPECT_EQ(scene.owner(piece), 0u);
}

TEST(Scene, ExtentsFollowArcsIncludesAndVisibility)
{
    Scene scene;
    const Key model = scene.segment(scene.root(), "model");
    const Key arc = scene.insertArc(model, {0, 0, 0}, {5, 5, 0}, {10, 0, 0}); // a half circle about (5, 0)
    EXPECT_EQ(scene.type(arc), Type::Arc);
    EXPECT_NEAR(scene.extents(arc).high.y, 5, 1e-12);
    EXPECT_EQ(scene.type(scene.insertArc(model, {0, 0, 0}, {5, 0, 0}, {10, 0, 0})), Type::Polyline);

    const Key preview = scene.segment(scene.root(), "preview");
    ASSERT_NE(scene.include(preview, model), 0u);
    EXPECT_EQ(scene.include(model, preview), 0u) << "a ring";
    EXPECT_NEAR(scene.extents(preview).high.x, 10, 1e-12);
    scene.attributes(model).isHidden = true;
    EXPECT_TRUE(scene.extents(preview, true).isEmpty());
    scene.attributes(model).isHidden = false;
    scene.attributes(scene.root()).show(Lines, false);
    EXPECT_TRUE(scene.extents(scene.root(), true).isEmpty());
}

TEST(Symbols, AreReadFromTheirTexts)
{
    const struct {
        const char *text;
        MarkerSymbol symbol;
    } rows[] = {
        {".", {MarkerSymbol::None, MarkerSymbol::Dot}},
        {"+", {MarkerSymbol::None, MarkerSymbol::Plus}},
        {"X", {MarkerSymbol::None, MarkerSymbol::Cross}},
        {"*", {MarkerSymbol::None, MarkerSymbol::Star}},
        {"()", {MarkerSymbol::Circle, MarkerSymbol::Empty}},
        {"(*)", {MarkerSymbol::Circle, MarkerSymbol::Filled}},
        {"(())", {MarkerSymbol::Circle, MarkerSymbol::Ring}},
        {"[x]", {MarkerSymbol::Square, MarkerSymbol::Cross}},
        {"<.>", {MarkerSymbol::Diamond, MarkerSymbol::Dot}},
        {"/\\", {MarkerSymbol::Up, MarkerSymbol::Empty}},
        {"\\*/", {MarkerSymbol::Down, MarkerSymbol::Filled}},
        {"\\./", {MarkerSymbol::Down, MarkerSymbol::Dot}},
        {"|*>", {MarkerSymbol::Right, MarkerSymbol::Filled}},
        {"<*|", {MarkerSymbol::Left, MarkerSymbol::Filled}},
    };
    for (const auto &row : rows)
        EXPECT_TRUE(markerSymbol(QString(row.text)) == row.symbol) << row.text;
    EXPECT_EQ(linePattern(u"- - "), LinePattern::Dashed);
    EXPECT_EQ(linePattern(u"----"), LinePattern::Solid);
    EXPECT_EQ(linePattern(u"..."), LinePattern::Dotted);
}
