// Roads read from files. The expected positions come from roadvalues.py, which shares no code with this program.
#include "document/landxml.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/grademodelqm.h"
#include "drawing/ndcmodel.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <cmath>

namespace {

struct Design : testing::Test {
    void SetUp() override { open(TEST_DATA "/hillroad.xml"); }
    void open(const QString &path)
    {
        document.lowInit();
        const auto failure = LandXML().Load(path, document);
        ASSERT_FALSE(failure) << failure->text.toStdString();
    }
    const AlignmentQM &axis() const { return *document.FindAlignment("Axis"); }

    LXDocQM document;
};

double number(const QString &text) { return text.isEmpty() ? undefined : text.toDouble(); }

bool isNear(double one, double other) { return isDefined(one) ? std::abs(one - other) < 0.0001 : !isDefined(other); }

} // namespace

/// Set ROAD_XML and ROAD_CSV in the environment to check another file.
TEST_F(Design, AgreesWithTheFileToATenthOfAMillimetre)
{
    const QString road = qEnvironmentVariable("ROAD_XML"),
                  values = qEnvironmentVariable("ROAD_CSV", TEST_DATA "/hillroad.csv");
    if (!road.isEmpty())
        open(road);
    QFile file(values);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    int points = 0, pairs = 0, nearer = 0;
    double farthest = 0;
    while (!file.atEnd()) {
        const QStringList row = QString::fromUtf8(file.readLine()).trimmed().split(',');
        if (row.size() < 7)
            continue;
        SCOPED_TRACE(row.join(',').toStdString());
        const AlignmentQM *alignment = document.FindAlignment(row[1]);
        ASSERT_TRUE(alignment);
        const double station = number(row[2]);
        if (row[0] == "section") {
            const CrossSectQM *section = alignment->FindCrossSection(station);
            ASSERT_TRUE(section);
            const auto place
                = section->FindSurface(row[3] == "Top" ? "Top (design)" : row[3])->SectionPoint(row[4].toInt());
            ASSERT_TRUE(place);
            EXPECT_TRUE(isNear(place->x, number(row[5])) && isNear(place->y, number(row[6]))
                && isNear(place->z, number(row[7])));
            ++pairs;
            continue;
        }
        const double offset = number(row[3]);
        const auto place = alignment->PointAtStation(station, offset, true);
        ASSERT_TRUE(place);
        EXPECT_TRUE(isNear(place->x, number(row[4])) && isNear(place->y, number(row[5])));
        farthest = std::max(farthest, std::hypot(place->x - number(row[4]), place->y - number(row[5])));
        const ProfAlignQM *profile = alignment->currentProfile();
        const double elevation
            = profile ? profile->ElevationAtDistance(alignment->StationToDistance(station)) : undefined;
        EXPECT_TRUE(isNear(elevation, number(row[6]))) << elevation;

        const auto back = alignment->StationOffsetOfPoint({number(row[4]), number(row[5])});
        ASSERT_TRUE(back);
        // On the inner side of a sharp bend, another part of the road may be nearer.
        if (std::abs(back->offset) > std::abs(offset) - 0.0001) {
            EXPECT_TRUE(isNear(back->station, station) && isNear(back->offset, offset))
                << back->station << ' ' << back->offset;
        } else {
            ++nearer;
        }
        ++points;
    }
    RecordProperty("points", points);
    std::printf("%d points, the farthest %.7f away, %d with a nearer place; %d pairs of sections\n", points, farthest,
        nearer, pairs);
    EXPECT_GT(points, 100);
}

TEST_F(Design, SectionsAreFoundByTheStationsThatTheSurveyorReads)
{
    const CrossSectsQM &sections = *axis().crossSects();
    EXPECT_EQ(sections.FindAtStation(2070.5)->getSta(), 1420.5) << "behind the first station equation";
    EXPECT_FALSE(sections.FindAtStation(2070.5000001));
    EXPECT_EQ(sections.NextStation(2070.5)->station(), 2300);
    EXPECT_EQ(sections.PreviousStation(2070.5)->station(), 1240);
    EXPECT_FALSE(sections.NextStation(7650));
    EXPECT_EQ(axis().ListSectionSurfaces(), (QStringList{"EG", "Top (design)"}));

    const CrossSectSurfQM *surface = sections.FindAtStation(1240)->FindSurface("EG");
    const auto aside = axis().StationOffsetOfPoint(*surface->SectionPoint(0, 2));
    EXPECT_NEAR(aside->offset, -23.5, 1e-6) << "outwards";
    EXPECT_NEAR(aside->station, 1240, 1e-6);
    EXPECT_FALSE(surface->SectionPoint(5));
}

