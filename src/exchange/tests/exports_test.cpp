#include "exchange/copies.h"
#include "exchange/dxf/dxfreader.h"
#include "exchange/dxf/ndcdxf.h"
#include "exchange/fieldbook/fbkwriter.h"
#include "exchange/landxmlexport.h"
#include "exchange/points/exportxyz.h"
#include "exchange/sdr/sdr33writer.h"
#include "exchange/shapefile/shapeexport.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/cogohistory.h"
#include "project/tests/openproject.h"

#include <gmock/gmock.h>
#include <shapefil.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Exports : testing::Test, OpenProject {
    /// Goes north for 100, then turns right through a quarter circle with radius 50.
    void addKerb()
    {
        addFigure("KERB",
            {{namedPoint("A", 0, 0, 10), Straight}, {namedPoint("B", 0, 100, 10), Straight},
                {namedPoint("C", 50, 100), ShortArc}, {namedPoint("D", 50, 150, 25), Straight}});
    }
    std::string text(const QString &name) const { return read(name).replace("\r\n", "|").toStdString(); }
    DxfDrawing readDxf(const QString &name) const
    {
        QFile written(file(name));
        written.open(QIODevice::ReadOnly);
        DxfReader reader(written);
        EXPECT_TRUE(reader.read(name).isDone());
        return reader.drawing();
    }
    std::vector<PntXYZ> shapeOfLine(int number) const
    {
        SHPHandle lines = SHPOpen(qPrintable(file("Shapefiles/Job7_PolyLine.shp")), "rb");
        SHPObject *line = SHPReadObject(lines, number);
        std::vector<PntXYZ> vertices;
        for (int i = 0; i < line->nVertices; ++i)
            vertices.push_back({line->padfX[i], line->padfY[i], line->padfZ[i]});
        SHPDestroyObject(line);
        SHPClose(lines);
        return vertices;
    }
    ExchangeOutcome exportSdr(const QByteArray &records)
    {
        write("other.raw", records);
        CTDSRaw raw(project.job(), project.points());
        EXPECT_FALSE(raw.OpenFile(file("other.raw")));
        return Sdr33Writer(project.job(), project.points()).Export(raw, file("job.sdr"));
    }
    ExchangeOutcome exportShapes() { return ExportShapefiles(project, coding, shapefileFolder(project)); }

    NDCDxf dxf{project, coding};
};

} // namespace

TEST_F(Exports, DxfLabelsStandBelowEachOtherAndCannotBreakTheFile)
{
    Pnt point = namedPoint("Ž1", 100, 200, undefined, "Böschung");
    point.note = "two\nlines Ω of 3 m^2";
    store(point);
    store(namedPoint("2", 300, 400, 5.25));
    const ExchangeOutcome outcome = dxf.ExportDxf(file("job.dxf"),
        {.ids = true, .descriptions = true, .notes = true, .elevations = true, .idLayer = "a/b", .textHeight = 0.5});
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Without elevation, written as 0: point "));
    const DxfDrawing drawing = readDxf("job.dxf");
    EXPECT_EQ(drawing.texts, QStringList({"2", "5.250", "Ž1", "Böschung", "two lines Ω of 3 m^2"}));
    EXPECT_EQ(drawing.points.back().y, 198.75);
    EXPECT_FALSE(isDefined(drawing.points.back().z)) << "0 is none";
    EXPECT_EQ(drawing.layers.at(1).name, "a_b");
}

TEST_F(Exports, DxfHasArcsSplinesAndContoursWhole)
{
    addKerb();
    addFigure("PATH",
        {{namedPoint("1", 0, 0, 1), SplineCurve}, {namedPoint("2", 5, 5, 1), SplineCurve},
            {namedPoint("3", 10, 0, 1), SplineCurve}, {namedPoint("4", 20, 0, 1), Straight}});
    project.design().surfaces().shownContours = [](const auto &receive) {
        receive(12.5, {{1, 2}, {3, 4}});
        return QStringList("Pit");
    };
    settings.display.viewResolution = 4;
    const ExchangeOutcome outcome = dxf.ExportDxf(file("job.dxf"), {.points = false});
    ASSERT_TRUE(outcome.isDone());
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Included: lines (2), contours (1). Coordinates: Metres."));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Contours of Pit."));
    const DxfDrawing drawing = readDxf("job.dxf");
    ASSERT_EQ(drawing.shapes.size(), 3u);
    EXPECT_EQ(drawing.shapes[0].pointCount, 92u);
    EXPECT_LT(length(drawing.points[46] - scene::Point{50 - 25 * M_SQRT2, 100 + 25 * M_SQRT2, 17.5}), 1e-5);
    EXPECT_EQ(drawing.shapes[1].pointCount, 10u);
    EXPECT_EQ(drawing.points[92], (scene::Point{0, 0, 1}));
    EXPECT_EQ(drawing.points.back(), (scene::Point{3, 4, 12.5}));
}

