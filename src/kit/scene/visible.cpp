#include "kit/scene/visible.h"

namespace scene {

void VisibleRuns::collect(const Scene &scene, Key root, const View &view, const QRectF &area, Key leftOut)
{
    m_leftOut = leftOut;
    runs.clear();
    const Segment *segment = scene.data(root);
    if (!segment || view.isEmpty())
        return;
    // The segments above the root determine its look but cannot hide it, because a preview may show a segment of a
    // hidden library.
    std::vector<const Segment *> above;
    for (const Segment *up = segment->parent; up; up = up->parent)
        above.push_back(up);
    Look look;
    for (auto it = above.rbegin(); it != above.rend(); ++it)
        look.descend(scene, **it);
    walk(scene, *segment, look, view, area, 0);
}

std::size_t VisibleRuns::estimate(const Run &run, const View &view, const QRectF &area) const
{
    const Segment &segment = *run.segment;
    if (run.isWithin || segment.items.size() <= Segment::group)
        return segment.items.size() - segment.deadItems;
    const Segment::Index *index = segment.placeIndex();
    std::size_t count = index ? segment.items.size() - index->indexed : 0;
    for (const Box &box : index ? index->groups : segment.boxes)
        if (view.mayTouch(box, area))
            count += Segment::group;
    return count;
}

void VisibleRuns::walk(
    const Scene &scene, const Segment &segment, Look look, const View &view, const QRectF &area, int depth)
{
    if (depth > 64 || (m_leftOut && segment.key == m_leftOut) || !look.descend(scene, segment))
        return;
    if (!view.mayTouch(segment.reach, area))
        return;
    if (!segment.items.empty())
        runs.push_back({&segment, look, view.liesWithin(segment.reach, area)});
    if (segment.hasIncludes)
        for (const Item &item : segment.items)
            if (item.type == Type::Include)
                if (const Segment *shown = scene.data(item.extra))
                    walk(scene, *shown, look, view, area, depth + 1);
    for (const auto &child : segment.children)
        if (child)
            walk(scene, *child, look, view, area, depth + 1);
}

} // namespace scene
