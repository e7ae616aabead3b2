#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/roadchoices.h"
#include "survey/stakeout/staketarget.h"

/// Identifies a point of a cross-section, so that the same edge of the road is found in the next section.
struct SectionPoint {
    int side = 0; // 1 right, -1 left, 0 on the centre line
    int number = 0; // counted from the centre outwards

    bool operator==(const SectionPoint &) const = default;
};

/// What the surveyor has chosen to stake on a road. Lengths are grid lengths.
struct RoadStakeChoice {
    double distance = 0; // along the road; it tells repeated stations apart
    double station = undefined;
    int side = -1; // 1 right, -1 left
    double offset = 0; // never negative
    std::optional<SectionPoint> corner = {}; // gives offset and elevation; nullopt for a free offset
    double adjustment = 0; // outwards; for a slope stake the distance of the hub behind it
    double verticalOffset = 0;

    double totalOffset() const { return offset + adjustment; }
};

/// Finds the design point of a road for a station and an offset, or the hinge of its side slope.
class RoadStaking {
public:
    /// Where the design elevations come from. Only the members that belong to `kind` are used.
    struct Source {
        ElevationSource kind = ElevationSource::Profile;
        GradeSurfaceQM *roadTemplate = nullptr;
        QString sectionSurface = {};
        ElevationAt surface = {};
        double halfWidth = 10; // of the section through a surface
    };
    /// Borrows road and template. Without an earlier choice, it begins at the start of the road, or at its first
    /// stored section, and at the first section point there.
    RoadStaking(const AlignmentQM &road, Source source, const std::optional<RoadStakeChoice> &earlier = std::nullopt);

    const RoadStakeChoice &choice() const { return m_choice; }
    ElevationSource source() const { return m_source.kind; }
    const AlignmentGeometry &line() const { return m_road.line(); }

    /// Returns false for a station that an equation leaves out. Of a repeated station, takes the last one.
    bool setStation(double station);
    void setDistance(double distance);
    /// Goes ahead (1) or back (-1): to the neighbouring stored section or, with other sources, by `interval` as far as
    /// the road goes.
    void stepStation(int direction, double interval);
    /// Sets the offset, positive to the right. If the section has a point there, chooses that point. Of a vertical
    /// face, chooses the point that comes first from the centre line, such as the foot of a kerb.
    void setOffset(double offset);
    /// Goes to the next section point on the right (1) or left (-1). Without a section, changes to that side of the
    /// road.
    void stepOffset(int direction);
    void setAdjustment(double adjustment) { m_choice.adjustment = adjustment; }
    void setVerticalOffset(double offset) { m_choice.verticalOffset = offset; }
    /// Sets the vertical offset so that the design elevation becomes `elevation`.
    void setDesignElevation(double elevation) { m_choice.verticalOffset = elevation - sectionElevation(); }

    /// Returns the distances along the road of the stored sections with the chosen surface, in order.
    std::vector<double> sectionDistances() const;
    /// Returns the section at the station, from the template or the stored sections; nullptr without one.
    const CrossSectSurfQM *section() const { return m_section; }
    /// Returns the points of the section, or of the cut through the surface, from left to right.
    std::vector<SectionCorner> sectionCorners() const;
    /// Returns the slope on the chosen side, run over rise. It is undefined if the road has none; then the settings
    /// apply.
    double cutSlope() const;
    double fillSlope() const;

    /// Returns the design elevation without the vertical offset. Like all elevations here, it is undefined where the
    /// design has none.
    double sectionElevation() const { return elevationAt(m_choice.totalOffset()); }
    double designElevation() const { return sectionElevation() + m_choice.verticalOffset; }
    /// Returns the elevation at the chosen offset, without the adjustment.
    double chosenElevation() const { return elevationAt(m_choice.offset) + m_choice.verticalOffset; }
    /// Returns whether the stake lies outside the section, so that the outermost point gives the elevation.
    bool isBeyondSection() const;
    /// Returns the offset, without a sign, at which the road has the design elevation. The stake may stand elsewhere.
    double elevationOffset() const;
    /// Returns the hinge of a side slope: the chosen point, without the vertical offset.
    CrossSectSurf::Pair hinge() const { return {m_choice.side * m_choice.offset, elevationAt(m_choice.offset)}; }
    bool isOnRoad() const;
    /// Returns nullopt where the road has no geometry.
    std::optional<PntXYZ> placeAt(double offset) const { return line().PointAtDistance(m_choice.distance, offset); }
    /// Returns the coordinates of the hinge, raised by the vertical offset; nullopt where the road has no geometry.
    std::optional<PntXYZ> ComputeTemplatePoint() const;

    std::optional<StakeTarget> pointTarget() const;
    /// Returns nullopt if the hinge has no elevation.
    std::optional<StakeTarget> slopeTarget() const;

private:
    struct StoredSection {
        double distance;
        const CrossSectSurfQM *surface; // nullptr if the section lacks the chosen surface
    };
    struct Corner : SectionCorner {
        SectionPoint point = {};
    };
    CrossSectSurfQM::SideSlopes sideSlopes() const; // in percent
    void loadSection();
    void loadCorners();
    void takeCorner();
    void chooseCorner(int index);
    void stepSection(int direction);
    void stepInterval(int direction, double interval);
    /// Returns the index of the chosen point in m_corners; -1 without one.
    int cornerIndex() const;
    /// Returns the index of the point at an offset; -1 without one. Of a vertical face, returns the point that comes
    /// first from the centre line, so that it is the same edge on both sides of the road.
    int cornerAt(double offset) const;
    const Corner *corner() const;
    const Corner *outermostBefore(double offset) const;
    /// Returns the elevation at an offset on the chosen side.
    double elevationAt(double offset) const;
    double surfaceElevationAt(double signedOffset) const;
    double profileElevation() const;

    QString m_name;
    RoadLine m_road;
    Source m_source;
    RoadStakeChoice m_choice;
    std::vector<StoredSection> m_stored; // in order along the road
    GradeSurfaceQM::BuiltSection m_built;
    const CrossSectSurfQM *m_section = nullptr;
    std::vector<Corner> m_corners; // the points of m_section from left to right
};