// Not every program reads \U+0142 in the name of a layer.
TEST_F(Exports, DxfHasTheCodePageOfItsLetters)
{
    for (const auto &[code, codePage] : {std::pair("słup", "ANSI_1250"), {"дуб", "ANSI_1251"}, {"道路", "ANSI_936"}}) {
        store(namedPoint(code, 1, 2, 3, code));
        ASSERT_TRUE(dxf.ExportDxf(file("job.dxf"), {.ids = true}).isDone());
        EXPECT_THAT(read("job.dxf").toStdString(), AllOf(HasSubstr(codePage), Not(HasSubstr("\\U+"))));
        const DxfDrawing drawing = readDxf("job.dxf");
        EXPECT_EQ(drawing.layers[drawing.shapes.at(0).layer].name, code);
        EXPECT_EQ(drawing.texts.at(0), code);
        ASSERT_TRUE(project.points().DeletePoint(code, false));
    }
}

// The curve's direction at a vertex depends on both neighbours, even if the figure begins and ends there.
TEST_F(Exports, ASmoothLoopHasNoCornerWhereItBegan)
{
    addFigure("POND",
        {{namedPoint("A", 0, 0, 1), Straight}, {namedPoint("B", 10, -5, 1), SplineCurve},
            {namedPoint("C", 10, -20, 1), SplineCurve}, {namedPoint("D", -10, -20, 1), Straight},
            {namedPoint("E", -10, -5, 1), SplineCurve}, {namedPoint("A", 0, 0, 1), SplineCurve}});
    settings.display.viewResolution = 1000;
    ASSERT_TRUE(dxf.ExportDxf(file("job.dxf"), {.points = false}).isDone());
    const DxfDrawing drawing = readDxf("job.dxf");
    ASSERT_EQ(drawing.points.size(), 4002u);
    const scene::Point &next = drawing.points[1], &last = drawing.points[4000];
    EXPECT_NEAR(next.y / next.x, 0, 0.001);
    EXPECT_NEAR(last.y / last.x, 0, 0.001);
}

TEST_F(Exports, EachFormatNamesThePointsWithoutElevation)
{
    store(namedPoint("1", 0, 0, 8.4));
    store(namedPoint("2", 5, 5));
    for (const ExchangeOutcome &outcome :
        {dxf.ExportDxf(file("job.dxf"), {}), exportShapes(), FbkWriter(project, coding).Export(file("job.fbk"), "Job7"),
            ExportSdr33(project, coding, file("job.sdr"), {}), ExportLandXML(project, coding, file("out.xml"))})
        EXPECT_THAT(outcome.text().toStdString(), testing::ContainsRegex("Without elevation[^:]*: point 2\\."));
}

// The office tells these points apart by their layers. A code in the code list has the layer that the list gives it.
TEST_F(Exports, CodesThatCameWithAFileHaveTheirOwnLayerInADrawing)
{
    ASSERT_FALSE(coding.codes().addToList("TREE"));
    store(namedPoint("1", 0, 0, 1, "TREE"));
    store(namedPoint("2", 1, 0, 1, "Hydrant, old"));
    store(namedPoint("3", 2, 0, 1));
    ASSERT_TRUE(dxf.ExportDxf(file("job.dxf"), {}).isDone());
    const DxfDrawing drawing = readDxf("job.dxf");
    QStringList layers;
    for (const DxfDrawing::Shape &shape : drawing.shapes)
        if (shape.type == scene::Type::Marker)
            layers << drawing.layers[shape.layer].name;
    EXPECT_EQ(layers, QStringList({"TREE", "Hydrant_ old", "DEFAULT"}));
}

