#include "exchange/shapefile/importshape.h"
#include "exchange/shapefile/shapeexport.h"
#include "job/jobstate.h"
#include "project/tests/openproject.h"

#include <gmock/gmock.h>
#include <shapefil.h>

using testing::AllOf;
using testing::HasSubstr;

namespace {

struct Sample {
    QByteArray code;
    std::vector<double> x = {}, y = {}; // empty for a null shape; the heights are 1, 2, 3 and so on
    std::vector<int> parts = {0};
};

struct WithShapefile : OpenProject {
    using OpenProject::OpenProject;
    /// Writes a shapefile with shapelib and deletes its .shx file.
    void writeShapes(int type, const std::vector<Sample> &samples, const char *codePage = nullptr) const
    {
        SHPHandle shapes = SHPCreate(qPrintable(path), type);
        DBFHandle table = DBFCreateEx(qPrintable(path), codePage);
        DBFAddField(table, "ID", FTInteger, 4, 0);
        int width = 40;
        for (const Sample &sample : samples)
            width = std::max(width, int(sample.code.size()));
        DBFAddField(table, "KIND", FTString, width, 0);
        for (const Sample &sample : samples) {
            std::vector<double> z(sample.x.size());
            std::iota(z.begin(), z.end(), 1);
            SHPObject *shape = SHPCreateObject(z.empty() ? SHPT_NULL : type, -1, int(sample.parts.size()),
                sample.parts.data(), nullptr, int(z.size()), sample.x.data(), sample.y.data(), z.data(), z.data());
            DBFWriteStringAttribute(table, SHPWriteObject(shapes, -1, shape), 1, sample.code);
            SHPDestroyObject(shape);
        }
        SHPClose(shapes);
        DBFClose(table);
        QFile::remove(file("given.shx"));
    }
    ExchangeOutcome import(const PercentCallback &progress = {})
    {
        return CImportShape(project, coding)
            .Import(
                path, [](const QStringList &fields, const QString &) { return fields.indexOf("KIND"); }, progress);
    }
    Pnt point(const char *name) { return project.points().pointRecord(name).value_or(Pnt()); }

    QString path = file("given.shp");
};

struct ImportShape : testing::Test, WithShapefile { };

} // namespace

TEST_F(ImportShape, PointsGetFreeNamesAndTheirOwnRowsCode)
{
    store(namedPoint("2", 0, 0));
    writeShapes(SHPT_POINTZ, {{"MH", {10}, {20}}, {"NONE"}, {"CB", {11}, {21}}});
    EXPECT_THAT(import().text().toStdString(),
        AllOf(HasSubstr("Shapes imported: 2 (POINTZ). Included: points (2)."), HasSubstr("left out: 1.")));
    EXPECT_FALSE(QFile::exists(file("given.shx")));
    EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "4");
    EXPECT_EQ(project.points().lastStored(), "2") << "which can still be taken back";
    reopen();
    EXPECT_TRUE(point("1").IsNearXYZ(10, 20, 1, 1e-9));
    EXPECT_EQ(point("3").code, "CB");
    EXPECT_TRUE(coding.codes().hasFeature("MH"));
}

TEST_F(ImportShape, AMissingElevationComesBackMissing)
{
    store(namedPoint("A", 5, 6));
    store(namedPoint("B", 7, 8, 0));
    ASSERT_TRUE(ExportShapefiles(project, coding, folder.path()).isDone());
    path = folder.filePath("Job7.shp");
    ASSERT_TRUE(import().isDone());
    EXPECT_TRUE(point("1").Is2d());
    EXPECT_TRUE(point("2").Is2d()) << "the format has one 0 for both";
}

TEST_F(ImportShape, LinesOfAnExportComeBackClosed)
{
    const Pnt first = namedPoint("A", 0, 0, 95), flat = namedPoint("B", 9, 0), last = namedPoint("C", 9, 9, 96);
    addFigure("POND", {{first, Straight}, {flat, Straight}, {last, Straight}, {first, Straight}});
    addFigure("EDGE", {{first, Straight}, {last, Straight}});
    ASSERT_TRUE(ExportShapefiles(project, coding, folder.path()).isDone());
    path = folder.filePath("Job7_PolyLine.shp");
    ASSERT_TRUE(import().isDone());
    const auto &figures = coding.figures().figures();
    const figure_rec &pond = *figures[figures.size() - 2], &edge = *figures.back();
    EXPECT_EQ(pond.vertices.size(), 4u);
    EXPECT_TRUE(pond.isClosed());
    EXPECT_EQ(pond.vertices[2].point.z, 96);
    EXPECT_FALSE(edge.isClosed());
    EXPECT_EQ(project.points().GetCount(), 3 + 3 + 2);
}

TEST_F(ImportShape, EachRingIsAClosedFigureWithoutElevations)
{
    writeShapes(SHPT_POLYGON, {{"LOT", {0, 0, 9, 9, 0, 2, 4, 4, 2}, {0, 9, 9, 0, 0, 2, 2, 4, 2}, {0, 5}}});
    ASSERT_TRUE(import().isDone());
    reopen();
    EXPECT_EQ(project.points().GetCount(), 7);
    EXPECT_TRUE(point("1").Is2d());
    const auto &figures = coding.figures().figures();
    ASSERT_EQ(figures.size(), 2u);
    EXPECT_DOUBLE_EQ(coding.figures().GetClosedArea(figures[0].get()).value().area, 81);
    EXPECT_DOUBLE_EQ(coding.figures().GetClosedArea(figures[1].get()).value().area, 2);
    EXPECT_EQ(figures[1]->name, "LOT");
}

