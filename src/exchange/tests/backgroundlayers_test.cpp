#include "exchange/backgrounds/backgroundlayers.h"

#include "document/landxml.h"
#include "document/roads/alignmentqm.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/backgrounds/picturefile.h"
#include "exchange/tests/samplefiles.h"
#include "job/jobstate.h"
#include "job/notes/designnote.h"
#include "job/replay/designednotes.h"
#include "project/tests/openproject.h"

#include <QImageWriter>
#include <gmock/gmock.h>
#include <tiffio.h>

using testing::HasSubstr;
using testing::Not;

namespace {

struct WithLayers : OpenProject {
    explicit WithLayers(int lengthUnit = unit::Metre) : OpenProject(lengthUnit) { reopen(); }

    RecTree &added(const QString &name, const QByteArray &bytes)
    {
        const ExchangeOutcome outcome = layers.add(given(name, bytes));
        EXPECT_TRUE(outcome.isDone()) << outcome.text().toStdString();
        return layers.layers().back();
    }
    std::string refusal(const QString &name, const QByteArray &bytes)
    {
        const ExchangeOutcome outcome = layers.add(given(name, bytes));
        return outcome.state == ExchangeOutcome::Failed ? outcome.text().toStdString() : std::string();
    }
    /// It is deleted again.
    bool isTakenForNext(const QByteArray &drawing)
    {
        surveyor.asked.clear();
        surveyor.yes = false;
        const RecTree &next = added("next.dxf", drawing);
        const bool isNext = !surveyor.asked.isEmpty();
        surveyor.yes = true;
        EXPECT_TRUE(layers.remove(next));
        surveyor.yes = false;
        return isNext;
    }
    int onMap() const { return shown(model.ModelKey()); }

    BackgroundLayers layers{project, coding, model, surveyor};
};

struct Layers : testing::Test, WithLayers { };

void writeTiff(const QString &path, bool isTiled)
{
    constexpr int side = 96, piece = 32;
    TIFF *file = TIFFOpen(qPrintable(path), "w");
    for (const auto &[tag, value] : {std::pair{TIFFTAG_IMAGEWIDTH, side}, {TIFFTAG_IMAGELENGTH, side - 3},
             {TIFFTAG_BITSPERSAMPLE, 8}, {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK},
             {isTiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, piece}})
        TIFFSetField(file, tag, value);
    if (isTiled)
        TIFFSetField(file, TIFFTAG_TILEWIDTH, piece);
    // Each row is as bright as its number.
    const int width = isTiled ? piece : side;
    for (int top = 0; top < side; top += piece) {
        QByteArray rows;
        for (int row = top; row < top + piece; ++row)
            rows += QByteArray(width, char(row));
        for (int left = 0; left < side; left += width)
            isTiled ? TIFFWriteTile(file, rows.data(), left, top, 0, 0)
                    : TIFFWriteEncodedStrip(file, top / piece, rows.data(), rows.size());
    }
    TIFFClose(file);
}

QByteArray kerb(const QByteArray &height, const QByteArray &layer = "KERB", const QByteArray &north = "2000")
{
    return "0\nLINE\n8\n" + layer + "\n10\n1000\n20\n" + north + "\n30\n" + height + "\n11\n1080\n21\n" + north
        + "\n31\n" + height + '\n';
}
QByteArray drawingOf(const QByteArray &lines) { return "0\nSECTION\n2\nENTITIES\n" + lines + "0\nENDSEC\n0\nEOF\n"; }

} // namespace

TEST_F(Layers, DrawingsKeepTheirOwnLayersAndStates)
{
    RecTree &first = added("first.dxf", twoLayers);
    surveyor.yes = false; // both are to stay
    added("second.DXF", twoLayers);
    surveyor.yes = true;
    EXPECT_EQ(onMap(), 6);
    first.children.at(1).show(false);
    first.textOn = false;
    layers.apply();
    reopen();
    EXPECT_EQ(onMap(), 4);
    const RecTree &again = *std::next(layers.layers().begin());
    EXPECT_EQ(again.shown(), RecTree::Partly);
    EXPECT_FALSE(again.textOn);
    EXPECT_TRUE(again.children.at(0).isVisible); // its name is that of the text switch's value
    EXPECT_TRUE(layers.remove(again));
    reopen();
    EXPECT_EQ(onMap(), 3);
}

TEST_F(Layers, ADrawingInAnotherUnitIsConvertedAgainWheneverItIsRead)
{
    constexpr double foot = 1200.0 / 3937;
    const auto east = [this] { return layers.LayerExtents(layers.layers().back()).high.x; };
    added("plan.dxf", twoLayers).children.at(1).show(false);
    layers.apply();
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::UsFoot).isDone());
    EXPECT_DOUBLE_EQ(east(), 1010 * foot);
    EXPECT_EQ(layers.layers().back().shown(), RecTree::Partly);
    reopen();
    EXPECT_DOUBLE_EQ(east(), 1010 * foot);
    added("plan.dxf", twoLayers);
    EXPECT_DOUBLE_EQ(east(), 1010 * foot) << "a new version";
    ASSERT_TRUE(QFile::remove(folder.filePath("plan.dxf")));
    reopen();
    added("plan.dxf", twoLayers);
    EXPECT_DOUBLE_EQ(east(), 1010 * foot) << "a new version, after a day without the stick";
    layers.layers().back().show(false);
    layers.apply();
    added("plan.dxf", twoLayers).show(true);
    layers.apply();
    EXPECT_DOUBLE_EQ(east(), 1010 * foot) << "a new version of a hidden drawing";
    ASSERT_TRUE(QDir(folder.path()).mkdir("revised"));
    added("revised/plan.dxf", twoLayers);
    EXPECT_DOUBLE_EQ(east(), 1010 * foot) << "from another folder";
    QFile::remove(folder.filePath("revised/plan.dxf"));
    EXPECT_FALSE(layers.changeUnit(layers.layers().back(), unit::Metre).isDone());
    EXPECT_DOUBLE_EQ(east(), 1010 * foot) << "the stick is gone";
    given("revised/plan.dxf", twoLayers);
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::Metre).isDone());
    EXPECT_EQ(east(), 1010);
}

// Its file names no unit. Only in the right one it lies where the former version does.
TEST_F(Layers, ANewVersionIsKnownOnceTheSurveyorHasChosenItsUnit)
{
    const auto isOnMap = [this](const char *name) {
        return std::ranges::any_of(
            layers.layers(), [&](const RecTree &each) { return each.name == QLatin1String(name); });
    };
    added("A.dxf", twoLayers);
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::UsFoot).isDone());
    surveyor.yes = false;
    added("B.dxf", twoLayers);
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::UsFoot).isDone());
    EXPECT_TRUE(isOnMap("A.dxf")) << "both are to stay";
    surveyor.yes = true;
    ASSERT_TRUE(layers.changeUnit(*std::next(layers.layers().begin()), unit::UsFoot).isDone());
    EXPECT_TRUE(isOnMap("B.dxf")) << "which came later";
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::UsFoot).isDone());
    EXPECT_FALSE(isOnMap("A.dxf"));
    EXPECT_TRUE(isOnMap("B.dxf"));
}

TEST_F(Layers, ANewVersionIsInTheUnitOfTheFormerOneWhereOnlyThatFits)
{
    const auto east = [this] { return layers.LayerExtents(layers.layers().back()).high.x; };
    added("A.dxf", twoLayers);
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::Millimetre).isDone());
    added("B.dxf", twoLayers);
    EXPECT_EQ(layers.layers().size(), 2u) << "with the project's own points";
    EXPECT_DOUBLE_EQ(east(), 1.01);
    added("C.dxf", QByteArray(twoLayers).replace("\n1010\n", "\n9010\n").replace("\n1000\n", "\n9000\n"));
    EXPECT_EQ(layers.layers().size(), 3u);
    EXPECT_EQ(east(), 9010) << "another drawing";
}

TEST_F(Layers, ADrawingThatCountsInAnotherWayIsTurnedWheneverItIsRead)
{
    const auto corners = [this] {
        const scene::Box area = layers.LayerExtents(layers.layers().back());
        return std::array{area.low.x, area.low.y, area.high.x, area.high.y};
    };
    added("plain.dxf", twoLayers);
    const auto [west, south, east, north] = corners();
    const std::array turned{-north, -east, -south, -west};
    std::optional<FileAxes> said = FileAxes{.isExchanged = true, .hasOtherSigns = true};
    layers.axesOf = [&](const scene::Box &area, auto &) { return area.low.x < 0 ? FileAxes() : said; };
    added("registry.dxf", twoLayers);
    EXPECT_EQ(corners(), turned);
    reopen();
    EXPECT_EQ(corners(), turned);
    added("registry.dxf", twoLayers);
    EXPECT_EQ(corners(), turned) << "a new version";
    said.reset();
    const auto before = onMap();
    EXPECT_EQ(layers.add(given("far.dxf", twoLayers)).state, ExchangeOutcome::Cancelled);
    EXPECT_EQ(onMap(), before);
}

TEST_F(Layers, ANewDrawingHasTheUnitThatItsFileNamesWhereItFitsSo)
{
    constexpr double surveyFoot = 1200.0 / 3937;
    const struct {
        const char *number; // of $INSUNITS
        double widest; // what lies farther east than this does not fit
        double east;
        const char *remark;
    } rows[] = {{"0", 5000, 1010, ""}, {"6", 5000, 1010, ""}, {"nonsense", 5000, 1010, ""},
        {"2", 5000, 1010 * 0.3048, "converted"}, {"21", 5000, 1010 * surveyFoot, "converted"},
        {"4", 5000, 1010, "unasked"}, {"4", 100, 1.01, "converted"}, {"1", 1, 1010, ""}};
    for (int i = 0; const auto &row : rows) {
        SCOPED_TRACE(row.number);
        layers.fits = [&row](const scene::Box &area) { return area.high.x < row.widest; };
        surveyor.yes = false; // international feet
        const QByteArray header
            = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n" + QByteArray(row.number) + "\n0\nENDSEC\n";
        const ExchangeOutcome outcome = layers.add(given(QStringLiteral("plan%1.dxf").arg(++i), header + twoLayers));
        ASSERT_TRUE(outcome.isDone());
        EXPECT_NEAR(layers.LayerExtents(layers.layers().back()).high.x, row.east, 1e-9);
        EXPECT_THAT(outcome.text().toStdString(), HasSubstr(row.remark));
        EXPECT_EQ(outcome.text().isEmpty(), *row.remark == 0);
    }
}

