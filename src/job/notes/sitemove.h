#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QString>

#include <optional>

/// What a step does to the whole site. What stands beside a point is turned, scaled and raised with both.
struct SiteMove {
    double turn = 0; ///< degrees, clockwise
    double scale = 1;
    double rise = 0;
    PntXYZ from = {}, to = {}; ///< one of its points in plan, before and after; older records do not tell
    /// On the ground, which the project's scale factor makes those of the map.
    enum Lengths {
        None,
        OntoMap, ///< of a plan of its own coordinates
        OffMap, ///< into such a plan
        OfShift, ///< the distance of the move
    };
    Lengths lengths = None;

    SiteMove reversed() const { return {.turn = -turn, .scale = 1 / scale, .rise = -rise, .from = to, .to = from}; }
    /// Where it takes what was measured on the site, and is no point that the step has moved.
    PntXYZ placeAfter(const PntXYZ &place) const;
    /// As in records: "10,0.3048,0", and behind it the easting and northing of both places, and "GL1" where it counts
    /// lengths. Nothing for any other text.
    QString text() const;
    static std::optional<SiteMove> fromText(const QString &text);
};

/// Reads what each point of a site tells again.
class SiteMoveReader {
public:
    const std::optional<SiteMove> &read(const QString &text)
    {
        if (text != m_text)
            m_move = SiteMove::fromText(m_text = text);
        return m_move;
    }

private:
    QString m_text;
    std::optional<SiteMove> m_move;
};
