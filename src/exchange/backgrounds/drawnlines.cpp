#include "exchange/backgrounds/drawnlines.h"

#include "drawing/runs.h"
#include "exchange/dxf/dxfcollectionqm.h"

#include <algorithm>
#include <cmath>

static double west(const auto &line) { return line.reach.low.x; }

DrawnLines::DrawnLines(const std::vector<DXFObjectQM *> &layers, std::vector<Path> ofDesign)
    : m_ofDesign(std::move(ofDesign))
{
    for (const DXFObjectQM *layer : layers)
        for (const auto &[item, reach] : layer->reaches())
            add({reach, layer, item});
    for (std::size_t i = 0; i < m_ofDesign.size(); ++i) {
        scene::Box reach;
        for (const PathVertex &vertex : m_ofDesign[i].vertices)
            reach.add(scenePoint(vertex.point));
        add({reach, nullptr, scene::Key(i)});
    }
    for (auto &[width, lines] : m_byWidth)
        std::ranges::sort(lines, {}, [](const Line &line) { return west(line); });
}

void DrawnLines::add(const Line &line)
{
    if (!line.reach.isEmpty())
        m_byWidth[std::ilogb(std::max(line.reach.high.x - line.reach.low.x, 1.0))].push_back(line);
}

std::vector<Path> DrawnLines::in(const scene::Box &part) const
{
    std::vector<Path> found;
    for (const auto &[width, lines] : m_byWidth) {
        const double widest = std::ldexp(1, width + 1);
        for (auto line
             = std::ranges::lower_bound(lines, part.low.x - widest, {}, [](const Line &each) { return west(each); });
             line != lines.end() && west(*line) <= part.high.x; ++line) {
            if (line->reach.meets(part))
                found.push_back(line->layer ? line->layer->LineworkFromSelection(line->item) : m_ofDesign[line->item]);
        }
    }
    std::erase_if(found, [](const Path &line) { return line.isEmpty(); });
    return found;
}
