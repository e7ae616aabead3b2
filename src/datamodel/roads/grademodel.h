#pragma once

#include "datamodel/roads/alignment.h"
#include "datamodel/roads/crosssections.h"

#include <optional>

/// Road templates: zones beside the hinge line of an alignment, from the centre outwards by their priority. Widths are
/// lengths; a vertical value is a slope in percent or a length, depending on its type. Stations are internal ones; see
/// StationNumbers.

// clang-format off
#define ZONEWIDTH_ATTRIBUTES(A) \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Length, StartWidth, "startWidth") \
    A(Length, EndWidth, "endWidth")
// clang-format on

class ZoneWidth : public Element {
    OBJECT_ATTRIBUTES(Element, ZONEWIDTH_ATTRIBUTES)
    explicit ZoneWidth(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(ZoneWidth, "ZoneWidth")
};

// clang-format off
#define ZONESLOPE_ATTRIBUTES(A) \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Number, StartVertValue, "startVertValue") \
    A(Choice<EnumZoneVertType>, StartVertType, "startVertType") \
    A(Number, EndVertValue, "endVertValue") \
    A(Choice<EnumZoneVertType>, EndVertType, "endVertType") \
    A(Length, ParabolicStartStation, "parabolicStartStation") \
    A(Length, ParabolicEndStation, "parabolicEndStation")
// clang-format on

class ZoneSlope : public Element {
    OBJECT_ATTRIBUTES(Element, ZONESLOPE_ATTRIBUTES)
    explicit ZoneSlope(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(ZoneSlope, "ZoneSlope")
    void convertUnits(const UnitChange &change) override;
};

// clang-format off
#define ZONECUTFILL_ATTRIBUTES(A) \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Number, CutSlope, "cutSlope") \
    A(Number, FillSlope, "fillSlope")
// clang-format on

class ZoneCutFill : public Element {
    OBJECT_ATTRIBUTES(Element, ZONECUTFILL_ATTRIBUTES)
    explicit ZoneCutFill(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(ZoneCutFill, "ZoneCutFill")
};

// clang-format off
#define ZONEMATERIAL_ATTRIBUTES(A) \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Text, Material, "material")
// clang-format on

class ZoneMaterial : public Element {
    OBJECT_ATTRIBUTES(Element, ZONEMATERIAL_ATTRIBUTES)
    explicit ZoneMaterial(Object *parent = nullptr) : Element(parent, kindZoneMaterial, parsed) { }
    OBJECT_ELEMENT(ZoneMaterial, "ZoneMaterial")
};

// clang-format off
#define ZONECROSSSECTSTRUCTURE_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Text, InnerConnectPnt, "innerConnectPnt") \
    A(Text, OuterConnectPnt, "outerConnectPnt") \
    A(Text, OffsetMode, "offsetMode") \
    A(Length, StartOffset, "startOffset") \
    A(Length, StartOffsetElev, "startOffsetElev") \
    A(Length, EndOffset, "endOffset") \
    A(Length, EndOffsetElev, "endOffsetElev") \
    A(Text, Transition, "transition") \
    A(Text, Placement, "placement") \
    A(Text, CatalogReference, "catalogReference")
// clang-format on

class ZoneCrossSectStructure : public Element {
    OBJECT_ATTRIBUTES(Element, ZONECROSSSECTSTRUCTURE_ATTRIBUTES)
    explicit ZoneCrossSectStructure(Object *parent = nullptr) : Element(parent, kindZoneCrossSectStructure, parsed) { }
    OBJECT_ELEMENT(ZoneCrossSectStructure, "ZoneCrossSectStructure")
    PntList2D *getPntList2D() const { return child<PntList2D>(); }
};

// clang-format off
#define ZONE_ATTRIBUTES(A) \
    A(Filled, Name, "name") \
    A(Filled, Desc, "desc") \
    A(State, State, "state") \
    A(Integer, Priority, "priority") \
    A(Choice<EnumZoneCategoryType>, Category, "category") \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Length, StartWidth, "startWidth") \
    A(Number, StartVertValue, "startVertValue") \
    A(Choice<EnumZoneVertType>, StartVertType, "startVertType") \
    A(Length, EndWidth, "endWidth") \
    A(Number, EndVertValue, "endVertValue") \
    A(Choice<EnumZoneVertType>, EndVertType, "endVertType")
// clang-format on

class Zone : public Element {
    OBJECT_ATTRIBUTES(Element, ZONE_ATTRIBUTES)
    explicit Zone(Object *parent = nullptr) : Element(parent, noKind, parsed) { }
    OBJECT_ELEMENT(Zone, "Zone")
    void convertUnits(const UnitChange &change) override;

