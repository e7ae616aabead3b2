#pragma once

#include "coding/path.h"
#include "kit/scene/scene.h"

#include <QString>

#include <functional>
#include <map>

/// What the surveyor picked on the map, by value: what it names may be gone when it is used.
struct MapPick {
    enum Kind { Point, Line, Alignment, Parcel, Place, BatchEnds };
    enum Origin { Project, Design, Drawing }; // a LandXML file; a DXF background

    Kind kind = Point;
    Origin origin = Project;
    Pnt point = {}; // only a point of the project has an id
    Path path = {}; // the whole line
    std::size_t segment = 0; // the vertex of the path at which the tapped segment starts
    int figure = 0; // the id, for a line of the project
    quint32 vertex = 0; // the VertexId of that vertex, for a line of the project
    QString name = {}; // of an alignment or parcel
    PntXYZ tapped = {}; // where the finger was; without elevation
    scene::Key key = 0; // of what was drawn there, for tools that pick in their own sketch
};

/// Which taps a tool wants to hear of.
enum class PickMode {
    Nothing = 0,
    Everything = 1,
    Points = 2,
    Lines = 3,
    PointsAndLines = 4,
    Places = 5,
    PointsInWindow = 6,
    LinesInWindow = 7,
    AllInWindow = 8
};

/// True asks for more, false ends the pick.
using PickReceiver = std::function<bool(const MapPick &)>;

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