TEST(ImportShapeUnit, IsThatOfTheProjectionFileElseTheProjects)
{
    constexpr double foot = 0.3048, usFoot = 1200.0 / 3937;
    const struct {
        const char *name;
        int project;
        QByteArray unit;
        double metres, metresOfProject;
    } rows[] = {{"stated", unit::Metre, "US survey foot\",0.3048006096", usFoot, 1},
        {"stated as the project's", unit::UsFootInches, "Foot_US\",0.3048006096012192", usFoot, usFoot},
        {"stated metres", unit::Foot, "metre\",1", 1, foot}, {"metres", unit::Metre, {}, 1, 1},
        {"feet", unit::UsFoot, {}, usFoot, usFoot}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        WithShapefile job(row.project);
        job.writeShapes(SHPT_POINTZ, {{"MH", {2'000'000}, {700'000}}});
        if (!row.unit.isEmpty())
            job.write("given.prj", "LOCAL_CS[\"Site\",UNIT[\"" + row.unit + "]]");
        const ExchangeOutcome outcome = job.import();
        ASSERT_TRUE(outcome.isDone());
        EXPECT_EQ(outcome.text().contains("states the system: Site."), !row.unit.isEmpty());
        EXPECT_TRUE(job.surveyor.asked.isEmpty());
        const double factor = row.metres / row.metresOfProject;
        EXPECT_TRUE(job.point("1").IsNearXYZ(2'000'000 * factor, 700'000 * factor, factor, 1e-6));
    }
    WithShapefile job;
    job.writeShapes(SHPT_POINT, {{"MH", {11.5}, {48.1}}});
    job.write("given.prj",
        "GEOGCS[\"WGS 84\",DATUM[\"WGS_1984\",SPHEROID[\"WGS 84\",6378137,298.257223563]],PRIMEM[\"Greenwich\",0],"
        "UNIT[\"degree\",0.0174532925199433]]");
    EXPECT_THAT(job.import().text().toStdString(), HasSubstr("latitudes"));
    EXPECT_EQ(job.project.points().GetCount(), 0);
}

TEST(ImportShapeText, FollowsTheCodePageFileElseGuesses)
{
    const std::tuple<const char *, QByteArray, QString> rows[]
        = {{"UTF-8", "Böschung Ž", "Böschung Ž"}, {nullptr, "Böschung Ž", "Böschung Ž"},
            {nullptr, "B\xF6schung \x8E", "Böschung Ž"}, {"1251", "\xE4\xF3\xE1", "дуб"}};
    for (const auto &[codePage, bytes, code] : rows) {
        WithShapefile job;
        job.writeShapes(SHPT_POINT, {{bytes, {1}, {2}}}, codePage);
        ASSERT_TRUE(job.import().isDone());
        EXPECT_EQ(job.point("1").code, code);
    }
}

TEST_F(ImportShape, ALongNameIsCutToWhatFits)
{
    const QString name(70, u'Ж');
    for (const int type : {SHPT_POINT, SHPT_ARC, SHPT_POLYGON}) {
        writeShapes(type, {{name.toUtf8(), {0, 0, 9, 0}, {0, 9, 9, 0}}}, "UTF-8");
        const ExchangeOutcome outcome = import();
        ASSERT_TRUE(outcome.isDone()) << outcome.text().toStdString();
    }
    reopen();
    EXPECT_EQ(point("1").code, name.left(52));
}

TEST_F(ImportShape, ADamagedFileChangesNothing)
{
    writeShapes(SHPT_ARCZ, {{"NEW", {0, 1}, {0, 1}}, {"NEW", {2, 3}, {2, 3}}});
    const QByteArray sound = read("given.shp");
    const qsizetype second = 100 + (sound.size() - 100) / 2, pointCountAt = 48;
    for (const QByteArray &damaged : {sound.chopped(9), sound.left(second), sound.left(60),
             QByteArray(sound).replace(second + pointCountAt, 3, "\xFF\xFF\x0F")}) {
        write("given.shp", damaged);
        EXPECT_EQ(import().state, ExchangeOutcome::Failed);
    }
    writeShapes(SHPT_ARCM, {{"NEW", {0, 1}, {0, 1}}});
    EXPECT_THAT(import().text().toStdString(), HasSubstr("POLYLINEM"));
    EXPECT_EQ(project.points().GetCount(), 0);
    EXPECT_FALSE(coding.codes().hasFeature("NEW"));
}

TEST_F(ImportShape, ATableThatWasCutOffIsTold)
{
    writeShapes(SHPT_POINT, {{"MH", {10}, {20}}, {"CB", {11}, {21}}});
    write("given.dbf", read("given.dbf").chopped(45));
    EXPECT_THAT(import().text().toStdString(), HasSubstr("table is incomplete"));
    EXPECT_EQ(point("1").code, "MH");
    EXPECT_EQ(point("2").code, "");
}

TEST_F(ImportShape, MoreFiguresThanFitChangeNothing)
{
    writeShapes(SHPT_ARC, std::vector<Sample>(CFigures::highestId + 1, {"NEW", {0, 1}, {0, 1}}));
    EXPECT_EQ(import().state, ExchangeOutcome::Failed);
    EXPECT_EQ(project.points().GetCount() + coding.figures().GetFigureCount(), 0);
    EXPECT_FALSE(coding.codes().hasFeature("NEW"));
}

TEST_F(ImportShape, CancellingKeepsWhatWasRead)
{
    writeShapes(SHPT_POINT, std::vector<Sample>(200, {"MH", {1}, {2}}));
    EXPECT_THAT(import([](int percent) { return percent < 50; }).text().toStdString(), HasSubstr("cancelled"));
    EXPECT_EQ(project.points().GetCount(), 128);
}
