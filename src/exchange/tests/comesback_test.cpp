// What a day's project hands to the office, brought into a new project in another unit.
#include "exchange/backgrounds/designlayer.h"
#include "exchange/dxf/ndcdxf.h"
#include "exchange/shapefile/importshape.h"
#include "exchange/shapefile/shapeexport.h"
#include "exchange/tests/openproject.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

constexpr double feet = 3937.0 / 1200;

struct ComesBack : testing::Test {
    ComesBack()
    {
        const Pnt inlet = namedPoint("K1", 10, 20, 95.5, "POND"), flat = namedPoint("K2", 30, 20, undefined, "POND"),
                  outlet = namedPoint("K3", 30, 50, 95.25, "POND");
        day.addFigure("POND", {{inlet, Straight}, {flat, Straight}, {outlet, Straight}, {inlet, Straight}});
        day.addFigure("BANK", {{inlet, Straight}, {outlet, Straight}});
    }
    static void expectPlace(const PntXYZ &found, double east, double north, double elevation)
    {
        EXPECT_NEAR(found.x, east * feet, 1e-6);
        EXPECT_NEAR(found.y, north * feet, 1e-6);
        EXPECT_EQ(isDefined(found.z), isDefined(elevation));
        if (isDefined(elevation))
            EXPECT_NEAR(found.z, elevation * feet, 1e-6);
    }

    OpenProject day, next{unit::UsFoot};
};

} // namespace

TEST_F(ComesBack, ShapefilesBringPointsAndLines)
{
    const ExchangeOutcome sent = ExportShapefiles(day.project, day.coding.figures(), day.file("out"));
    EXPECT_THAT(sent.text().toStdString(), HasSubstr("have no elevation, written at height 0: 1."));
    EXPECT_THAT(sent.text().toStdString(), HasSubstr("in: Metres"));
    for (const auto &[name, field] : {std::pair("out/Job7.shp", "CODE"), std::pair("out/Job7_PolyLine.shp", "NAME")})
        ASSERT_TRUE(CImportShape(next.project, next.coding, next.surveyor)
                        .Import(day.file(name),
                            [field](const QStringList &fields, const QString &) { return fields.indexOf(field); })
                        .isDone());
    const auto point = [&](const char *name) { return next.project.points().pointRecord(name).value_or(Pnt()); };
    expectPlace(point("1"), 10, 20, 95.5);
    expectPlace(point("2"), 30, 20, undefined);
    EXPECT_EQ(point("2").code, "POND");
    const auto &figures = next.coding.figures().figures();
    ASSERT_EQ(figures.size(), 2u);
    EXPECT_EQ(figures[0]->code + ' ' + figures[1]->code, "POND BANK");
    EXPECT_TRUE(figures[0]->isClosed());
    EXPECT_EQ(figures[0]->vertices.size(), 4u);
    expectPlace(figures[0]->vertices[1].point, 30, 20, undefined);
    EXPECT_FALSE(figures[1]->isClosed());
    expectPlace(figures[1]->vertices[1].point, 30, 50, 95.25);
}

TEST_F(ComesBack, LandXmlBringsThemAsADesign)
{
    const QString path = day.folder.filePath("day.xml");
    ASSERT_FALSE(day.project.ExportLandXML(path));
    DesignLayer layer(next.project, next.model, next.surveyor);
    ASSERT_TRUE(layer.bringIn(path).isDone());
    EXPECT_THAT(next.surveyor.asked.join(u' ').toStdString(), HasSubstr("will be converted"));
    const auto point = [&](const char *name) {
        const auto found = dynamic_cast<const CgPointQM *>(next.project.design().FindDesignPoint(name));
        return found ? found->NewPnt() : Pnt();
    };
    expectPlace(point("K1"), 10, 20, 95.5);
    expectPlace(point("K2"), 30, 20, undefined);
    EXPECT_EQ(point("K2").code, "POND");
    EXPECT_EQ(next.shown(layer.segmentOf(DesignLayer::Chains)), 3 + 1); // the pieces of both lines
}

TEST_F(ComesBack, DxfNamesWhatItCannotHold)
{
    const std::string told = NDCDxf(day.project, day.coding).ExportDxf(day.file("day.dxf"), {}).text().toStdString();
    EXPECT_THAT(told, HasSubstr("in: Metres"));
    EXPECT_THAT(told, HasSubstr("Points without elevation, written at height 0: 1."));
    EXPECT_THAT(told, HasSubstr("Lines with vertices that have no elevation, written at height 0: 1."));
}
