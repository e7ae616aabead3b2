#include "datamodel/points/points.h"
#include "datamodel/surfaces.h"
#include "mapview/mapgrids.h"
#include "mapview/mapoperators.h"
#include "mapview/ndcview.h"
#include "units/surveyutility.h"

#include <QCoreApplication>
#include <QPainter>
#include <QTemporaryDir>
#include <QXmlStreamReader>

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <thread>

using namespace scene;

namespace {

struct Program : MapHost, MapPicks {
    InstrumentKind instrument = InstrumentKind::GnssRover;
    std::optional<PntXYZ> station;
    std::optional<Box> layers;
    bool showsPoints = false;
    bool offersToolbar = false;
    int choice = 0;
    QHash<Key, Object *> points;

    QStringList asked, told;
    PntXYZ toolbarAt;
    QList<QRectF> keptFree;
    std::optional<View> painted;

    std::vector<MapLabel> DrawPointLabels(
        const View &view, bool, const QFont &, const QList<QRectF> &areas, const QList<QRectF> &) override
    {
        painted = view;
        keptFree = areas;
        return {};
    }
    InstrumentKind GetInstrumentKind() const override { return instrument; }
    std::optional<PntXYZ> GetOccupiedPoint() const override { return station; }
    std::optional<Box> RefreshLayers() override { return layers; }
    Object *FindPointByMarker(Object &, Key marker) override { return points.value(marker); }
    int ChooseFrom(const QStringList &entries, const QPointF &) override
    {
        asked = entries;
        return choice;
    }
    bool ShowsTappedPoints() const override { return showsPoints; }
    void NotifyPointPicked(Object *point, Key) override { told << "picked " + nameOf(point); }
    void SelectPoint(Object &point, scene::Key) override { told << "select " + nameOf(&point); }
    void FigurePicked(Key, bool isForTool) override { told << (isForTool ? "line" : "figure"); }
    void BackgroundLinePicked(Object &, Key, bool) override { told << "drawing"; }
    void AlignmentPicked(Object &) override { told << "alignment"; }
    void CancelPick() override { told << "end"; }
    bool OffersMapToolbar() const override { return offersToolbar; }
    void ShowMapToolbar(const PntXYZ &at) override { told << "toolbar", toolbarAt = at; }

    static QString nameOf(const Object *object)
    {
        const auto *point = dynamic_cast<const PointType *>(object);
        return point ? point->getName() : "nothing";
    }
};

struct Map : testing::Test {
    Map()
    {
        model.redrawSwitch().set(true);
        QObject::connect(&view, &NDCView::redrawNeeded, [this] { ++redraws; });
        view.SetWindowSize({800, 500});
        pointsKey = model.scene().segment(model.ModelKey(), "points");
        model.scene().setOwner(pointsKey, std::uintptr_t(&collection));
    }
    Key store(const QString &name, double easting, double northing, double elevation = 10)
    {
        auto point = std::make_unique<CgPoint>();
        point->setName(name);
        point->setDesc(name.isEmpty() ? "" : "tree");
        const Key marker = model.scene().insertMarker(pointsKey, {easting, northing, elevation});
        program.points[marker] = point.get();
        stored.push_back(std::move(point));
        return marker;
    }
    void drag(NDCOperator &tool, QPointF from, QPointF to)
    {
        tool.OnLButtonDown({from});
        tool.OnLButtonDownAndMove({(from + to) / 2});
        tool.OnLButtonDownAndMove({to});
        tool.OnLButtonUp({to});
    }
    static void tap(NDCOperator &&tool, QPointF at)
    {
        tool.OnLButtonDown({at});
        tool.OnLButtonUp({at + QPointF(2, 1)});
    }
    void settle() { QCoreApplication::processEvents(); }

    NDCModel model;
    CSurveyUtility units;
    Program program;
    NDCView view{model, units, program, program};
    Object collection{nullptr, kindCgPoints};
    std::vector<std::unique_ptr<CgPoint>> stored;
    Key pointsKey = 0;
    int redraws = 0;
};

} // namespace

TEST_F(Map, RedrawsOnceHoweverManyAsk)
{
    settle();
    redraws = 0;
    std::thread instrument([this] { view.UpdateSafe(); });
    instrument.join();
    for (int i = 0; i < 10; ++i)
        view.UpdateSafe();
    settle();
    EXPECT_EQ(redraws, 1);
    view.SetCamera(view.GetCamera().moved({10, 0, 0}));
    settle();
    EXPECT_EQ(redraws, 2) << "what is seen is where a tap falls";
    model.redrawSwitch().set(false);
    view.UpdateSafe();
    settle();
    EXPECT_EQ(redraws, 2) << "no project is open";
}

