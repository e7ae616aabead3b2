#pragma once

#include "corrections/adjustedtraverse.h"
#include "corrections/shotsalone.h"
#include "foundation/failure.h"
#include "job/footing/consequences.h"
#include "job/replay/basesites.h"

#include <map>
#include <set>

class CTDSRaw;
class PositionConverter;

/// What somebody has learned, whichever door he came by. Each value is corrected where it was given; all that tells it
/// again follows.
struct Correction {
    /// Records with their right values, by line from 0; without a text one that is taken out. One with its old text
    /// stays as it is, whatever it seems to tell again.
    std::map<qsizetype, QString> given = {};
    /// Heights for some sights only, each above such a line.
    std::vector<std::pair<qsizetype, QString>> inserted = {};
    bool takesAlike = false; ///< other records with the same value had it wrongly, too
    bool takesMarks = false; ///< the sights among them to marks, which may have had a pole of their own
    bool isOfThese
        = false; ///< the surveyor has chosen them among others with the same value, and hears nothing of those
    bool beginsHere = false; ///< he has chosen the first one, and hears nothing of those before
    /// Of points that are corrected in plan alone: the records that still give their elevations.
    std::vector<qsizetype> levelled = {};
    std::set<qsizetype> settled = {}; ///< heights that are right for some of what was measured with them
    /// Where bases stood by the last word on them, and where they stand. What was measured from them goes along.
    struct Bases {
        BaseSites before, now;
        /// Measured from them, it has taken up the error of their places: what it has placed lies right.
        std::optional<LocalTransformation> settledFit = {};
        /// The site's fit has put them on their known points, and another one does so, too. What is said of them last
        /// tells it.
        bool byFit = false;
    };
    std::optional<Bases> bases = {};
    std::optional<ShotsAlone> alone = {}; ///< of all lines, for whoever has them already
};

/// The records as if the right values had been there from the start.
class Corrected {
public:
    const RecordChange &change() const { return m_change; }
    /// The local transformation is computed again from its pairs.
    bool movesFit() const { return m_movesFit; }
    /// Its pairs that move where nobody knows how it was computed from them.
    const QStringList &pairsToFit() const { return m_pairsToFit; }
    /// Adjusted traverses that were adjusted again.
    const std::vector<AdjustedAgain> &traverses() const { return m_traverses; }
    /// Free stations that should lie elsewhere, and that their sights do not give any more.
    const QStringList &heldStations() const { return m_heldStations; }
    /// Points that lie elsewhere than they were measured, and stay, though their base does not.
    const QStringList &heldMeasured() const { return m_heldMeasured; }
    /// Those that the site's fit moves.
    const std::optional<Correction::Bases> &basesByFit() const { return m_basesByFit; }
    /// By how much the farthest one moves that was measured from a corrected base.
    double largestMove() const { return m_largestMove; }

private:
    friend class SideBySide;
    friend Corrected correct(
        const CTDSRaw &raw, const QStringList &lines, const Correction &correction, PositionConverter *positions);
    RecordChange m_change;
    bool m_movesFit = false;
    QStringList m_pairsToFit;
    std::vector<AdjustedAgain> m_traverses;
    QStringList m_heldStations;
    QStringList m_heldMeasured;
    std::optional<Correction::Bases> m_basesByFit;
    double m_largestMove = 0;
};

/// Reads the records side by side as two jobs: one as it is, one with the right values. Where a record tells what the
/// first job tells, it gets what the second one tells.
Corrected correct(
    const CTDSRaw &raw, const QStringList &lines, const Correction &correction, PositionConverter *positions);
