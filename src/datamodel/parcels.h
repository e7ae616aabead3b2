#pragma once

#include "datamodel/roads/alignment.h"

// clang-format off
#define PARCEL_ATTRIBUTES(A) \
    A(Text, Name, "name") \
    A(Text, OID, "oID") \
    A(Area, Area, "area") \
    A(Text, Desc, "desc") \
    A(Direction, DirClosure, "dirClosure") \
    A(Length, DistClosure, "distClosure") \
    A(Text, Owner, "owner") \
    A(Text, ParcelType, "parcelType") \
    A(Length, SetbackFront, "setbackFront") \
    A(Length, SetbackRear, "setbackRear") \
    A(Length, SetbackSide, "setbackSide") \
    A(Choice<EnumParcelStateType>, State, "state") \
    A(Text, TaxId, "taxId") \
    A(Choice<EnumParcelClass>, Class, "class") \
    A(Text, UseOfParcel, "useOfParcel") \
    A(Text, ParcelFormat, "parcelFormat") \
    A(Text, BuildingNo, "buildingNo") \
    A(Text, BuildingLevelNo, "buildingLevelNo") \
    A(Text, VolumeText, "volume") \
    A(Text, PclRef, "pclRef") \
    A(Text, LotEntitlements, "lotEntitlements") \
    A(Text, LiabilityApportionment, "liabilityApportionment")
// clang-format on

/// A parcel of land with its centre, boundary and owner.
class Parcel : public Element {
    OBJECT_ATTRIBUTES(Element, PARCEL_ATTRIBUTES)
    explicit Parcel(Object *parent = nullptr) : Element(parent, kindParcel, graphic | parsed) { }
    OBJECT_ELEMENT(Parcel, "Parcel")

    Center *getCenter() const { return child<Center>(); }
    Center *setCenter(std::unique_ptr<Center> center) { return setChild(std::move(center)); }
    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

class Parcels : public Element {
    OBJECT_ATTRIBUTES(Element, SET_ATTRIBUTES)
    explicit Parcels(Object *parent = nullptr) : Element(parent, kindParcels) { }
    OBJECT_ELEMENT(Parcels, "Parcels")

    FeatureCollection Feature() const { return childList<LXFeature>(); }
};

#define FEATURE_SET_ATTRIBUTES(A) A(Filled, Name, "name") A(Filled, Desc, "desc") A(State, State, "state")

/// An object that is shown on a plan, such as a kerb, a fence or the outline of a building.
class PlanFeature : public Element {
    OBJECT_ATTRIBUTES(Element, FEATURE_SET_ATTRIBUTES)
    explicit PlanFeature(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(PlanFeature, "PlanFeature")
};

class PlanFeatures : public Element {
    OBJECT_ATTRIBUTES(Element, FEATURE_SET_ATTRIBUTES)
    explicit PlanFeatures(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(PlanFeatures, "PlanFeatures")
};

/// The position of a plan feature that has no outline.
class Location : public PointType {
public:
    explicit Location(Object *parent = nullptr) : PointType(parent) { }
    OBJECT_ELEMENT(Location, "Location")
};

// clang-format off
#define ROADWAY_ATTRIBUTES(A) \
    A(Filled, Name, "name") \
    A(Length, StaStart, "staStart") \
    A(Length, StaEnd, "staEnd") \
    A(Filled, Desc, "desc") \
    A(Choice<EnumRoadTerrainType>, RoadTerrain, "roadTerrain") \
    A(State, State, "state") \
    A(Text, AlignmentRefs, "alignmentRefs") \
    A(Text, GradeModelRefs, "gradeModelRefs") \
    A(Text, SurfaceRefs, "surfaceRefs")
// clang-format on

class Roadway : public Element {
    OBJECT_ATTRIBUTES(Element, ROADWAY_ATTRIBUTES)
    explicit Roadway(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(Roadway, "Roadway")
};
using RoadwayCollection = ChildList<Roadway>;

class Roadways : public Element {
    OBJECT_ATTRIBUTES(Element, FEATURE_SET_ATTRIBUTES)
    explicit Roadways(Object *parent = nullptr) : Element(parent, noKind, graphic | parsed) { }
    OBJECT_ELEMENT(Roadways, "Roadways")

    RoadwayCollection roadways() const { return childList<Roadway>(); }
};