TEST_F(Exports, AFailedOrCancelledExportLeavesTheOldFile)
{
    addKerb();
    write("job.dxf", "old");
    EXPECT_EQ(dxf.ExportDxf(file("job.dxf"), {}, [](int) { return false; }).state, ExchangeOutcome::Cancelled);
    EXPECT_EQ(read("job.dxf"), "old");
    const QString nowhere = file("job.dxf/folder/job");
    for (const ExchangeOutcome &outcome :
        {dxf.ExportDxf(nowhere, {}), FbkWriter(project, coding).Export(nowhere, "Job7"),
            Sdr33Writer(project.job(), project.points()).Export(project.rawFile(), nowhere),
            ExportShapefiles(project, coding, nowhere), ExportShapefiles(project, coding, project.place().folder)})
        EXPECT_EQ(outcome.state, ExchangeOutcome::Failed);
}

TEST_F(Exports, ShapefilesHoldArcsAsChordsAndLeaveTheProjectAlone)
{
    addKerb();
    store(namedPoint("E", 1, 2, 3, "Böschung Ž"));
    const QByteArray table = read("Job7.dbf");
    project.job().coordinateSystem = "HD72.EOV";
    const ExchangeOutcome outcome = exportShapes();
    ASSERT_TRUE(outcome.isDone());
    EXPECT_TRUE(outcome.text().contains("EPSG 23700")) << "no file of a shapefile says it";
    EXPECT_EQ(read("Job7.dbf"), table);
    EXPECT_EQ(read("Shapefiles/Job7.cpg"), "UTF-8");

    const std::vector<PntXYZ> line = shapeOfLine(0);
    ASSERT_EQ(line.size(), 90u);
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        length += dist(line[i - 1], line[i]);
    EXPECT_NEAR(length, 100 + 25 * M_PI, 0.002);
    EXPECT_NEAR(line[45].z, 17.5, 1e-9);

    DBFHandle rows = DBFOpen(qPrintable(file("Shapefiles/Job7.dbf")), "rb");
    EXPECT_STREQ(DBFReadStringAttribute(rows, 4, DBFGetFieldIndex(rows, "CODE")), "Böschung Ž");
    EXPECT_STREQ(DBFReadStringAttribute(rows, 2, DBFGetFieldIndex(rows, "ELEVATION")), "");
    DBFClose(rows);

    ASSERT_TRUE(coding.figures().DeleteFigure(*coding.figures().figures().front()));
    project.job().units.SetDistanceUnits(unit::UsFoot);
    const ExchangeOutcome inFeet = exportShapes();
    ASSERT_TRUE(inFeet.isDone());
    EXPECT_THAT(inFeet.text().toStdString(), HasSubstr("Coordinates: US survey feet, EPSG 23700"));
    EXPECT_THAT(inFeet.text().toStdString(), HasSubstr("not from this export: Job7_PolyLine.shp."));
}

// The office may have renamed or deleted a feature since the points were measured.
TEST_F(Exports, ShapefilesHoldAllThatWasMeasuredAndDeleteNothing)
{
    const auto useLibrary = [this](const QByteArray &text) {
        project.settings().featureLibrary = given("library.fea", text);
        ASSERT_TRUE(project.SaveProjectIni());
        reopen();
    };
    const auto describe = [this](const QString &name, const FeatureValues &values) {
        coding.attributes().SetSelectedFeature(values);
        coding.attributes().PrepareAttributes(name);
        store(namedPoint(name, 1, 2, 3, "LAMP"));
    };
    const auto written = [this] { return QDir(file("Shapefiles")).entryList({"*.shp"}, QDir::Files).join(' '); };
    useLibrary("$F1\nLAMP,,1,,,,,\n1,Owner,8,\n100,OWNER,1,,\n$F2\nTREE,,1,,,,,\n1,Kind,8,\n");
    describe("1", {0, {"Town"}});
    describe("2", {1, {"Oak"}});
    store(namedPoint("3", 5, 6, 7, "LAMP"));
    EXPECT_THAT(exportShapes().text().toStdString(), HasSubstr("requires: 3."));
    write("Shapefiles/own.shp", "somebody's");

    useLibrary("$F1\nLIGHT,,1,,,,,\n1,Owner,8,\n");
    EXPECT_THAT(coding.warningOfDeletion({"1"}).toStdString(), HasSubstr("attributes"));
    ASSERT_TRUE(exportShapes().isDone());
    EXPECT_EQ(written(), "Job7.shp LAMP.shp own.shp TREE.shp");
    ASSERT_TRUE(project.points().DeletePoint("1", false) && project.points().DeletePoint("2", false));
    const std::string told = exportShapes().text().toStdString();
    EXPECT_EQ(written(), "Job7.shp LAMP.shp own.shp TREE.shp");
    EXPECT_THAT(told, HasSubstr("not from this export: LAMP.shp, TREE.shp."));
}