TEST_F(Layers, APlanOfItsOwnCoordinatesIsInMillimetresIfItsWallsWouldBeKilometresLong)
{
    const QByteArray wall = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n4\n0\nENDSEC\n"
                            "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\nWALL\n10\n10000\n20\n5000\n11\n40000\n21\n5000\n"
                            "0\nENDSEC\n0\nEOF\n";
    for (const bool isAlone : {true, false}) { // in an empty project, and where nothing fits
        layers.fits = [isAlone](const scene::Box &) { return isAlone; };
        const ExchangeOutcome outcome = layers.add(given(isAlone ? "first.dxf" : "second.dxf", wall));
        EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Millimetres"));
        EXPECT_NEAR(layers.LayerExtents(layers.layers().back()).high.x, 40, 1e-9);
    }
    QByteArray site = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n4\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n"
                      "0\nPOINT\n8\nX\n10\n0\n20\n0\n";
    for (int east = 438000; east < 438100; east += 5)
        site += "0\nPOINT\n8\nX\n10\n" + QByteArray::number(east) + "\n20\n5712000\n";
    layers.fits = [](const scene::Box &) { return true; };
    EXPECT_NEAR(layers.LayerExtents(added("site.dxf", site + "0\nENDSEC\n0\nEOF\n")).high.x, 438095, 1e-9)
        << "one point lies astray";
}

TEST_F(Layers, ADrawingThatShowedNothingLeavesTheUnitToItsNextVersion)
{
    const QByteArray millimetres = "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n4\n0\nENDSEC\n";
    layers.fits = [](const scene::Box &area) { return area.high.x < 100; };
    const QByteArray unreadable = "0\nSECTION\n2\nENTITIES\n0\nLWPOLYLINE\n8\nHOUSE\n0\nENDSEC\n0\nEOF\n";
    const ExchangeOutcome outcome = layers.add(given("plan.dxf", millimetres + unreadable));
    EXPECT_THAT(outcome.text().toStdString(), Not(HasSubstr("Millimetres")));
    EXPECT_NEAR(layers.LayerExtents(added("plan.dxf", millimetres + twoLayers)).high.x, 1.01, 1e-9);
}

TEST_F(Layers, ARevisedDrawingNotesThePointsThatWereTakenFromIt)
{
    const auto store = [this](const char *name, double east, double north, const PointOrigin &origin) {
        Pnt point(east, north);
        point.name = name;
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = origin}));
    };
    store("M1", 1010, 2000, PointOrigin::designed()); // from the list that came with the plan
    added("plan.dxf", twoLayers);
    store("M2", 1010, 2010, PointOrigin::designed());
    store("FREE", 1003, 2003, PointOrigin::designed());
    store("SHOT", 1010, 2010, PointOrigin::measured(PointOrigin::OfGround));
    const auto noted = [this] {
        QFile records(project.points().raw().fileName());
        EXPECT_TRUE(records.open(QIODevice::ReadOnly));
        QStringList noted;
        while (!records.atEnd())
            if (const auto note = DesignNote::read(records.readLine().trimmed()))
                noted << note->point + (CornerRecipe::read(note->recipe).value().isDrawingGone ? " gone" : "");
        return noted.join(u' ').toStdString();
    };
    const std::string taken = "M1 M2"; // before the next version may come overnight
    EXPECT_EQ(noted(), taken);
    added("plan.dxf", twoLayers);
    EXPECT_EQ(noted(), taken);
    const RecTree &revised = added("plan.dxf", QByteArray(twoLayers).replace("2010\n0\nTEXT", "2011\n0\nTEXT"));
    EXPECT_EQ(noted(), taken + " M2");
    const DrawnDesign drawn = layers.drawn();
    EXPECT_FALSE(drawn.givenAs({1010, 2010}));
    EXPECT_TRUE(drawn.cornerNear({1010, 2010}, 1.001));
    EXPECT_FALSE(drawn.cornerNear({1010, 2010}, 0.999));
    ASSERT_FALSE(project.points().EditPoint("M1", [](CgPointQM &point) { point.setEasting(1010.3); }));
    ASSERT_TRUE(layers.remove(revised));
    EXPECT_EQ(noted(), taken + " M2 M1 gone") << "though it was moved before";
}

TEST_F(Layers, TheNextVersionOfADeletedDrawingIsKnownHoweverFarItsCornersMoved)
{
    const auto places = [](double wide, int count, double north) {
        QByteArray lines;
        for (int i = 0; i < count; ++i)
            lines += "0\nLINE\n8\nPARKING\n10\n" + QByteArray::number(1000 + i * wide) + "\n20\n"
                + QByteArray::number(north) + "\n11\n" + QByteArray::number(1000 + i * wide) + "\n21\n"
                + QByteArray::number(north + 5) + '\n';
        return drawingOf(lines);
    };
    Pnt last(1012.5, 2000);
    last.name = QStringLiteral("PK6");
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = last, .origin = PointOrigin::designed()}));
    ASSERT_TRUE(layers.remove(added("plan_A.dxf", places(2.5, 6, 2000))));
    QFile records(project.points().raw().fileName());
    ASSERT_TRUE(records.open(QIODevice::ReadOnly));
    std::optional<DesignNote> noted;
    while (!records.atEnd())
        if (auto note = DesignNote::read(records.readLine().trimmed()))
            noted = note;
    ASSERT_TRUE(noted);
    const DrawingSize gone = CornerRecipe::read(noted->recipe).value().drawing;
    const struct {
        const char *name;
        double wide;
        int count;
        double north;
        bool isNext;
    } rows[] = {{"wider places", 2.8, 6, 2000, true}, {"all moved by 3 m", 2.5, 6, 2003, true},
        {"one place more", 2.5, 7, 2000, true}, {"the whole street", 2.5, 60, 2000, false},
        {"another car park", 2.5, 6, 2040, false}};
    for (const auto &[name, wide, count, north, isNext] : rows) {
        SCOPED_TRACE(name);
        const RecTree &drawing = added("other.dxf", places(wide, count, north));
        ASSERT_EQ(layers.drawingSizes().size(), 1u);
        EXPECT_EQ(layers.drawingSizes().front().isLike(gone), isNext);
        ASSERT_TRUE(layers.remove(drawing));
    }
}

TEST(DrawnCorners, AKerbWithABayIsTheNextVersionOfTheStraightOne)
{
    const DrawnCorners before({{"KERB", {{{2000, 1010}}, {{2030, 1010}}, {{2060, 1010}}}}}),
        now({{"KERB",
            {{{2000, 1010}}, {{2020, 1010}}, {{2022, 1012.5}}, {{2038, 1012.5}}, {{2040, 1010}}, {{2060, 1010}}}}});
    EXPECT_TRUE(now.size().isLike(before.size()));
}

TEST(DrawnCorners, TheUpperCornerOfAnUprightKerbStaysThatWhenAllIsRaised)
{
    const auto kerb = [](const std::vector<double> &heights) {
        std::vector<DrawnCorners::Corner> corners;
        for (const double height : heights)
            corners.push_back({{2000, 1010, height}});
        return DrawnCorners({{"KERB", corners}, {"EDGE", {{{2000, 1010, 100.21}}}}, {"KERB", {{{2000, 1010, 109}}}}});
    };
    const DrawnCorner upper = kerb({100, 100.12}).at({2000, 1010, 100.12}).value();
    const CornerRecipe noted = CornerRecipe::read(CornerRecipe{upper}.text()).value();
    const struct {
        std::vector<double> heights;
        double now;
    } rows[]
        = {{{100.1, 100.22}, 100.22}, {{100.22, 100.1, 100.1}, 100.22}, {{100.1}, 100.1}, {{100, 100.1, 100.3}, 100.1}};
    for (const auto &[heights, now] : rows)
        EXPECT_EQ(kerb(heights).at(noted.corner, noted.corner.layer, noted.corner.level).value().z, now);
    EXPECT_FALSE(kerb({103}).at(noted.corner, noted.corner.layer, noted.corner.level)) << "another floor";
}

TEST_F(Layers, PointsOfARoundedListComeFromTheirDrawing)
{
    const PntXYZ corner{1010.004951, 2010.004949, 0}; // as far from its rounded places as any
    const QByteArray plan = "0\nSECTION\n2\nENTITIES\n0\nPOINT\n8\nAXIS\n10\n%1\n20\n2010.004949\n0\nENDSEC\n0\nEOF\n";
    added("plan.dxf", QByteArray(plan).replace("%1", "1010.004951"));
    const struct {
        const char *name;
        PntXYZ given;
        bool isGiven;
    } rows[] = {
        {"with four decimals", {1010.0050, 2010.0049}, true},
        {"with three decimals", {1010.0045, 2010.0045}, true}, // cut off
        {"with two decimals", {1010.01, 2010}, true},
        {"a place of its own", {1010.0111, 2010.0011}, false},
        {"another one with two decimals", {1010.02, 2010}, false},
    };
    for (const auto &[name, given, isGiven] : rows) {
        SCOPED_TRACE(name);
        const auto found = layers.drawn().givenAs(given);
        ASSERT_EQ(found.has_value(), isGiven);
        EXPECT_TRUE(!isGiven || dist(*found, corner) < 1e-6);
    }
    Pnt point(1010, 2010);
    point.name = QStringLiteral("A1");
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::designed()}));
    added("plan_B.dxf", QByteArray(plan).replace("%1", "1010.008"));
    ASSERT_EQ(surveyor.asked.size(), 1);
    EXPECT_THAT(surveyor.asked.first().toStdString(), HasSubstr("place of A1")) << "3 mm are no rounding";
}

