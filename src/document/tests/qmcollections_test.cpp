#include "document/lxdocqm.h"
#include "kit/scene/scene.h"

#include <gtest/gtest.h>

namespace {

struct Grid : ObjectGrid {
    std::vector<Object *> rows;
    Object *zoomed = nullptr;
    Object *objectOfRow(int row) override { return rows.at(std::size_t(row)); }
    void zoomTo(Object &object) override { zoomed = &object; }
};

} // namespace

TEST(Collections, AnEmptiedDocumentKeepsNothing)
{
    LXDocQM document;
    document.surfaces().append(std::make_unique<Surfaces>());
    document.alignments().append(std::make_unique<Alignments>());
    document.Reset();
    EXPECT_TRUE(document.surfaces().isEmpty());
    EXPECT_TRUE(document.alignments().isEmpty());
}

TEST(Objects, SegmentsFollowTheirObject)
{
    scene::Scene drawing;
    LXDocQM document;
    document.setScene(&drawing);
    Parcels *set = document.parcels().append(std::make_unique<ParcelsQM>());
    set->CreateNDCSegment("no segment above");
    EXPECT_EQ(set->segmentKey(), 0u);

    document.parcels().setSegmentKey(drawing.segment(drawing.root()));
    set->CreateNDCSegment({});
    ASSERT_TRUE(drawing.exists(set->segmentKey()));
    set->resetVisible();
    set->resetVisible();
    EXPECT_TRUE(drawing.attributes(set->segmentKey()).isHidden) << "hiding twice hides";
    set->setVisible();
    EXPECT_FALSE(drawing.attributes(set->segmentKey()).isHidden);

    const scene::Key key = set->segmentKey();
    document.parcels().DeleteAll();
    EXPECT_FALSE(drawing.exists(key));
}

TEST(Objects, AParcelShowsItsNameAtItsCentreAndComesWhenClicked)
{
    scene::Scene drawing;
    LXDocQM document;
    document.setScene(&drawing);
    document.parcels().setSegmentKey(drawing.segment(drawing.root()));
    ParcelsQM *set = document.parcels().append(std::make_unique<ParcelsQM>());
    set->CreateNDCSegment({});
    ParcelQM *parcel = set->parcels().append(std::make_unique<ParcelQM>());
    parcel->setName("12/3");
    parcel->CreateNDCSegment({});
    auto centre = std::make_unique<Center>();
    centre->setNorthing(10);
    centre->setEasting(20);
    parcel->setCenter(std::move(centre));
    parcel->OnEndElement({});
    const auto items = drawing.items(parcel->segmentKey());
    ASSERT_EQ(items.size(), 1u);
    EXPECT_EQ(drawing.text(items[0]), "12/3");
    EXPECT_EQ(drawing.points(items[0])[0].x, 20);
    EXPECT_EQ(drawing.points(items[0])[0].z, 0);

    Grid grid;
    grid.rows = {nullptr, parcel, nullptr};
    EXPECT_EQ(set->OnGridClick(grid, 0, 0), 0);
    EXPECT_EQ(set->OnGridClick(grid, 1, 1), 0);
    EXPECT_EQ(set->OnGridClick(grid, 2, 0), 1);
    EXPECT_EQ(grid.zoomed, nullptr);
    parcel->setVisible();
    EXPECT_EQ(set->OnGridClick(grid, 1, 0), 1);
    EXPECT_EQ(grid.zoomed, parcel);
}