TEST_F(Exports, AnArcPassesThePointThatWasMeasuredOnIt)
{
    // A level kerb with radius 126, with a measured point on it that is 0.3 m lower than its ends.
    addFigure("KERB",
        {{namedPoint("A", 0, 0, 10), Straight}, {namedPoint("B", 5, 0.1, 9.7), ArcThrough},
            {namedPoint("C", 10, 0, 10), Straight}});
    // Three quarters of a small circle. The vertices, counted from the start, are 6 degrees apart, and one of them is
    // E.
    addFigure("ISLAND",
        {{namedPoint("D", 0, 1, 1), Straight}, {namedPoint("E", 1, 0, 3), ArcThrough},
            {namedPoint("F", -1, 0, 1), Straight}});
    ASSERT_TRUE(exportShapes().isDone());
    const struct {
        std::size_t vertices, middle;
        PntXYZ place;
    } rows[] = {{9, 4, {5, 0.1, 9.7}}, {46, 15, {1, 0, 3}}};
    for (int i = 0; i < 2; ++i) {
        const std::vector<PntXYZ> line = shapeOfLine(i);
        ASSERT_EQ(line.size(), rows[i].vertices);
        EXPECT_LT(dist(line[rows[i].middle], rows[i].place), 1e-9);
        EXPECT_NEAR(line[rows[i].middle].z, rows[i].place.z, 1e-9);
    }
}

TEST_F(Exports, StraightPiecesStayBesideTheArc)
{
    // The last row is the arc that a wrong digit makes of a kerb.
    const struct {
        double radius, length, off;
    } rows[] = {{8, 10, 0.002}, {50, 20, 0.002}, {250, 40, 0.002}, {1000, 60, 0.002}, {5e5, 1.5e6, 0.3}};
    for (int i = 0; const auto &[radius, length, off] : rows) {
        const auto at = [&](double share) {
            const double turn = length * share / radius;
            return namedPoint(QString::number(++i), radius * std::cos(turn), radius * std::sin(turn), 10);
        };
        addFigure("RAIL", {{at(0), Straight}, {at(0.3), ArcThrough}, {at(1), Straight}});
    }
    ASSERT_TRUE(exportShapes().isDone());
    ASSERT_TRUE(dxf.ExportDxf(file("job.dxf"), {.points = false}).isDone());
    const DxfDrawing drawing = readDxf("job.dxf");
    ASSERT_EQ(drawing.shapes.size(), std::size(rows));
    auto drawn = drawing.points.begin();
    for (std::size_t i = 0; i < std::size(rows); ++i) {
        std::vector<PntXYZ> inDxf;
        for (std::size_t count = drawing.shapes[i].pointCount; count > 0; --count, ++drawn)
            inDxf.push_back({drawn->x, drawn->y, drawn->z});
        for (const std::vector<PntXYZ> &line : {shapeOfLine(int(i)), inDxf}) {
            EXPECT_LE(line.size(), 2002u);
            for (std::size_t to = 1; to < line.size(); ++to) {
                const PntXYZ &a = line[to - 1], &b = line[to];
                EXPECT_NEAR(std::hypot(a.x + b.x, a.y + b.y) / 2, rows[i].radius, rows[i].off + 1e-5);
            }
        }
    }
}

