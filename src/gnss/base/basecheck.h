#pragma once

#include "gnss/base/baseposition.h"
#include "gnss/drivers/g2base.h"

class CGPSConfig;

/// What speaks against starting a base on a position.
struct BaseDoubt {
    enum Kind {
        NoOwnPosition, // nobody can tell whether the receiver stands there
        TooFar, // the receiver surely stands somewhere else
        Far,
        HeightDiffers
    };
    Kind kind;
    BaseMisfit misfit;

    bool isRefused() const { return kind == TooFar; }
};

/// The position on which the surveyor has set the connected base up.
struct BaseSite {
    GeodeticPosition mark;
    std::optional<Pnt> point; // stored there
    std::optional<PntXYZ> place; // as it was typed in the project's coordinates, if it was
    QString project; // whose point and coordinates these are
    std::optional<GeodeticPosition> declined; // the project's later position, which the surveyor did not take
    bool isAveraged = false; // the mark was reckoned down from the antenna
    double antennaHeight = undefined; // metres to the phase centre, as recorded with the mark
    PntXYZ grid = {}; // the mark in the coordinate system of that moment, metres
    bool isOfEarlierConnection = false; // so the base may have been carried on since
    std::vector<BaseDoubt> answered; // he uses it all the same
};

/// What has become of a base's site in the project.
struct SiteNews {
    enum Kind {
        None,
        Corrected, // its point has other coordinates
        Reckoned, // the coordinate system or the local transformation puts it elsewhere
        Gone
    };
    Kind kind = None;
    GeodeticPosition mark = {}; // as the project has it now
    std::optional<Pnt> point = {};
    double distance = 0; // from the mark before, metres

    /// More than a correction usually is; the surveyor may have meant something else by it.
    bool isFar() const;
};
/// But for the rounding of stored coordinates.
bool isSameMark(const GeodeticPosition &one, const GeodeticPosition &other);
PntXYZ gridOf(const GeodeticPosition &mark, const GnssHost &host);
SiteNews newsOf(const BaseSite &site, const GnssHost &host);
/// The point on which it lies, as it is now; nothing also while another project is open.
std::optional<GnssHost::StoredPoint> pointOf(const BaseSite &site, const GnssHost &host);

/// Answers for all windows whether a base may start, and whether what it sends still fits what the surveyor has
/// entered. Where the receiver stands it believes only of positions that were measured, never of one that was given.
class BaseCheck {
public:
    /// The last is where the project has the base's mark now; nothing while it has none.
    BaseCheck(const CGPSConfig &config, const G2DriverState &state, const std::optional<G2Data> &epoch,
        const std::optional<GeodeticPosition> &mark = {});

    /// Nothing while the receiver has no position of its own.
    std::optional<BaseMisfit> misfitOf(const GeodeticPosition &mark) const;
    /// To be asked one after the other, without those that were answered before.
    std::vector<BaseDoubt> doubtsAbout(const GeodeticPosition &mark, const std::vector<BaseDoubt> &answered = {}) const;

    /// The receiver was started as a base, and nothing has ended that.
    bool isRunning() const { return m_given.has_value(); }
    const std::optional<G2GivenPosition> &given() const { return m_given; }
    /// Its corrections go out.
    bool isSending() const { return isRunning() && !isUncertain() && m_isLinkUp; }
    /// They may go out: the receiver was told to end that, or left to itself, and has not said what it does now.
    bool isUncertain() const { return isRunning() && m_given->IsUncertain; }
    /// It runs, and its antenna or its mark is no longer the one that the surveyor has entered.
    bool isOutdated() const;
    /// The antenna is as high as it was recorded with the site.
    bool hasHeightOf(const BaseSite &site) const;

private:
    bool isHeight(double metres) const;

    const CGPSConfig &m_config;
    std::optional<G2GivenPosition> m_given;
    std::optional<G2Data> m_epoch;
    std::optional<GeodeticPosition> m_mark;
    bool m_isLinkUp = false;
};
