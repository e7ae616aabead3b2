#pragma once

#include "survey/control/heightcorrection.h"

#include <functional>

class ChosenPrisms;

/// How far a wrong value reaches: what the surveyor has chosen, and what else may have been measured with it. Only he
/// knows that, and is asked once.
class WrongReach {
public:
    enum Choice {
        OnePoint,
        Several,
        AndLater, ///< with all that has the same height until another one was set
        Latest ///< had it last, so that there was nothing to choose, and nothing was said of the others
    };
    enum Doubt {
        Alike, ///< measured with the same value
        FreeStation, ///< a station was found by them
        Backsight, ///< set-ups were oriented by them
        Corner, ///< this station was found by its sights to a corner or a line
        SiteFit ///< the site's local transformation rests on them
    };
    /// Whether these were wrong, too. A benchmark whose record has no name comes as an empty one.
    using Ask = std::function<bool(Doubt doubt, const QStringList &points)>;

    WrongReach(const QStringList &lines, const RecordedHeights &heights, const PointSource &points, Ask ask);

    /// A height, to be corrected where `chosen` says. The pole may have been drawn out between control and points, so
    /// that each has an answer of its own.
    HeightCorrection ofHeight(HeightCorrection chosen, Choice choice);

    /// A prism constant. It ends where another prism was chosen, though the pole may have kept its height, and goes on
    /// in the next set-up.
    HeightCorrection ofPrism(HeightCorrection chosen, Choice choice);

private:
    std::vector<qsizetype> askForWrong(std::vector<qsizetype> lines, Doubt doubt);
    std::vector<qsizetype> backsightsSince(
        qsizetype setup, const HeightCorrection &chosen, const ChosenPrisms &prisms) const;
    void addLater(HeightCorrection &correction, Choice choice);
    void addUnlisted(HeightCorrection &correction);
    void addControl(HeightCorrection &correction, Choice choice);

    const QStringList &m_lines;
    const RecordedHeights &m_heights;
    const PointSource &m_points;
    const Ask m_ask;
    std::set<qsizetype> m_right; // by an answer
};
