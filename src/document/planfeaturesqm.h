#pragma once

#include "datamodel/parcels.h"

/// The program's plan feature: its shape is coordinate geometry.
class PlanFeatureQM : public PlanFeature {
public:
    explicit PlanFeatureQM(Object *parent = nullptr) : PlanFeature(parent) { }
    std::unique_ptr<Object> newOfKind() const override { return std::make_unique<PlanFeatureQM>(); }

    ChildList<CoordGeom> coordGeom() const { return childList<CoordGeom>(); }
};

class PlanFeaturesQM : public PlanFeatures {
public:
    explicit PlanFeaturesQM(Object *parent = nullptr) : PlanFeatures(parent) { }
    std::unique_ptr<Object> newOfKind() const override { return std::make_unique<PlanFeaturesQM>(); }

    ChildList<PlanFeatureQM> planFeatures() const { return childList<PlanFeatureQM>(); }
};
