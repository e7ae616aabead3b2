#include "mapview/mapoperators.h"
#include "mapview/ui/mapwidget.h"
#include "mapview/ui/menupopup.h"
#include "mapview/ui/ndccontrol.h"
#include "support/screencheck.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/theme/theme.h"
#include "units/surveyutility.h"

#include <QTest>

#include <gtest/gtest.h>

#include <cmath>

using namespace scene;

namespace {

struct Program : MapHost, MapPicks {
    std::vector<MapLabel> labels;
    int drawings = 0;
    InstrumentKind GetInstrumentKind() const override { return InstrumentKind::GnssRover; }
    std::vector<MapLabel> DrawPointLabels(
        const View &view, bool all, const QFont &, const QList<QRectF> &, const QList<QRectF> &) override
    {
        if (!all)
            return {};
        ++drawings;
        std::vector<MapLabel> placed = labels;
        for (MapLabel &label : placed)
            label.at = view.toPixel(Point{label.at.x(), label.at.y(), 0}) + QPointF(10, -6);
        return placed;
    }
};

/// A street after a morning's survey.
struct Street : testing::Test {
    Street()
    {
        model.redrawSwitch().set(true);
        const Key base = model.ModelKey();
        const Key houses = scene.segment(base, "houses");
        scene.attributes(houses).colour(Faces, QColor(0x80, 0x90, 0xA0, 0x28));
        for (const double x : {0.0, 32.0, 58.0}) {
            const Point corners[] = {{x, 42, 0}, {x + 16, 43.5, 0}, {x + 15, 56, 0}, {x - 1, 55, 0}};
            scene.insertPolygon(houses, corners);
        }
        const Key fence = scene.segment(base, "fence");
        scene.attributes(fence).linePattern = LinePattern::Dashed;
        scene.attributes(fence).colour(Lines, Colour::Soft);
        scene.insertLine(fence, {-10, 38, 0}, {90, 41, 0});
        const std::vector<PntXYZ> near{{-5, 12}, {8, 16}, {21, 19}, {34, 21}, {47, 21.6}, {62, 22}, {80, 24}};
        const std::vector<PntXYZ> far{{-5, 22}, {8, 26}, {21, 29}, {34, 31}};
        const Key curb = scene.segment(base, "curb");
        scene.attributes(curb).lineWeight = 2;
        model.InsertFigure(curb, near);
        const Key active = scene.segment(base, "active");
        scene.attributes(active).lineWeight = 5;
        scene.attributes(active).colour(Lines, Colour::Accent);
        model.InsertFigure(active, far);
        const Key points = scene.segment(base, "points");
        int number = 1020;
        for (const auto *line : {&near, &far})
            for (const PntXYZ &p : *line) {
                model.InsertMarker(points, p);
                program.labels.push_back({{p.x, p.y}, QString::number(++number), {}});
            }
        view.SetTitle("Harbour Road");
        view.SetPositionAccuracy(0.02);
        view.UpdatePositionMarker(31.5, 44, 0, 1.2, 80);
        view.FitBox(-5, 75, 8, 58, 0, false);
    }

    NDCModel model;
    scene::Scene &scene = model.scene();
    CSurveyUtility units;
    Program program;
    NDCView view{model, units, program, program};
};

} // namespace

TEST_F(Street, LooksRightAtEverySize)
{
    const QStringList problems = screencheck::run("map", [this] {
        CXGDialog dialog;
        dialog.SetTitle("Map");
        dialog.SetHeaderStyle(CXGDialog::BackOnly);
        dialog.setContent(new MapWidget(view));
        dialog.DoModal();
    });
    EXPECT_EQ(problems.join('\n').toStdString(), "");
}

TEST_F(Street, IsDrawnAnewOnlyWhenItLooksOtherwise)
{
    MapWidget map(view);
    map.resize(800, 500);
    map.show();
    const struct {
        const char *name;
        std::function<void()> change;
        int drawings;
    } rows[] = {{"at first", [] {}, 1}, {"below a progress bar", [] {}, 0},
        {"while the receiver walks",
            [this] {
                view.UpdatePositionMarker(35, 50, 0, 1.2, 80);
                view.AddToTrack({50, 35, 0}, 0.25);
            },
            0},
        {"with a tool's sketch",
            [this] {
                model.InsertSketchLine(model.OpenSketch("stake"), {0, 0, 0}, {10, 10, 0}, {});
                view.UpdateOverlay();
            },
            0},
        {"with marks on a whole town",
            [this] {
                const scene::Key marks = model.OpenSketch("shownpoints");
                for (int i = 0; i < 3000; ++i)
                    model.InsertMarker(marks, {i * 0.01, 10, 0});
            },
            1},
        {"without them", [this] { model.DeleteSketch("shownpoints"); }, 1},
        {"when it follows the receiver",
            [this] {
                view.SetFollowing(true);
                view.UpdatePositionMarker(40, 60, 0, 1.2, 80);
            },
            1},
        {"with another line",
            [this] {
                scene.insertLine(model.ModelKey(), {0, 0, 0}, {10, 10, 0});
            },
            1},
        {"with other names", [this] { view.UpdateSafe(); }, 1},
        {"after a page that hid it",
            [&map] {
                map.hide();
                map.show();
            },
            1}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        program.drawings = 0;
        row.change();
        map.grab();
        EXPECT_EQ(program.drawings, row.drawings);
        QCoreApplication::processEvents();
        map.grab();
    }
}