TEST_F(Layers, StakesFindTheirCircleKerbOrPlotAgain)
{
    added("island.dxf", "0\nSECTION\n2\nENTITIES\n0\nCIRCLE\n8\nKERB\n10\n1000\n20\n2000\n40\n10\n0\nENDSEC\n0\nEOF\n");
    const QByteArray side
        = "<CoordGeom><Line><Start>2100 1000</Start><End>2100 1040</End></Line><Curve rot='cw'>"
          "<Start>2100 1040</Start><Center>2090 1040</Center><End>2090 1050</End></Curve></CoordGeom>";
    added("design.xml",
        "<LandXML><Units><Metric linearUnit='meter'/></Units><PlanFeatures><PlanFeature name='K'>" + side
            + "</PlanFeature></PlanFeatures><Parcels><Parcel name='P'>"
            + QByteArray(side).replace("2100", "2200").replace("2090", "2190") + "</Parcel></Parcels></LandXML>");
    constexpr double diagonal = 7.0710678;
    const struct {
        const char *name;
        std::vector<PntXYZ> piece;
        double wholeLine; // 0 where there is none
    } rows[] = {
        {"the circle's upper half", {{1010, 2000}, {1000, 2010}, {990, 2000}}, 20 * M_PI},
        {"its lower half, the other way round", {{1010, 2000}, {1000, 1990}, {990, 2000}}, 20 * M_PI},
        {"the kerb's straight", {{1040, 2100}, {1000, 2100}}, 40 + 5 * M_PI},
        {"its arc", {{1040, 2100}, {1040 + diagonal, 2090 + diagonal}, {1050, 2090}}, 40 + 5 * M_PI},
        {"the plot's side", {{1000, 2200}, {1040, 2200}}, 40 + 5 * M_PI},
        {"a chord of the arc", {{1040, 2100}, {1050, 2090}}, 0},
    };
    for (const auto &[name, piece, length] : rows) {
        SCOPED_TRACE(name);
        EXPECT_EQ(layers.drawn().present(piece).size(), length > 0 ? piece.size() : 0);
        const Path whole = layers.drawn().lineWith(piece);
        EXPECT_NEAR(whole.length(), length, 1e-4);
        if (length > 0)
            EXPECT_NEAR(dist(whole.vertices.at(segmentNear(whole, piece[1])).point, piece[0]), 0, 1e-6);
    }
    for (const PntXYZ &stored : {PntXYZ{1010, 2000}, {1000, 2010}, {990, 2000}, {1000, 1990}, {1000, 2000}})
        EXPECT_TRUE(layers.drawn().givenAs(stored)) << stored.x << ' ' << stored.y;
    const std::vector<PntXYZ> centre{{1000, 2000}};
    EXPECT_EQ(layers.drawn().present(centre).size(), 1);
}

TEST_F(Layers, AStraightIsFoundWhenOneOfItsEndsHasMovedAlong)
{
    added("design.xml",
        "<LandXML><Units><Metric linearUnit='meter'/></Units><PlanFeatures><PlanFeature name='K'><CoordGeom>"
        "<Line><Start>2100 1000</Start><End>2100 1040</End></Line><Line><Start>2100 1040</Start><End>2130 1040</End>"
        "</Line></CoordGeom></PlanFeature></PlanFeatures></LandXML>");
    added("kerb.dxf",
        "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\nKERB\n10\n1000\n20\n3000\n11\n1040\n21\n3000\n0\nENDSEC\n0\nEOF\n");
    for (const double north : {2100, 3000}) {
        const PntXYZ start{1000, north}, end{1040, north};
        const struct {
            const char *name;
            std::vector<PntXYZ> former;
            bool isThere;
        } rows[] = {{"longer", {start, {1039.5, north}}, true}, {"shorter", {start, {1041, north}}, true},
            {"at its beginning", {{1002, north}, end}, true}, {"the other way round", {end, {1002, north}}, true},
            {"turned", {start, {1039.5, north + 1}}, false}, {"the other way", {start, {960, north}}, false},
            {"at both ends", {{1001, north}, {1039.5, north}}, false}};
        for (const auto &[name, former, isThere] : rows) {
            SCOPED_TRACE(name);
            const std::vector<PntXYZ> now = layers.drawn().lengthened(former, former.front());
            ASSERT_EQ(now.size(), isThere ? 2 : 0);
            if (isThere)
                EXPECT_GT((now[1].x - now[0].x) * (former[1].x - former[0].x), 0) << "it has its direction";
        }
    }
}

// Gates were dropped, or a wall in pieces came as one line.
TEST_F(Layers, APieceIsFoundOnTheLineOfItsLayerThatRunsThroughItsPlace)
{
    const auto wall = [](const char *height, const char *layer = "WALL", const char *north = "2000") {
        return QByteArray("0\nLINE\n8\n") + layer + "\n10\n1000\n20\n" + north + "\n30\n" + height + "\n11\n1030\n21\n"
            + north + "\n31\n" + height + '\n';
    };
    const DrawnLevel alone, lowerFloor{.above = 1}, inner{.form = {.inwards = 0}};
    const struct {
        const char *name;
        QByteArray lines;
        DrawnLevel level;
        double height; ///< 0 for none
    } rows[] = {{"through", wall("101"), alone, 101}, {"raised", wall("101.2"), alone, 101.2},
        {"aside", wall("101", "WALL", "2000.05"), alone, 0}, {"an axis", wall("101", "AXIS"), alone, 0},
        {"below the upper floor", wall("104") + wall("101.1"), lowerFloor, 101.1},
        {"on the upper floor alone", wall("104"), lowerFloor, 0},
        {"with its back", wall("101") + wall("101", "WALL", "2000.15"), inner, 101},
        {"the back, where its front was", wall("101") + wall("101", "WALL", "1999.85"), inner, 0}};
    for (const auto &[name, lines, level, height] : rows) {
        SCOPED_TRACE(name);
        added("plan.dxf", drawingOf(lines));
        for (const std::vector<PntXYZ> &piece :
            {std::vector<PntXYZ>{{1012, 2000, 101}, {1026, 2000, 101}}, {{1026, 2000, 101}, {1012, 2000, 101}}}) {
            const auto now = layers.drawn().lengthened(piece, {1020, 2000}, "WALL", level);
            ASSERT_EQ(now.size(), height > 0 ? 2 : 0);
            if (height > 0) {
                EXPECT_NEAR(now[0].z, height, 1e-6);
                EXPECT_GT((now[1].x - now[0].x) * (piece[1].x - piece[0].x), 0) << "it has its direction";
            }
        }
    }
    added("plan.dxf", drawingOf(wall("101")));
    const auto isFound = [this](double from, double to) {
        return !layers.drawn().lengthened({{from, 2000, 101}, {to, 2000, 101}}, {1020, 2000}, "WALL").empty();
    };
    EXPECT_TRUE(isFound(1015, 1030.5)) << "the wall has become shorter, too";
    EXPECT_TRUE(isFound(999.5, 1015));
    EXPECT_FALSE(isFound(1000.3, 1030.3)) << "it has moved along";
    EXPECT_FALSE(isFound(1027, 1036)) << "most of it is gone";
}

TEST_F(Layers, OfAWallThatGotGatesThePieceBesideTheStakeCounts)
{
    const auto wall = [](const char *from, const char *to) {
        return QByteArray("0\nLINE\n8\nWALL\n10\n") + from + "\n20\n2000\n11\n" + to + "\n21\n2000\n";
    };
    const QByteArray first = wall("1000", "1010"), second = wall("1019", "1011"), third = wall("1020", "1030");
    const struct {
        const char *name;
        QByteArray pieces;
        std::vector<std::pair<double, double>> begins; ///< by the stake
        std::vector<PntXYZ> onward = {};
    } rows[] = {{"in their order", first + second + third, {{1002, 1000}, {1014, 1011}, {1025, 1020}}},
        {"in another one", third + second + first, {{1002, 1000}, {1014, 1011}, {1025, 1020}}},
        {"longer, too", first + wall("1030.3", "1020"), {{1002, 1000}, {1025, 1020}, {1030, 1020}}},
        {"shorter, and the next wall longer", wall("1000", "1028") + wall("1028", "1045"),
            {{1030, 1000}, {1030.5, 1000}}, {{1045, 2000}}},
        {"joined with the next one", first + wall("1055", "1011"), {{1002, 1000}, {1010.6, 1000}, {1025, 1011}},
            {{1055, 2000}}},
        {"and that much longer", first + wall("1011", "1110"), {{1025, 1000}}, {{1055, 2000}}}};
    for (const auto &[name, pieces, begins, onward] : rows) {
        SCOPED_TRACE(name);
        added("plan.dxf", drawingOf(pieces));
        for (const auto &[stake, begin] : begins) {
            const auto now = layers.drawn().lengthened(
                {{1000, 2000}, {1030, 2000}}, PntXYZ(stake, 2000), "WALL", {.onward = onward});
            ASSERT_EQ(now.size(), 2);
            EXPECT_EQ(now[0].x, begin);
        }
    }
}

TEST_F(Layers, AWallKnowsWhereItGoesOnBehindItsEnds)
{
    const auto wall = [](const char *from, const char *to, const char *layer = "WALL", const char *north = "2000") {
        return QByteArray("0\nLINE\n8\n") + layer + "\n10\n" + from + "\n20\n2000\n11\n" + to + "\n21\n" + north + '\n';
    };
    const struct {
        const char *name;
        QByteArray others;
        std::vector<double> onward;
    } rows[] = {
        {"behind a gate, and at once", wall("1026", "1013") + wall("990", "1000"), {990, 1026}},
        {"the next one counts", wall("1018", "1026") + wall("1013", "1015"), {1015}},
        {"another wall", wall("1030", "1040"), {}},
        {"on another layer", wall("1010", "1026", "KERB"), {}},
        {"round a bend", wall("1010", "1026", "WALL", "2001"), {}},
    };
    for (const auto &[name, others, onward] : rows) {
        SCOPED_TRACE(name);
        added("plan.dxf", drawingOf(wall("1000", "1010") + others));
        std::vector<double> found;
        for (const PntXYZ &end : layers.levels()({{1000, 2000}, {1010, 2000}}, "WALL").onward)
            found.push_back(end.x);
        EXPECT_EQ(found, onward);
    }
}

TEST(DesignLines, APointBesideALineRisesAsFarAsThatHasRisenThere)
{
    using Side = std::vector<PntXYZ>;
    const Side ramp{{0, 0, 10}, {100, 0, 8}}, level{{100, 0, 8}, {100, 50, 8}},
        arc{{0, 0, 5}, {50, 50, 6}, {100, 0, 7}};
    const auto ending = [](Side side, double height) {
        side.back().z = height;
        return side;
    };
    const double none = undefined;
    const struct {
        const char *name;
        std::vector<Side> before, now;
        PntXYZ point;
        double rise;
    } rows[] = {
        {"half way", {ramp}, {ending(ramp, 7)}, {50, 2, 9}, -0.5},
        {"at the end that stays", {ramp}, {ending(ramp, 7)}, {0, 2, 10}, 0},
        {"in a corner", {ramp, level}, {ramp, ending(level, 9)}, {98, 2, 8}, 0},
        {"beside an arc", {arc}, {{{0, 0, 5.1}, {50, 50, 6.1}, {100, 0, 7.1}}}, {50, 52, 6}, 0.1},
        {"with a height of its own", {ramp}, {ending(ramp, 7)}, {50, 2, 9.4}, none},
        {"noted in plan alone", {{{0, 0, none}, {100, 0, none}}}, {ramp}, {50, 2, 9}, none},
    };
    for (const auto &[name, before, now, point, rise] : rows) {
        SCOPED_TRACE(name);
        const double found = riseBeside(before, now, point);
        EXPECT_EQ(isDefined(found), isDefined(rise));
        EXPECT_FALSE(std::abs(found - rise) > 1e-9) << found;
    }
}

