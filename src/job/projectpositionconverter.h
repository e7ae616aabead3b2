#pragma once

#include "projectposition.h"
#include "rawreplay.h"

/// Reprocesses recorded positions with the project's coordinate system.
class ProjectPositionConverter : public PositionConverter {
public:
    explicit ProjectPositionConverter(ProjectPositions positions) : m_positions(std::move(positions)) { }

    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        const ProjectPositions::ProjectPoint point = m_positions.toProject(latitude, longitude, height);
        return point.result == PositionFailed ? std::nullopt : std::optional(point.point);
    }

private:
    ProjectPositions m_positions;
};
