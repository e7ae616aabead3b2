// Compares every export with the point table.
#include "deliveries.h"
#include "readers.h"
#include "stakes.h"

#include <QDir>

namespace week {

namespace {

const QStringList figures[]
    = {{"501", "502", "503", "504", "501"}, {"101", "102", "103", "104", "105"}, {"201", "202", "203", "204", "201"}};

const struct {
    const char *ending;
    Delivery (*read)(const QString &path);
    const char *metres, *feet;
} surveyFiles[] = {{".fbk", readFieldBook, "METER", "USFOOT"}, {"_export.xml", readLandXml, "meter", "USSurveyFoot"},
    {".sdr", readSdr33, "1", "2"}};

bool isSamePlace(const PntXYZ &a, const PntXYZ &b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z) < 0.0003; }

struct Comparison {
    QString shapefile(const QString &name) const { return site.projectFolder() + "Shapefiles/" + name; }
    PntXYZ place(const QString &name) const { return table.contains(name) ? table.at(name).place : PntXYZ(); }

    void expectPoints(const Delivery &delivery) const
    {
        EXPECT_EQ(delivery.points.size(), table.size());
        for (const auto &[name, point] : delivery.points) {
            ASSERT_TRUE(table.contains(name)) << qPrintable(name);
            EXPECT_TRUE(isSamePlace(point.place, place(name))) << qPrintable(name);
            EXPECT_EQ(point.code.toStdString(), table.at(name).fields["CODE"].toStdString()) << qPrintable(name);
        }
    }

    void expectLines(const std::vector<Line> &lines) const
    {
        ASSERT_EQ(lines.size(), std::size(figures));
        for (size_t i = 0; i < lines.size(); ++i) {
            const auto placeOf = [this](const QString &name) { return place(name); };
            EXPECT_TRUE(std::ranges::equal(lines[i], figures[i], isSamePlace, {}, placeOf)) << "line " << i;
        }
    }

    void expectDrawing() const
    {
        const Delivery drawing = readDxf(site.projectFile(".dxf"));
        const auto placeOf = [](const auto &entry) { return entry.second.place; };
        Line drawn, stored;
        std::ranges::transform(drawing.points, std::back_inserter(drawn), placeOf);
        std::ranges::transform(table, std::back_inserter(stored), placeOf);
        EXPECT_TRUE(std::ranges::is_permutation(drawn, stored, isSamePlace));
        expectLines(drawing.lines);
    }

    /// Returns the rows of a shapefile of points, and checks that each shape lies at the point that its row names.
    std::vector<Row> pointRows(const QString &set) const
    {
        const std::vector<Row> rows = readDbf(shapefile(set + ".dbf"));
        const std::vector<Line> shapes = readShapes(shapefile(set + ".shp"));
        const auto isAtItsPoint = [this](const Line &shape, const Row &row) {
            return shape.size() == 1 && isSamePlace(shape[0], place(row["NAME"]));
        };
        EXPECT_TRUE(std::ranges::equal(shapes, rows, isAtItsPoint)) << qPrintable(set);
        return rows;
    }

    void expectShapefiles() const
    {
        Delivery delivery;
        for (const Row &row : pointRows(Site::projectName))
            delivery.points[row["NAME"]]
                = {{row["EAST"].toDouble(), row["NORTH"].toDouble(), row["ELEVATION"].toDouble()}, row["CODE"]};
        expectPoints(delivery);
        expectLines(readShapes(shapefile(Site::projectName + "_PolyLine.shp")));
        std::vector<Row> kerb;
        for (const Mark &mark : marks::kerb)
            kerb.push_back({{"NAME", mark.name}, {"HEIGHT", QString("0.1") + mark.name[2]}, {"KIND", "Concrete"}});
        EXPECT_EQ(pointRows("KERB"), kerb);
        EXPECT_EQ(pointRows("TREE"), (std::vector<Row>{{{"NAME", "302"}, {"GIRTH", "2.25"}}}));
    }

    /// Checks a number in a cut sheet. The sheets have as many decimals as the project.
    void expectCell(const Row &row, const QString &head, double value) const
    {
        ASSERT_FALSE(row[head].isEmpty()) << qPrintable(head);
        EXPECT_NEAR(row[head].toDouble(), value, site.isPlain() ? 0.0011 : 0.006) << qPrintable(head);
    }

    void expectStake(const Row &row, const QString &name, const PntXYZ &design) const
    {
        SCOPED_TRACE(name.toStdString());
        const PntXYZ staked = place(name);
        EXPECT_EQ(row["STAKED-NAME"], name);
        for (const auto &[head, move, wanted, found] : {std::tuple{"DESIGN-N", "MOVE-N", design.y, staked.y},
                 {"DESIGN-E", "MOVE-E", design.x, staked.x}, {"DESIGN-z", "FILL+/CUT-", design.z, staked.z}}) {
            expectCell(row, head, wanted);
            expectCell(row, move, wanted - found);
        }
        expectCell(row, "STAKED-z", staked.z);
    }

    void expectCutSheet() const
    {
        const std::vector<Row> rows = readCsv(site.projectFolder() + stakes::cutSheet);
        ASSERT_EQ(rows.size(), std::size(stakes::corners) + std::size(stakes::road));
        auto row = rows.begin();
        for (const stakes::CornerStake &stake : stakes::corners)
            expectStake(*row++, stake.name, place(stake.corner.name));
        for (const stakes::RoadStake &stake : stakes::road) {
            expectCell(*row, "DESIGN-STA", stake.station);
            expectCell(*row, "STAKED-OFFSET", std::abs(stake.offset));
            EXPECT_EQ(row->value("SIDE"), stake.offset < 0 ? "Left" : "Right");
            expectStake(*row++, stake.name, site.byRoad(stake.design.x, stake.design.y, stake.design.z));
        }
    }

    const Site &site;
    const PointTable table = readPointTable(site);
};

} // namespace

void expectExportsAgree(const Site &site)
{
    const Comparison comparison{site};
    comparison.expectDrawing();
    comparison.expectShapefiles();
    comparison.expectCutSheet();
    for (const auto &[ending, read, metres, feet] : surveyFiles) {
        SCOPED_TRACE(ending);
        const Delivery delivery = read(site.projectFile(ending));
        EXPECT_EQ(delivery.unit.toStdString(), site.isPlain() ? metres : feet);
        comparison.expectPoints(delivery);
        if (read != &readSdr33)
            comparison.expectLines(delivery.lines);
    }
}

void expectPointsGoOut(const Site &site)
{
    const Comparison comparison{site};
    for (const auto &[ending, read, metres, feet] : surveyFiles) {
        SCOPED_TRACE(ending);
        comparison.expectPoints(read(site.projectFile(ending)));
    }
}

void removeExports(const Site &site)
{
    for (const char *ending : {".dxf", ".fbk", ".sdr", "_export.xml"})
        EXPECT_TRUE(QFile::remove(site.projectFile(ending)));
    EXPECT_TRUE(QFile::remove(site.projectFolder() + stakes::cutSheet));
    EXPECT_TRUE(QDir(site.projectFolder() + "Shapefiles").removeRecursively());
}

} // namespace week
