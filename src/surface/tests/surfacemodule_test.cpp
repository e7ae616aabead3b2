#include "surface/records/nvbfile.h"
#include "surface/records/surfacecommand.h"
#include "surface/records/surfacewords.h"
#include "surface/surfacemodule.h"
#include "surface/surfacexmllogic.h"
#include "surface/tests/surfacesamples.h"

#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

namespace {

struct NotingHost : SurfaceHost {
    void cad_printf(const QString &text) override { printed += text; }
    void cad_alert(const QString &text) override { alerts << text; }
    QString printed;
    QStringList alerts;
};

class SurfaceModuleTest : public testing::Test {
protected:
    void add(const QString &name, const std::vector<PntXYZ> &points)
    {
        module.nvAddUserSurface(name);
        module.nvAddListStart(name);
        for (const PntXYZ &point : points)
            module.nvAddListPnt(point.x, point.y, point.z);
        module.nvAddListEnd();
    }
    double volumeOf(const QString &name) { return std::get<Volumes>(module.nvVolSurface(name, {}, 0)).net(); }
    void run(const char *keyword, const QString &name, const std::optional<QString> &second = {}, double constant = 0)
    {
        nv_surface_command(module.store(), surfaceKeywordRow(keyword).value(), name, false, second, constant);
    }

