#include "kit/scene/picking.h"
#include "kit/scene/scenepainter.h"

#include <QDir>
#include <QFile>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

using namespace scene;

namespace {

const SceneTheme light;
const SceneTheme dark{
    QColor(0xF7, 0xF9, 0xFB), QColor(0x1B, 0x21, 0x28), QColor(0x8F, 0xBB, 0xFF), QColor(0x7F, 0x8B, 0x98)};

QImage paintedBy(ScenePainter &scenePainter, const Scene &scene, const Camera &camera, const QSize &size,
    const SceneTheme &theme = light, Key root = 0)
{
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(theme.background);
    QPainter painter(&image);
    scenePainter.paint(painter, scene, root ? root : scene.root(), View(camera, size), theme);
    return image;
}

QImage painted(
    const Scene &scene, const Camera &camera, const QSize &size, const SceneTheme &theme = light, Key root = 0)
{
    ScenePainter anew;
    return paintedBy(anew, scene, camera, size, theme, root);
}

Camera above(double x, double y, double width, double height)
{
    return {.position = {x, y, 1000}, .target = {x, y, 0}, .width = width, .height = height};
}

/// Returns the share of pixels that clearly differ from a reference picture, which somebody has checked by eye. Rims of
/// texts and smooth lines may differ a little between versions of Qt.
double difference(const QImage &image, const QString &name)
{
    if (qEnvironmentVariableIsSet("QUILLMARK_NEW_PICTURES")) {
        image.save(QString(TEST_DATA "/") + name);
        return 0;
    }
    const QImage known = QImage(QString(TEST_DATA "/") + name).convertToFormat(image.format());
    if (known.size() != image.size())
        return 1;
    int different = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QRgb a = image.pixel(x, y), b = known.pixel(x, y);
            different
                += std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b)) > 150;
        }
    if (different * 100 > image.width() * image.height())
        image.save(QDir::tempPath() + "/different-" + name);
    return double(different) / (image.width() * image.height());
}

/// Draws a site as after a survey: a road with its points, a house, a tree, all symbols and an arc.
void fillSite(Scene &scene)
{
    std::array<QRgb, 256> palette{};
    palette[1] = 0xFFFF0000, palette[2] = 0xFFFFFF00, palette[3] = 0xFF00FF00, palette[5] = 0xFF0000FF;
    scene.setPalette(palette);
    const Key house = scene.segment(scene.root(), "house");
    scene.attributes(house).colour(Faces, QColor(0x80, 0x90, 0xA0, 0x30));
    scene.attributes(house).colour(Edges, Colour::Soft);
    const Point corners[] = {{500010, 5538060, 0}, {500030, 5538062, 0}, {500028, 5538078, 0}, {500008, 5538076, 0}};
    scene.insertPolygon(house, corners);

    const Key curb = scene.segment(scene.root(), "curb");
    scene.attributes(curb).colour(Geometry, Colour::Accent);
    scene.attributes(curb).lineWeight = 4;
    const Point line[] = {{500000, 5538020, 0}, {500040, 5538035, 0}, {500080, 5538040, 0}};
    scene.insertPolyline(curb, line);
    const Key arrow = scene.segment(scene.root());
    scene.attributes(arrow).arrow = Arrow::AtEnd;
    scene.attributes(arrow).lineWeight = 2;
    scene.insertArc(arrow, {500080, 5538040, 0}, {500094, 5538046, 0}, {500100, 5538060, 0});
    for (int i = 0; i < 3; ++i) {
        const Key hedge = scene.segment(scene.root());
        scene.attributes(hedge).linePattern = LinePattern(i + 1);
        scene.attributes(hedge).colour(Lines, i == 0 ? Colour(2) : Colour(Colour::Soft));
        scene.attributes(hedge).lineWeight = i + 1;
        scene.insertLine(hedge, {500000, 5538010.0 - 4 * i, 0}, {500110, 5538018.0 - 4 * i, 0});
    }
    const Key points = scene.segment(scene.root(), "points");
    scene.attributes(points).alignment = alignment(u"<v");
    for (int i = 0; i < 3; ++i) {
        scene.insertMarker(points, line[i]);
        scene.insertText(points, line[i] + Point{1, 1, 0}, QString("10%1 TREE").arg(39 + i));
    }
    const char *symbols[] = {"*", "x", "+", ".", "()", "(*)", "(.)", "(+)", "(x)", "(())", "[]", "[*]", "[.]", "[x]",
        "<>", "<*>", "<.>", "<+>", "/\\", "/*\\", "/.\\", "|>", "|*>", "<|", "<*|", "\\/", "\\*/"};
    for (int i = 0; i < 27; ++i) {
        const Key one = scene.segment(scene.root());
        scene.attributes(one).markerSymbol = markerSymbol(QString(symbols[i]));
        scene.attributes(one).markerSize = 2.5;
        scene.insertMarker(one, {500050.0 + 6 * (i % 9), 5538076.0 - 7 * (i / 9), 0});
    }
}

