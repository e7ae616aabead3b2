// Exports the project of a day in each format and reads the file into a new project with another unit. Everything must
// be as before, unless the report of the export has named it as missing.
#include "document/roads/alignmentqm.h"
#include "exchange/backgrounds/designlayer.h"
#include "exchange/contents.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "exchange/dxf/dxflinework.h"
#include "exchange/dxf/ndcdxf.h"
#include "exchange/fieldbook/fbkwriter.h"
#include "exchange/landxmlexport.h"
#include "exchange/points/coordinateimport.h"
#include "exchange/points/exportxyz.h"
#include "exchange/sdr/sdr33writer.h"
#include "exchange/shapefile/importshape.h"
#include "exchange/shapefile/shapeexport.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/tests/openproject.h"
#include "text_exchange.h"

#include <gmock/gmock.h>
#include <shapefil.h>

using testing::HasSubstr;

namespace {

double metresOf(int lengthUnit) { return unit::convertDistance(1, lengthUnit, unit::Metre); }

struct LineFound {
    QString code;
    bool isClosed = false;
    std::vector<PntXYZ> vertices = {};
};

/// The contents of the exported files, as this program or a few lines of this test read them.
struct Found {
    std::vector<Pnt> points = {};
    std::vector<LineFound> lines = {};
    double metres = 1; // length of one unit of these numbers
};

/// A day of earthworks: a pond, a bank with a toe that was not levelled, a kerb with an arc, a path with a curve, and a
/// tree.
struct Day : OpenProject {
    explicit Day(int lengthUnit) : OpenProject(lengthUnit), metres(metresOf(lengthUnit))
    {
        write("library.txt", "$F1\nTREE,,1,,,,,\n2,Girth,2,10,0,1.5,\n");
        project.settings().featureLibrary = file("library.txt");
        project.SaveProjectIni();
        reopen();
        coding.attributes().SetSelectedFeature({0, {"2.25"}});
        coding.attributes().PrepareAttributes("9");
        EXPECT_FALSE(coding.codes().addToList("TREE"));
        point("9", 5, 5, 95.75, "TREE", "oak");
        point("10", 7, 5, 95.75, "", "gate");
        const Pnt inlet = point("1", 10, 20, 95.5, "POND"), outlet = point("3", 30, 50, 95.25, "POND"),
                  toe = point("2", 30, 20, undefined, "POND");
        addFigure("POND", {{inlet, Straight}, {toe, Straight}, {outlet, Straight}, {inlet, Straight}});
        addFigure("BANK", {{inlet, Straight}, {outlet, Straight}});
        addFigure("KERB",
            {{point("4", 100, 0, 96, "KERB"), Straight}, {point("5", 107, 17, 96.5, "KERB"), ArcThrough},
                {point("6", 124, 24, 97, "KERB"), Straight}});
        addFigure("PATH",
            {{outlet, Straight}, {point("7", 40, 60, 95, "PATH"), SplineCurve},
                {point("8", 50, 50, 94, "PATH"), SplineCurve}});
        project.design().alignments().append(std::make_unique<Alignments>())->addChild(std::make_unique<AlignmentQM>());
        model.scene().segment(project.design().surfaces().segmentKey()); // a surface that is shown on the map
    }
    Pnt point(const char *name, double east, double north, double elevation, const char *code, const char *note = "")
    {
        Pnt point = namedPoint(name, east / metres, north / metres, elevation / metres, code);
        point.note = note;
        return store(point);
    }
    double metres;
};

std::vector<LineFound> linesOf(const CFigures &figures)
{
    std::vector<LineFound> lines;
    for (const auto &figure : figures.figures()) {
        lines.push_back({figure->code, figure->isClosed()});
        for (const PathVertex &vertex : figure->vertices)
            lines.back().vertices.push_back(vertex.point);
    }
    return lines;
}

std::vector<Pnt> pointsOf(const CgPoints &set)
{
    std::vector<Pnt> points;
    for (const CgPoint *point : set.points())
        points.push_back(static_cast<const CgPointQM *>(point)->NewPnt());
    return points;
}

// For each format, one function that exports and one that reads the file

ExchangeOutcome sendLandXml(Day &day, const QString &path) { return ExportLandXML(day.project, day.coding, path); }
Found readLandXml(const Day &, const QString &path, OpenProject &next)
{
    EXPECT_TRUE(DesignLayer(next.project, next.model, next.surveyor).importFile(path).isDone());
    const LXDocQM &design = next.project.design();
    Found found{.metres = design.units().first()->getLinearScale()};
    for (const CgPoints *set : design.cgPoints())
        if (set->getName() == u"Job7")
            found.points = pointsOf(*set);
    for (const Surfaces *set : design.surfaces())
        for (const Surface *surface : set->surfaces())
            for (const Chain *chain : surface->sourceData()->Chains()) {
                const auto &names = chain->pointRefs();
                found.lines.push_back({chain->getCode(), names.front() == names.back()});
                for (const QString &name : names) {
                    const CgPoint *point = design.FindDesignPoint(name);
                    found.lines.back().vertices.push_back(
                        {point->getEasting(), point->getNorthing(), point->getElevation()});
                }
            }
    return found;
}

ExchangeOutcome sendDxf(Day &day, const QString &path) { return NDCDxf(day.project, day.coding).ExportDxf(path, {}); }
void takeFromDrawing(const DXFObjectQM &layer, scene::Key segment, OpenProject &next, std::vector<Pnt> &points)
{
    const scene::Scene &map = next.model.scene();
    for (const scene::Key item : map.items(segment)) {
        if (const auto point = layer.PointFromMarker(item))
            points.push_back(*point);
        QStringList stored;
        EXPECT_FALSE(
            CreatePointsFromLinework(next.project, next.coding, layer.LineworkFromSelection(item), true, stored));
    }
    for (const scene::Key child : map.children(segment))
        takeFromDrawing(layer, child, next, points);
}
Found readDxf(const Day &day, const QString &path, OpenProject &next)
{
    DXFCollectionQM drawings(&next.project.design());
    EXPECT_TRUE(drawings.ImportDxf(path).isDone());
    Found found{.metres = day.metres}; // the format has no unit, but the report names it
    // A line whose layer is not in the code list would get the current code.
    for (const char *code : {"POND", "BANK", "KERB", "PATH"})
        EXPECT_FALSE(next.coding.codes().addToList(code));
    for (const DXFObjectQM *layer : drawings.layersOf(path))
        takeFromDrawing(*layer, layer->segmentKey(), next, found.points);
    found.lines = linesOf(next.coding.figures());
    return found;
}

ExchangeOutcome sendShapes(Day &day, const QString &path) { return ExportShapefiles(day.project, day.coding, path); }
Found readShapes(const Day &, const QString &path, OpenProject &next)
{
    const auto import = [&](const char *name, const char *field) {
        const auto choose = [=](const QStringList &fields, const QString &) { return fields.indexOf(field); };
        EXPECT_TRUE(CImportShape(next.project, next.coding).Import(path + name, choose).isDone());
    };
    import("/Job7.shp", "CODE");
    Found found{
        .points = pointsOf(*next.project.points().collection()), .metres = next.project.job().units.toMetres(1)};
    import("/Job7_PolyLine.shp", "NAME");
    found.lines = linesOf(next.coding.figures());

    DBFHandle trees = DBFOpen(qPrintable(path + "/TREE.dbf"), "rb");
    EXPECT_STREQ(DBFReadStringAttribute(trees, 0, DBFGetFieldIndex(trees, "NAME")), "9");
    EXPECT_EQ(DBFReadDoubleAttribute(trees, 0, DBFGetFieldIndex(trees, "GIRTH")), 2.25);
    DBFClose(trees);
    return found;
}

ExchangeOutcome sendList(Day &day, const QString &path)
{
    CExportXYZ list(day.project.points(), day.project.job().units);
    int count = 0;
    EXPECT_FALSE(list.Export(path, {.points = "all", .decimals = 6}, count));
    ExchangeOutcome outcome{.remarks = {contentsText(day.project.job(), {{text::ExchangePoints, count}})}};
    outcome.addToFirstRemark(leftOutText(day.project, day.coding, {.lines = false}));
    return outcome;
}
Found readList(const Day &day, const QString &path, OpenProject &next)
{
    CoordinateImport import(next.project.points(), next.project.job());
    EXPECT_FALSE(import.open(path));
    CoordinateImport::Result result;
    EXPECT_FALSE(import.run({.layout = import.likelyLayout()}, result));
    // The format has no unit, but the report names it.
    return {.points = pointsOf(*next.project.points().collection()), .metres = day.metres};
}

QList<QByteArray> linesOfFile(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll().replace("\r\n", "\n").split('\n');
}

ExchangeOutcome sendFieldBook(Day &day, const QString &path)
{
    return FbkWriter(day.project, day.coding).Export(path, "Job7");
}
Found readFieldBook(const Day &, const QString &path, OpenProject &)
{
    Found found{};
    QHash<QByteArray, Pnt> places;
    for (const QByteArray &line : linesOfFile(path)) {
        const QList<QByteArray> words = line.split(' ');
        if (words[0] == "UNIT")
            found.metres = metresOf(words[1] == "METER" ? unit::Metre : words[1] == "FOOT" ? unit::Foot : unit::UsFoot);
        if (words[0] == "NE") {
            Pnt point(words[4].toDouble(), words[3].toDouble(), fromStored(words[5].toDouble()));
            point.name = words[2];
            const QList<QByteArray> text = line.split('"')[1].split(' ');
            point.code = text[0];
            point.note = text.value(1);
            found.points.push_back(places[words[2]] = point);
        }
        if (words[0] == "BEG")
            found.lines.push_back({QString(words[1]).remove(u'1')});
        if (words[0] == "PT")
            found.lines.back().vertices.push_back(places.value(words[1]));
    }
    for (LineFound &line : found.lines)
        line.isClosed = dist(line.vertices.front(), line.vertices.back()) < 1e-9;
    return found;
}

ExchangeOutcome sendSdr(Day &day, const QString &path) { return ExportSdr33(day.project, day.coding, path); }
Found readSdr(const Day &day, const QString &path, OpenProject &)
{
    const QList<QByteArray> lines = linesOfFile(path);
    EXPECT_EQ(lines[0][41], day.metres == 1 ? '1' : '2');
    Found found{.metres = day.metres};
    for (const QByteArray &line : lines) {
        if (!line.startsWith("08"))
            continue;
        const auto field = [&](int number) { return line.mid(4 + 16 * number, 16).trimmed(); };
        const auto length = [&](int number) { return field(number).isEmpty() ? undefined : field(number).toDouble(); };
        found.points.emplace_back(length(2), length(1), length(3));
        found.points.back().name = field(0);
        found.points.back().code = field(4);
    }
    return found;
}

struct Format {
    const char *name;
    ExchangeOutcome (*send)(Day &day, const QString &path);
    Found (*read)(const Day &day, const QString &path, OpenProject &next);
    std::vector<const char *> lost; // texts that the report must contain
    bool losesLines = false, losesNames = false, losesNotes = false;
};

const Format formats[] = {
    {"LandXML", sendLandXml, readLandXml, {"arcs in lines (1), point attributes (1), roads (1), surfaces (1)."}},
    {"DXF", sendDxf, readDxf,
        {"point attributes (1), roads (1), surfaces (1).", "Without elevation, written as 0: point 2",
            "Lines with corners without elevation, written as 0: 1"},
        false, true, true},
    {"Shapefile", sendShapes, readShapes,
        {"Not included: roads (1), surfaces (1).", "Without elevation, written as 0: point 2",
            "Lines with corners without elevation, written as 0: 1"},
        false, true, true},
    {"List", sendList, readList, {"Not included: lines (4), point attributes (1), roads (1), surfaces (1)."}, true},
    {"FieldBook", sendFieldBook, readFieldBook, {"point attributes (1), roads (1), surfaces (1)."}},
    {"SDR33", sendSdr, readSdr, {"point notes (2), lines (4), point attributes (1), roads (1), surfaces (1)."}, true,
        false, true},
};

struct UnitPair {
    int day, next;
};
constexpr UnitPair units[] = {{unit::Metre, unit::UsFoot}, {unit::UsFoot, unit::Metre}, {unit::UsFoot, unit::Foot}};

struct ComesBack : testing::TestWithParam<std::tuple<Format, UnitPair>> {
    void expectPlace(const PntXYZ &found, const PntXYZ &sent) const
    {
        constexpr double rounding = 0.0001; // in metres; SDR33 has four decimals
        EXPECT_NEAR(found.x * back.metres, sent.x * day.metres, rounding);
        EXPECT_NEAR(found.y * back.metres, sent.y * day.metres, rounding);
        EXPECT_EQ(isDefined(found.z), isDefined(sent.z));
        if (isDefined(sent.z))
            EXPECT_NEAR(found.z * back.metres, sent.z * day.metres, rounding);
    }
    const Pnt *foundAt(const PntXYZ &place) const
    {
        const auto found = std::ranges::find_if(back.points, [&](const Pnt &point) {
            return std::hypot(
                       point.x * back.metres - place.x * day.metres, point.y * back.metres - place.y * day.metres)
                < 0.001;
        });
        return found == back.points.end() ? nullptr : &*found;
    }