// Stations at a quarter and at three quarters of the zones' length. The profile falls by 5.2 % from 419.7 at station
// 1180.
TEST_F(Design, ATemplateBecomesASection)
{
    GradeSurfaceQM *road = document.gradeModels().first()->childList<GradeSurfaceQM>().first();
    const auto extents = road->ComputeSectionExtents(1325);
    EXPECT_NEAR(extents.left, -4.75, 1e-9);
    EXPECT_NEAR(extents.highest, 0.14, 1e-9);

    const auto built = road->BuildCrossSection(1325, false);
    ASSERT_TRUE(built.surface && built.section);
    const struct {
        double offset, elevation;
    } pairs[] = {{-4.75, 412.03}, {-3.5, 412.09}, {0, 412.16}, {3.5, 412.1425}, {3.5, 412.2625}, {5, 412.3}};
    ASSERT_EQ(built.surface->getCount(), int(std::size(pairs)));
    for (int i = 0; i < built.surface->getCount(); ++i) {
        EXPECT_NEAR(built.surface->getOffsetElevAt(i)->offset, pairs[i].offset, 1e-9);
        EXPECT_NEAR(built.surface->getOffsetElevAt(i)->elevation, pairs[i].elevation, 1e-9);
    }
    EXPECT_EQ(built.surface->rightSlopes.fillSlope, -66);
    EXPECT_FALSE(axis().FindCrossSection(1325));

    const auto farther = road->BuildCrossSection(7325, true);
    ASSERT_TRUE(farther.surface);
    const double centre = farther.surface->getOffsetElev(0);
    EXPECT_NEAR(centre, axis().currentProfile()->ElevationAtDistance(975), 1e-9);
    EXPECT_NEAR(farther.surface->getOffsetElev(5), centre + 0.245, 1e-9);
    EXPECT_NEAR(farther.surface->getOffsetElev(-5.25), centre - 0.13, 1e-9);
    EXPECT_EQ(axis().FindCrossSection(7325)->getSta(), 1975);
    for (const bool isKept : {true, false})
        road->BuildCrossSection(7325, isKept);
    EXPECT_EQ(axis().FindCrossSection(7325)->Surfaces().size(), 1) << "asking again adds nothing";

    EXPECT_FALSE(road->BuildCrossSection(7651, true).surface) << "behind the end";
    road->setAlignmentRef("another");
    EXPECT_FALSE(road->BuildCrossSection(1325, true).surface);
}

TEST_F(Design, TheSameFileAgainIsNoConflict)
{
    const auto readAgain = [this](const QString &path) {
        LandXML reader;
        EXPECT_FALSE(reader.ParseFile(path));
        return document.take(reader.takeDocument());
    };
    EXPECT_EQ(readAgain(TEST_DATA "/hillroad.xml"), QStringList());
    QTemporaryDir folder;
    ASSERT_FALSE(document.SaveAsLandXML(folder.filePath("design.xml"), LXDocQM::Parts::design()));
    EXPECT_EQ(readAgain(folder.filePath("design.xml")), QStringList());
}

TEST_F(Design, ANamedBendIsTakenOut)
{
    AlignmentQM &axis = *document.FindAlignment("Axis");
    const CoordGeomType *third = axis.ElementAt(2);
    EXPECT_FALSE(axis.RecomputeStationing({third})) << "the file's joints are smooth";
    const PntXYZ before = *axis.PointAtStation(7600);
    const PntXYZ joint = third->pieces().front().start();
    axis.RotateElementsFrom(third, joint, joint, 0.5);
    EXPECT_FALSE(axis.RecomputeStationing()) << "a bend stays unless it is named";
    EXPECT_GT(dist(*axis.PointAtStation(7600), before), 1);

    const auto report = axis.RecomputeStationing({third});
    ASSERT_TRUE(report);
    EXPECT_TRUE(report->text.startsWith("\"Axis\" had a bend at these joints (1)")) << report->text.toStdString();
    EXPECT_LT(dist(*axis.PointAtStation(7600), before), 0.0001) << "as the file has it";
    EXPECT_NEAR(dynamic_cast<Line *>(axis.ElementAt(8))->getStaStart(), 7475, 1e-6);

    // Directions on both sides of north, such as 359.99999996 and 0, make no bend.
    AlignmentQM *north = AlignmentQM::CreateCoordGeom(*document.alignments().first(), "north");
    const segment_pnt figure[] = {
        {.point = Pnt(0, 0)}, {.point = Pnt(-1e-9, 100)}, {.point = Pnt(50, 100), .kind = 1}, {.point = Pnt(100, 100)}};
    static_cast<CoordGeomQM *>(north->coordGeom().first())->BuildFromFigure(figure);
    EXPECT_EQ(north->geometry().elements().size(), 2u);
    EXPECT_FALSE(north->RecomputeStationing({north->ElementAt(1)}));
}