TEST_F(Map, FitsToBackgroundLayersBeforeTheDrawing)
{
    store("1", 0, 0);
    store("2", 100, 10);
    view.FitWorld();
    EXPECT_NEAR(view.GetCamera().width, 110, 1e-9);
    EXPECT_NEAR(view.GetCamera().target.x, 50, 1e-9);
    program.layers.emplace();
    program.layers->add(Point{1000, 1000, 0});
    program.layers->add(Point{2000, 1100, 0});
    view.FitWorld();
    EXPECT_NEAR(view.GetCamera().target.x, 1500, 1e-9);
}

TEST_F(Map, ShowsTheWholeProjectBesideTheOverlay)
{
    for (const double turn : {0., 90., 30.}) {
        for (const QSizeF size : {QSizeF(1120, 650), QSizeF(360, 560), QSizeF(600, 340)}) {
            view.SetWindowSize(size);
            view.SetViewRotation(turn);
            store("1", 614905.924, 5661020.133);
            store("2", 614940.649, 5660998.728);
            view.FitBesideOverlay();
            for (const Point &point : {Point{614905.924, 5661020.133, 10}, Point{614940.649, 5660998.728, 10}}) {
                const QPointF at = view.view().toPixel(point);
                EXPECT_GT(at.x(), 8) << turn;
                EXPECT_LT(at.x(), size.width() - 8) << turn;
                EXPECT_GT(at.y(), 64) << turn;
                EXPECT_LT(at.y(), size.height() - 44) << turn;
            }
        }
    }
}

TEST_F(Map, BringsPlacesIntoViewFromNoNearerThanItWas)
{
    const PntXYZ stake{614905.924, 5661020.133, 10}, house{614940.649, 5660998.728};
    for (const double turn : {0., 90., 30.}) {
        for (const QSizeF size : {QSizeF(1120, 650), QSizeF(360, 285), QSizeF(600, 340)}) {
            view.SetWindowSize(size);
            view.SetViewRotation(turn);
            view.ZoomToStakeTarget(stake, {stake.x, stake.y + 0.02, 10});
            view.BringAllIntoView({stake, PntXYZ(), house});
            for (const PntXYZ &place : {stake, house}) {
                const QPointF at = view.view().toPixel(scenePoint(place));
                EXPECT_TRUE(QRectF(8, 64, size.width() - 16, size.height() - 108).contains(at))
                    << turn << ' ' << size.width() << ": " << at.x() << ' ' << at.y();
            }
            const Camera seen = view.GetCamera();
            view.BringIntoView(stake);
            view.BringAllIntoView({});
            EXPECT_TRUE(view.GetCamera() == seen) << "what is seen stays where it is";
            view.BringIntoView({stake.x + 1000, stake.y, 10});
            EXPECT_EQ(view.GetCamera().width, seen.width);
        }
    }
}

TEST_F(Map, SurvivesEmptyAndOddScenes)
{
    QImage image(320, 240, QImage::Format_ARGB32_Premultiplied);
    const auto paintAll = [&] {
        for (const QSizeF size : {QSizeF(320, 240), QSizeF(0, 0), QSizeF(1, 1)}) {
            view.SetWindowSize(size);
            for (int mode = 1; mode <= 8; ++mode) {
                view.SetViewMode(mode);
                ASSERT_GT(view.GetCamera().width, 0);
                ASSERT_TRUE(std::isfinite(view.GetCamera().position.x));
                QPainter painter(&image);
                view.Paint(painter);
                painter.end();
                view.Select({10, 10});
                view.PlaceOf({10, 10});
            }
        }
        for (int i = 0; i < 100; ++i)
            view.ZoomAbout({3, 3}, 4);
        EXPECT_GE(view.GetCamera().width, 0.01) << "no endless zoom";
        for (int i = 0; i < 100; ++i)
            view.ZoomAbout({3, 3}, 0.25);
        EXPECT_LT(view.GetCamera().width, 1e10);
    };
    paintAll();
    const Key lonely = store("1", 5, 5);
    view.ZoomToObject(lonely);
    paintAll();
    model.scene().insertMarker(pointsKey, {1e7, -1e7, undefined});
    view.UpdatePositionMarker(5, 5, undefined, 1, 45);
    paintAll();
}

TEST_F(Map, KeepsTenCameras)
{
    for (int i = 1; i <= 11; ++i) {
        view.FitBox(0, i, 0, i, 0, false);
        view.PushCameraHistory(1);
    }
    for (int i = 11; i >= 2; --i) {
        view.PushCameraHistory(0);
        EXPECT_EQ(view.GetCamera().width, i);
    }
    view.PushCameraHistory(0);
    EXPECT_EQ(view.GetCamera().width, 2);
}

TEST_F(Map, TurnsWithItsLabel)
{
    EXPECT_EQ(view.GetRotationText(), "N");
    view.SetViewRotation(90);
    EXPECT_EQ(view.GetRotationText(), "E");
    const View turned = view.view();
    EXPECT_LT(turned.toPixel(Point{1, 0, 0}).y(), turned.toPixel(Point{0, 0, 0}).y()) << "east is up";
    view.SetViewRotation(45);
    EXPECT_EQ(view.GetRotationText(), " 45\u00B0");
    view.SetViewRotation(12, "1042");
    view.RefreshViewRotation();
    EXPECT_EQ(view.GetRotationText(), "1042");
}