TEST_F(Exports, TheFieldBookFollowsEverySegment)
{
    addFigure("KERB",
        {{namedPoint("A", 0, 100, 1), Straight}, {namedPoint("B", 50, 100), LongArc},
            {namedPoint("C", 50, 150, 3), Straight}, {namedPoint("D", 90, 150), Straight},
            {namedPoint("E", 95, 155), SplineCurve}, {namedPoint("F", 99, 150), SplineCurve},
            {namedPoint("G", 120, 150), Straight}, {namedPoint("H", 125, 155), ArcThrough},
            {namedPoint("I", 130, 150), Straight}});
    ASSERT_TRUE(FbkWriter(project, coding).Export(file("job.fbk"), "Job7").isDone());
    EXPECT_THAT(text("job.fbk"), HasSubstr("|UNIT METER DMS|SCALE FACTOR 1.000000|"));
    EXPECT_THAT(text("job.fbk"), HasSubstr("|NE SS B 100.000000 50.000000 -99999999.000000 \"\"|"));
    EXPECT_THAT(text("job.fbk"),
        testing::EndsWith("|NE SS ARC1 64.644661 85.355339 2.000000 \"\"|BEG KERB1|C3|PT A|PT ARC1|PT C|PT C|PT D|"
                          "MCS|PT D|PT E|PT F|MCE|PT F|PT G|C3|PT G|PT H|PT I|END KERB1|"));
}

TEST_F(Exports, FieldBookNamesAreReplacedAndStayDistinct)
{
    Pnt quoted = namedPoint("A\"1", 5, 5, 5, "PIPE");
    quoted.note = "6\" stal płaska";
    addFigure(
        "TOP BANK", {{namedPoint("A 1", 1, 1), Straight}, {quoted, Straight}, {namedPoint("A_1", 9, 1), Straight}});
    const ExchangeOutcome outcome = FbkWriter(project, coding).Export(file("job.fbk"), "Job7");
    EXPECT_THAT(text("job.fbk"), HasSubstr("BEG TOP_BANK1|PT A_1_2|PT A_1_3|PT A_1_3|PT A_1|END"));
    EXPECT_THAT(text("job.fbk"), HasSubstr("\"PIPE 6' stal p?aska\"|"));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("A 1 as A_1_2"));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("replaced by ?: PIPE 6\" stal płaska."));
}

// The records of a set-up hold the coordinates of its day, with which the office reduces the shots. The last record of
// a point counts.
TEST_F(Exports, Sdr33EndsWithAllPointsAsTheyAreNow)
{
    store(namedPoint("3", 100, 0, 10.5));
    store(namedPoint("4", 100, 100, 10.5, "IP"));
    const ExchangeOutcome outcome = exportSdr("MO,AD0,UN1,SF1,EC0,EO0.0,AU0\nLS,HI0,HR0\n"
                                              "OC,OP3,N 0,E 100,EL10,--\nBK,OP3,BP0,BS0,BC0\nRS,PN4,CR0,ZE90,SD100\n"
                                              "SS,OP3,FP4,AR0,ZE90,SD100,--IP\nAP,PN3,N 0,E 100,EL10.5,--\n");
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Included: shots (1), points (2)."));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Not included: sights of free stations"));
    EXPECT_THAT(text("job.sdr"),
        testing::EndsWith("coordinates of all points|"
                          "08NM               30.0000          100.0000        10.5000                         |"
                          "08NM               4100.0000        100.0000        10.5000         IP              |"));
}

TEST_F(Exports, Sdr33HasTheShotsOfARenamedPointUnderItsNewName)
{
    const auto shoot = [this](const QString &name) {
        const Pnt point = namedPoint(name, 50, 0, 10);
        RawRecords records = project.rawFile().records();
        records.WriteSideshot(namedPoint("1", 0, 0, 10), point, {90, 90, 50});
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}, records));
    };
    shoot("5");
    ASSERT_FALSE(project.points().RenamePoint("5", "105"));
    shoot("5");
    ASSERT_TRUE(ExportSdr33(project, coding, file("job.sdr")).isDone());
    QStringList names;
    for (const QByteArray &line : read("job.sdr").split('\n'))
        if (line.startsWith("09F1"))
            names << line.mid(20, 16).trimmed();
    EXPECT_EQ(names, QStringList({"105", "5"}));
}

TEST_F(Exports, Sdr33NamesStayDistinctFromPointsWithoutRecords)
{
    store(namedPoint("Boundary marke_2", 1, 2, 3));
    std::ignore = exportSdr("MO,AD0,UN1,SF1,EC0,EO0.0,AU0\nSP,PNBoundary marker 17,N 1,E 2,EL3,--\n"
                            "SP,PNBoundary marker 18,N 1,E 2,EL3,--\n");
    QStringList names;
    for (const QByteArray &line : read("job.sdr").split('\n'))
        if (line.startsWith("08"))
            names << line.mid(4, 16).trimmed();
    EXPECT_EQ(names, QStringList({"Boundary marker", "Boundary marke_3", "Boundary marke_2"}));
}