Net hill(int side)
{
    Net net;
    for (int y = 0; y <= side; ++y)
        for (int x = 0; x <= side; ++x)
            net.points.push_back({x * 100.0 / side, y * 100.0 / side,
                20 * std::exp(-(std::pow(x * 2.0 / side - 1, 2) + std::pow(y * 2.0 / side - 1, 2)) * 4)});
    for (std::uint32_t y = 0; y < std::uint32_t(side); ++y)
        for (std::uint32_t x = 0; x < std::uint32_t(side); ++x) {
            const std::uint32_t a = y * (side + 1) + x, b = a + side + 1;
            net.triangles.push_back({a, a + 1, b});
            net.triangles.push_back({a + 1, b + 1, b});
        }
    return net;
}

} // namespace

TEST(Painting, ShowsASiteInBothThemes)
{
    Scene scene;
    fillSite(scene);
    const Camera camera = above(500055, 5538040, 120, 90);
    EXPECT_LT(difference(painted(scene, camera, {640, 480}, light), "site-light.png"), 0.01);
    EXPECT_LT(difference(painted(scene, camera, {640, 480}, dark), "site-dark.png"), 0.01);
}

TEST(Painting, AHillHidesWhatLiesBehindIt)
{
    Scene scene;
    const Key ground = scene.segment(scene.root());
    scene.attributes(ground).colour(Faces, QColor(0xC8, 0xB4, 0x8C));
    scene.insertSurface(ground, hill(40));
    const Key fence = scene.segment(scene.root());
    scene.attributes(fence).lineWeight = 3;
    scene.attributes(fence).colour(Geometry, Colour::Accent);
    scene.insertLine(fence, {0, 85, 1}, {100, 85, 1});
    scene.insertMarker(fence, {50, 50, 20});
    scene.insertMarker(fence, {50, 90, 1});
    Camera camera{.position = {-100, -250, 120}, .target = {50, 50, 5}, .up = {0, 0, 1}, .width = 140, .height = 105};
    EXPECT_LT(difference(painted(scene, camera, {640, 480}), "hill.png"), 0.01);
    const QImage even = painted(scene, camera, {640, 480});
    camera.projection = Projection::Perspective;
    Camera farAway = camera;
    farAway.position = camera.target + camera.direction() * 2e9;
    const QImage fromFarAway = painted(scene, farAway, {640, 480});
    int different = 0;
    for (int y = 0; y < even.height(); ++y)
        for (int x = 0; x < even.width(); ++x)
            different += std::abs(qGray(even.pixel(x, y)) - qGray(fromFarAway.pixel(x, y))) > 8;
    EXPECT_LT(different, 20) << "from there nothing is left of perspective, but still the near hides the far";
    camera.position.z = 60;
    EXPECT_LT(difference(painted(scene, camera, {640, 480}), "hill-perspective.png"), 0.01);
    scene.attributes(ground).show(Edges, false);
    EXPECT_LT(difference(painted(scene, above(50, 50, 120, 90), {320, 240}), "hill-plan.png"), 0.01);
}