TEST_F(Street, TwoFingersMoveAndZoomWithoutPicking)
{
    struct Tap : NDCOperator {
        using NDCOperator::NDCOperator;
        QString GetName() const override { return "Tap"; }
        int OnLButtonDown(const MapTouch &) override { return ++presses; }
        int presses = 0;
    };
    auto tool = std::make_unique<Tap>(view);
    const Tap &tap = *tool;
    view.SetOperator(std::move(tool));

    MapWidget map(view);
    map.resize(800, 500);
    map.show();
    view.FitBox(0, 80, 0, 50, 0, false);
    const std::unique_ptr<QPointingDevice> device(QTest::createTouchDevice());
    QPointingDevice *screen = device.get();
    const Point left = view.view().toWorld({300, 250}), right = view.view().toWorld({500, 250});
    QTest::touchEvent(&map, screen).press(0, {300, 250});
    QTest::touchEvent(&map, screen).move(0, {300, 250}).press(1, {500, 250});
    QTest::touchEvent(&map, screen).move(0, {250, 300}).move(1, {550, 300});
    QTest::touchEvent(&map, screen).release(0, {250, 300}).release(1, {550, 300});
    EXPECT_EQ(tap.presses, 0);
    EXPECT_NEAR(view.view().toPixel(left).x(), 250, 1);
    EXPECT_NEAR(view.view().toPixel(right).x(), 550, 1);
    EXPECT_NEAR(view.view().toPixel(right).y(), 300, 1);

    QTest::touchEvent(&map, screen).press(0, {300, 250});
    QTest::touchEvent(&map, screen).release(0, {300, 250});
    EXPECT_EQ(tap.presses, 1);
    QTest::mouseClick(&map, Qt::LeftButton, {}, {10, 10});
    EXPECT_EQ(tap.presses, 2);
}

// The picture of a large map follows the finger and gets new edges. In the end, it must look like a complete drawing.
TEST_F(Street, ALargeMapFollowsTheFingerWithoutATrace)
{
    const Key many = scene.segment(model.ModelKey());
    for (int i = 0; i < 400000; ++i)
        scene.insertLine(
            many, {i % 2000 * 0.5 - 400, i / 2000 * 2.0 - 150, 0}, {i % 2000 * 0.5 - 399.8, i / 2000 * 2.0 - 149, 0});
    view.SetOperator(std::make_unique<NDCOpCameraPan>(view));
    MapWidget map(view);
    map.resize(800, 500);
    view.SetWindowSize(map.size());
    view.FitBox(-350, 450, -150, 350, 0, false);
    map.grab();
    const auto send = [&](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, map.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&map, &event);
        return map.grab().toImage();
    };
    send(QEvent::MouseButtonPress, {300, 200});
    send(QEvent::MouseMove, {311, 207});
    send(QEvent::MouseMove, {290, 240});
    const QImage followed = send(QEvent::MouseMove, {350, 233});
    QTest::qWait(200);
    const QImage full = map.grab().toImage();
    int different = 0;
    for (int y = 0; y < full.height(); ++y)
        for (int x = 0; x < full.width(); ++x)
            different += std::abs(qGray(full.pixel(x, y)) - qGray(followed.pixel(x, y))) > 60;
    EXPECT_LT(different, full.width() * full.height() / 200);
}

TEST_F(Street, TheWheelZoomsAboutThePointer)
{
    MapWidget map(view);
    map.resize(800, 500);
    map.show();
    const Point below = view.view().toWorld({200, 100});
    QWheelEvent wheel({200, 100}, map.mapToGlobal(QPointF(200, 100)), {}, {0, 240}, Qt::NoButton, Qt::NoModifier,
        Qt::NoScrollPhase, false);
    const double width = view.GetCamera().width;
    QCoreApplication::sendEvent(&map, &wheel);
    EXPECT_NEAR(view.GetCamera().width, width / 1.5625, 1e-9);
    EXPECT_NEAR(view.view().toPixel(below).x(), 200, 1e-6);
}