// After a fit, the northernmost point is at the height of the title.
TEST_F(Map, LeavesRoomForNamesBesideTheTitle)
{
    view.SetTitle("Harbour Road");
    QImage image(800, 500, QImage::Format_RGB32);
    QPainter painter(&image);
    view.Paint(painter);
    const auto isKeptFree = [this](const QPointF &pixel) {
        return std::ranges::any_of(program.keptFree, [&](const QRectF &area) { return area.contains(pixel); });
    };
    EXPECT_TRUE(isKeptFree({100, 20}));
    EXPECT_FALSE(isKeptFree({400, 20}));
    EXPECT_FALSE(isKeptFree({700, 36}));
    view.SetViewRotation(90, "To instrument");
    view.Paint(painter);
    EXPECT_TRUE(isKeptFree({700, 36})) << "what the north arrow says";
}

TEST_F(Map, ShowsThePassingTitleAndThenTheLastOne)
{
    view.SetTitle("Harbour Road");
    view.SetTitle("Drag", 1);
    EXPECT_EQ(view.GetTitle(), "Drag");
    view.SetTitle("", 1);
    EXPECT_EQ(view.GetTitle(), "Harbour Road");
    view.SetHint("Tap Mode");
    EXPECT_EQ(view.GetTitle(), "Tap Mode");
    view.SetTitle("Tap a point", 1);
    EXPECT_EQ(view.GetTitle(), "Tap a point");
    view.SetTitle("", 1);
    view.SetHint({});
    EXPECT_EQ(view.GetTitle(), "Harbour Road");
}

TEST_F(Map, ShowsAScaleOnlyFromAbove)
{
    view.FitBox(0, 200, 0, 125, 0, false); // the scale bar must be at least 35 m long
    EXPECT_EQ(view.GetScaleText(), "40m");
    view.PushCameraHistory(1);
    view.SetViewMode(FromSouth);
    EXPECT_EQ(view.GetScaleText(), "");
    view.PushCameraHistory(1);
    view.SetViewMode(TopView);
    view.PushCameraHistory(0);
    EXPECT_EQ(view.GetScaleText(), "") << "of the oblique view before";
    view.PushCameraHistory(0);
    EXPECT_EQ(view.GetScaleText(), "40m");
}

TEST_F(Map, TheWayWalkedLiesUnderTheLinesAndIsOnNoPaper)
{
    const Key wall = model.scene().segment(model.ModelKey(), "wall");
    model.scene().attributes(wall).lineWeight = 9; // wider than the track
    model.scene().insertPolyline(wall, std::array{Point{10, 25, 0}, Point{70, 25, 0}});
    view.FitBox(0, 80, 0, 50, 0, false);
    const auto picture = [this](bool isPaper) {
        QImage image(800, 500, QImage::Format_ARGB32_Premultiplied);
        QPainter painter(&image);
        if (isPaper) {
            view.Paint(painter);
        } else {
            view.PaintGround(painter);
            view.PaintDrawing(painter);
        }
        return image;
    };
    const QImage paper = picture(true), before = picture(false);
    for (int i = 0; i <= 60; ++i)
        view.AddToTrack({11.0 + i * 0.9, i < 50 ? 25.0 : 35.0, 0}, 0.5);
    EXPECT_EQ(picture(true), paper);
    const QImage walked = picture(false);
    const auto isChanged = [&](int row) {
        return std::memcmp(before.constScanLine(row), walked.constScanLine(row), std::size_t(before.bytesPerLine()))
            != 0;
    };
    EXPECT_TRUE(isChanged(150)) << "beside the line";
    EXPECT_FALSE(isChanged(250)) << "on the line";
}

TEST_F(Map, FollowsThePoleAndRestsWhileItStands)
{
    QImage image(800, 500, QImage::Format_RGB32);
    const auto redrawsAfter = [&](double easting, double speed) {
        settle();
        QPainter painter(&image);
        view.Paint(painter);
        redraws = 0;
        view.UpdatePositionMarker(500, easting, 30, speed, 0);
        settle();
        return redraws;
    };
    program.instrument = InstrumentKind::TotalStation;
    view.FitBox(0, 1600, 0, 1000, 0, false);
    EXPECT_EQ(redrawsAfter(500, 0), 1);
    EXPECT_EQ(redrawsAfter(508, 0), 0) << "less than a hundredth of the field while standing";
    EXPECT_EQ(redrawsAfter(508, 0.2), 1);
    EXPECT_EQ(redrawsAfter(508, 0), 1) << "it has stopped";
    EXPECT_EQ(redrawsAfter(500, 0), 0);

    view.FitBox(460, 540, 475, 525, 0, false); // a closer view, with the pole where it was last
    QPainter painter(&image);
    view.Paint(painter);
    EXPECT_EQ(image.pixelColor(400, 250), view.GetTheme().accent);
    EXPECT_TRUE(view.HideDirectionArrow());
    EXPECT_FALSE(view.HideDirectionArrow());
}

