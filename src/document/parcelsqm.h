#pragma once

#include "datamodel/parcels.h"

/// The program's class for parcels, with a boundary, a name on the map, and a text for when the parcel is picked.
class ParcelQM : public Parcel {
public:
    explicit ParcelQM(Object *parent = nullptr) : Parcel(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ParcelQM>(); }

    CoordGeom *getCoordGeom() const { return child<CoordGeom>(); }
    CoordGeom *setCoordGeom(std::unique_ptr<CoordGeom> geometry) { return setChild(std::move(geometry)); }
    /// Returns the parcels within this one.
    Parcels *getExtraElement() const { return child<Parcels>(); }
    Parcels *setExtraElement(std::unique_ptr<Parcels> element) { return setChild(std::move(element)); }

    void getHUDInfo(QString &info) const override;
    ReadCheck OnEndElement(QByteArrayView text) override;
    /// Draws the parcel's name at its centre, in the parcel's segment.
    void drawName();
};

using ParcelCollectionQM = ChildList<ParcelQM>;

class ParcelsQM : public Parcels {
public:
    explicit ParcelsQM(Object *parent = nullptr) : Parcels(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<ParcelsQM>(); }

    ParcelCollectionQM parcels() const { return childList<ParcelQM>(); }
    int OnGridClick(ObjectGrid &grid, int row, int column) override;
};

/// The program's class for plan features, whose shape is coordinate geometry.
class PlanFeatureQM : public PlanFeature {
public:
    explicit PlanFeatureQM(Object *parent = nullptr) : PlanFeature(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<PlanFeatureQM>(); }

    ChildList<CoordGeom> coordGeom() const { return childList<CoordGeom>(); }
};

class PlanFeaturesQM : public PlanFeatures {
public:
    explicit PlanFeaturesQM(Object *parent = nullptr) : PlanFeatures(parent) { }
    std::unique_ptr<Object> newOfSameClass() const override { return std::make_unique<PlanFeaturesQM>(); }

    ChildList<PlanFeatureQM> planFeatures() const { return childList<PlanFeatureQM>(); }
};