TEST(DesignLines, APointBesideALineIsLeftWhereThatBendsAway)
{
    const std::vector<std::vector<PntXYZ>> before{{{0, 0}, {30, 0}}, {{30, 0}, {60, 0}}};
    const Path bay{{{{0, 0}}, {{20, 0}}, {{22, 0.3}}, {{38, 0.3}}, {{40, 0}}, {{60, 0}}}};
    for (const auto &[east, isAsFar] : {std::pair(0, true), {10, true}, {30, false}, {60, true}}) {
        SCOPED_TRACE(east);
        EXPECT_EQ(isAsFarBeside(bay, before, {double(east), 0.5}), isAsFar);
    }
    const std::vector<std::vector<PntXYZ>> inOne{{{0, 0}, {60, 0}}};
    EXPECT_FALSE(isAsFarBeside(bay, inOne, {0, 0.5})) << "its parallel does not run there any more";
    EXPECT_TRUE(isAsFarBeside(bay, inOne, {10, 0.5}));
    EXPECT_TRUE(isAsFarBeside({{{{0, 0}}, {{20, 0}}, {{60, 0}}}}, inOne, {0, 0.5}));
}

TEST_F(Layers, ANewVersionOfADrawingTakesThePlaceOfTheOldOneWhenTheSurveyorWantsIt)
{
    RecTree &first = added("plan.dxf", twoLayers);
    first.children.at(1).show(false);
    first.isZeroMissing = true;
    layers.apply();
    ASSERT_TRUE(QDir(folder.path()).mkdir("revised"));
    for (const bool replaces : {true, false}) {
        surveyor.yes = replaces;
        const RecTree &next = added(replaces ? "revised/Plan.dxf" : "plan.dxf", twoLayers);
        EXPECT_EQ(surveyor.asked.size(), replaces ? 1 : 2);
        EXPECT_EQ(next.shown(), replaces ? RecTree::Partly : RecTree::All);
        EXPECT_EQ(next.isZeroMissing.has_value(), replaces);
        EXPECT_EQ(onMap(), replaces ? 1 : 4);
    }
}

TEST_F(Layers, OfALineInSeveralDrawingsTheOneThatHasItNoMoreTells)
{
    const std::vector<PntXYZ> staked{{1000, 2000, 99}, {1080, 2000, 99}};
    const QString street = QStringLiteral("street 5%, A.dxf"), lamps = QStringLiteral("lamps.dxf");
    const auto add = [this](const QString &name, const char *north, bool replaces) {
        surveyor.yes = replaces;
        added(name, drawingOf(kerb("99", "KERB", north)));
        surveyor.yes = true;
        reopen();
    };
    const auto remove = [this](const QString &name) {
        ASSERT_TRUE(layers.remove(*std::ranges::find(layers.layers(), name, &RecTree::name)));
    };
    for (const bool isStreetFirst : {true, false}) {
        SCOPED_TRACE(isStreetFirst);
        for (const QString &name : isStreetFirst ? QStringList{street, lamps} : QStringList{lamps, street})
            add(name, "2000", false);
        const DrawnLevel level = layers.levels()(staked, "KERB");
        const DrawnCorner corner{staked.back(), "KERB", false, level};
        const auto isMissed = [&] {
            const bool isMissed = layers.drawingWithout(staked, "KERB", level);
            EXPECT_EQ(layers.drawingWithout(corner) != nullptr, isMissed);
            return isMissed;
        };
        EXPECT_EQ(level.drawings.size(), 2);
        const QString end = isStreetFirst ? "K1" : "K2";
        store(namedPoint(end, 1080, 2000, 99));
        QHash<QString, DesignNote> designs;
        ASSERT_FALSE(readDesigns(project.points(), designs));
        const auto noted = CornerRecipe::read(designs[end].recipe);
        ASSERT_TRUE(noted);
        EXPECT_EQ(noted->corner.level.drawings, level.drawings);
        EXPECT_FALSE(isMissed());
        add("street B.dxf", "2000.5", true);
        EXPECT_TRUE(isMissed());
        remove("street B.dxf");
        EXPECT_FALSE(isMissed()) << "nobody knows better than the other drawing";
        add("street C.dxf", "2000.6", false);
        EXPECT_TRUE(isMissed()) << "the former one was deleted before";
        for (const QString &name : {QStringLiteral("street C.dxf"), lamps})
            remove(name);
    }
}

TEST_F(Layers, OfALineInSeveralDrawingsTheLatestWithHeightsTells)
{
    surveyor.yes = false; // keep all
    added("street.dxf", drawingOf(kerb("99")));
    const std::vector<PntXYZ> staked{{1000, 2000, 99}, {1080, 2000, 99}};
    for (const auto &[name, height, expected] :
        {std::tuple("street_B.dxf", "99.05", 99.05), {"lamps.dxf", "0", 99.05}, {"street_C.dxf", "99.1", 99.1}}) {
        SCOPED_TRACE(name);
        added(name, drawingOf(kerb(height)));
        const std::vector<PntXYZ> now = layers.drawn().present(staked);
        ASSERT_EQ(now.size(), 2u);
        EXPECT_EQ(now.front().z, expected);
        EXPECT_EQ(layers.drawn().lineWith(now).vertices.at(0).point.z, expected);
    }
}

TEST_F(Layers, WhatWasTakenFromOneFloorDoesNotFollowAnotherOfWhichNothingWasAsked)
{
    const QByteArray garage = kerb("100", "KERB", "2040") + kerb("100", "KERB", "2050") + kerb("100", "KERB", "2060");
    const std::vector<PntXYZ> wall{{1000, 2000, 100}, {1080, 2000, 100}};
    added("ground.dxf", drawingOf(kerb("100") + garage));
    for (const char *taken : {"before", "after"}) {
        SCOPED_TRACE(taken);
        const DrawnLevel level = layers.levels()(wall, "KERB");
        if (layers.layers().size() == 2)
            added("upper.dxf", drawingOf(kerb("103")));
        EXPECT_EQ(surveyor.asked.join(' '), "");
        EXPECT_EQ(level.drawings, QStringList("ground.dxf"));
        const DrawnDesign *own = layers.drawingsTelling(wall, "KERB", level);
        ASSERT_TRUE(own);
        EXPECT_EQ(own->present(wall, "KERB", level).front().z, 100);
    }
}

TEST_F(Layers, ACornerOfAFloorThatHasMovedIsNotTheOneAboveIt)
{
    surveyor.yes = false; // keep both
    added("ground.dxf", drawingOf(kerb("100")));
    added("upper.dxf", drawingOf(kerb("103")));
    const auto isGoneFromItsOwnPlan = [this](const QString &point) {
        QHash<QString, DesignNote> designs;
        EXPECT_FALSE(readDesigns(project.points(), designs));
        const auto noted = CornerRecipe::read(designs[point].recipe);
        return noted && layers.drawingWithout(noted->corner);
    };
    store(namedPoint("A1", 1080, 2000, 100));
    added("ground.dxf", drawingOf(kerb("100", "KERB", "2000.3")));
    EXPECT_TRUE(isGoneFromItsOwnPlan("A1"));
    added("upper.dxf", drawingOf(kerb("103", "KERB", "2000.3")));
    store(namedPoint("A2", 1080, 2000.3, 100));
    surveyor.yes = true;
    added("ground B.dxf", drawingOf(kerb("100", "KERB", "2000.6"))); // replaces it
    EXPECT_TRUE(isGoneFromItsOwnPlan("A2"));
}

TEST_F(Layers, APlanThatComesAfterItsFormerOneWasDeletedTellsThoughOneWithoutHeightsLiesBesideIt)
{
    const std::vector<PntXYZ> staked{{1000, 2000, 99}, {1080, 2000, 99}};
    for (const bool isLampsFirst : {true, false}) {
        SCOPED_TRACE(isLampsFirst);
        surveyor.yes = false; // keep both
        added("street.dxf", drawingOf(kerb("99")));
        if (isLampsFirst)
            added("lamps.dxf", drawingOf(kerb("0")));
        const DrawnLevel level = layers.levels()(staked, "KERB");
        surveyor.yes = true;
        ASSERT_TRUE(layers.remove(*std::ranges::find(layers.layers(), "street.dxf", &RecTree::name)));
        surveyor.yes = false;
        if (!isLampsFirst)
            added("lamps.dxf", drawingOf(kerb("0")));
        added("street_B.dxf", drawingOf(kerb("99.05")));
        const DrawnDesign *own = layers.drawingsTelling(staked, "KERB", level);
        EXPECT_EQ((own ? *own : layers.drawn()).present(staked, "KERB", level).front().z, 99.05);
        surveyor.yes = true;
        for (const char *name : {"lamps.dxf", "street_B.dxf"})
            ASSERT_TRUE(layers.remove(*std::ranges::find(layers.layers(), name, &RecTree::name)));
    }
}

