#pragma once

#include "gnss/base/baseposition.h"
#include "gnss/drivers/g2base.h"

class CGPSConfig;

/// Heights of an antenna that differ by no more are one.
inline constexpr double sameHeightMetres = 0.0006; // records round to millimetres
/// But for the rounding of stored coordinates.
bool isSameMark(const GeodeticPosition &one, const GeodeticPosition &other);

/// Answers for all windows what a base sends, and whether that still fits what the surveyor has entered. Where the
/// receiver stands it believes only of positions that were measured, never of one that was given.
class BaseCheck {
public:
    /// The last is where the project has the base's mark now; nothing while it has none.
    BaseCheck(const CGPSConfig &config, const G2DriverState &state, const std::optional<G2Data> &epoch,
        const std::optional<GeodeticPosition> &mark = {});

    /// Nothing while the receiver has no position of its own.
    std::optional<BaseMisfit> misfitOf(const GeodeticPosition &mark) const;
    /// The receiver was started as a base, and nothing has ended that.
    bool isRunning() const { return m_given.has_value(); }
    const std::optional<G2GivenPosition> &given() const { return m_given; }
    /// Its corrections go out.
    bool isSending() const { return isRunning() && !isUncertain() && m_isLinkUp; }
    /// They may go out: the receiver was told to end that, or left to itself, and has not said what it does now.
    bool isUncertain() const { return isRunning() && m_given->IsUncertain; }
    /// It runs, and its antenna or its mark is no longer the one that the surveyor has entered.
    bool isOutdated() const;

private:
    bool isHeight(double metres) const;

    const CGPSConfig &m_config;
    std::optional<G2GivenPosition> m_given;
    std::optional<G2Data> m_epoch;
    std::optional<GeodeticPosition> m_mark;
    bool m_isLinkUp = false;
};