TEST_F(Design, FiguresBecomeGeometryAndPoints)
{
    const auto at = [](double x, double y, int kind = 0) { return segment_pnt{.point = Pnt(x, y), .kind = kind}; };
    const segment_pnt figure[] = {at(0, 0), at(0, 10), at(5, 10, 1), at(5, 15), at(10, 15, 2), at(10, 20),
        at(15, 25, 3), at(20, 20), at(25, 20, 3), at(30, 20), at(35, 25, 6), at(40, 20, 6), at(50, 20)};
    CoordGeomQM geometry;
    geometry.BuildFromFigure(figure);
    const auto elements = geometry.GeomList().list();
    const struct {
        int kind;
        double length;
    } expected[]
        = {{kindLine, 10}, {kindCurve, 2.5 * M_PI}, {kindCurve, 7.5 * M_PI}, {kindCurve, 5 * M_PI}, {kindLine, 10}};
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        EXPECT_EQ(elements[i]->kind(), expected[i].kind) << i;
        EXPECT_NEAR(elements[i]->planLength(), expected[i].length, 1e-6) << i;
    }
    const AlignmentGeometry line(geometry);
    EXPECT_NEAR(line.StationOffsetOfPoint({45, 20})->station, line.length() - 5, 1e-6)
        << "the smooth curve leaves no gap";
    EXPECT_EQ(elements.size(), 26u);

    int stored = 0;
    QStringList joined;
    const CoordGeomQM::PointKeeper keeper{[&](Pnt &point) -> std::optional<Failure> {
                                              point.name = QString::number(++stored);
                                              return std::nullopt;
                                          },
        [&](const Pnt &point, int kind) { joined << point.name + ':' + QString::number(kind); }};
    CoordGeomQM few;
    few.BuildFromFigure(std::span(figure).first(7));
    EXPECT_FALSE(few.StoreAsPoints(keeper));
    EXPECT_EQ(joined.join(' ').toStdString(), "1:0 2:0 3:1 4:0 5:2 6:0 7:0");
}

TEST_F(Design, SmoothLoopsHaveNoCornerWhereTheyClose)
{
    std::vector<segment_pnt> ring;
    for (int i = 0; i <= 8; ++i)
        ring.push_back({.point = Pnt(10 * std::sin(i % 8 * M_PI / 4), 10 * std::cos(i % 8 * M_PI / 4)), .kind = 6});
    CoordGeomQM geometry;
    geometry.BuildFromFigure(ring);
    for (const CoordGeomType *element : geometry.GeomList()) {
        const auto start = element->getPntAtDistanceOffset(0, 0);
        ASSERT_TRUE(start);
        EXPECT_NEAR(std::hypot(start->x, start->y), 10, 0.1);
    }
}