// They have the same walls above each other.
TEST_F(Layers, WhatWasTakenFromOneFloorDoesNotFollowAnotherThatTheSurveyorHasKeptBesideIt)
{
    ASSERT_TRUE(QDir(folder.path()).mkdir("upper"));
    std::vector<std::pair<std::vector<PntXYZ>, DrawnLevel>> taken; // the lowest first
    const auto heightsNow = [&] {
        std::string heights;
        for (const auto &[piece, level] : taken) {
            EXPECT_FALSE(layers.drawingWithout(piece, "KERB", level));
            const DrawnDesign *own = layers.drawingsTelling(piece, "KERB", level);
            const auto now = (own ? *own : layers.drawn()).present(piece, "KERB", level);
            heights += (now.empty() ? "none" : QByteArray::number(now.front().z).toStdString()) + ' ';
        }
        return heights;
    };
    const struct {
        const char *name, *height;
        bool replaces;
        const char *asked, *expected;
    } rows[] = {
        {"floor.dxf", "100", false, "", "100 "},
        {"upper/floor.dxf", "103", false, "floor.dxf", "100 103 "},
        {"third, A.dxf", "106", false, "as floor.dxf", "100 103 106 "},
        {"floor.dxf", "100.05", false, "", "100.05 103 106 "},
        {"third, B.dxf", "106.02", true, "as third, A.dxf", "100.05 103 106.02 "},
        {"upper/floor.dxf", "102.9", false, "", "100.05 102.9 106.02 "},
    };
    for (const auto &[name, height, replaces, asked, expected] : rows) {
        SCOPED_TRACE(std::string(name) + ' ' + height);
        surveyor.asked.clear();
        surveyor.yes = replaces;
        added(name, drawingOf(kerb(height)));
        EXPECT_THAT(surveyor.asked.join(' ').toStdString(), HasSubstr(asked));
        surveyor.yes = true;
        reopen();
        if (const double z = QByteArray(height).toDouble(); taken.size() < 3) {
            const std::vector<PntXYZ> piece{{1000, 2000, z}, {1080, 2000, z}};
            taken.emplace_back(piece, layers.levels()(piece, "KERB"));
        }
        EXPECT_EQ(heightsNow(), expected);
    }
    QFile::remove(folder.filePath("floor.dxf"));
    reopen();
    EXPECT_EQ(heightsNow(), "none 102.9 106.02 ") << "its stick is away";
    EXPECT_EQ(layers.levels()({{1000, 2000, 102.9}, {1080, 2000, 102.9}}, "KERB").drawings.size(), 1);

    for (const char *name : {"floor.dxf", "third, B.dxf"})
        ASSERT_TRUE(layers.remove(*std::ranges::find(layers.layers(), name, &RecTree::name)));
    surveyor.yes = false;
    added("ground.dxf", drawingOf(kerb("100.1")));
    added("top.dxf", drawingOf(kerb("106.1")));
    added("roof.dxf", drawingOf(kerb("109")));
    EXPECT_EQ(heightsNow(), "100.1 102.9 106.1 ") << "the surveyor deleted the former plans first";
}

TEST_F(Layers, ARevisedFloorIsTheNextVersionOfItsOwnPlanThoughNoneHasHeights)
{
    const auto floor = [](const QByteArray &front, const QByteArray &inner) {
        QByteArray walls;
        for (const QByteArray &north : {QByteArray("2000"), QByteArray("2005"), front, inner})
            walls += kerb("0", "WALL", north);
        return drawingOf(walls);
    };
    const struct {
        const char *name, *ground, *upper;
        std::vector<std::tuple<const char *, const char *, const char *, QString>> revisions;
    } rows[] = {
        {"one wall", "2027-01-05.dxf", "2027-02-01.dxf", {{"2027-02-20.dxf", "2010", "2003.3", "2027-02-01.dxf"}}},
        {"one wall of the ground floor", "1.dxf", "2.dxf", {{"3.dxf", "2010", "2007.3", "1.dxf"}}},
        {"the front of all floors", "floor 1, A.dxf", "floor 2, A.dxf",
            {{"floor 1, B.dxf", "2010.5", "2007", "floor 1, A.dxf"},
                {"floor 2, B.dxf", "2010.5", "2003", "floor 2, A.dxf"}}},
    };
    for (const auto &[name, ground, upper, revisions] : rows) {
        SCOPED_TRACE(name);
        surveyor.yes = false;
        added(ground, floor("2010", "2007"));
        added(upper, floor("2010", "2003"));
        surveyor.yes = true;
        for (const auto &[file, front, inner, former] : revisions) {
            added(file, floor(front, inner));
            EXPECT_THAT(surveyor.asked.back().toStdString(), HasSubstr(("lines as " + former + ',').toStdString()));
        }
        while (layers.layers().size() > 1)
            ASSERT_TRUE(layers.remove(layers.layers().back()));
    }
}

TEST_F(Layers, OfBothEdgesOfAnUprightKerbTheSameOneIsMeantWhenAllIsRaised)
{
    const std::vector<PntXYZ> upper{{1000, 2000, 99.12}, {1080, 2000, 99.12}};
    added("street.dxf", drawingOf(kerb("99.12") + kerb("99") + kerb("98", "BED")));
    const DrawnLevel level = layers.drawn().levelOf(upper, "KERB");
    EXPECT_EQ(std::pair(level.below, level.above), std::pair(1, 0));
    for (const auto &[name, lines, height] : {std::tuple("both raised", kerb("99.1") + kerb("99.22"), 99.22),
             {"the upper one drawn twice", kerb("99.22") + kerb("99.1") + kerb("99.22"), 99.22},
             {"one is left", kerb("99.1"), 99.1}}) {
        SCOPED_TRACE(name);
        added("street.dxf", drawingOf(lines));
        EXPECT_EQ(layers.drawn().present(upper, "KERB", level).at(0).z, height);
    }
    added("street.dxf", drawingOf(kerb("102")));
    EXPECT_TRUE(layers.drawn().present(upper, "KERB", level).empty()) << "another floor";
}

// Designers keep the former version, and the land registry has its boundary there.
TEST_F(Layers, WhatRunsWhereAKerbRanIsNotTheKerb)
{
    const std::vector<PntXYZ> staked{{1000, 2000, 99}, {1080, 2000, 99}};
    const struct {
        const char *name;
        QByteArray lines;
        std::size_t found;
        double height;
    } rows[] = {
        {"as before", kerb("99"), 2, 99},
        {"over its bed", kerb("98.6", "BED") + kerb("99.1"), 2, 99.1},
        {"lower than its bed was", kerb("99", "BED") + kerb("98.5"), 2, 98.5},
        {"moved aside", kerb("99", "KERB_OLD") + kerb("99", "KERB", "2000.3"), 0, 0},
        {"on another layer", kerb("99", "KERB_NORTH") + kerb("99", "KERB", "2100"), 2, 99},
        {"on another layer, below an oblique kerb",
            kerb("99", "KERB_NORTH") + "0\nLINE\n8\nKERB\n10\n1000\n20\n2060\n11\n1140\n21\n1990\n", 2, 99},
    };
    for (const auto &[name, lines, count, height] : rows) {
        SCOPED_TRACE(name);
        added("street.dxf", drawingOf(lines));
        const std::vector<PntXYZ> found = layers.drawn().present(staked, "KERB");
        ASSERT_EQ(found.size(), count);
        EXPECT_EQ(count == 0 ? 0 : found.front().z, height);
        EXPECT_EQ(layers.drawn().lineWith(staked, "KERB").isEmpty(), count == 0);
        EXPECT_TRUE(layers.drawn().lengthened(staked, staked.front(), "KERB").empty() || count > 0);
        EXPECT_EQ(layers.drawn().present(DrawnCorner{staked[0], "KERB"}).has_value(), count > 0);
        EXPECT_TRUE(layers.drawn().present(DrawnCorner{staked[0]})) << "older records do not name the layer";
    }
}

TEST_F(Layers, WhatTheNextVersionFreezesNoLongerCountsUnlessItIsShown)
{
    const std::vector<PntXYZ> staked{{1000, 2000, 99}, {1080, 2000, 99}};
    const QByteArray frozen = "0\nSECTION\n2\nTABLES\n0\nTABLE\n2\nLAYER\n0\nLAYER\n2\nKERB\n70\n1\n62\n7\n"
                              "0\nENDTAB\n0\nENDSEC\n",
                     drawing = frozen + drawingOf(kerb("99") + kerb("98.7", "KERB_B"));
    const auto heightNow = [&] { return layers.drawn().present(staked, "KERB").at(0).z; };
    added("street.dxf", drawingOf(kerb("99")));
    ASSERT_TRUE(QDir(folder.path()).mkdir("revised"));
    RecTree &next = added("revised/street.dxf", drawing);
    ASSERT_EQ(layers.layers().size(), 2u) << "with the project's own points";
    EXPECT_FALSE(next.children.at(0).isVisible);
    EXPECT_EQ(heightNow(), 98.7);
    next.children.at(0).show(true);
    layers.apply();
    EXPECT_EQ(heightNow(), 99);
    ASSERT_TRUE(QDir(folder.path()).mkdir("again"));
    EXPECT_TRUE(added("again/street.dxf", drawing).children.at(0).isVisible) << "as the surveyor has chosen it";
}

TEST_F(Layers, ACornerWhereTheLineDoesNotBendMayGo)
{
    QByteArray kerb = "0\nPOLYLINE\n8\nKERB\n66\n1\n70\n8\n";
    const struct {
        PntXYZ place;
        bool mayGo;
    } corners[] = {{{1000, 2000, 99}, false}, {{1010, 2000, 99.1}, false}, {{1020, 2000, 99}, true},
        {{1040, 2000, 98.8}, false}, {{1060, 2001, 98.6}, false}};
    for (const auto &[place, mayGo] : corners)
        kerb += "0\nVERTEX\n10\n" + QByteArray::number(place.x) + "\n20\n" + QByteArray::number(place.y) + "\n30\n"
            + QByteArray::number(place.z) + "\n70\n32\n";
    added("street.dxf", drawingOf(kerb + "0\nSEQEND\n"));
    std::vector<DrawnCorner> taken;
    for (const auto &[place, mayGo] : corners) {
        SCOPED_TRACE(place.x);
        taken.push_back(layers.drawn().givenAs(place).value());
        EXPECT_EQ(taken.back().isOnStraight, mayGo);
    }
    added("street.dxf", drawingOf("0\nLINE\n8\nKERB\n10\n990\n20\n2000\n30\n99\n11\n1100\n21\n2000\n31\n99\n"));
    for (const DrawnCorner &corner : taken) {
        SCOPED_TRACE(corner.x);
        const auto now = layers.drawn().present(corner);
        ASSERT_EQ(now.has_value(), corner.isOnStraight);
        EXPECT_NEAR(now.value_or(DrawnCorner{{0, 0, 99}}).z, 99, 1e-9);
    }
}

