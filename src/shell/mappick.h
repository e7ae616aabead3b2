#pragma once

#include "coding/path.h"
#include "kit/scene/scene.h"
#include "mapview/pickmode.h"

#include <QString>

#include <functional>
#include <map>

/// What the surveyor has picked on the map. It is a copy, because the picked object may be deleted before the pick is
/// used.
struct MapPick {
    enum Kind { Point, Line, Alignment, Parcel, Place, BatchEnds };
    enum Origin { Project, Design, Drawing }; // the project itself, a LandXML file, or a DXF background

    Kind kind = Point;
    Origin origin = Project;
    Pnt point = {}; // only a point of the project has an id
    Path path = {}; // the whole line
    std::size_t segment = 0; // the vertex of the path at which the tapped segment starts
    int figure = 0; // id of the figure, for a line of the project
    quint32 vertex = 0; // VertexId of that vertex, for a line of the project
    QString name = {}; // name of an alignment or a parcel
    PntXYZ tapped = {}; // where the surveyor tapped; without elevation
    scene::Key key = 0; // key of what was drawn there, for tools that pick in their own sketch
};

/// Receives a pick. Returns true to receive more, or false to end the picking.
using PickReceiver = std::function<bool(const MapPick &)>;

/// Commands for a point, a line or a place on the map. Each is bound by the subject that can carry it out.
enum class MapCommand {
    // For a tap on the map while no tool asks for one
    OpenPoint,
    OpenLine,
    OpenAlignment,
    OpenParcel,
    OpenPlace,

    // For a point or a place
    EditPoint,
    StakePoint,
    OffsetFromPoint,
    DrawFromPoint,

    // For a line
    JoinPoints, // joins points of the project, one after the other, to the end of a line or to a new one
    AddCorner, // adds a corner to a line, by direction and distance or along an arc
    StakeLine,
    OffsetLine,
    PartitionLine,
    StoreLine, // stores a line of a drawing as points of the project

    // Without a pick
    ImportDesign, // imports roads and surfaces from a file that the surveyor chooses
};

/// Lets a subject offer the tools of another one without depending on it. Buttons are shown only for bound commands.
class MapCommands {
public:
    using Run = std::function<void(const MapPick &)>;

    /// Binds a command, instead of what was bound to it before.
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