TEST_F(Exports, TheRawDataFileIsCopiedButNeverOntoItself)
{
    store(namedPoint("1", 5, 6, 7));
    const QString original = project.rawFile().fileName();
    ASSERT_TRUE(copyRawFile(project, file("stick.raw")).isDone());
    EXPECT_EQ(read("stick.raw"), read(QFileInfo(original).fileName()));
    EXPECT_EQ(copyRawFile(project, original).state, ExchangeOutcome::Failed);
    EXPECT_EQ(copyRawFile(project, file("no/such/folder.raw")).state, ExchangeOutcome::Failed);
    EXPECT_EQ(read("stick.raw"), read(QFileInfo(original).fileName()));
}

TEST_F(Exports, TheReportOfCalculationsIsCopiedButNeverOntoItself)
{
    EXPECT_EQ(copyHistory(project, file("none.txt")).state, ExchangeOutcome::Failed);
    EXPECT_FALSE(QFile::exists(file("none.txt")));
    ASSERT_FALSE(AppendCogoHistory(project.place(), "Area\nArea: 2322.280m²"));
    const QString original = cogoHistoryFile(project.place());
    ASSERT_TRUE(copyHistory(project, file("stick.txt")).isDone());
    EXPECT_THAT(read("stick.txt").toStdString(), HasSubstr("Area: 2322.280m²"));
    EXPECT_EQ(copyHistory(project, original).state, ExchangeOutcome::Failed);
    EXPECT_EQ(read("stick.txt"), read(QFileInfo(original).fileName()));
}

TEST_F(Exports, Sdr33RecordsKeepTheirColumnsAndAreInDegrees)
{
    const ExchangeOutcome outcome = exportSdr("MO,AD0,UN1,SF0.9996,EC0,EO0.0,AU1\n"
                                              "OC,OP1,N 100.0,E 200.0,EL-99999999.0,--A description that is too long\n"
                                              "BK,OP1,BP2,BS100.0,BC0.0\n"
                                              "LS,HI1.500,HR1.800\n"
                                              "SS,OP1,FPBoundary marker 17,AR50.0,ZE190.0,SD12.5,--IP\n"
                                              "SS,OP1,FPBoundary marker 18,AR250.0,ZE210.0,SD12.5,--SŁUP\n"
                                              "EP,TM1,LA1,LN1,HT1,RH0.0255,RV0.0,DH1,DV1,GM4,CL1\n"
                                              "GS,PN7,N 1.0,E 2.0,EL3.0,--MH\n"
                                              "--QM:Keep,PN7\n--Computed,PN7,FP1\n"
                                              "--LP,N 1.0,E 2.0,AZ3.0,CV0,SC1,HN1,HE1,RE9\n--DR,--{}\n"
                                              "--Staked:GK,PN\n--Staked,PN7,FP1\n"
                                              "--Staked to the Böschung\n");
    const QByteArrayList lines = read("job.sdr").replace("\r", "").split('\n');
    EXPECT_EQ(lines.at(0).mid(40), "111111");
    EXPECT_EQ(lines.mid(1).join('\n').toStdString(),
        "10NMJob7            021111\n"
        "06NM    0.9996000000\n"
        "02NM               1100.0000        200.0000                                        A description th\n"
        "07NM               1               2      90.0000000       0.0000000\n"
        "03NM          1.8000\n"
        // The instrument height has changed since the station record was written.
        "02NM               1100.0000        200.0000                                  1.5000A description th\n"
        "07NM               1               2      90.0000000       0.0000000\n"
        "09F1               1Boundary marker          12.5000     171.0000000      45.0000000IP              \n"
        "09F2               1Boundary marke_2         12.5000     189.0000000     225.0000000S?UP            \n"
        "18RK               71.0000          2.0000          3.0000          MH              26\n"
        "13NMStaked to the B\xF6schung\n"
        "13NMCurrent coordinates of all points\n");
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Boundary marker 18 as Boundary marke_2"));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("cut to 16 characters: A description that is too long."));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("replaced by ?: SŁUP."));
}