TEST_F(Design, ChainsRunThroughPoints)
{
    auto set = std::make_unique<CgPoints>();
    const struct {
        const char *name;
        double x, y;
        int geometry;
    } points[] = {{"1", 0, 0, 0}, {"2", 0, 100, 0}, {"c", 100 - 100 * std::sqrt(0.5), 100 + 100 * std::sqrt(0.5), 2},
        {"4", 100, 200, 0}, {"5", 200, 200, 0}};
    for (const auto &row : points) {
        auto point = set->newPoint();
        point->setName(row.name);
        point->setEasting(row.x);
        point->setNorthing(row.y);
        point->setPointGeometry(row.geometry);
        set->points().append(std::move(point));
    }
    document.add(std::move(set));
    AlignmentQM *alignment = AlignmentQM::CreateCoordGeom(*document.alignments().first(), "chain");
    auto owned = std::make_unique<Chain>();
    owned->setPointRefs({"1", "gone", "2", "c", "4", "5"});
    Chain &chain = static_cast<Chain &>(*alignment->coordGeom().first()->GeomList().append(std::move(owned)));
    const double arc = 50 * M_PI;
    EXPECT_NEAR(chain.getLength(), 200 + arc, 1e-6);
    EXPECT_FALSE(chain.CheckPoints());
    EXPECT_NEAR(chain.getPntAtDistanceOffset(150 + arc, 5)->y, 195, 1e-6);
    EXPECT_TRUE(chain.getPntAtDistanceOffset(200.0005 + arc, 0));
    EXPECT_FALSE(chain.getPntAtDistanceOffset(200.002 + arc, 0));
    EXPECT_NEAR(chain.getDistanceOffsetAtPnt({100, 190})->station, 100 + arc, 0.001);
    EXPECT_NEAR(alignment->StationOffsetOfPoint({150, 203})->offset, -3, 1e-6);
    EXPECT_NEAR(chain.StartDirection(), 0, 1e-9) << "passed over the missing point";
    chain.setPointRefs({"1", "2", "c", "gone", "4", "5"});
    const double chord = 200 * std::sin(M_PI / 8);
    EXPECT_NEAR(chain.getLength(), 200 + 2 * chord, 1e-6) << "an arc that has lost its end becomes straight";
}

TEST_F(Design, IsDrawnWhereItLies)
{
    NDCModel model;
    document.setScene(&model.scene());
    document.setSegmentKey(model.scene().segment(model.ModelKey(), "design"));
    document.alignments().setSegmentKey(model.scene().segment(document.segmentKey(), "alignments"));
    document.gradeModels().setSegmentKey(model.scene().segment(document.segmentKey(), "templates"));
    document.alignments().Rebuild(model);
    const AlignmentQM &axis = this->axis();
    const auto box = model.scene().extents(axis.ElementAt(2)->segmentKey());
    const PntXYZ start = *axis.PointAtStation(1280);
    EXPECT_NEAR(box.low.x, start.x, 0.001);
    EXPECT_EQ(model.scene().items(axis.ElementAt(1)->segmentKey()).size(), 1u);
    EXPECT_EQ(model.scene().owner(model.scene().items(axis.ElementAt(0)->segmentKey())[0]),
        scene::Owner(reinterpret_cast<std::uintptr_t>(axis.ElementAt(0))));
    const auto grades = model.scene().items(axis.currentProfile()->segmentKey());
    EXPECT_GT(grades.size(), 10u);
    for (const scene::Key item : grades) {
        const auto line = model.scene().points(item);
        for (std::size_t i = 1; i < line.size(); ++i) {
            const PntXYZ middle{(line[i - 1].x + line[i].x) / 2, (line[i - 1].y + line[i].y) / 2, 0};
            EXPECT_NEAR(axis.StationOffsetOfPoint(middle)->offset, 0, 0.015) << "a second line beside the arc";
        }
    }

    axis.DrawStationLabels(model);
    const auto labels = model.scene().find(model.WorkareaKey(), {"sketch", "stationlabels"});
    const auto marks = model.scene().children(labels);
    ASSERT_EQ(marks.size(), 2u);
    EXPECT_EQ(model.scene().items(marks[1]).size(), 9u);
    const auto titles = model.scene().find(marks[1], "title");
    EXPECT_TRUE(model.scene().text(model.scene().items(titles)[3]).contains("21+60")) << "behind the station equation";
    axis.DrawStationLabels(model, true);
    EXPECT_TRUE(model.scene().children(labels).empty());

    GradeModel *templates = document.gradeModels().first();
    templates->CreateNDCSegment({});
    GradeSurfaceQM *road = templates->childList<GradeSurfaceQM>().first();
    road->BuildGraphics(model, true, true);
    const Zone *lane = road->zoneSets().first()->zone().first();
    EXPECT_GT(model.scene().items(lane->segmentKey()).size(), 260u);
    const auto strip = model.scene().points(model.scene().items(lane->segmentKey())[0]);
    const auto inner = axis.StationOffsetOfPoint(surveyPoint(strip[0])),
               outer = axis.StationOffsetOfPoint(surveyPoint(strip[1]));
    EXPECT_NEAR(inner->offset, 0, 1e-6);
    EXPECT_NEAR(outer->offset, -3.5, 1e-6);
    EXPECT_NEAR(strip[0].z - strip[1].z, 0.07, 1e-9);
    road->ResetZones(model);
    EXPECT_TRUE(model.scene().items(lane->segmentKey()).empty());
    document.setScene(nullptr);
}