TEST_F(Layers, WhatMovedByItsOwnWidthOrHalfOfItHasLeftItsPlace)
{
    const auto plan = [](double east) {
        const auto at = [&](double beside) { return "\n10\n" + QByteArray::number(east + beside, 'f', 1); };
        const auto column = [&](double beside) { return "0\nCIRCLE\n8\nPLAN" + at(beside) + "\n20\n2000\n40\n0.2\n"; };
        const QByteArray pipe = "0\nLINE\n8\nPLAN" + at(5) + "\n20\n2000\n11\n1005\n21\n2009\n";
        QByteArray wall = "0\nPOLYLINE\n8\nPLAN\n66\n1\n70\n1\n";
        for (const auto &[beside, north] : {std::pair(10., "2000"), {10, "2009"}, {10.2, "2009"}, {10.2, "2000"}})
            wall += "0\nVERTEX" + at(beside) + "\n20\n" + north + '\n';
        return drawingOf(column(0) + column(5) + pipe + wall + "0\nSEQEND\n0\nPOINT\n8\nPLAN\n10\n1020\n20\n2000\n");
    };
    added("plan.dxf", plan(1000));
    store(namedPoint("column", 1000, 2000, 0));
    store(namedPoint("side", 1000.2, 2000, 0));
    store(namedPoint("manhole", 1005, 2000, 0)); // where a pipe ends, too
    store(namedPoint("wall", 1010.2, 2000, 0));
    store(namedPoint("mark", 1020, 2000, 0));
    const char *all = "column manhole mark side wall";
    for (const auto &[east, expected] :
        {std::pair(1000.2, "mark"), {999.8, "mark"}, {1000, all}, {1000.2, "mark"}, {1000, all}}) {
        SCOPED_TRACE(east);
        added("plan.dxf", plan(east));
        QHash<QString, DesignNote> designs;
        ASSERT_FALSE(readDesigns(project.points(), designs));
        QStringList there;
        for (const auto &[name, design] : designs.asKeyValueRange())
            if (layers.drawn().present(CornerRecipe::read(design.recipe).value().corner))
                there << name;
        there.sort();
        EXPECT_EQ(there.join(u' ').toStdString(), expected);
    }
}

TEST_F(Layers, AHouseThatIsJoinedToItsExtensionKeepsItsCorners)
{
    const auto ring = [](std::initializer_list<std::pair<const char *, const char *>> corners) {
        QByteArray line = "0\nPOLYLINE\n8\nHOUSE\n66\n1\n70\n1\n";
        for (const auto &[east, north] : corners)
            line += QByteArray("0\nVERTEX\n10\n") + east + "\n20\n" + north + '\n';
        return line + "0\nSEQEND\n";
    };
    const QByteArray apart = drawingOf(ring({{"1000", "2000"}, {"1000", "2010"}, {"1012", "2010"}, {"1012", "2000"}})
        + ring({{"1006", "2010"}, {"1006", "2014"}, {"1015", "2014"}, {"1015", "2010"}}));
    const QByteArray joined = drawingOf(ring({{"1000", "2000"}, {"1012", "2000"}, {"1012", "2010"}, {"1015", "2010"},
        {"1015", "2014"}, {"1006", "2014"}, {"1006", "2010"}, {"1000", "2010"}}));
    for (const auto &[before, after] : {std::pair(apart, joined), {joined, apart}}) {
        added("plan.dxf", before);
        std::vector<DrawnCorner> taken;
        for (const PntXYZ &place : {PntXYZ{1006, 2010}, {1012, 2010}, {1015, 2010}, {1000, 2000}})
            taken.push_back(layers.drawn().givenAs(place).value());
        added("plan.dxf", after);
        for (const DrawnCorner &corner : taken)
            EXPECT_TRUE(layers.drawn().present(corner)) << corner.x;
    }
}

TEST(DrawnPairs, ALineThatMovedByItsDistanceHasLeftItsPlace)
{
    for (const auto &[file, lengthUnit, width] : {std::tuple("street.dxf", unit::Metre, 0.15),
             {"street.dxf", unit::UsFoot, 0.5}, {"street.xml", unit::Metre, 0.3}}) {
        SCOPED_TRACE(width);
        const bool isDrawing = QByteArrayView(file).endsWith("dxf");
        const auto kerb = [isDrawing, width](double north) {
            QByteArray lines;
            for (const double each : {north, north + width}) {
                const QByteArray at = QByteArray::number(each, 'f', 2);
                lines += isDrawing
                    ? "0\nLINE\n8\nKERB\n10\n1000\n20\n" + at + "\n11\n1030\n21\n" + at + '\n'
                    : "<PlanFeature name='KERB " + QByteArray(each == north ? "1" : "2") + "'><CoordGeom><Line><Start>"
                        + at + " 1000</Start><End>" + at + " 1030</End></Line></CoordGeom></PlanFeature>";
            }
            return isDrawing ? drawingOf(lines)
                             : "<LandXML><Units><Metric linearUnit='meter'/></Units><PlanFeatures>" + lines
                    + "</PlanFeatures></LandXML>";
        };
        WithLayers job(lengthUnit);
        job.added(file, kerb(2000));
        const std::vector<PntXYZ> front{{1000, 2000}, {1030, 2000}}, back{{1000, 2000 + width}, {1030, 2000 + width}};
        const DrawnLevel ofFront = job.layers.levels()(front, "KERB"), ofBack = job.layers.levels()(back, "KERB");
        for (const auto &[north, hasFront, hasBack] : {std::tuple(2000., true, true), {2000 + width, false, false},
                 {2000 - width, false, false}, {2000, true, true}}) {
            SCOPED_TRACE(north);
            job.added(file, kerb(north));
            EXPECT_EQ(!job.layers.drawn().present(front, "KERB", ofFront).empty(), hasFront);
            EXPECT_EQ(!job.layers.drawn().present(back, "KERB", ofBack).empty(), hasBack);
        }
    }
}

TEST_F(Layers, ACornerOfAnOpenLineStaysThoughThatBendsTheOtherWay)
{
    const auto kerb = [](const char *north) {
        QByteArray line = "0\nPOLYLINE\n8\nKERB\n66\n1\n70\n8\n";
        for (const auto &[east, height] : {std::pair("1000", "99"), {"1010", "99.1"}, {"1020", "99"}})
            line += QByteArray("0\nVERTEX\n10\n") + east + "\n20\n" + (east == QByteArray("1010") ? "2000" : north)
                + "\n30\n" + height + "\n70\n32\n";
        return drawingOf(line + "0\nSEQEND\n");
    };
    for (const auto &[before, after] : {std::pair("2000.01", "1999.99"), {"2007", "1993"}}) {
        added("street.dxf", kerb(before));
        const DrawnCorner taken = layers.drawn().givenAs({1010, 2000, 99.1}).value();
        added("street.dxf", kerb(after));
        EXPECT_TRUE(layers.drawn().present(taken)) << after;
    }
}

// Programs number the lines anew in each file.
TEST_F(Layers, ALineOfADesignFileIsKnownByItsNameWithoutNumbers)
{
    const auto feature = [](const QByteArray &name, const QByteArray &north) {
        return "<PlanFeature name='" + name + "'><CoordGeom><Line><Start>" + north + " 1000</Start><End>" + north
            + " 1080</End></Line></CoordGeom></PlanFeature>";
    };
    const std::vector<PntXYZ> staked{{1000, 2000}, {1080, 2000}};
    for (const auto &[name, lines, isThere] :
        {std::tuple("numbered anew", feature("Kerb 7", "2000") + feature("Kerb 2", "2000.3"), true),
            {"a boundary in its place", feature("Boundary 2", "2000") + feature("Kerb 2", "2000.3"), false},
            {"renamed", feature("Edge 2", "2000") + feature("Pipe", "2000.3"), true}}) {
        SCOPED_TRACE(name);
        added("design.xml",
            "<LandXML><Units><Metric linearUnit='meter'/></Units><PlanFeatures>" + lines + "</PlanFeatures></LandXML>");
        EXPECT_EQ(!layers.drawn().present(staked, "Kerb 2").empty(), isThere);
        EXPECT_EQ(layers.drawn().present(DrawnCorner{staked[1], "Kerb"}).has_value(), isThere);
    }
}

TEST_F(Layers, ACornerIsOfTheLayerThatWasTappedOrThatThePointIsCodedAfter)
{
    const auto store = [this](const char *name, const char *code, const PntXYZ &place) {
        Pnt point(place);
        point.name = name;
        point.code = code;
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::designed()}));
    };
    const auto layersNoted = [this] {
        QHash<QString, DesignNote> designs;
        EXPECT_FALSE(readDesigns(project.points(), designs));
        QStringList noted;
        for (const auto &[name, design] : designs.asKeyValueRange())
            noted << name + u'=' + CornerRecipe::read(design.recipe).value().corner.layer;
        noted.sort();
        return noted.join(u' ').toStdString();
    };
    const QByteArray before = kerb("99") + kerb("99", "BOUNDARY") + kerb("98.6", "BED");
    const RecTree &first = added("street.dxf", drawingOf(before));
    store("K", "kerb", {1000, 2000, 99});
    store("B", "BOUNDARY", {1080, 2000, 99});
    store("LOW", "", {1080, 2000, 98.6});
    store("COVER", "", {1080, 2000, 100}); // of which the drawing tells nothing
    store("ANY", "", {1000, 2000, 99});
    layers.storedFrom = "KERB";
    store("TAP", "", {1000, 2000, 99});
    layers.storedFrom.clear();
    const std::string noted = "ANY= B=BOUNDARY K=KERB LOW=BED TAP=KERB";
    EXPECT_EQ(layersNoted(), noted);
    ASSERT_TRUE(layers.remove(first));
    EXPECT_EQ(layersNoted(), noted);
    added("street.dxf", drawingOf(kerb("99", "KERB", "2000.3") + kerb("99", "BOUNDARY") + kerb("98.6", "BED")));
    EXPECT_EQ(layersNoted(), "ANY=BOUNDARY B=BOUNDARY K=KERB LOW=BED TAP=KERB") << "K is not taken for the boundary's";
}

TEST_F(Layers, OfTheTopAndTheFootOfAWallTheOneThatMovedLeastIsMeant)
{
    added("wall.dxf", drawingOf(kerb("99") + kerb("0") + kerb("102.05")));
    for (const auto &[before, now] : {std::pair(99.02, 99.), {102, 102.05}}) {
        const std::vector<PntXYZ> staked{{1000, 2000, before}, {1080, 2000, before}};
        const std::vector<PntXYZ> found = layers.drawn().present(staked);
        ASSERT_EQ(found.size(), 2u);
        EXPECT_EQ(found.front().z, now);
        EXPECT_EQ(layers.drawn().lineWith(staked).vertices.at(0).point.z, now);
    }
}

