#include "survey/cogo/boundary/plotaround.h"

#include "foundation/geometry/cogocalc.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

/// The sides of all plots. Each is there twice, once in either direction, with the numbers 2n and 2n + 1.
class Network {
public:
    explicit Network(std::span<const Path> lines)
    {
        for (const Path &line : lines)
            for (const Side &side : sidesOf(line))
                add(line.segment(side.first));
    }
    Path plotAround(const PntXYZ &place)
    {
        // Seen from the place to the east, the sides of a house may come before that of the plot.
        for (const auto &[easting, way] : waysEastOf(place))
            if (const Path plot = ringAlong(way); !plot.isEmpty() && encloses(plot, place))
                return plot;
        return {};
    }

private:
    struct Way {
        Path side;
        std::size_t from, to; // corners
        double begins, ends; // azimuths
        bool isGone = false; // leads to no plot
    };

    void add(const Path &side)
    {
        const std::vector<PntXYZ> line = chordedLine(side);
        const std::size_t from = cornerAt(line.front()), to = cornerAt(line.back());
        if (from == to || (line.size() == 2 && !m_straights.insert(std::minmax(from, to)).second)) // drawn twice
            return;
        const double begins = azm(line[0], line[1]), ends = azm(line[line.size() - 2], line.back());
        m_waysFrom[from].push_back(m_ways.size());
        m_ways.push_back({side, from, to, begins, ends});
        m_waysFrom[to].push_back(m_ways.size());
        m_ways.push_back({side.reversed(), to, from, ends + 180, begins + 180});
    }
    std::size_t cornerAt(const PntXYZ &place)
    {
        constexpr double cell = 0.01, rounding = 0.001;
        const auto cellAt = [&](double east, double north) {
            return std::pair(std::llround((place.x + east) / cell), std::llround((place.y + north) / cell));
        };
        const auto known = m_corners.find(cellAt(0, 0));
        const std::size_t corner = known == m_corners.end() ? m_waysFrom.size() : known->second;
        if (known == m_corners.end())
            m_waysFrom.emplace_back();
        for (const double east : {-rounding, rounding})
            for (const double north : {-rounding, rounding})
                m_corners.emplace(cellAt(east, north), corner);
        return corner;
    }
    /// Northwards, so that the place lies to the left.
    std::multimap<double, std::size_t> waysEastOf(const PntXYZ &place) const
    {
        std::multimap<double, std::size_t> ways;
        for (std::size_t i = 0; i < m_ways.size(); ++i) {
            const std::vector<PntXYZ> line = chordedLine(m_ways[i].side);
            for (std::size_t to = 1; to < line.size(); ++to) {
                const PntXYZ &a = line[to - 1], &b = line[to];
                if (a.y <= place.y && b.y > place.y)
                    if (const double x = a.x + (b.x - a.x) * (place.y - a.y) / (b.y - a.y); x > place.x)
                        ways.emplace(x, i);
            }
        }
        return ways;
    }
    /// As far to the left as the sides lead.
    std::size_t next(std::size_t way) const
    {
        const auto turn = [&](std::size_t other) {
            const double fromBack = std::fmod(m_ways[other].begins - m_ways[way].ends + 180 + 720, 360);
            return m_ways[other].isGone ? HUGE_VAL : other == (way ^ 1) ? 360 : fromBack;
        };
        return std::ranges::min(m_waysFrom[m_ways[way].to], {}, turn);
    }
    Path ringAlong(std::size_t first)
    {
        while (!m_ways[first].isGone) {
            std::vector<std::size_t> ring{first};
            for (std::size_t way = next(first); way != first; way = next(way)) {
                ring.push_back(way);
                if (ring.size() > m_ways.size()) // sides lie on each other
                    return {};
            }
            const std::set<std::size_t> all(ring.begin(), ring.end());
            bool isPlot = true;
            for (const std::size_t way : ring)
                if (all.contains(way ^ 1)) { // there and back
                    m_ways[way].isGone = true;
                    isPlot = false;
                }
            if (isPlot)
                return joined(ring);
        }
        return {};
    }
    Path joined(const std::vector<std::size_t> &ring) const
    {
        Path plot;
        for (const std::size_t way : ring) {
            const std::vector<PathVertex> &side = m_ways[way].side.vertices;
            plot.vertices.insert(plot.vertices.end(), side.begin() + !plot.vertices.empty(), side.end());
        }
        plot.vertices.back().point = plot.vertices.front().point;
        return plot;
    }

    std::vector<Way> m_ways;
    std::vector<std::vector<std::size_t>> m_waysFrom; // each corner
    std::map<std::pair<long long, long long>, std::size_t> m_corners;
    std::set<std::pair<std::size_t, std::size_t>> m_straights;
};

} // namespace

Path plotAround(const PntXYZ &place, std::span<const Path> lines) { return Network(lines).plotAround(place); }
