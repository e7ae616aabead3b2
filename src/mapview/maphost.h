#pragma once

#include "datamodel/xml/object.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"
#include "kit/scene/camera.h"
#include "kit/scene/scene.h"

#include <QPainter>
#include <QStringList>

/// A text beside a point, in pixels of the window.
struct MapLabel {
    QPointF at; // the place of the end, middle or corner of the text that `alignment` names
    QString text;
    scene::Alignment alignment;
};

/// What the map needs from the program around it. The defaults suit a map that is used alone.
class MapHost {
public:
    virtual ~MapHost() = default;

    /// Returns the angle in degrees by which the whole map is turned clockwise, before any tool turns it.
    virtual double GetMapRotation() const { return 0; }
    virtual InstrumentKind GetInstrumentKind() const { return InstrumentKind::None; }
    virtual std::optional<PntXYZ> GetOccupiedPoint() const { return std::nullopt; }
    /// Returns whether the coordinate system counts towards the south, so that headings are turned by 180 degrees.
    virtual bool SouthOriented() const { return false; }
    /// Returns the extents of the background layers that are shown, which the map then uses instead of those of its
    /// drawing.
    virtual std::optional<scene::Box> RefreshLayers() { return std::nullopt; }

    /// Returns the texts beside the points in view, as many as have room outside `keptFree`. Only the project's own
    /// points may cover `writing`, the texts of the drawing itself, which are then left out. If `all` is false, returns
    /// only the texts of station, backsight and stake-out target.
    virtual std::vector<MapLabel> DrawPointLabels(const scene::View &, bool /*all*/, const QFont &,
        const QList<QRectF> & /*keptFree*/, const QList<QRectF> & /*writing*/ = {})
    {
        return {};
    }
    virtual double GetLabelSize() const { return 16; }
    /// Draws the graphics of the stake-out bar over the map.
    virtual void DrawStakingSketch(QPainter &, const scene::View &) { }

    /// Returns the point of a collection that has this marker, or nullptr.
    virtual Object *FindPointByMarker(Object & /*points*/, scene::Key /*marker*/) { return nullptr; }
    /// Lets the surveyor choose from a menu at a pixel of the window. Returns the index of the entry, not counting the
    /// title, or -1 if he chooses none.
    virtual int ChooseFrom(const QStringList & /*titleAndEntries*/, const QPointF &) { return 0; }
};

/// Receives what the surveyor picks on the map. The main frame implements it and passes the picks on to the active
/// tool.
class MapPicks {
public:
    virtual ~MapPicks() = default;
    /// Receives the place of a tap before its pick is reported. NDCOpSelectArea does not call this function.
    virtual void MapTapped(const PntXYZ &) { }
    /// A point was picked for a tool that had asked for one. If the tool had asked for a place, the object is nullptr,
    /// and the key is that of the item at this place, or 0.
    virtual void NotifyPointPicked(Object *, scene::Key) { }
    /// A segment of a figure was picked. `isForTool` is true if the active tool had asked for lines.
    virtual void FigurePicked(scene::Key, bool /*isForTool*/) { }
    /// A line of a background drawing, a parcel or a plan feature was picked.
    virtual void BackgroundLinePicked(Object &, scene::Key, bool /*isForTool*/) { }
    /// A point was picked although no tool had asked for one, or while ShowsTappedPoints() is true.
    virtual void SelectPoint(Object &, scene::Key) { }
    virtual bool ShowsTappedPoints() const { return false; }
    virtual void AlignmentPicked(Object &) { }
    virtual void ShowParcelTool(Object &) { }
    /// All items that were picked together have been reported.
    virtual void CancelPick() { }
    /// There is nothing at the tapped place that could be picked.
    virtual void NothingPicked() { }
    /// Returns whether a tap on empty ground opens the map toolbar at that place.
    virtual bool OffersMapToolbar() const { return false; }
    /// Returns whether the map toolbar is open. It then gets the place of every tap.
    virtual bool IsMapToolbarOpen() const { return false; }
    virtual void ShowMapToolbar(const PntXYZ &) { }
};
