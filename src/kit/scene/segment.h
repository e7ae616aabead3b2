#pragma once
#include "kit/scene/scene.h"

// The tree's memory, for the scene itself and for what walks it: painters and pickers.
namespace scene {

struct Item {
    Key key = 0;
    Type type = Type::Gone;
    mutable bool hasGrown = false; // since the place index was made: to be found in its list of these
    std::uint32_t first = 0; // its points in Segment::points
    std::uint32_t count = 0;
    std::uint32_t extra = 0; // index of its text, image, net or cell count; for an include the key of what it shows
    Owner owner = 0;
};

struct CellCount {
    int along = 0, up = 0;
};

struct Segment {
    /// So many neighbouring items share one box, to pass over them at once when they lie out of sight.
    static constexpr std::size_t group = 64;

    Key key = 0;
    Key style = 0;
    std::uint32_t slot = 0; // among the parent's children
    std::uint32_t deadChildren = 0;
    std::uint32_t deadItems = 0;
    std::uint32_t deadPoints = 0;
    Owner owner = 0;
    quint64 revision = 0; // counts up with every change in it and below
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
    /// Everything below lies within; may be too large after deletions.
    Box reach;

    struct Extras {
        std::vector<QString> texts;
        std::vector<QImage> images;
        /// Of large pictures, by their cache key: each half as wide and high as the one before.
        QHash<qint64, std::vector<QImage>> coarserLevels;
        std::vector<Net> nets;
        std::vector<CellCount> cells;
    };
    std::unique_ptr<Extras> extras;

    /// The items of a large segment by their place, so that looking at a corner of a town costs nothing for the rest.
    /// Made when first needed; what was added since is found by `boxes`.
    struct Index {
        std::vector<std::uint32_t> order;
        std::vector<Box> groups; // of so many items in that order
        std::vector<Box> areas; // of so many groups
        std::vector<std::uint32_t> grown; // items that were changed since
        std::size_t indexed = 0;
    };
    mutable std::unique_ptr<Index> index;
    /// Null when the segment is small.
    const Index *placeIndex() const;

    std::span<const Point> pointsOf(const Item &item) const { return {points.data() + item.first, item.count}; }
    Extras &more()
    {
        if (!extras)
            extras = std::make_unique<Extras>();
        return *extras;
    }
};

/// What holds for a segment once everything above it and its style were heard.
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

    /// False when the segment is hidden with everything below it.
    bool descend(const Scene &scene, const Segment &segment);
};

/// What an item counts as. Faces have edges too.
Kind kindOf(Type type);

Box extentsOf(const Segment &segment, const Item &item);

} // namespace scene
