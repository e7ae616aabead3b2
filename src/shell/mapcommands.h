#pragma once

#include "shell/mappick.h"

#include <map>

/// What can be done with a point, a line or a place, by whichever subject knows how.
enum class MapCommand {
    // A tap on the map while no tool asks for one
    OpenPoint,
    OpenLine,
    OpenAlignment,
    OpenParcel,
    OpenPlace,

    // With a point or a place
    EditPoint,
    StakePoint,
    OffsetFromPoint,
    DrawFromPoint,

    // With a line
    JoinPoints, // of the project, one after the other: from the line's end, or as a new line without one
    AddCorner, // to the line, by direction and distance or along an arc
    StakeLine,
    OffsetLine,
    PartitionLine,
    StoreLine, // of a drawing, as points of the project

    // With nothing
    ImportDesign, // roads and surfaces, from a file that the surveyor chooses
};

/// Lets one subject offer another's tools without knowing it. A button is shown when its command is bound.
class MapCommands {
public:
    using Run = std::function<void(const MapPick &)>;

    /// In place of what was bound before.
    void bind(MapCommand command, Run run) { m_runs[command] = std::move(run); }
    bool isBound(MapCommand command) const { return m_runs.contains(command); }
    void run(MapCommand command, const MapPick &pick) const
    {
        if (const auto found = m_runs.find(command); found != m_runs.end())
            found->second(pick);
    }

private:
    std::map<MapCommand, Run> m_runs;
};