    const Format &format = std::get<0>(GetParam());
    Day day{std::get<1>(GetParam()).day};
    /// Shapefiles have no unit, and numbers in one kind of feet are taken for the other kind.
    const bool areNumbersKept = format.name == std::string("Shapefile") || std::get<1>(GetParam()).next == unit::Foot;
    OpenProject next{areNumbersKept ? std::get<1>(GetParam()).day : std::get<1>(GetParam()).next};
    Found back;
};

} // namespace

TEST_P(ComesBack, AsItWasOrNamed)
{
    const QString path = day.folder.filePath("out");
    const ExchangeOutcome sent = format.send(day, path);
    ASSERT_TRUE(sent.isDone()) << sent.text().toStdString();
    const std::string told = sent.text().toStdString();
    for (const char *lost : format.lost)
        EXPECT_THAT(told, HasSubstr(lost));
    EXPECT_EQ(sent.text().contains("US survey feet"), day.metres != 1);
    back = format.read(day, path, next);

    for (const Pnt &point : pointsOf(*day.project.points().collection())) {
        SCOPED_TRACE(point.name.toStdString());
        const Pnt *found = foundAt(point);
        ASSERT_TRUE(found);
        expectPlace(*found, point);
        EXPECT_EQ(found->code, point.code);
        if (!format.losesNames)
            EXPECT_EQ(found->name, point.name);
        if (!format.losesNotes)
            EXPECT_EQ(found->note, point.note);
    }
    const std::vector<LineFound> lines = linesOf(day.coding.figures());
    ASSERT_EQ(back.lines.size(), format.losesLines ? 0 : lines.size());
    for (const LineFound &found : back.lines) {
        SCOPED_TRACE(found.code.toStdString());
        const auto line = std::ranges::find(lines, found.code, &LineFound::code);
        ASSERT_NE(line, lines.end());
        EXPECT_EQ(found.isClosed, line->isClosed);
        auto next = found.vertices.begin();
        for (const PntXYZ &vertex : line->vertices) {
            next = std::find_if(next, found.vertices.end(), [&](const PntXYZ &each) {
                return std::hypot(
                           each.x * back.metres - vertex.x * day.metres, each.y * back.metres - vertex.y * day.metres)
                    < 0.001;
            });
            ASSERT_NE(next, found.vertices.end());
            expectPlace(*next, vertex);
        }
    }
}

