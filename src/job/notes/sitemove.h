#pragma once

#include <QString>

#include <optional>

/// What a step does to the whole site. What stands beside a point is turned, scaled and raised with both.
struct SiteMove {
    double turn = 0; ///< degrees, clockwise
    double scale = 1;
    double rise = 0;

    SiteMove followedBy(const SiteMove &next) const { return {turn + next.turn, scale * next.scale, rise + next.rise}; }
    /// As in records: "10,0.3048,0". Nothing for any other text.
    QString text() const;
    static std::optional<SiteMove> fromText(const QString &text);
};