TEST_F(Street, TheMiddleButtonPansOneStep)
{
    MapWidget map(view);
    map.resize(800, 500);
    map.show();
    const Point below = view.view().toWorld({200, 100});
    QTest::mouseClick(&map, Qt::MiddleButton, {}, {200, 100});
    EXPECT_NEAR(view.view().toPixel(below).x(), 200, 1e-6);
    EXPECT_LT(view.view().toPixel(below).y(), 90);
}

TEST_F(Street, ASmallViewFollowsTheFingerAndTakesItsDrawingWithIt)
{
    Key segment = 0;
    {
        CNDCControl preview(model);
        segment = preview.SegmentKey();
        scene.insertLine(segment, {0, 0, 0}, {10, 5, 0});
        ASSERT_NE(scene.include(segment, model.ModelKey()), 0u);
        preview.resize(400, 200);
        preview.FitBox(0, 10, 0, 5, 0);
        preview.show();
        EXPECT_NE(preview.grab().toImage().pixelColor(200, 100), Theme::current().colour(Tone::Surface));
        QTest::mousePress(&preview, Qt::LeftButton, {}, {100, 100});
        QMouseEvent move(QEvent::MouseMove, QPointF(140, 60), preview.mapToGlobal(QPointF(140, 60)), Qt::NoButton,
            Qt::LeftButton, {});
        QCoreApplication::sendEvent(&preview, &move);
        EXPECT_NEAR(preview.GetCamera().target.x, 5 - 1, 1e-9);
        EXPECT_NEAR(preview.GetCamera().target.y, 2.5 - 1, 1e-9);
        int requests = 0;
        QObject::connect(&preview, &CNDCControl::mapRequested, [&] { ++requests; });
        QTest::mouseDClick(&preview, Qt::LeftButton, {}, {0, 50});
        EXPECT_EQ(requests, 0) << "on the border";
        QTest::mouseDClick(&preview, Qt::LeftButton, {}, {100, 100});
        EXPECT_EQ(requests, 1);
    }
    EXPECT_FALSE(scene.exists(segment));
    EXPECT_TRUE(scene.exists(model.ModelKey()));
}

TEST(SmartMenu, ShowsRowsAndButtons)
{
    RowModel points({"Point", "Code", "Elev."});
    for (int i = 0; i < 30; ++i)
        points.addRow({QString::number(1020 + i), i % 3 ? "CURB" : "TREE", QString::number(12 + i * 0.013, 'f', 3)});
    const auto list = [&] {
        CSmartMenu menu;
        menu.Create(nullptr, nullptr, &points, "Points at this place");
        menu.SetRowToSelect(3);
        menu.DoModal();
    };
    EXPECT_EQ(screencheck::run("smart-menu", list).join('\n').toStdString(), "");
    const auto buttons = [] {
        CSmartMenu menu;
        menu.SetEntries({"Draw", "Line", "Arc", "Smooth curve"}, {"slash-lg", "curve", "bezier"});
        EXPECT_EQ(menu.DoModal(), CXGDialog::Cancel);
    };
    EXPECT_EQ(screencheck::run("smart-menu-buttons", buttons).join('\n').toStdString(), "");
}

TEST(MenuPopup, CountsEntriesWithoutTheTitle)
{
    CMenuPopup menu;
    QStringList texts{"Multiple Pts"};
    for (int i = 0; i < 20; ++i)
        texts << QString("10%1 : A&B").arg(i);
    menu.BuildMenu(texts, true, 2);
    QList<QAction *> entries = menu.menu().actions();
    entries.removeIf([](QAction *action) { return action->isSeparator(); });
    ASSERT_EQ(entries.size(), 16);
    EXPECT_FALSE(entries[0]->isEnabled());
    EXPECT_EQ(entries[1]->data().toInt(), 0);
    EXPECT_TRUE(entries[3]->isChecked());
    EXPECT_EQ(entries[1]->text(), "100 : A&&B");
}

TEST(MenuPopup, StaysInsideItsOwner)
{
    const QRect owner(100, 50, 480, 800);
    const QSize menu(200, 301);
    EXPECT_EQ(CMenuPopup::place({200, 400}, menu, owner), QPoint(200, 250));
    EXPECT_EQ(CMenuPopup::place({500, 845}, menu, owner), QPoint(380, 549)) << "up and to the left";
    EXPECT_EQ(CMenuPopup::place({-1, 60}, menu, owner), QPoint(240, 50));
    EXPECT_EQ(CMenuPopup::place({-1, -1}, menu, owner), QPoint(240, 300));
}
