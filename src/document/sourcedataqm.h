#pragma once

#include "datamodel/surfaces.h"

/// What a surface was made from, with its chains of survey points on the map.
class SourceDataQM : public SourceData {
public:
    explicit SourceDataQM(Object *parent = nullptr) : SourceData(parent) { }
    std::unique_ptr<Object> newOfKind() const override { return std::make_unique<SourceDataQM>(); }

    /// Takes the chains from the map. They stay in the design, which is written again.
    void CacheUnload() override;
};