    NotingHost host;
    SurfaceModule module{host};
    QTemporaryDir folder;
};

QByteArray bytesOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

TEST_F(SurfaceModuleTest, WorksOnTheNamedSurfaceAndGoesBackToTheCurrentOne)
{
    add("Heap", pyramid());
    add("Kite", kite());
    ASSERT_TRUE(module.nvSetCurrent("kite"));
    EXPECT_NEAR(module.nvGetZ("HEAP", siteEast + 5, siteNorth + 10), 3, 1e-12);
    EXPECT_FALSE(isDefined(module.nvGetZ("Heap", 0, 0)));
    EXPECT_EQ(module.nvGetStats("Heap")->triangles, 4u);
    EXPECT_TRUE(std::get<Failure>(module.nvVolSurface("Heap", "heap", 0)).text.contains("same surface"));
    module.nvClearSurface("nobody");
    EXPECT_EQ(module.store().working().name, "Kite");
    EXPECT_EQ(module.store().working().points.size(), 4u);
    EXPECT_TRUE(host.alerts.isEmpty());
    EXPECT_FALSE(module.nvSetCurrent("nobody"));
    EXPECT_EQ(module.manager().nv_mgr_current_name(), "Kite");
    EXPECT_EQ(host.alerts.size(), 1);
}

TEST_F(SurfaceModuleTest, NewPointsAndSettingsActAtOnce)
{
    add("Heap", pyramid());
    EXPECT_NEAR(volumeOf("Heap"), 800, 1e-9);
    module.nvAddPntToSurface("Heap", siteEast + 50, siteNorth + 10, -3);
    EXPECT_NEAR(volumeOf("Heap"), 500, 1e-9);
    module.nvSetMinZ(-1);
    EXPECT_NEAR(volumeOf("Heap"), 800, 1e-9);
    module.nvSetMinZ(undefined);
    module.nvSetMaxside(25);
    EXPECT_NEAR(volumeOf("Heap"), 800, 1e-9);
    module.nvSetGridSize(-10);
    EXPECT_EQ(module.nvTgrd("Heap")->faces.size(), 8u);
    module.nvSetContourInterval(0.0005);
    EXPECT_EQ(module.nvGetContourInterval(), 1);
    EXPECT_EQ(host.alerts.size(), 1);
}

TEST_F(SurfaceModuleTest, EquallyNamedSurfacesOfTwoFilesStayApart)
{
    add("Heap", pyramid());
    module.keepFaces("Heap", {{0, 1, 4}, {1, 2, 4}, {2, 3, 4}});
    add("Kite", kite());
    ASSERT_FALSE(module.nvWriteNVBfile("Heap", folder.filePath("may.nvb"), "ground"));
    ASSERT_FALSE(module.nvWriteNVBfile("Kite", folder.filePath("june.nvb"), "ground"));
    EXPECT_TRUE(module.nvWriteNVBfile("Kite", folder.filePath("bad.nvb"), "pad.1"));
    EXPECT_TRUE(module.nvWriteNVBfile("Kite", folder.filePath("no/folder.nvb")));
    QStringList names;
    for (const char *file : {"may.nvb", "june.nvb", "may.nvb"})
        ASSERT_FALSE(module.nvReadNvb(folder.filePath(file), names));
    ASSERT_EQ(names, (QStringList{"GROUND", "GROUND (june)", "GROUND"}));
    module.nvSetMaxside(1);
    EXPECT_NEAR(volumeOf(names[0]), 600, 1e-9);
    EXPECT_NEAR(volumeOf(names[1]), 320.0 / 3, 1e-9);
}

TEST(NvbFile, ReadsEveryVersionInBothByteOrders)
{
    for (const char *file : {"05-little", "05-big", "14-little", "14-big", "04-little", "04-big"}) {
        SCOPED_TRACE(file);
        auto contents = readNvb(bytesOf(QStringLiteral(TEST_DATA "/kite-%1.nvb").arg(file)));
        ASSERT_TRUE(contents && contents->surfaces.size() == 1);
        nv_surface &surface = contents->surfaces[0];
        EXPECT_EQ(surface.name, "KITE_1");
        EXPECT_EQ(surface.description, "Böschung");
        EXPECT_EQ(surface.layer, QString(30, 'L'));
        EXPECT_TRUE(surface.flags & nv_surface::StandardGrid);
        EXPECT_FALSE(isDefined(surface.grid->elevations[2]));
        const PntXYZ last = surface.grid->node(5);
        EXPECT_EQ(std::tuple(last.x, last.y, last.z), std::tuple(120, 204, 6.5));
        nv_tin_build(surface, {});
        const bool hasBreakLines = file[1] != '4' || file[0] == '1';
        EXPECT_NEAR(std::get<Volumes>(volumesOf({*surface.tin()})).net(), hasBreakLines ? 160.0 / 3 : 320.0 / 3, 1e-9);
    }
}

TEST(NvbFile, RefusesCutAndSelfReferringFilesAndSurvivesAnyByte)
{
    nv_surface surface;
    surface.points = pyramid();
    surface.break_vertices = {0, 2};
    surface.break_line_starts = {0};
    nv_tgrid_build_current(surface, {.gridSize = 20});
    const QByteArray bytes = nvbBytes({surface});
    ASSERT_TRUE(bytes.startsWith(QByteArray::fromHex("050b000a010000000c000000")));
    ASSERT_TRUE(readNvb(bytes)->surfaces[0].tgrid);
    for (int size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(readNvb(bytes.left(size))) << size;
    for (const int childAt : {208, 212}) {
        QByteArray ring = bytes + QByteArray(100'000, 0);
        qToLittleEndian<quint32>(12, ring.data() + 12 + childAt);
        EXPECT_FALSE(readNvb(ring));
    }
    for (int at = 0; at < bytes.size(); ++at) {
        for (const char value : {'\0', '\3', '\xff'}) {
            QByteArray damaged = bytes;
            damaged[at] = value;
            for (nv_surface &read : readNvb(damaged).value_or(NvbContents()).surfaces)
                trianglesOf(read, at % 2, {.gridSize = 1e9});
        }
    }
}

TEST_F(SurfaceModuleTest, CommandsCopyMoveAndClear)
{
    add("A", pyramid());
    run("COP", "a", "b");
    run("mo", "A", ".");
    run("REN", "B", "pad 1");
    run("COPY", "PAD 1", "pad 1");
    EXPECT_EQ(host.printed, "\nDifferent surface name required");
    EXPECT_EQ(module.store().nv_surface_name_list(), (QStringList{".", "PAD 1"}));
    run("WR", "*", folder.filePath("all.nvb"));
    run("CL", "pad 1", "A");
    run("DEL", ".");
    EXPECT_EQ(module.store().nv_surface_name_list(), QStringList{"."});
    run("REA", folder.filePath("all.nvb"));
    EXPECT_NEAR(volumeOf(".") + volumeOf("PAD 1"), 1600, 1e-9);
    run("LI", {});
    EXPECT_TRUE(host.printed.contains(" [PAD 1          ] P T  O         5           -       -"));
}

TEST_F(SurfaceModuleTest, CalculatorLeavesItsResultInTheCurrentRecord)
{
    add("A", pyramid());
    add("B", onSite({{-1, -1, 2}, {21, -1, 2}, {21, 21, 2}, {-1, 21, 2}}));
    add("C", onSite({{8, 8, 1}, {12, 8, 1}, {12, 12, 1}, {8, 12, 1}}));
    const struct {
        const char *keyword, *second;
        double constant, atTip;
        const char *description;
    } rows[] = {{"+", "B", 0, 8, "A + B"}, {"-", "2.5", 0, 3.5, "A - 2.5"}, {"*", "b", 0, 12, "A * B"},
        {"MI", "B", 0, 2, "A Min B"}, {"SQ", "", 0, std::sqrt(6), "Square root A"}, {"SP", "C", 0, 1, "A Splice C"},
        {"ME", "C", 0, 6, "A Merge C"}, {"XT", "", 5, 3, "A Translate X 5"}, {"XSL", "", 0, 0, "Slope in X A"},
        {"T", "", 0, 1.2, ""}, {"RES", "", 0, 4.8, "Residual ."}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.keyword);
        run(row.keyword, "A", row.second, row.constant);
        EXPECT_NEAR(module.nvGetZ(".", siteEast + 10, siteNorth + 10), row.atTip, 1e-8);
        EXPECT_EQ(module.store().current().description, row.description);
    }
    EXPECT_NEAR(volumeOf("A"), 800, 1e-9);
}

TEST(SurfaceHelpers, NumbersNamesAndLines)
{
    for (const auto &[value, text] : {std::pair{0.0005, "0.0005"}, {2.5, "2.5"}, {1e6, "1e+06"}, {-300, "-300"}})
        EXPECT_EQ(nv_format_real(value), text);
    for (const auto &[step, nice] : {std::pair{3.7, 5.0}, {0.23, 0.25}, {2, 2}, {1, 1}, {0.0005, 0}})
        EXPECT_EQ(nv_nice_interval(step).step, nice);
    EXPECT_FALSE(nv_check_surface_name("PAD-1_$ A"));
    EXPECT_EQ(nv_check_surface_name("PAD.1"), "Illegal character: <.>");
    EXPECT_EQ(cad_inters({0, 0, 0}, {2, 2, 2}, {0, 2, 0}, {2, 0, 2}, true)->z, 1);
    EXPECT_FALSE(cad_inters({0, 0, 0}, {2, 0, 0}, {1, -1, 1e-4}, {1, 1, 1e-4}, false));
    EXPECT_FALSE(cad_inters({0, 0, 0}, {2, 0, 0}, {3, -1, 0}, {3, 1, 0}, true));
}

TEST(SurfaceXmlLogic, ListsAStoredDiagonalOnce)
{
    CSurfaceXmlLogic logic;
    for (const std::uint32_t number : {7, 3, 65'543, 9})
        logic.AddPoint(number);
    EXPECT_TRUE(logic.AddFace({7, 3, 65'543}) && logic.AddFace({7, 65'543, 9}) && !logic.AddFace({7, 3, 4}));
    ASSERT_TRUE(logic.BuildTinEdges(SampleGround{kite()}.triangulated()));
    ASSERT_EQ(logic.CollectMissingEdges(), 1u);
    EXPECT_EQ(logic.GetMissingEdge(0), CSurfaceXmlLogic::Edge(2, 0));
}

} // namespace
