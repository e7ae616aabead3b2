#include "exchange/backgrounds/backgroundlayers.h"

#include "document/landxml.h"
#include "document/roads/alignmentqm.h"
#include "exchange/backgrounds/picturefile.h"
#include "exchange/tests/samplefiles.h"
#include "job/jobstate.h"
#include "project/basischange.h"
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
    // All pixels of a row have the number of the row as their brightness.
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

} // namespace

TEST_F(Layers, DrawingsKeepTheirOwnLayersAndStates)
{
    RecTree &first = added("first.dxf", twoLayers);
    surveyor.yes = false; // keep both drawings, although the second is like the first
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
    EXPECT_TRUE(again.children.at(0).isVisible); // this layer is named "0", like the value of the switch for texts
    EXPECT_TRUE(layers.remove(again));
    reopen();
    EXPECT_EQ(onMap(), 3);
}

TEST_F(Layers, ALineWithAnArcCountsAsOne)
{
    const QByteArray shed = "0\nSECTION\n2\nENTITIES\n0\nPOLYLINE\n66\n1\n70\n1\n"
                            "0\nVERTEX\n10\n1000\n20\n2000\n0\nVERTEX\n10\n1020\n20\n2000\n42\n0.5\n"
                            "0\nVERTEX\n10\n1020\n20\n2010\n0\nSEQEND\n0\nENDSEC\n0\nEOF\n";
    EXPECT_EQ(
        layers.add(given("shed.dxf", shed)).text(), "Included: lines, points and texts (1). Coordinates: Metres.");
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
    ASSERT_TRUE(layers.changeUnit(layers.layers().back(), unit::Metre).isDone());
    EXPECT_EQ(east(), 1010);
}

TEST_F(Layers, AFileComesOnceAndSoDoDesignsAndPictures)
{
    const QByteArray design = "<LandXML><Units><Metric linearUnit='meter'/></Units>"
                              "<CoordinateSystem desc='NAD27' epsgCode='26711'/></LandXML>";
    added("plan.dxf", twoLayers);
    EXPECT_THAT(layers.add(given("design.xml", design)).text().toStdString(), HasSubstr("states the system: NAD27."));
    given("air.jgw", "1 0 0 -1 1000 2000");
    EXPECT_EQ(layers.add(given("air.jpg", sampleJpeg())).text(), "Included: pictures (1). Coordinates: Metres.");
    EXPECT_THAT(refusal("plan.dxf", twoLayers), HasSubstr("plan.dxf is already on the map. Delete it first"));
    EXPECT_THAT(refusal("new.jpg", sampleJpeg()), HasSubstr("air.jpg. Delete it first."));
    EXPECT_THAT(refusal("second.xml", design), HasSubstr("design.xml. Delete it first."));
    EXPECT_EQ(layers.layers().size(), 4u);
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

TEST(LayersInFeet, HaveTheUnitThatIsStatedAndFollowAChangeOfUnits)
{
    constexpr double usFoot = 1200.0 / 3937;
    WithLayers job(unit::UsFoot);
    const auto east = [&] { return job.layers.LayerExtents(job.layers.layers().back()).low.x; };
    job.given("air.jgw", "1 0 0 -1 1000.5 2000");
    EXPECT_THAT(
        job.layers.add(job.given("air.jpg", sampleJpeg())).text().toStdString(), HasSubstr("converted from: Metres"));
    EXPECT_NEAR(east(), 1000 / usFoot, 1e-6);
    const auto changeTo = [&](int lengthUnit) {
        UnitChoice units = job.project.units();
        units.distanceUnit = lengthUnit;
        ASSERT_FALSE(job.project.changeBasis({.units = units}));
    };
    changeTo(unit::Metre);
    EXPECT_NEAR(east(), 1000, 1e-6);
    EXPECT_NEAR(job.layers.layers().back().topLeft.x, 1000, 1e-6);
    EXPECT_TRUE(job.layers.remove(job.layers.layers().back()));

    job.added("plan.dxf", twoLayers);
    changeTo(unit::UsFoot);
    EXPECT_EQ(east(), 1000) << "without a unit of its own, as the points of the project";
    ASSERT_TRUE(job.layers.changeUnit(job.layers.layers().back(), unit::Metre).isDone());
    changeTo(unit::Metre);
    EXPECT_NEAR(east(), 1000, 1e-6);
    EXPECT_TRUE(job.layers.remove(job.layers.layers().back()));

    changeTo(unit::UsFoot);
    job.given("air.prj", "LOCAL_CS[\"Site\",UNIT[\"US survey foot\",0.3048006096]]");
    EXPECT_THAT(job.layers.add(job.file("../air.jpg")).text().toStdString(), Not(HasSubstr("converted")));
    EXPECT_NEAR(east(), 1000, 1e-6);
    job.reopen();
    EXPECT_NEAR(east(), 1000, 1e-6);
}

// An import writes the marks of the objects first, then the design, and the list of layers last.
TEST_F(Layers, APowerCutWhileADesignIsBroughtInLeavesItDeletableAndTheFieldsRoadWhole)
{
    const auto version = [this](const QByteArray &length, const QByteArray &others = {}) {
        return given("version.xml",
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
            EXPECT_EQ(laneLength(), 100);
            EXPECT_EQ(design.FindAlignment("Path") != nullptr, isDesignWritten);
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

    // Decoding each scan of a progressive picture takes as long as decoding the whole picture.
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

TEST_F(Layers, OnlyAStatedOpacityFadesAPicture)
{
    for (const auto &[kind, green] : {std::pair(EXTRASAMPLE_UNSPECIFIED, 100), {EXTRASAMPLE_ASSOCALPHA, 255}}) {
        TIFF *tiff = TIFFOpen(qPrintable(file("air.tif")), "w");
        for (const auto &[tag, value] : {std::pair{TIFFTAG_IMAGEWIDTH, 1}, {TIFFTAG_IMAGELENGTH, 1},
                 {TIFFTAG_BITSPERSAMPLE, 8}, {TIFFTAG_SAMPLESPERPIXEL, 4}, {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB}})
            TIFFSetField(tiff, tag, value);
        const auto fourth = uint16_t(kind);
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &fourth);
        uchar water[] = {50, 100, 90, 0}; // without any infrared
        TIFFWriteEncodedStrip(tiff, 0, water, sizeof water);
        TIFFClose(tiff);
        QImage picture;
        ASSERT_TRUE(readPicture(file("air.tif"), picture).isDone());
        EXPECT_EQ(qGreen(picture.pixel(0, 0)), green);
    }
}

TEST_F(Layers, AFileThatIsAwayForADayComesBack)
{
    added("plan.dxf", twoLayers).children.at(1).show(false);
    layers.apply();
    project.settings().layers.push_back({file("ground.nvb"), "a surface set"});
    QFile::remove(folder.filePath("plan.dxf"));
    reopen();
    EXPECT_THAT(surveyor.told.join("").toStdString(), HasSubstr("plan.dxf"));
    layers.apply();
    given("plan.dxf", twoLayers);
    reopen();
    EXPECT_EQ(onMap(), 1);
    EXPECT_EQ(std::ranges::count_if(project.settings().layers, &ProjectLayer::isSurfaceSet), 1);
}