static std::string rowName(const testing::TestParamInfo<ComesBack::ParamType> &info)
{
    const UnitPair &units = std::get<1>(info.param);
    return std::get<0>(info.param).name + std::to_string(units.day) + "To" + std::to_string(units.next);
}

INSTANTIATE_TEST_SUITE_P(
    Formats, ComesBack, testing::Combine(testing::ValuesIn(formats), testing::ValuesIn(units)), rowName);

// In LandXML, a chain takes from its points whether they are on an arc.
TEST(LandXmlLines, KeepTheirShapeWhereAnArcAndACornerShareAPoint)
{
    OpenProject day, next;
    for (const auto &[name, east, north] :
        {std::tuple("A", 0, 0), {"M", 4, 8}, {"B", 12, 12}, {"C", 0, 20}, {"D", 30, 0}})
        day.store(namedPoint(name, east, north, 5));
    const auto stored = [&](const char *name) { return day.project.points().pointRecord(name).value(); };
    day.addFigure("KERB", {{stored("A"), Straight}, {stored("M"), ArcThrough}, {stored("B"), Straight}});
    day.addFigure("WALL", {{stored("C"), Straight}, {stored("M"), Straight}, {stored("D"), Straight}});
    const QString path = day.folder.filePath("out.xml");
    ASSERT_TRUE(ExportLandXML(day.project, day.coding, path).isDone());
    ASSERT_TRUE(DesignLayer(next.project, next.model, next.surveyor).importFile(path).isDone());

    QMap<QString, double> lengths;
    for (const Chain *chain : next.project.design().surfaces().first()->surfaces().first()->sourceData()->Chains())
        for (const PlanPiece &piece : chain->pieces())
            lengths[chain->getCode()] += piece.length();
    EXPECT_NEAR(lengths["KERB"], 2 * std::sqrt(200) * std::asin(0.6), 1e-9); // the arc's centre is at 14, -2
    EXPECT_NEAR(lengths["WALL"], std::hypot(4, 12) + std::hypot(26, 8), 1e-9);
}
