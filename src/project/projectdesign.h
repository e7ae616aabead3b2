#pragma once

#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"

/// The design of the open project. Its point sets are of the program's own class, which the map can show.
class ProjectDesign : public LXDocQM {
public:
    std::unique_ptr<CgPoints> newPointSet() override { return std::make_unique<CgPointsQM>(); }
};