TEST(Painting, ColoursOfTheOtherThemeStandOut)
{
    for (const QRgb colour : {qRgb(0, 0, 255), qRgb(128, 64, 0), qRgb(0, 100, 0)}) {
        const QRgb seen = legible(colour, dark);
        EXPECT_GE(contrast(seen, dark.background.rgb()), 4.5);
        EXPECT_LT(std::abs(QColor(seen).hsvHueF() - QColor(colour).hsvHueF()), 0.05)
            << QColor(colour).name().toStdString();
    }
    EXPECT_EQ(legible(qRgb(0, 0, 0), dark), dark.foreground.rgb());
    EXPECT_EQ(legible(qRgb(255, 255, 240), light), light.foreground.rgb());
    EXPECT_EQ(legible(qRgb(128, 128, 128), light), qRgb(128, 128, 128)) << "faint as it was meant";
}

TEST(Painting, WhatIsDrawnOnASurfaceStandsOutInBothThemes)
{
    for (const QColor colour : {QColor(0x99, 0xFF, 0x7A), QColor(0xFF, 0xFF, 0x80), QColor(0x80, 0xA0, 0xFF)}) {
        Scene scene;
        const Key ground = scene.segment(scene.root());
        scene.attributes(ground).colour(Faces, colour);
        scene.attributes(ground).show(Edges, false);
        scene.insertSurface(ground, hill(2));
        for (const SceneTheme &theme : {light, dark}) {
            const QRgb seen = painted(scene, above(50, 50, 20, 15), {320, 240}, theme).pixel(160, 120);
            EXPECT_NE(seen, theme.background.rgba());
            EXPECT_GT(contrast(seen, theme.foreground.rgba()), 4.5) << qPrintable(colour.name());
        }
    }
}

TEST(Painting, KeepsTheFacesOfThePictureBeforeOnlyWhileTheyAreTrue)
{
    Scene scene;
    const Key ground = scene.segment(scene.root()), points = scene.segment(scene.root());
    const QSize window(320, 240);
    Camera camera = above(50, 50, 140, 105);
    Key surface = scene.insertSurface(ground, hill(10));
    ScenePainter kept;
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"nothing", [] {}},
        {"a point on it",
            [&] {
                scene.insertMarker(points, {50, 50, 20});
            }},
        {"another colour", [&] { scene.attributes(ground).colour(Faces, QColor(0xC8, 0x20, 0x20)); }},
        {"another camera",
            [&] {
                camera = camera.moved({-15, 0, 0});
            }},
        {"another surface",
            [&] {
                scene.remove(surface);
                surface = scene.insertSurface(ground, hill(4));
            }},
        {"none", [&] { scene.remove(surface); }},
    };
    for (const auto &[name, change] : changes) {
        change();
        EXPECT_EQ(paintedBy(kept, scene, camera, window), painted(scene, camera, window)) << name;
    }
}

TEST(Painting, ShrinksPointsThatWouldCoverEachOther)
{
    Scene scene;
    const Key points = scene.segment(scene.root());
    scene.attributes(points).colour(Markers, Colour::Accent);
    for (int i = 0; i < 5000; ++i)
        scene.insertMarker(points, {i % 97 * 1.03, i % 71 * 1.05, 0});
    EXPECT_LT(difference(painted(scene, above(50, 37, 120, 90), {320, 240}), "dense.png"), 0.01);
    EXPECT_LT(difference(painted(scene, above(50, 37, 24, 18), {320, 240}), "dense-near.png"), 0.01);
}