TEST_F(Layers, TheNextVersionIsKnownByItsLinesWhateverItsName)
{
    const auto plan = [](double north, int houses) {
        QByteArray plan = "0\nSECTION\n2\nENTITIES\n";
        for (int east = 1000; east < 1000 + 10 * houses; east += 10)
            plan += "0\nLINE\n8\nWALL\n10\n" + QByteArray::number(east) + "\n20\n2000\n11\n" + QByteArray::number(east)
                + "\n21\n" + QByteArray::number(north) + '\n';
        return plan + "0\nENDSEC\n0\nEOF\n";
    };
    Pnt column(1020, 2010);
    column.name = QStringLiteral("A4");
    added("hall.dxf", plan(2010, 10));
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = column, .origin = PointOrigin::designed()}));
    surveyor.yes = false;
    added("site.dxf", plan(2010, 100));
    added("next door.dxf", plan(1990, 10));
    EXPECT_TRUE(surveyor.asked.isEmpty()) << surveyor.asked.join(' ').toStdString();
    added("hall_B.dxf", plan(2010.25, 11));
    ASSERT_EQ(surveyor.asked.size(), 1);
    EXPECT_THAT(surveyor.asked.first().toStdString(), AllOf(HasSubstr("as hall.dxf"), HasSubstr("place of A4")));
}

TEST_F(Layers, TheNextVersionOfAHandfulOfLinesIsKnownThoughAllHaveMoved)
{
    const auto plan = [](const QByteArray &ofTanks, double north, double radius, const QByteArray &ofSlab,
                          double wide) {
        const auto number = [](double value) { return QByteArray::number(value); };
        QByteArray lines;
        for (const double east : {1011, 1041, 1076})
            lines += "0\nCIRCLE\n8\n" + ofTanks + "\n10\n" + number(east) + "\n20\n" + number(north) + "\n40\n"
                + number(radius) + '\n';
        const PntXYZ slab[] = {{1010, 2070}, {1010 + wide, 2070}, {1010 + wide, 2110}, {1010, 2110}, {1010, 2070}};
        for (int i = 0; i < 4; ++i)
            lines += "0\nLINE\n8\n" + ofSlab + "\n10\n" + number(slab[i].x) + "\n20\n" + number(slab[i].y) + "\n11\n"
                + number(slab[i + 1].x) + "\n21\n" + number(slab[i + 1].y) + '\n';
        return drawingOf(lines);
    };
    added("plan.dxf", plan("TANK", 2040, 11, "SLAB", 60));
    const struct {
        const char *name;
        QByteArray drawing;
        bool isNext;
    } rows[] = {{"all tanks moved, and the slab is longer", plan("TANK", 2043, 11, "SLAB", 65), true},
        {"all tanks are larger", plan("TANK", 2040, 12.5, "SLAB", 58), true},
        {"the next plant", plan("TANK", 2100, 11, "SLAB", 60), false},
        {"a smaller slab", plan("TANK", 2043, 11, "SLAB", 40), false},
        {"other things", plan("TREE", 2043, 11, "SLAB", 65), false}};
    for (const auto &[name, drawing, isNext] : rows)
        EXPECT_EQ(isTakenForNext(drawing), isNext) << name;
    surveyor.asked.clear();
    added("site.dxf", plan("0", 1940, 11, "0", 60));
    added("pit.dxf", plan("0", 1943, 11, "0", 65));
    EXPECT_TRUE(surveyor.asked.isEmpty()) << "everybody draws on layer 0";
}

TEST_F(Layers, APartOfADrawingThatComesAgainAloneIsToldWhereItChanged)
{
    const auto house = [](double east, double north, double length, double width, const QByteArray &layer = "HOUSE") {
        const PntXYZ corners[] = {{east, north}, {east + length, north}, {east + length, north + width},
            {east, north + width}, {east, north}};
        QByteArray lines;
        for (int i = 0; i < 4; ++i)
            lines += "0\nLINE\n8\n" + layer + "\n10\n" + QByteArray::number(corners[i].x) + "\n20\n"
                + QByteArray::number(corners[i].y) + "\n11\n" + QByteArray::number(corners[i + 1].x) + "\n21\n"
                + QByteArray::number(corners[i + 1].y) + '\n';
        return lines;
    };
    QByteArray site = house(1033, 2016, 14, 9) + house(1000, 2000, 80, 60, "PLOT");
    for (const char *north : {"2003", "2004", "2006", "2007"})
        site += kerb("0", "KERB", north);
    added("site.dxf", drawingOf(site));
    layers.findStakes = [](const BackgroundLayers::HasLostLine &hasLostLine) {
        const PntXYZ southwest{1033, 2016}, southeast{1047, 2016}, northeast{1047, 2025}, northwest{1033, 2025};
        QStringList found;
        for (const auto &[name, from, to] : {std::tuple("S", southwest, southeast), {"E", southeast, northeast},
                 {"N", northeast, northwest}, {"W", northwest, southwest}})
            if (hasLostLine({from, to}, {(from.x + to.x) / 2, (from.y + to.y) / 2}, "HOUSE"))
                found << name;
        return found;
    };
    const struct {
        const char *name;
        QByteArray lines;
        bool isTold;
        const char *stakes = "";
    } rows[] = {{"longer", house(1033, 2016, 14.5, 9), true, "has elsewhere: E."},
        {"moved", house(1033, 2018, 14, 9), true, "has elsewhere: S, E, N, W."},
        {"as it was", house(1033, 2016, 14, 9), false}, {"the neighbour's", house(1053, 2016, 14, 9), false},
        {"a room", house(1033.4, 2016.4, 5, 4), false},
        {"pipes in the same plot", house(1000, 2000, 80, 60, "PLOT") + kerb("0", "PIPE", "2010"), false},
        {"other things", house(1033, 2016, 14.5, 9, "SCAFFOLD"), false}};
    for (const auto &[name, lines, isTold, stakes] : rows) {
        surveyor.told.clear();
        EXPECT_FALSE(isTakenForNext(drawingOf(lines))) << name;
        EXPECT_THAT(surveyor.told.join(' ').toStdString(), HasSubstr(stakes)) << name;
        EXPECT_EQ(surveyor.told.join(' ').contains(QStringLiteral("a part of site.dxf")), isTold) << name;
    }
}

TEST_F(Layers, AKerbWithALargerBellMouthIsTheNextVersion)
{
    const auto kerb = [](std::initializer_list<PntXYZ> corners, const QByteArray &layer = "KERB") {
        QByteArray line = "0\nPOLYLINE\n8\n" + layer + "\n66\n1\n";
        for (const PntXYZ &corner : corners)
            line += "0\nVERTEX\n8\n" + layer + "\n10\n" + QByteArray::number(corner.x) + "\n20\n"
                + QByteArray::number(corner.y) + '\n';
        return drawingOf(line + "0\nSEQEND\n");
    };
    added("road.dxf", kerb({{1000, 2000}, {1015, 2000}, {1020, 2005}, {1020, 2030}}));
    const struct {
        const char *name;
        QByteArray drawing;
        bool isNext;
    } rows[] = {{"larger", kerb({{1000, 2000}, {1012, 2000}, {1020, 2008}, {1020, 2030}}), true},
        {"drawn from its other end", kerb({{1020, 2030}, {1020, 2008}, {1012, 2000}, {1000, 2000}}), true},
        {"round the other side", kerb({{1000, 2000}, {1000, 2022}, {1008, 2030}, {1020, 2030}}), false},
        {"the other kerb", kerb({{1046, 2000}, {1034, 2000}, {1026, 2008}, {1026, 2030}}), false},
        {"the next section", kerb({{1020, 2030}, {1020, 2055}, {1028, 2060}, {1040, 2060}}), false},
        {"a drain", kerb({{1000, 2000}, {1012, 2000}, {1020, 2008}, {1020, 2030}}, "DRAIN"), false}};
    for (const auto &[name, drawing, isNext] : rows)
        EXPECT_EQ(isTakenForNext(drawing), isNext) << name;
}

// The office writes over the old file, or sends the next one.
TEST_F(Layers, ADrawingIsReadAgainAndADesignOrPictureReplaced)
{
    const auto design = [](const QByteArray &end) {
        return "<LandXML><Units><Metric linearUnit='meter'/></Units><Alignments><Alignment "
               "name='Lane'><CoordGeom><Line>"
               "<Start>0 0</Start><End>0 "
            + end + "</End></Line></CoordGeom></Alignment></Alignments></LandXML>";
    };
    added("plan.dxf", twoLayers).children.at(1).show(false);
    added("design.xml", design("100")).children.at(0).show(false);
    given("air.jgw", "1 0 0 -1 1000 2000");
    added("air.jpg", sampleJpeg());
    EXPECT_EQ(surveyor.asked.size(), 0);
    const int before = onMap();
    EXPECT_NE(refusal("plan.dxf", twoLayers.chopped(6)), "");
    EXPECT_EQ(onMap(), before);
    EXPECT_EQ(added("plan.dxf", twoLayers).shown(), RecTree::Partly);
    added("air.jpg", sampleJpeg());
    EXPECT_EQ(surveyor.asked.size(), 0);
    EXPECT_EQ(onMap(), before);

    given("new.jgw", "1 0 0 -1 1000 2000");
    surveyor.yes = false;
    for (const char *name : {"new.jpg", "second.xml", "design.xml"})
        EXPECT_EQ(layers.add(given(name, name == QByteArray("new.jpg") ? sampleJpeg() : design("140"))).state,
            ExchangeOutcome::Cancelled);
    EXPECT_EQ(surveyor.asked.size(), 3);
    surveyor.yes = true;
    added("new.jpg", sampleJpeg());
    EXPECT_EQ(added("second.xml", design("140")).shown(), RecTree::Partly);
    EXPECT_EQ(onMap(), before);
    reopen();
    EXPECT_EQ(layers.layers().size(), 4u);
    EXPECT_DOUBLE_EQ(project.design().FindAlignment("Lane")->geometry().length(), 140);

    surveyor.told.clear();
    for (const char *length : {"160", "180"}) { // the office's next versions lie over the file overnight
        given("second.xml", design(length));
        reopen();
        EXPECT_THAT(surveyor.told.join("").toStdString(), HasSubstr("second.xml has changed"));
        surveyor.told.clear();
        reopen();
        EXPECT_EQ(surveyor.told, QStringList());
    }
    added("second.xml", design("180"));
    reopen();
    EXPECT_EQ(surveyor.told, QStringList());
    EXPECT_DOUBLE_EQ(project.design().FindAlignment("Lane")->geometry().length(), 180);
}

