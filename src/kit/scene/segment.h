#pragma once
#include "kit/scene/scene.h"

// The data of the drawing tree, for the scene itself and for painting and picking.
namespace scene {

struct Item {
    Key key = 0;
    Type type = Type::Gone;
    mutable bool hasGrown = false; // since the place index was built; the item is then in Index::grown
    std::uint32_t first = 0; // index of its first point in Segment::points
    std::uint32_t count = 0;
    // Index of its text, image, surface or cell count; for an include, the key of the included segment.
    std::uint32_t extra = 0;
    Owner owner = 0;
};

struct CellCount {
    int along = 0, up = 0;
};

struct Segment {
    /// The number of neighbouring items that share a box. If the box is out of sight, all of them are skipped.
    static constexpr std::size_t group = 64;

    Key key = 0;
    Key style = 0;
    std::uint32_t slot = 0; // index among the parent's children
    std::uint32_t deadChildren = 0;
    std::uint32_t deadItems = 0;
    std::uint32_t deadPoints = 0;
    Owner owner = 0;
    quint64 revision = 0; // grows with each change in this segment or below
    bool hasIncludes = false;
    Kinds kinds = 0; // of items that it has or had
    Segment *parent = nullptr;
    QString name;
    std::unique_ptr<Attributes> attributes;
    std::vector<std::unique_ptr<Segment>> children; // with gaps where one was deleted
    std::vector<Item> items; // deleted ones are of type Gone
    std::vector<Point> points;
    std::vector<Box> boxes;
    std::vector<Key> includers;
    /// Contains everything in this segment and below. It may be too large after deletions.
    Box reach;

    struct Extras {
        std::vector<QString> texts;
        std::vector<QImage> images;
        /// By the cache key of a large picture: copies, each half as wide and high as the one before.
        QHash<qint64, std::vector<QImage>> coarserLevels;
        std::vector<Net> nets;
        std::vector<CellCount> cells;
    };
    std::unique_ptr<Extras> extras;

    /// The items of a large segment, sorted by place, so that painting a corner of a town does not look at the rest. It
    /// is built when it is first needed. Items that were added later are found through `boxes`.
    struct Index {
        std::vector<std::uint32_t> order;
        std::vector<Box> groups; // the extents of each `group` items in `order`
        std::vector<Box> areas; // the extents of each `group` entries of `groups`
        std::vector<std::uint32_t> grown; // items that have become larger since
        std::size_t indexed = 0;
    };
    mutable std::unique_ptr<Index> index;
    /// Returns nullptr for a small segment.
    const Index *placeIndex() const;

    std::span<const Point> pointsOf(const Item &item) const { return {points.data() + item.first, item.count}; }
    Extras &more()
    {
        if (!extras)
            extras = std::make_unique<Extras>();
        return *extras;
    }
};

/// The look of a segment, from its own attributes, its style and everything above it.
struct Look {
    Kinds visible = Everything;
    Kinds selectable = Everything;
    bool locksColour = false;
    Colour face = Colour::Soft, edge = Colour::Soft, line, marker, text;
    LinePattern linePattern = LinePattern::Solid;
    double lineWeight = 1;
    MarkerSymbol markerSymbol;
    double markerSize = 0.5;
    const Font *font = nullptr;
    Alignment alignment;
    Arrow arrow = Arrow::None;
    FacePattern facePattern = FacePattern::Solid;

    /// Applies the attributes of a segment below. Returns false if it is hidden with everything in it.
    bool descend(const Scene &scene, const Segment &segment);
};

/// Returns the kind of an item. Faces have edges, too.
Kind kindOf(Type type);

Box extentsOf(const Segment &segment, const Item &item);

} // namespace scene
