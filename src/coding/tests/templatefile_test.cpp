#include "coding/templates/templatefile.h"
#include "job/points/pointstore.h"

#include "coding/tests/codingfixture.h"
#include "coding/topostate.h"
#include "job/points/nextpointid.h"

namespace {

struct Template : testing::Test, Coding {
    NextPointId next{points};
    TopoState topo{points, next, codes, figures};
    CTemplateFile contents;
    QString path = folder.filePath("t.tpl");
};

} // namespace

TEST_F(Template, IsTurnedClockwiseAndStoredUnderTheNextFreeNames)
{
    EXPECT_EQ(
        contents.readText("Points_Start\n  point,{R},50,70,5,\nPoint,2,60,74,6.5,TREE\nPoint,1,50,71,-99999999,\n"
                          "Points_End\nFigures_Start\nFigure_Start\nNode,R,Tangent\nNode,2,Spline\nNode,1,Spline\n"
                          "Figure_End\n"),
        QList<int>());
    const Pnt target = put("2", 1000, 2000, 100);
    put("wall", 1010, 2010);
    topo.SetPointId("1");
    topo.SetDescription("KERB");
    contents.Place(target, 30);
    ASSERT_FALSE(contents.StoreToJob(target, {"2", "wall"}, points, figures, topo));
    EXPECT_EQ(points.GetCount(), 4);
    EXPECT_TRUE(points.pointRecord("1")->IsNear({1008.4641, 2006.6603, 101.5}, 5e-5));
    EXPECT_EQ(points.pointRecord("1")->code, "TREE");
    EXPECT_TRUE(points.pointRecord("3")->Is2d());
    EXPECT_EQ(drawn(), QStringList{"KERB:1 2~1~3"});
    EXPECT_EQ(topo.pointId(), "4");

    contents.Place({1000, 2000, undefined}, 0);
    EXPECT_TRUE(contents.FindPlacedPoint("2")->Is2d());
}

TEST_F(Template, ArcsKeepTheirWayRoundInTheFile)
{
    for (const Pnt &point : {put("N", 0, 10), put("M", 0, 0), put("E", 10, 0), put("Юг", 0, -10)})
        contents.AddPoint(point);
    const std::pair<const char *, const char *> arcs[]
        = {{"N-<M-E", "Arc-CW"}, {"N->M-E", "Arc-CCW"}, {"E-<M-N", "Arc-CCW"}, {"E->M-N", "Arc-CW"},
            {"N-<M-Юг", "Arc-CW"}, {"N->M-Юг", "Arc-CCW"}, {"N-(E-Юг", "Arc-Pnt"}};
    for (const auto &[chain, word] : arcs) {
        SCOPED_TRACE(chain);
        CTemplateFile written = contents, back;
        const Path arc = Path::of(*draw(chain));
        written.AddFigure(arc);
        ASSERT_FALSE(written.Write(path));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        EXPECT_TRUE(bytes.contains(QByteArray("    Node,M,") + word) || bytes.contains(QByteArray("E,") + word));
        EXPECT_TRUE(bytes.contains("  Point,N,10.0000,0.0000,-99999999.0000,\r\n"));
        if (isArcKind(arc.vertices[1].kind) && arc.vertices[1].kind != ArcThrough) {
            const auto &v = arc.vertices;
            EXPECT_EQ(figures.IsArcCounterClockwise(v[0].point, v[1].point, v[2].point, v[1].kind == LongArc),
                QByteArray(word) == "Arc-CCW");
        }
        QList<int> unread;
        ASSERT_FALSE(back.Read(path, unread));
        EXPECT_EQ(unread, QList<int>());
        EXPECT_EQ(back.figures().at(0).vertices.at(1).kind, arc.vertices[1].kind);
    }
}

TEST_F(Template, IsAsLargeInAProjectOfAnotherUnit)
{
    for (const Pnt &point : {put("A", 100, 200, 10), put("B", 106, 204, 12)})
        contents.AddPoint(point);
    ASSERT_FALSE(contents.Write(path));
    QList<int> unread;
    ASSERT_FALSE(contents.Read(path, unread, 0.3048));
    EXPECT_EQ(unread, QList<int>());
    const Pnt &a = contents.points()[0].point, &b = contents.points()[1].point;
    EXPECT_NEAR(b.x - a.x, 6 / 0.3048, 1e-9);
    EXPECT_NEAR(b.y - a.y, 4 / 0.3048, 1e-9);
    EXPECT_NEAR(b.z - a.z, 2 / 0.3048, 1e-9);
}

TEST_F(Template, TheRestOfALongLineIsALineOfItsOwn)
{
    const QString two = QString("Point,A,1,2,3,").leftJustified(299, 'x') + "Point,B,4,5,6,";
    const QString cutNumber = QString("Point,C,1,2,12").rightJustified(299) + "3.5,";
    EXPECT_EQ(contents.readText("Points_Start\n" + two + '\n' + cutNumber + "\nPoint,D,1,2\n"), QList<int>({3, 4}));
    ASSERT_EQ(contents.points().size(), 2u);
    EXPECT_EQ(contents.FindPlacedPoint("B")->z, 6);
}

TEST_F(Template, WhatCannotBeReadOrWrittenIsTold)
{
    EXPECT_EQ(
        contents.readText("Point,early,1,2,3\nPoints_Start\nPoint,A,1,2,3\nPoint,B,1O,2,3\nPoint,C,1,2\n\n"
                          "Figures_Start\nFigure_Start\nNode,A,Arc-CW\nNode,B,Tangent\nNode,A,Tangent\nFigure_End\n"
                          "Figure_Start\n"),
        QList<int>({1, 4, 5, 9, 10, 13}));
    EXPECT_EQ(contents.points().size(), 1u);
    EXPECT_TRUE(contents.Write(folder.filePath("no/t.tpl")));
    Pnt point(1, 2);
    point.name = "1,5";
    contents.AddPoint(point);
    EXPECT_TRUE(contents.Write(path));
    QList<int> unread;
    EXPECT_TRUE(contents.Read(path, unread));
}