TEST_F(Layers, ARefusedFileLeavesTheOthers)
{
    added("first.dxf", twoLayers);
    added("design.xml", "<LandXML><Units><Metric linearUnit='meter'/></Units></LandXML>");
    EXPECT_THAT(refusal("cut.dxf", twoLayers.chopped(6)), HasSubstr("Line"));
    EXPECT_NE(refusal("other.xml", "<LandXML"), "");
    EXPECT_THAT(refusal("plan.dwg", {}), HasSubstr("Only"));
    EXPECT_THAT(refusal("air.jpg", sampleJpeg()), HasSubstr("air.jgw"));
    given("air.jgw", "1 0 0 -1 1000");
    EXPECT_THAT(refusal("air.jpg", sampleJpeg()), HasSubstr("six numbers"));
    given("air.jgw", "1 0 0 -1 1000 2000");
    EXPECT_THAT(refusal("air.jpg", sampleJpeg().chopped(200)), HasSubstr("damaged"));
    EXPECT_EQ(layers.layers().size(), 3u);
    EXPECT_EQ(onMap(), 3);
}

TEST_F(Layers, AFileThatIsAwayForADayComesBack)
{
    added("plan.dxf", twoLayers).children.at(1).show(false);
    layers.apply();
    project.settings().layers.push_back({file("ground.nvb"), "a surface set"});
    QFile::remove(folder.filePath("plan.dxf"));
    reopen();
    EXPECT_THAT(surveyor.told.join("").toStdString(), HasSubstr("plan.dxf"));
    EXPECT_FALSE(layers.areRead()) << "so nothing is said of what was staked from it";
    layers.apply();
    given("plan.dxf", twoLayers);
    reopen();
    EXPECT_TRUE(layers.areRead());
    EXPECT_EQ(onMap(), 1);
    EXPECT_EQ(std::ranges::count_if(project.settings().layers, &ProjectLayer::isSurfaceSet), 1);
}

TEST_F(Layers, HiddenCodesStayWithTheirProject)
{
    const auto width = [this] {
        const scene::Box box = model.scene().extents(model.ModelKey(), true);
        return box.high.x - box.low.x;
    };
    const auto storePoints = [this] {
        std::ignore = coding.codes().addToList("TREE");
        store(namedPoint("1", 0, 0));
        store(namedPoint("2", 10, 0));
        store(namedPoint("3", 500, 0, 0, "TREE"));
    };
    storePoints();
    layers.RefreshLayers();
    layers.layers().front().children.at(1).show(false);
    layers.apply();
    reopen();
    EXPECT_EQ(width(), 10);
    ASSERT_TRUE(project.CreateProject(folder.filePath("Next")));
    storePoints();
    EXPECT_EQ(width(), 500);
}

TEST_F(Layers, AWorldFileNamesTheCentreOfTheFirstPixel)
{
    given("AIR.JGW", "0.8\r\n0.6\r\n0.6\r\n-0.8\r\n1000\r\n2000\r\n");
    const RecTree &picture = added("air.jpg", sampleJpeg());
    EXPECT_NEAR(picture.topLeft.x, 999.3, 1e-9);
    EXPECT_NEAR(picture.topLeft.y, 2000.1, 1e-9);
    EXPECT_NEAR(picture.bottomRight.x, 1109.3, 1e-9);
    EXPECT_NEAR(picture.bottomRight.y, 2020.1, 1e-9);
    EXPECT_TRUE(surveyor.asked.isEmpty());
}

TEST(LayersInFeet, ThePictureKeepsTheUnitThatTheSurveyorNamed)
{
    const struct {
        bool yes;
        const char *refuses;
        double left;
    } rows[] = {{true, "", 1968500}, {true, "metres?", 600000}, {false, "", 599998.8}};
    for (const auto &row : rows) {
        WithLayers job(unit::UsFoot);
        job.given("air.jgw", "1 0 0 -1 600000.5 2000");
        job.surveyor.yes = row.yes;
        job.surveyor.refuses = row.refuses;
        job.added("air.jpg", sampleJpeg());
        const qsizetype questions = job.surveyor.asked.size();
        job.surveyor.yes = true;
        job.reopen();
        EXPECT_NEAR(job.layers.layers().back().topLeft.x, row.left, 1e-6);
        EXPECT_EQ(job.surveyor.asked.size(), questions);
    }
}

TEST_F(Layers, ADesignFromOutsideTheProjectIsCopiedOnlyAfterAQuestion)
{
    const QString secret = given("Secret.xml",
        "<LandXML version=\"1.2\"><Units><Metric linearUnit=\"meter\"/></Units>"
        "<CgPoints><CgPoint name=\"7\">1 2 3</CgPoint></CgPoints></LandXML>");
    for (const bool isWanted : {false, true}) {
        project.OnCloseDocument();
        write("Job7.ini",
            read("Job7.ini")
                .replace("[FILES]", (isWanted ? "[FILES]\r\nLXML=" : "[FILES]\r\nLandXML=") + secret.toUtf8()));
        surveyor.refuses = isWanted ? "" : "outside the project";
        surveyor.asked.clear();
        reopen();
        EXPECT_EQ(surveyor.asked.size(), 1);
        EXPECT_EQ(layers.layers().size(), isWanted ? 2u : 1u);
        EXPECT_EQ(read("Job7.ini").contains("Secret.xml"), isWanted);
    }
}

// What the file brought is noted first, then the design is written, and the list of layers last.
TEST_F(Layers, APowerCutWhileADesignIsBroughtInLeavesItDeletableAndTheFieldsRoadWhole)
{
    const auto version = [this](const QByteArray &length, const QByteArray &others = {}) {
        return given("version" + length + ".xml",
            "<LandXML><Units><Metric linearUnit='meter'/></Units>" + others
                + "<Alignments><Alignment name='Lane'><CoordGeom><Line><Start>0 0</Start><End>0 " + length
                + "</End></Line></CoordGeom></Alignment></Alignments></LandXML>");
    };
    const auto withPath = [](const QByteArray &end) {
        return "<CgPoints><CgPoint name='1'>0 0</CgPoint><CgPoint name='2'>" + end
            + "</CgPoint></CgPoints><Alignments><Alignment name='Path'><CoordGeom><Chain>1 2</Chain></CoordGeom>"
              "</Alignment></Alignments>";
    };
    LXDocQM &design = project.design();
    const auto laneLength = [&] { return design.FindAlignment("Lane")->geometry().length(); };
    LandXML field;
    ASSERT_FALSE(field.ParseFile(version("100")));
    design.take(field.takeDocument());
    ASSERT_FALSE(design.SaveDesign());
    for (const bool isDesignWritten : {false, true}) {
        SCOPED_TRACE(isDesignWritten);
        const QByteArray settingsBefore = read("Job7.ini"), designBefore = read("Job7.xml");
        ASSERT_TRUE(layers.add(version("140", withPath("0 50"))).isDone());
        project.OnCloseDocument();
        write("Job7.ini", settingsBefore);
        if (!isDesignWritten)
            write("Job7.xml", designBefore);

        for (int session = 0; session < 2; ++session) {
            surveyor.told.clear();
            reopen();
            EXPECT_EQ(surveyor.told.join("").contains("version140.xml"), isDesignWritten && session == 0);
            EXPECT_EQ(laneLength(), isDesignWritten ? 140 : 100);
        }
        if (layers.layers().size() > 1)
            EXPECT_TRUE(layers.remove(layers.layers().back()));
        const QString checked = isDesignWritten ? "twice" : "once";
        design.FindAlignment("Lane")->setDesc(checked);
        ASSERT_FALSE(design.SaveDesign());
        ASSERT_TRUE(layers.add(version("160", withPath("0 70"))).isDone());
        EXPECT_TRUE(layers.remove(layers.layers().back()));
        EXPECT_EQ(laneLength(), 100);
        EXPECT_EQ(design.FindAlignment("Lane")->getDesc(), checked);
        EXPECT_FALSE(design.FindAlignment("Path"));
        EXPECT_TRUE(design.cgPoints().childList<CgPoints>().isEmpty());
    }

    ASSERT_TRUE(layers.add(version("140")).isDone());
    const QByteArray settingsBefore = read("Job7.ini");
    ASSERT_TRUE(layers.add(version("160")).isDone());
    project.OnCloseDocument();
    write("Job7.ini", settingsBefore);
    reopen();
    EXPECT_EQ(laneLength(), 160);
    EXPECT_EQ(QFileInfo(layers.layers().back().file).fileName(), "version160.xml")
        << "the list names the version before";
}

TEST_F(Layers, APictureThatUnpacksToFarMoreThanItShowsIsRefused)
{
    TIFF *tiff = TIFFOpen(qPrintable(file("bomb.tif")), "w");
    for (const auto &[tag, value] :
        {std::pair{TIFFTAG_IMAGEWIDTH, 16}, {TIFFTAG_IMAGELENGTH, 16}, {TIFFTAG_BITSPERSAMPLE, 8},
            {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK}, {TIFFTAG_TILEWIDTH, 44800}, {TIFFTAG_TILELENGTH, 44800}})
        TIFFSetField(tiff, tag, value);
    QByteArray noPixels(1, 0);
    TIFFWriteRawTile(tiff, 0, noPixels.data(), noPixels.size());
    TIFFClose(tiff);
    QImage picture;
    EXPECT_THAT(readPicture(file("bomb.tif"), picture).text().toStdString(), HasSubstr("too large"));

    // Each scan of a progressive picture takes as long as the whole.
    QBuffer jpeg;
    QImageWriter writer(&jpeg, "jpg");
    writer.setProgressiveScanWrite(true);
    ASSERT_TRUE(writer.write(QImage(100, 50, QImage::Format_Grayscale8)));
    const QByteArray bytes = jpeg.data(), scan = bytes.mid(bytes.lastIndexOf("\xFF\xDA")).chopped(2);
    int questions = 0;
    const ExchangeOutcome outcome = readPicture(given("scans.jpg", bytes.chopped(2) + scan.repeated(5000) + "\xFF\xD9"),
        picture, [&](int) { return ++questions > 0; });
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("damaged"));
    EXPECT_GT(questions, 0);
    EXPECT_LT(questions, 100);
}

TEST_F(Layers, PicturesAreReadTopRowFirst)
{
    QImage picture;
    ASSERT_TRUE(readPicture(given("air.jpg", sampleJpeg()), picture).isDone());
    EXPECT_GT(qRed(picture.pixel(5, 5)), 250);
    EXPECT_GT(qBlue(picture.pixel(5, 45)), 250);
    for (const bool isTiled : {false, true}) {
        writeTiff(file("air.tif"), isTiled);
        ASSERT_TRUE(readPicture(file("air.tif"), picture).isDone());
        for (const int row : {0, 31, 32, 92})
            EXPECT_EQ(qGreen(picture.pixel(40, row)), row) << isTiled;
    }
}