// Receivers report no course while the surveyor walks slowly.
TEST_F(Map, ShowsThePositionWithoutACourse)
{
    view.FitBox(460, 540, 475, 525, 0, false);
    view.UpdatePositionMarker(500, 500, 30, 0.3, undefined);
    QImage image(800, 500, QImage::Format_RGB32);
    QPainter painter(&image);
    view.Paint(painter);
    EXPECT_EQ(image.pixelColor(408, 250), view.GetTheme().accent);
}

TEST_F(Map, GoesToPaperAndSaysWhenItCannot)
{
    store("1", 0, 0);
    store("2", 100, 50);
    const Camera before = view.GetCamera();
    const QTemporaryDir folder;
    for (const ExportPart part : {ExportPart::MapAsShown, ExportPart::Everything, ExportPart::Project}) {
        EXPECT_FALSE(view.ExportDrawing(part, folder.filePath("map.svg")));
        EXPECT_FALSE(view.ExportDrawing(part, folder.filePath("map.pdf")));
    }
    QFile svg(folder.filePath("map.svg"));
    ASSERT_TRUE(svg.open(QIODevice::ReadOnly));
    QXmlStreamReader xml(&svg);
    while (!xml.atEnd())
        xml.readNext();
    EXPECT_FALSE(xml.hasError());
    EXPECT_TRUE(view.ExportDrawing(ExportPart::Everything, folder.filePath("missing/map.pdf")));
    EXPECT_EQ(view.GetCamera(), before);
}

TEST_F(Map, ShowsOnPaperAllThatTheWindowShows)
{
    view.FitBox(0, 160, 0, 100, 0, false);
    const QTemporaryDir folder;
    for (const QSizeF &window : {QSizeF(800, 1000), QSizeF(1600, 500)}) { // bars were hidden
        view.SetWindowSize(window);
        const Point corner = view.view().toWorld({1, 1});
        ASSERT_FALSE(view.ExportDrawing(ExportPart::MapAsShown, folder.filePath("map.svg")));
        EXPECT_TRUE(QRectF(0, 0, 1123, 794).contains(program.painted->toPixel(corner)));
    }
}

TEST_F(Map, LocksColoursWhileAToolDrawsItsOwn)
{
    view.SetColorMode(0);
    EXPECT_TRUE(model.scene().attributes(model.ModelKey()).locksColour);
    EXPECT_EQ(model.scene().attributes(model.ModelKey()).lineColour, Colour(253));
    SceneTheme night;
    std::swap(night.foreground, night.background);
    for (const SceneTheme &theme : {SceneTheme(), night}) {
        const QColor faded(legible(resolved(unobtrusiveColour(isDark(theme)), theme, model.scene().palette()), theme));
        EXPECT_LT(faded.hslSaturation(), 20) << "red would be a warning";
        EXPECT_LT(contrast(faded.rgb(), theme.background.rgb()), 7);
    }
    view.SetColorMode(1);
    EXPECT_FALSE(model.scene().attributes(model.ModelKey()).locksColour);
}

// --- tools

TEST_F(Map, PanKeepsThePlaceUnderTheFinger)
{
    view.SetViewRotation(30);
    const PntXYZ touched = view.PlaceOf({100, 100});
    NDCOpCameraPan pan(view);
    drag(pan, {100, 100}, {320, 260});
    const QPointF now = view.view().toPixel(Point{touched.x, touched.y, 0});
    EXPECT_NEAR(now.x(), 320, 1e-6);
    EXPECT_NEAR(now.y(), 260, 1e-6);
    view.PushCameraHistory(0);
    EXPECT_NEAR(view.PlaceOf({100, 100}).x, touched.x, 1e-9);
}

TEST_F(Map, ZoomByDraggingHalvesTheFieldForHalfAUnit)
{
    view.FitBox(0, 80, 0, 50, 0, false);
    NDCOpCameraZoom zoom(view);
    drag(zoom, {400, 300}, {400, 175}); // 125 of 500 pixels; the window is 2 units high, so this is half a unit
    EXPECT_NEAR(view.GetCamera().width, 40, 1e-9);
    EXPECT_NEAR(view.GetCamera().target.x, 40, 1e-9);
    drag(zoom, {400, 490}, {400, 230}); // the last step goes beyond 0.99 units and is ignored
    EXPECT_NEAR(view.GetCamera().width, 40 * (1 - 0.52), 1e-9);
    drag(zoom, {400, 100}, {400, 225});
    EXPECT_NEAR(view.GetCamera().width, 40 * 0.48 * 1.5, 1e-9);
}

