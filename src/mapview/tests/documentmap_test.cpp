#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "kit/scene/scene.h"
#include "mapview/documentmap.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>

using namespace scene;

namespace {

struct Labels : testing::Test {
    Labels()
    {
        document.setScene(&drawing);
        document.setSegmentKey(drawing.segment(drawing.root()));
        document.cgPoints().setSegmentKey(drawing.segment(document.segmentKey()));
        rules.units = &units;
        set.setRules(&rules);
        document.cgPoints().SetActiveSet(&set);
        document.cgPoints().raiseBits(Object::visible);
        set.CreatePointsSegment("points");
        host.setDocument(&document);
    }
    ~Labels() override { document.cgPoints().SetActiveSet(nullptr); }
    CgPointQM &add(const QString &name, double east, double north, double elevation = undefined)
    {
        auto point = set.newPoint();
        point->setName(name);
        point->setCode("TREE");
        point->setEasting(east);
        point->setNorthing(north);
        point->setElevation(elevation);
        auto &stored = static_cast<CgPointQM &>(*set.points().append(std::move(point)));
        set.drawMarker(stored);
        return stored;
    }
    QStringList texts(const QSizeF &window, bool all = true)
    {
        Camera camera;
        camera.target = {50, 50, 0};
        camera.width = camera.height = 100;
        QStringList found;
        for (const MapLabel &label : host.DrawPointLabels(View(camera, window), all))
            found << label.text;
        return found;
    }

    scene::Scene drawing;
    CSurveyUtility units;
    PointRules rules;
    LXDocQM document;
    CgPointsQM set{&document.cgPoints()};
    DocumentMapHost host;
};

} // namespace

TEST_F(Labels, StandBesidePointsInView)
{
    add("1042", 50, 50, 12.5);
    add("1043", 150, 50);
    EXPECT_EQ(texts({400, 400}), QStringList{"1042"});
    host.setLabels({.names = true, .codes = true, .elevations = true});
    EXPECT_EQ(texts({400, 400}), (QStringList{"1042", "TREE", units.FormatDistance(12.5)}));
    EXPECT_EQ(texts({400, 400}, false), QStringList()) << "neither station nor target";
    host.setLabels({.names = false});
    EXPECT_EQ(texts({400, 400}), QStringList());
}

// 240 by 320 pixels hold 76 labels of 1000 pixels each.
TEST_F(Labels, AreLeftOutWhenTheyWouldCoverTheMap)
{
    for (int i = 0; i < 76; ++i)
        add(QString::number(i), 10 + i, 50);
    EXPECT_EQ(texts({240, 320}).size(), 76);
    add("one more", 50, 51);
    EXPECT_EQ(texts({240, 320}).size(), 0);
    host.setLabels({.thinOut = false});
    EXPECT_EQ(texts({240, 320}).size(), 77);
}

TEST_F(Labels, KnowThePointOfAMarkerAlsoAfterChanges)
{
    for (int i = 0; i < 20; ++i)
        add(QString::number(i), 10 + i, 50);
    texts({400, 400});
    CgPointQM &late = add("late", 50, 60);
    EXPECT_EQ(host.FindPointByMarker(set, late.segmentKey()), &late);
    late.setEasting(51);
    set.drawMarker(late); // a new marker
    EXPECT_EQ(host.FindPointByMarker(set, late.segmentKey()), &late);
    const Key gone = late.segmentKey();
    set.points().take(&late).reset();
    EXPECT_EQ(host.FindPointByMarker(set, gone), nullptr);
    EXPECT_EQ(texts({400, 400}).size(), 20);
}
