#pragma once

#include "survey/stakeout/stakeline.h"
#include "survey/stakeout/stakereport.h"

#include <map>
#include <optional>

class CFigures;
struct figure_rec;

/// The lines of the project as they run by now, for stakes that were set at their stations on another day. A line may
/// have been drawn anew since, so it is known by its ends, and by the segment beside which the stake stands.
class PresentLines {
public:
    explicit PresentLines(const CFigures &figures) : m_figures(figures) { }

    /// The segment and the ends are the points that the records of the stake tell. No target where no line runs between
    /// the ends any more: the design is gone where another one has taken its place, and else only its line work was
    /// deleted.
    PresentDesign designOf(const LineStation &place, const QStringList &segment, const QStringList &ends, double scale);

private:
    struct Run {
        int figure = 0;
        std::size_t from = 0, to = 0; // before `from` where the stations go against the figure

        auto operator<=>(const Run &) const = default;
    };
    struct Line {
        std::optional<StakeLine> line;
        QStringList points;
    };
    const Line &lineOf(const Run &run, double begin, double scale);

    const CFigures &m_figures;
    std::map<std::tuple<Run, double, double>, Line> m_lines; // many stakes stand along one
};