TEST_F(Map, OrbitTurnsAboutTheUprightAxis)
{
    view.FitBox(0, 80, 0, 50, 0, false);
    view.SetViewMode(FromSouth);
    const Point before = view.GetCamera().direction();
    NDCOpCameraOrbit orbit(view);
    orbit.OnLButtonDown({QPointF(400, 250)});
    orbit.OnLButtonDownAndMove({QPointF(440, 250)}); // 40 of 800 pixels, a tenth of a unit
    const Point after = view.GetCamera().direction();
    const double degrees = std::acos(dot(before, after)) * 180 / 3.14159265358979;
    EXPECT_NEAR(degrees, 90 * 0.1 * 3.14159265358979 / 2, 1e-6);
    EXPECT_NEAR(after.z, 0, 1e-9) << "without tilt";
    EXPECT_LT(after.x, 0) << "the drawing follows the finger, so the camera goes the other way";
    EXPECT_EQ(view.GetViewMode(), FreeView);
}

/// A mountain village in survey feet. One point was stored with elevation 0, and one has no elevation.
struct Village : Map {
    static constexpr double east = 6561680, north = 2099737, high = 4291;

    Village()
    {
        for (int i = 0; i < 49; ++i)
            add({east + i % 7 * 50, north + i / 7 * 40.0, high + i * 7 % 12});
        add({east + 25, north + 20, 0});
        add({east + 75, north + 20, std::nan("")});
        // The background is a drawing without elevations, so the map's camera aims at elevation 0.
        program.layers.emplace();
        program.layers->add(Point{east, north, std::nan("")});
        program.layers->add(Point{east + 300, north + 240, std::nan("")});
        view.SetViewMode(TopView);
    }
    void add(const Point &place)
    {
        places.push_back(place);
        markers.push_back(store(QString::number(places.size()), place.x, place.y, place.z));
    }
    QPointF pixel(const Point &place) const { return view.view().toPixel(place); }
    /// Returns how many points with correct elevations are outside the window, and how many others a tap does not find.
    std::pair<int, int> lost() const
    {
        const QRectF window(QPointF(0, 0), view.view().size());
        int unseen = 0, unfound = 0;
        for (int i = 0; i < 49; ++i) {
            if (!view.view().isInFrontOfCamera(view.view().seen(places[i])) || !window.contains(pixel(places[i]))) {
                ++unseen;
                continue;
            }
            const auto hits = view.Select(pixel(places[i]));
            if (hits.empty() || (hits.front().item != markers[i] && hits.front().pixels > 1e-6))
                ++unfound;
        }
        return {unseen, unfound};
    }

    std::vector<Point> places;
    std::vector<Key> markers;
};

TEST_F(Village, NothingLeavesThePictureWhenItIsSeenInPerspective)
{
    const Camera plan = view.GetCamera();
    std::vector<QPointF> before;
    for (const Point &place : places)
        before.push_back(pixel(place));
    NDCOpCameraOrbit orbit(view);
    view.SetPerspective(true);
    EXPECT_TRUE(view.view().isPerspective());
    EXPECT_EQ(view.GetScaleText(), "") << "the near and the far have no common scale";
    for (int i = 0; i < 49; ++i)
        EXPECT_LT(QLineF(pixel(places[i]), before[i]).length(), 5) << i;
    view.SetPerspective(false);
    EXPECT_EQ(view.GetCamera().up, plan.up);
    EXPECT_EQ(view.GetCamera().width, plan.width);
    EXPECT_TRUE(view.view().isPlan()) << "nobody turned it";
    EXPECT_NE(view.GetScaleText(), "");

    view.ZoomCamera(-1);
    for (int turn = 0; turn < 24; ++turn) {
        drag(orbit, {400, 250}, {turn % 2 ? 470.0 : 330.0, turn % 3 ? 290.0 : 215.0});
        EXPECT_EQ(lost(), std::pair(0, 0)) << "turn " << turn;
    }
    view.SetPerspective(false);
    EXPECT_TRUE(view.view().isPerspective()) << "the surveyor goes on in the view that was chosen";
    view.SetViewMode(TopView);
    EXPECT_TRUE(view.view().isPlan());
}

TEST_F(Village, WhatIsUnderTheFingerStaysThereInPerspective)
{
    NDCOpCameraOrbit orbit(view);
    drag(orbit, {400, 250}, {460, 340});
    const Point &place = places[40];
    QPointF at = pixel(place);
    for (int i = 0; i < 20; ++i)
        view.ZoomAbout(at, 1.25);
    EXPECT_LT(QLineF(pixel(place), at).length(), 0.01);
    NDCOpCameraPan pan(view);
    drag(pan, at, {400, 250});
    EXPECT_LT(QLineF(pixel(place), QPointF(400, 250)).length(), 0.01);
    drag(orbit, {400, 250}, {500, 200});
    EXPECT_LT(QLineF(pixel(place), QPointF(400, 250)).length(), 100) << "it turns about what was zoomed to";
    for (int i = 0; i < 20; ++i)
        view.ZoomAbout({400, 250}, 0.8);
    EXPECT_EQ(lost().second, 0);

    NDCOpCameraZoomBox box(view);
    at = pixel(places[10]);
    drag(box, at - QPointF(8, 5), at + QPointF(8, 5));
    EXPECT_LT(QLineF(pixel(places[10]), QPointF(400, 250)).length(), 1);
    view.PushCameraHistory(0);
    EXPECT_LT(QLineF(pixel(places[10]), at).length(), 1e-6);
}