    ChildList<ZoneWidth> zonewidth() const { return childList<ZoneWidth>(); }
    ChildList<ZoneSlope> zoneslope() const { return childList<ZoneSlope>(); }
    ChildList<ZoneCutFill> zonecutfill() const { return childList<ZoneCutFill>(); }
    ChildList<ZoneMaterial> zonematerial() const { return childList<ZoneMaterial>(); }
    ChildList<ZoneCrossSectStructure> zonecrosssectstructure() const { return childList<ZoneCrossSectStructure>(); }

    /// Returns the width; 0 outside the stations of the zone. getSlopeAtSta() and getRiseAtSta() also return 0 there.
    double getWidthAtSta(double station) const;
    struct CutFill {
        double cutSlope;
        double fillSlope;
    };
    std::optional<CutFill> getCutFillAtSta(double station) const;
    /// Returns the slope in percent; 0 if the zone has no width.
    double getSlopeAtSta(double station) const;
    /// Returns how much higher the zone's outer edge lies than its inner one. A kerb may rise without a width.
    double getRiseAtSta(double station) const;
    struct VertValue {
        double value;
        int type; // EnumZoneVertType
    };
    /// Returns the vertical value in the form that the zone itself uses: a slope in percent, or a length. Returns
    /// nullopt outside the stations of the zone.
    std::optional<VertValue> getVertValueAtSta(double station) const;

private:
    std::optional<double> within(double station) const;
};
using ZoneCollection = ChildList<Zone>;

// clang-format off
#define ZONEHINGE_ATTRIBUTES(A) \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Text, HingeType, "hingeType") \
    A(Integer, ZonePriorityRef, "zonePriorityRef")
// clang-format on

class ZoneHinge : public Element {
    OBJECT_ATTRIBUTES(Element, ZONEHINGE_ATTRIBUTES)
    explicit ZoneHinge(Object *parent = nullptr) : Element(parent, kindZoneHinge, parsed) { }
    OBJECT_ELEMENT(ZoneHinge, "ZoneHinge")
};
using ZoneHingeCollection = ChildList<ZoneHinge>;

// clang-format off
#define ZONES_ATTRIBUTES(A) \
    A(Choice<EnumSideofRoadType>, Side, "side") \
    A(Filled, Name, "name") \
    A(Filled, Desc, "desc") \
    A(State, State, "state")
// clang-format on

class Zones : public Element {
    OBJECT_ATTRIBUTES(Element, ZONES_ATTRIBUTES)
    explicit Zones(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(Zones, "Zones")

    ZoneCollection zone() const { return childList<Zone>(); }
    ZoneHingeCollection zonehinge() const { return childList<ZoneHinge>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }

    /// Returns the zones from the hinge outwards, without those that have no priority.
    std::vector<Zone *> zonesByPriority() const;
    /// An internal station. Without one, the values at the start of each zone count.
    using Station = std::optional<double>;
    /// Returns the distance from the hinge to the zone's outer edge.
    double getZoneOffset(const Zone &zone, Station station) const;
    struct VertOffset {
        double inner = 0;
        double outer = 0;
    };
    /// Returns how much higher than the hinge the zone's edges lie.
    VertOffset getZoneVertOffset(const Zone &zone, Station station) const;
    /// The edges of one zone. edgesAt() returns those of all zones that the road has there, from the hinge outwards.
    struct Edge {
        Zone *zone;
        double innerOffset, outerOffset; // from the hinge, never negative
        VertOffset vertical;
    };
    std::vector<Edge> edgesAt(Station station) const;
};

// clang-format off
#define GRADESURFACE_ATTRIBUTES(A) \
    A(Text, AlignmentRef, "alignmentRef") \
    A(Text, StationAlignmentRef, "stationAlignmentRef") \
    A(Choice<EnumZoneSurfaceType>, SurfaceType, "surfaceType") \
    A(Text, SurfaceRef, "surfaceRef") \
    A(Text, SurfaceRefs, "surfaceRefs") \
    A(Text, CgPointRefs, "cgPointRefs") \
    A(Text, Name, "name") \
    A(Text, Desc, "desc") \
    A(State, State, "state")
// clang-format on

class GradeSurface : public Element {
    OBJECT_ATTRIBUTES(Element, GRADESURFACE_ATTRIBUTES)
    explicit GradeSurface(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(GradeSurface, "GradeSurface")

    Start *getStart() const { return child<Start>(); }
    Start *setStart(std::unique_ptr<Start> start) { return setChild(std::move(start)); }
    ChildList<Zones> zones() const { return childList<Zones>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

class GradeModel : public Element {
    OBJECT_ATTRIBUTES(Element, SET_ATTRIBUTES)
    explicit GradeModel(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(GradeModel, "GradeModel")

    ChildList<GradeSurface> gradeSurfaces() const { return childList<GradeSurface>(); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};
