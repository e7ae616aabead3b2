#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/roadchoices.h"
#include "survey/stakeout/staketarget.h"

/// What the surveyor has chosen to stake on a road. Lengths take no scale.
struct RoadStakeChoice {
    double distance = 0; // along the road; it tells repeated stations apart
    double station = undefined;
    int side = -1; // 1 is the right
    double offset = 0; // without a sign
    /// The point of the section that gives offset and elevation, counted from the centre: below 0 on the left. So it
    /// stays the same edge of the road where a section has more or fewer points. None: a free offset.
    std::optional<int> corner = {};
    double adjustment = 0; // outwards; behind a slope stake it is the distance of the hub
    double verticalOffset = 0;

    double totalOffset() const { return offset + adjustment; }
};

/// From station and offset to the design point of a road, and to the hinge of its side slope.
class RoadStaking {
public:
    /// Where the design elevations come from. Only what belongs to the kind is used.
    struct Source {
        ElevationSource kind = ElevationSource::Profile;
        GradeSurfaceQM *roadTemplate = nullptr;
        QString sectionSurface = {};
        ElevationAt surface = {};
        double halfWidth = 10; // of the section through a surface
    };
    /// Road and template are borrowed. Without an earlier choice it begins at the first station, and at the first point
    /// of the section there.
    RoadStaking(const AlignmentQM &road, Source source, const std::optional<RoadStakeChoice> &earlier = std::nullopt);

    const RoadStakeChoice &choice() const { return m_choice; }
    ElevationSource source() const { return m_source.kind; }
    const AlignmentGeometry &line() const { return m_road.line(); }

    /// False for one that an equation leaves out. Of a repeated one the last is taken.
    bool setStation(double station);
    void setDistance(double distance);
    /// Ahead (1) or back (-1): to the neighbouring stored section, or else by the interval as far as the road goes.
    void stepStation(int direction, double interval);
    /// Positive to the right. At the offset of a point of the section, that point is taken; of an upright face the one
    /// that comes first from the centre line, such as the foot of a kerb.
    void setOffset(double offset);
    /// To the next point of the section on the right (1) or left (-1); without a section to that side of the road.
    void stepOffset(int direction);
    void setAdjustment(double adjustment) { m_choice.adjustment = adjustment; }
    void setVerticalOffset(double offset) { m_choice.verticalOffset = offset; }
    /// By another vertical offset.
    void setDesignElevation(double elevation) { m_choice.verticalOffset = elevation - sectionElevation(); }

    /// The distances of the stored sections that hold the chosen surface, in order.
    std::vector<double> sectionDistances() const;
    /// Of the template or the stored section at the station; null without one.
    const CrossSectSurfQM *section() const { return m_section; }
    /// Of the section, or of the cut through the surface, from left to right.
    std::vector<SectionCorner> sectionCorners() const;
    /// Run to rise, on the chosen side. Undefined where the road has none: then those of the settings count.
    double cutSlope() const;
    double fillSlope() const;

    // Elevations are undefined where the design has none.
    /// Without the vertical offset.
    double sectionElevation() const { return elevationAt(m_choice.totalOffset()); }
    double designElevation() const { return sectionElevation() + m_choice.verticalOffset; }
    /// That of the chosen point, whatever the adjustment.
    double chosenElevation() const { return elevationAt(m_choice.offset) + m_choice.verticalOffset; }
    /// The elevation is that of the section's outermost point.
    bool isBeyondSection() const;
    /// Without a sign: where the road has the design elevation. The stake may stand elsewhere.
    double elevationOffset() const;
    /// Of a side slope: the chosen point, without the vertical offset.
    CrossSectSurf::Pair hinge() const { return {m_choice.side * m_choice.offset, elevationAt(m_choice.offset)}; }
    bool isOnRoad() const;
    /// Nothing where the road has no geometry.
    std::optional<PntXYZ> placeAt(double offset) const { return line().PointAtDistance(m_choice.distance, offset); }
    /// The hinge, raised by the vertical offset.
    std::optional<PntXYZ> ComputeTemplatePoint() const;

    std::optional<StakeTarget> pointTarget() const;
    /// Nothing without an elevation at the hinge.
    std::optional<StakeTarget> slopeTarget() const;

private:
    struct StoredSection {
        double distance;
        const CrossSectSurfQM *surface; // null where the section lacks the chosen one
    };
    CrossSectSurfQM::SideSlopes sideSlopes() const; // in percent
    void loadSection();
    void countCorners();
    void takeCorner();
    void chooseCorner(int index);
    void stepSection(int direction);
    void stepInterval(int direction, double interval);
    /// In the section; -1 without one.
    int cornerIndex() const;
    std::vector<int> cornersAt(double offset) const;
    std::optional<CrossSectSurf::Pair> corner() const;
    std::optional<CrossSectSurf::Pair> outermost(int side) const;
    std::optional<CrossSectSurf::Pair> outermostBefore(double offset) const;
    /// On the chosen side.
    double elevationAt(double offset) const;
    double surfaceElevationAt(double signedOffset) const;
    double profileElevation() const;

    QString m_name;
    RoadLine m_road;
    Source m_source;
    RoadStakeChoice m_choice;
    std::vector<StoredSection> m_stored; // along the road
    GradeSurfaceQM::BuiltSection m_built;
    const CrossSectSurfQM *m_section = nullptr;
    std::vector<int> m_corners; // the number of each of its points, as RoadStakeChoice has it
};
