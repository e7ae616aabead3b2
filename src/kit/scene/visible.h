#pragma once
#include "kit/scene/camera.h"
#include "kit/scene/segment.h"

#include <type_traits>

namespace scene {

/// A visible segment with its look.
struct Run {
    const Segment *segment;
    Look look;
    bool isWithin = false; // all of it lies in the area: nothing needs clipping
};

/// Walks through the tree in drawing order and collects the segments that can touch an area of the window. Keep the
/// object, because it reuses its memory.
class VisibleRuns {
public:
    std::vector<Run> runs;

    void collect(const Scene &scene, Key root, const View &view, const QRectF &area, Key leftOut = 0);

    /// Calls `each(item)` for items that can be in the area. If `each` returns false, no further items follow.
    template <class Each> void items(const Run &run, const View &view, const QRectF &area, Each each) const
    {
        const Segment &segment = *run.segment;
        const auto touches = [&](const Box &box) { return run.isWithin || view.mayTouch(box, area); };
        const auto visit = [&](std::size_t i) {
            if (segment.items[i].type == Type::Gone)
                return true;
            if constexpr (std::is_same_v<decltype(each(segment.items[i])), bool>)
                return each(segment.items[i]);
            each(segment.items[i]);
            return true;
        };
        constexpr std::size_t group = Segment::group;
        std::size_t first = 0;
        if (const Segment::Index *index = run.isWithin ? nullptr : segment.placeIndex()) {
            for (std::size_t a = 0; a < index->areas.size(); ++a) {
                if (!touches(index->areas[a]))
                    continue;
                for (std::size_t g = a * group; g < std::min(index->groups.size(), (a + 1) * group); ++g)
                    if (touches(index->groups[g]))
                        for (std::size_t i = g * group; i < std::min(index->order.size(), (g + 1) * group); ++i) {
                            // Neighbours in the plan are scattered in memory. Fetching them ahead avoids waiting.
                            if (i + 16 < index->order.size()) {
                                __builtin_prefetch(&segment.items[index->order[i + 16]]);
                                __builtin_prefetch(segment.points.data() + segment.items[index->order[i + 8]].first);
                            }
                            if (!segment.items[index->order[i]].hasGrown && !visit(index->order[i]))
                                return;
                        }
            }
            for (const std::uint32_t i : index->grown)
                if (!visit(i))
                    return;
            first = index->indexed;
        }
        for (std::size_t box = first / group; box < segment.boxes.size(); ++box)
            if (segment.boxes.size() == 1 || touches(segment.boxes[box]))
                for (std::size_t i = std::max(first, box * group);
                     i < std::min(segment.items.size(), (box + 1) * group); ++i)
                    if (!visit(i))
                        return;
    }

    /// Returns the approximate number of items in the area; it is never too low.
    std::size_t estimate(const Run &run, const View &view, const QRectF &area) const;

private:
    void walk(const Scene &scene, const Segment &segment, Look look, const View &view, const QRectF &area, int depth);

    Key m_leftOut = 0;
};

} // namespace scene