TEST(Painting, SurvivesWhatNobodyWouldDraw)
{
    Scene scene;
    const Camera wide = above(0, 0, 1e-3, 1e-3), none{.position = {}, .target = {}, .up = {}, .width = 0, .height = -1};
    painted(scene, wide, {320, 240});
    const Key all = scene.segment(scene.root());
    scene.attributes(all).linePattern = LinePattern::Dashed;
    scene.attributes(all).arrow = Arrow::AtEnd;
    scene.insertMarker(all, {0, 0, std::nan("")});
    scene.insertLine(all, {-1e7, -1e7, 0}, {1e7, 1e7, std::nan("")});
    scene.insertArc(all, {-1e7, 0, 0}, {0, 1, 0}, {1e7, 0, 0});
    scene.insertCircle(all, {0, 1e7, 0}, {1e7, 0, 0}, {0, -1e7, 0}, true);
    const Point corners[] = {{-1e7, -1e7, 0}, {1e7, -1e7, 0}, {0, 1e7, 0}};
    scene.insertPolygon(all, corners);
    for (const Camera &camera : {wide, above(0, 0, 1e9, 1e9), none})
        for (const Projection projection : {Projection::Orthographic, Projection::Perspective, Projection::Stretched})
            for (const QSize &size : {QSize(320, 240), QSize(1, 1)}) {
                Camera looking = camera;
                looking.projection = projection;
                painted(scene, looking, size);
                painted(scene, looking.orbited(30, 40), size);
                EXPECT_TRUE(std::isfinite(View(looking, size).toPixel(Point{1, 2, 3}).x()));
                pick(scene, scene.root(), View(looking, size), {1, 1}, 10);
            }
    QImage image(1, 1, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    ScenePainter().paint(painter, scene, scene.root(), View(wide, QSizeF(0, 0)), light);
}

// Such coordinates come from a slip of the finger. They must cause neither endless dashes nor invalid numbers in Qt,
// which would then fill an area for minutes.
TEST(Painting, IsNotHeldUpByPointsBeyondEveryMap)
{
    const Point here{20, 10, 5};
    for (const double far : {1e14, 1e20, 1e50, 1e120, 1e153, 1e200, 1e308}) {
        const Point east{far, 5, 0}, north{30, far, 0}, west{-0.7 * far, 15, far};
        Scene scene;
        const Key all = scene.segment(scene.root());
        scene.attributes(all).linePattern = LinePattern::Dashed;
        scene.attributes(all).arrow = Arrow::AtEnd;
        for (const auto &[from, to] : {std::pair(east, here), {east, west}, {north, here}, {west, north}})
            scene.insertLine(all, from, to);
        scene.insertArc(all, east, north, here);
        scene.insertCircle(all, here, east, north, true);
        for (const Point &corner : {north, west, Point{-10, 20, 0}}) {
            const Point corners[] = {here, corner, east};
            scene.insertPolygon(all, corners);
        }
        for (const double width : {0.05, 100.0, 1000.0, 1e9, far / 1e6, far})
            for (Camera camera : {above(here.x, here.y, width, width), above(1e9, here.y, width, width)})
                for (const Projection projection : {Projection::Orthographic, Projection::Perspective}) {
                    camera.projection = projection;
                    QImage image(320, 240, QImage::Format_ARGB32_Premultiplied);
                    QPainter painter(&image);
                    ScenePainter scenePainter;
                    scenePainter.paint(painter, scene, scene.root(), View(camera, {320, 240}), light);
                    EXPECT_LT(scenePainter.pieces(), 2000u) << far << " seen in " << width;
                }
    }
}

TEST(Painting, PrintsTheSameTreeOnPaper)
{
    Scene scene;
    fillSite(scene);
    const QTemporaryDir folder;
    const QString path = folder.filePath("site.pdf");
    {
        QPdfWriter writer(path);
        writer.setResolution(96);
        QPainter painter(&writer);
        ScenePainter().paint(
            painter, scene, scene.root(), View(above(500055, 5538040, 120, 90), QSizeF(640, 480)), light);
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.read(5) == "%PDF-");
    EXPECT_GT(file.size(), 4000);
}

// A line that ends far outside the window must be in the right place when a pixel is a millimetre.
TEST(Painting, IsExactAtLargeCoordinatesAndHighZoom)
{
    Scene scene;
    scene.insertLine(scene.root(), {0, 5538630.7027, 0}, {1000000, 5538630.7027, 0});
    scene.insertLine(scene.root(), {500000.1234, 0, 0}, {500000.1234, 1e7, 0});
    const QImage image = painted(scene, above(500000.1234, 5538630.7027, 0.101, 0.101), {101, 101});
    EXPECT_LT(qGray(image.pixel(10, 50)), 100);
    EXPECT_LT(qGray(image.pixel(50, 90)), 100);
    EXPECT_GT(qGray(image.pixel(10, 47)), 200);
    EXPECT_GT(qGray(image.pixel(53, 90)), 200);
}

TEST(Picking, GivesBackTheStoredPointAndTheOthersBelowTheFinger)
{
    Scene scene;
    const Key points = scene.segment(scene.root());
    const Point stored{500000.1234, 5538630.7027, 100.004};
    const Key near = scene.insertMarker(points, stored);
    const Key next = scene.insertMarker(points, stored + Point{0.5, 0, 0});
    scene.insertMarker(points, stored + Point{50, 0, 0});
    const Key line = scene.insertLine(points, stored - Point{10, 0.1, 0}, stored + Point{10, -0.1, 0});
    const View view(above(stored.x, stored.y, 64, 48), QSizeF(640, 480));
    const auto hits = pick(scene, scene.root(), view, view.toPixel(stored) + QPointF(1, 1), 15);
    ASSERT_EQ(hits.size(), 3u);
    EXPECT_EQ(hits[0].item, near);
    EXPECT_EQ(hits[0].at, stored);
    EXPECT_EQ(hits[1].item, next);
    EXPECT_EQ(hits[2].item, line) << "points come before the lines through them";

    const Key ground = scene.insertSurface(
        points, {{stored - Point{9, 9, 0}, stored + Point{9, -9, 0}, stored + Point{0, 9, 6}}, {{0, 1, 2}}, {}});
    const Hit onGround = pick(scene, scene.root(), view, view.toPixel(stored), 5).back();
    EXPECT_EQ(onGround.item, ground);
    EXPECT_LT(length(onGround.at - stored - Point{0, 0, 3}), 1e-6) << "halfway up";
    EXPECT_EQ(pick(scene, scene.root(), view, view.toPixel(stored + Point{8, 8, 0}), 5).size(), 0u);
    scene.remove(ground);

    scene.attributes(points).setSelectable(Markers, false);
    EXPECT_EQ(pick(scene, scene.root(), view, view.toPixel(stored), 15).size(), 1u);
    scene.attributes(points).show(Lines, false);
    EXPECT_TRUE(pick(scene, scene.root(), view, view.toPixel(stored), 15).empty());
}

TEST(Picking, FindsAWideArcWhereItIsDrawn)
{
    Scene scene;
    const auto at = [](double angle) { return Point{250 * std::cos(angle), 250 * std::sin(angle), 0}; };
    scene.insertArc(scene.root(), at(0), at(0.4), at(0.8));
    for (const double angle : {0.1, 0.22, 0.375, 0.61}) {
        const View view(above(at(angle).x, at(angle).y, 0.64, 0.48), QSizeF(640, 480)); // one pixel is one millimetre
        const auto hits = pick(scene, scene.root(), view, view.toPixel(at(angle)), 5);
        ASSERT_EQ(hits.size(), 1u);
        EXPECT_LT(length(hits.front().at - at(angle)), 0.001);
    }
}

TEST(Picking, FindsInALargeSceneWhatAPlainSearchFinds)
{
    Scene scene;
    const Key points = scene.segment(scene.root());
    std::vector<Key> keys;
    std::vector<Point> places;
    unsigned seed = 5;
    const auto next = [&] { return double((seed = seed * 1664525u + 1013904223u) >> 8) / (1 << 24) * 1000; };
    for (int i = 0; i < 20000; ++i) {
        places.push_back({next(), next(), 0});
        keys.push_back(scene.insertMarker(points, places.back()));
        if (i == 15000) // builds the place index, which must follow the later changes
            pick(scene, scene.root(), View(above(500, 500, 1000, 1000), QSizeF(500, 500)), {250, 250}, 5);
        if (i > 15000 && i % 3 == 0)
            scene.remove(keys[i - 10000]), places[i - 10000] = {-1, -1, 0};
        if (i > 15000 && i % 7 == 0) {
            places[i - 9999] = {next(), next(), 0};
            if (!scene.setPoints(keys[i - 9999], {&places[i - 9999], 1}))
                places[i - 9999] = {-1, -1, 0};
        }
    }
    const View view(above(500, 500, 1000, 1000), QSizeF(500, 500));
    for (int x = 20; x < 500; x += 60) {
        const QRectF area(x, x, 30, 20);
        std::size_t expected = 0;
        for (const Point &p : places)
            expected += p.x >= 0 && area.contains(view.toPixel(p));
        const std::vector<Hit> hits = pickArea(scene, scene.root(), view, area);
        EXPECT_EQ(hits.size(), expected);
        EXPECT_FALSE(certainlyHasAtLeast(scene, scene.root(), view, area, Markers, expected + 1));
    }
    const QRectF everywhere(-1, -1, 502, 502);
    const std::size_t all = pickArea(scene, scene.root(), view, everywhere).size();
    EXPECT_TRUE(certainlyHasAtLeast(scene, scene.root(), view, everywhere, Markers, all));
    EXPECT_FALSE(certainlyHasAtLeast(scene, scene.root(), view, everywhere, Markers, all + 1));
    EXPECT_FALSE(certainlyHasAtLeast(scene, scene.root(), view, everywhere, Lines, 1));
}

TEST(Camera, KeepsItsDistanceWhenItTurns)
{
    const Camera camera{.position = {10, 20, 130}, .target = {10, 20, 30}};
    const Camera east = camera.orbited(0, -90);
    EXPECT_NEAR(length(east.position - east.target), 100, 1e-9);
    EXPECT_NEAR(east.direction().z, 0, 1e-9);
    EXPECT_NEAR(dot(east.up, east.direction()), 0, 1e-9);
    EXPECT_NEAR(camera.zoomed(1.25).width, 80, 1e-9);
    const View view(east, QSizeF(200, 100));
    const Point p = view.toWorld({30, 40});
    EXPECT_NEAR(view.toPixel(p).x(), 30, 1e-9);
    EXPECT_NEAR(view.toPixel(p).y(), 40, 1e-9);
}

TEST(Painting, OfAHeapOfTextsTheTopOneStaysLegible)
{
    Scene heap, alone;
    const Key below = heap.segment(heap.root()), onTop = heap.segment(heap.root());
    for (int i = 0; i < 100; ++i)
        heap.insertText(below, {i * 0.1, 0, 0}, QString("Lot %1").arg(i));
    for (const auto &[scene, segment] : {std::pair{&heap, onTop}, {&alone, alone.root()}}) {
        scene->insertText(segment, {0, 0, 0}, "Station");
        scene->insertText(segment, {0, 30, 0}, "Apart");
    }
    EXPECT_EQ(painted(heap, above(0, 0, 200, 200), {200, 200}), painted(alone, above(0, 0, 200, 200), {200, 200}));
}

TEST(Painting, TwoNumbersSideBySideAreNotReadAsOne)
{
    Scene crowd, spaced;
    for (int row = 0; row < 15; ++row)
        for (int column = 0; column < 4; ++column)
            for (Scene *scene : {&crowd, &spaced}) // 53 pixels are just the width of a number
                if (scene == &crowd || column % 2)
                    scene->insertText(scene->root(), {column * 53. - 100, row * 24. - 170, 0}, "100.25");
    const Camera camera = above(0, 0, 400, 400);
    EXPECT_EQ(painted(crowd, camera, {400, 400}), painted(spaced, camera, {400, 400}));
}

TEST(Painting, LeavesOutTextsWhereNamesArePlaced)
{
    Scene both, apart;
    both.insertText(both.root(), {0, 0, 0}, "100.25");
    for (Scene *scene : {&both, &apart})
        scene->insertText(scene->root(), {0, 30, 0}, "Apart");
    const Camera camera = above(0, 0, 200, 200);
    QImage image(200, 200, QImage::Format_ARGB32_Premultiplied);
    image.fill(light.background);
    QPainter painter(&image);
    ScenePainter().paint(painter, both, both.root(), View(camera, image.size()), light, {}, 0,
        [](const QList<QRectF> &texts) { return texts.first(1); });
    EXPECT_EQ(image, painted(apart, camera, {200, 200}));
}