TEST_F(Village, ATapBesideAPointMeansThePlaceOnItsGround)
{
    const Key slope = model.scene().segment(pointsKey, "slope");
    model.scene().insertSurface(slope,
        {{{east, north + 300, high}, {east + 300, north + 300, high}, {east, north + 600, high + 150}}, {{0, 1, 2}},
            {}});
    const Point beside = places[40] + Point{3, 2, 0}, onSlope{east + 50, north + 400, high + 50};
    for (int turn = 0; turn < 8; ++turn) {
        view.SetViewMode(TopView);
        view.SetPerspective(true);
        view.OrbitCamera(9 * turn, 9);
        for (const Point &place : {beside, onSlope}) {
            const PntXYZ tapped = view.PlaceOf(pixel(place));
            EXPECT_LT(std::hypot(tapped.x - place.x, tapped.y - place.y), 1e-3) << turn;
        }
    }
}

TEST_F(Village, WhatAHillHidesIsNotPicked)
{
    const Key hill = model.scene().segment(model.ModelKey(), "hill");
    model.scene().insertSurface(hill,
        {{{east - 50, north + 100, high}, {east + 350, north + 100, high}, {east + 150, north + 105, high + 400}},
            {{0, 1, 2}}, {}});
    view.SetPerspective(true);
    view.OrbitCamera(0, -14);
    const auto finds = [&](int i) {
        const auto hits = view.Select(pixel(places[i]));
        return std::ranges::any_of(hits, [&](const Hit &hit) { return hit.item == markers[i]; });
    };
    EXPECT_TRUE(finds(3) && finds(38)) << "nothing was painted yet";
    QImage image(800, 500, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    view.Paint(painter);
    ASSERT_LT(view.GetCamera().direction().y, 0) << "from the south";
    EXPECT_TRUE(finds(3));
    EXPECT_FALSE(finds(38));
    view.SetViewMode(TopView);
    view.Paint(painter);
    EXPECT_TRUE(finds(38)) << "a plan shows all";
}

TEST_F(Village, FindsItsWayBackFromAnywhere)
{
    std::mt19937 random(7);
    const auto within = [&](double range) { return range * double(random() % 1000) / 1000; };
    const auto pixelInWindow = [&] { return QPointF(within(800), within(500)); };
    const auto randomDrag = [&](NDCOperator &&tool) { drag(tool, pixelInWindow(), pixelInWindow()); };
    for (int round = 0; round < 3000; ++round) {
        const int step = int(random() % 12);
        SCOPED_TRACE(testing::Message() << "round " << round << ", step " << step);
        const PntXYZ place = surveyPoint(places[random() % places.size()]);
        switch (step) {
        case 0:
        case 1:
            randomDrag(NDCOpCameraOrbit(view));
            break;
        case 2:
            randomDrag(NDCOpCameraPan(view));
            break;
        case 3:
            randomDrag(NDCOpCameraZoom(view));
            break;
        case 4:
            randomDrag(NDCOpCameraZoomBox(view));
            break;
        case 5:
            view.ZoomAbout(pixelInWindow(), random() % 2 ? 1.5 : 0.7);
            break;
        case 6:
            view.PushCameraHistory(0);
            break;
        case 7:
            view.SetPerspective(random() % 2);
            break;
        case 8:
            view.CentreOn(place);
            break;
        case 9:
            view.ZoomToPoint(Pnt(place), false);
            break;
        case 10:
            view.SetPerspectiveView(place, surveyPoint(places[3]), surveyPoint(places[44]), 3);
            break;
        case 11:
            view.SetViewMode(TopView);
            for (const Point &each : places)
                ASSERT_TRUE(QRectF(0, 0, 800, 500).contains(pixel(each)));
        }
        const Camera &camera = view.GetCamera();
        ASSERT_TRUE(std::isfinite(length(camera.position)) && std::isfinite(length(camera.target)));
        ASSERT_TRUE(std::isfinite(length(camera.up)) && camera.width > 0 && camera.width < 1e12);
        ASSERT_GT(length(camera.position - camera.target), 0);
    }
}

TEST_F(Village, AToolThatShowsAPlaceGetsThePlan)
{
    view.SetViewRotation(90, "East");
    const PntXYZ place{places[3].x, places[3].y, places[3].z}, other{places[45].x, places[45].y, places[45].z};
    const std::pair<const char *, std::function<void()>> tools[] = {
        {"point", [&] { view.ZoomToPoint(Pnt(place), false); }},
        {"stake", [&] { view.ZoomToStakeTarget(place, other); }},
        {"road", [&] { view.FitBox(place.x - 50, other.x + 50, place.y - 50, other.y + 50, 0.1, false); }},
    };
    for (const auto &[name, show] : tools) {
        SCOPED_TRACE(name);
        view.SetPerspective(true);
        view.OrbitCamera(9, 7);
        EXPECT_EQ(view.GetRotationText(), "N");
        show();
        EXPECT_TRUE(view.view().isPlan());
        EXPECT_TRUE(QRectF(0, 0, 800, 500).contains(pixel(places[3])));
        EXPECT_NEAR(view.GetCamera().up.x, 1, 1e-12) << "east is on top";
        EXPECT_EQ(view.GetRotationText(), "East");
    }
    view.PushCameraHistory(1);
    view.SetViewRotation(0, "");
    view.PushCameraHistory(0);
    EXPECT_EQ(view.GetCamera().up, (Point{0, 1, 0})) << "the view before, as the map is turned now";
}

TEST_F(Map, ZoomWindowNeedsSomethingInIt)
{
    store("1", 20, 25);
    view.FitBox(0, 80, 0, 50, 0, false);
    const Camera before = view.GetCamera();
    NDCOpCameraZoomBox box(view);
    box.OnLButtonDown({QPointF(10, 10)});
    EXPECT_EQ(box.OnLButtonUp({QPointF(10, 10)}), NDCOperator::Cancelled);
    box.OnLButtonDown({QPointF(198, 248)});
    EXPECT_EQ(box.OnLButtonUp({QPointF(202, 252)}), NDCOperator::Cancelled) << "a finger never lies quite still";
    drag(box, {500, 100}, {700, 200});
    EXPECT_EQ(view.GetCamera(), before) << "nothing there";
    drag(box, {100, 200}, {260, 300});
    EXPECT_NEAR(view.GetCamera().width, 16, 1e-9);
    EXPECT_NEAR(view.GetCamera().target.x, 18, 1e-9);
    EXPECT_NEAR(view.GetCamera().target.y, 25, 1e-9);
}

TEST_F(Map, AnswersATapWithExactlyTheStoredPoint)
{
    const Key marker = store("1042", 500000.1234, 5538630.7027);
    store("1043", 500010, 5538630);
    view.FitWorld();
    const QPointF at = view.view().toPixel(Point{500000.1234, 5538630.7027, 10});
    const auto picked = view.PickObject(view.Select(at + QPointF(3, -2)), at);
    EXPECT_EQ(picked.key, marker);
    EXPECT_EQ(picked.place.x, 500000.1234);
    EXPECT_EQ(picked.place.y, 5538630.7027);

    tap(NDCOpSelectAperture(view, PickMode::Points), at);
    EXPECT_EQ(program.told, QStringList{"picked 1042"});
    tap(NDCOpSelectAperture(view, PickMode::Everything), at);
    program.showsPoints = true;
    tap(NDCOpSelectAperture(view, PickMode::Points), at);
    EXPECT_EQ(program.told, (QStringList{"picked 1042", "select 1042", "select 1042"}));
    tap(NDCOpSelectAperture(view, PickMode::Nothing), at);
    EXPECT_EQ(program.told.size(), 3);
}

TEST_F(Map, ACornerOfADrawingIsPickedWhereNoPointIsAsNear)
{
    Object document(nullptr, kindCgPoints);
    DXFObject layer(&document);
    const Key drawing = model.scene().segment(model.ModelKey(), "plan");
    model.scene().setOwner(drawing, std::uintptr_t(&layer));
    model.scene().insertPolyline(drawing, std::array{Point{10, 10, 0}, Point{40, 10, 0}});
    store("1042", 12, 10); // 20 pixels beside the corner
    view.FitBox(0, 80, 0, 50, 0, false);
    const QPointF corner = view.view().toPixel(Point{10, 10, 0}), stored = view.view().toPixel(Point{12, 10, 0});
    const auto told = [&](PickMode mode, const QPointF &at) {
        program.told.clear();
        tap(NDCOpSelectAperture(view, mode), at);
        return program.told.join(',').toStdString();
    };
    EXPECT_EQ(told(PickMode::Points, corner), "drawing");
    EXPECT_EQ(told(PickMode::Everything, corner), "drawing");
    EXPECT_EQ(told(PickMode::Points, stored), "picked 1042");
    EXPECT_EQ(told(PickMode::Points, view.view().toPixel(Point{25, 10, 0})), "") << "no corner";
}

TEST_F(Map, ADragThatBeginsOnAPointMovesTheMapAndPicksNothing)
{
    store("1042", 10, 10);
    view.FitBox(0, 80, 0, 50, 0, false);
    const QPointF at = view.view().toPixel(Point{10, 10, 10}), to = at + QPointF(120, -40);
    NDCOpSelectAperture finger(view, PickMode::Everything);
    drag(finger, at, to);
    EXPECT_TRUE(program.told.isEmpty());
    EXPECT_LT(QLineF(view.view().toPixel(Point{10, 10, 10}), to).length(), 1e-6);
}

TEST_F(Map, TheGridCoversTheDrawingAndDoesNotGrowByItself)
{
    store("1", 100, 200);
    store("2", 200.7, 250);
    const Scene &drawing = model.scene();
    const auto drawn = [&] { return drawing.extents(drawing.find(model.SceneKey(), "xygrid"), false); };
    LevelGrid grid = gridOverDrawing(view);
    drawLevelGrid(view, grid, false);
    EXPECT_NEAR(drawn().high.x, 200.7, 1e-9);
    EXPECT_EQ(drawn().low.z, 10);

    grid.lengthX = 100;
    grid.intervalX = 30;
    drawLevelGrid(view, grid, true);
    EXPECT_NEAR(drawn().high.x, 220, 1e-9);
    EXPECT_NEAR(gridOverDrawing(view).lengthX, 100.7, 1e-9);
    for (const double interval : {0.0, -5.0, double(undefined), 1e-12}) {
        grid.intervalY = interval;
        drawLevelGrid(view, grid, true);
        EXPECT_TRUE(drawing.items(drawing.find(model.SceneKey(), "xygrid")).empty()) << interval;
    }
}

TEST_F(Map, LetsTheSurveyorChooseAmongPointsBelowTheFinger)
{
    store("1042", 10, 10);
    store("1043", 10.01, 10);
    view.FitBox(0, 80, 0, 50, 0, false);
    const QPointF at = view.view().toPixel(Point{10, 10, 10});
    program.choice = 1;
    EXPECT_EQ(Program::nameOf(view.PickObject(view.Select(at), at).object), "1043");
    EXPECT_EQ(program.asked, (QStringList{"Multiple Pts", "1042 : tree", "1043 : tree"}));
    program.choice = -1;
    EXPECT_EQ(view.PickObject(view.Select(at), at).object, nullptr);
    EXPECT_EQ(Program::nameOf(view.PickObject(view.Select(at), std::nullopt).object), "1042");
}

TEST_F(Map, AStakeIsOfferedBesideItsPoint)
{
    store("stake", 10, 10);
    stored.back()->setRole(EnumSurveyRoleType::storedDuringStakeOut);
    store("design", 10.02, 10);
    view.FitBox(0, 80, 0, 50, 0, false);
    program.choice = 0;
    for (const auto &[code, entry] : {std::pair("tree", "stake : tree"), std::pair("", "stake : stake")}) {
        stored.front()->setDesc(code);
        program.told.clear();
        program.asked.clear();
        tap(NDCOpSelectAperture(view, PickMode::Points), view.view().toPixel(Point{10, 10, 10}));
        EXPECT_EQ(program.asked, (QStringList{"Multiple Pts", entry, "design : tree"}));
        EXPECT_EQ(program.told, QStringList{"picked stake"});
    }
}

TEST_F(Map, OfTheCornersOfADrawingTheNearestIsOffered)
{
    for (int i = 9; i > 0; --i)
        store("", 10 + i * 0.1, 10);
    store("1042", 11, 10);
    view.FitBox(0, 80, 0, 50, 0, false);
    const QPointF at = view.view().toPixel(Point{10, 10, 10});
    program.choice = 0;
    EXPECT_EQ(view.PickObject(view.Select(at), at).object, stored[8].get());
    EXPECT_EQ(program.asked, (QStringList{"Multiple Pts", "Corner of the drawing", "1042 : tree"}));
}

TEST_F(Map, OffersTheMapToolbarWhereNothingLies)
{
    view.FitBox(0, 80, 0, 50, 0, false);
    tap(NDCOpSelectAperture(view, PickMode::Everything), {100, 100});
    EXPECT_TRUE(program.told.isEmpty());
    program.offersToolbar = true;
    tap(NDCOpSelectAperture(view, PickMode::Everything), {100, 100});
    EXPECT_EQ(program.told, QStringList{"toolbar"});
    EXPECT_NEAR(program.toolbarAt.x, 10, 1e-9);
    EXPECT_NEAR(program.toolbarAt.y, 40, 1e-9);
    EXPECT_FALSE(isDefined(program.toolbarAt.z)) << "the ground's height is not known there";
}

TEST_F(Map, PicksAllPointsInAWindow)
{
    store("1", 10, 10);
    store("2", 20, 10);
    store("3", 70, 40);
    view.FitBox(0, 80, 0, 50, 0, false);
    NDCOpSelectArea area(view, PickMode::PointsInWindow);
    drag(area, {50, 300}, {300, 450});
    EXPECT_EQ(program.told, (QStringList{"picked 1", "picked 2", "end"}));
    area.OnLButtonDown({QPointF(50, 300)});
    area.OnLButtonUp({QPointF(300, 450), true});
    EXPECT_EQ(area.selection().size(), 2u) << "with shift they are only marked";
    EXPECT_EQ(program.told.size(), 4);

    program.told.clear();
    drag(area, {695, 95}, {697, 96});
    EXPECT_EQ(program.told, (QStringList{"picked 3", "end"})) << "a tap beside it";
}
