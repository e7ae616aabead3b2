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
    QPointF at; // the end of its base line that the alignment names
    QString text;
    scene::Alignment alignment;
};

/// What the map asks of the program around it. The program derives from it; the defaults are a map by itself.
class MapHost {
public:
    virtual ~MapHost() = default;

    /// The azimuth at the top of the map when no tool has turned it.
    virtual double GetMapRotation() const { return 0; }
    virtual InstrumentKind GetInstrumentKind() const { return InstrumentKind::None; }
    virtual std::optional<PntXYZ> GetOccupiedPoint() const { return std::nullopt; }
    /// The coordinate system counts towards south, so that headings are the other way round.
    virtual bool SouthOriented() const { return false; }
    /// Extents of the background layers that are shown; they come before those of the drawing.
    virtual std::optional<scene::Box> RefreshLayers() { return std::nullopt; }

    /// The texts beside the points in view, as many as have room outside of `keptFree`. With `all` off only station,
    /// backsight and stake-out target have some. Where there is room beside it, the drawing's `writing` stays legible.
    virtual std::vector<MapLabel> DrawPointLabels(const scene::View &, bool /*all*/, const QFont &,
        const QList<QRectF> & /*keptFree*/, const QList<QRectF> & /*writing*/ = {})
    {
        return {};
    }
    virtual double GetLabelSize() const { return 16; }
    /// What the stake-out bar draws over the map.
    virtual void DrawStakingSketch(QPainter &, const scene::View &) { }

    /// The point of a collection that has this marker, or none.
    virtual Object *FindPointByMarker(Object & /*points*/, scene::Key /*marker*/) { return nullptr; }
    /// Lets the surveyor choose from a menu at a place of the window; -1 for none.
    virtual int ChooseFrom(const QStringList & /*titleAndEntries*/, const QPointF &) { return 0; }
};

/// Who hears of what the surveyor picks: the main frame, which hands it on to the active tool.
class MapPicks {
public:
    virtual ~MapPicks() = default;
    /// Before each of the following: where the finger was.
    virtual void MapTapped(const PntXYZ &) { }
    /// A point for the tool that asked for one, or for one that asked for a place the key of what lies there, if any.
    virtual void NotifyPointPicked(Object *, scene::Key) { }
    /// A piece of a figure. `isForTool`: the active tool asked for lines.
    virtual void FigurePicked(scene::Key, bool /*isForTool*/) { }
    /// A line or arc of a background drawing.
    virtual void BackgroundLinePicked(Object &, scene::Key, bool /*isForTool*/) { }
    /// A point while no tool asked for one, or while the open tool shows whichever is tapped.
    virtual void SelectPoint(Object &, scene::Key) { }
    virtual bool ShowsTappedPoints() const { return false; }
    virtual void AlignmentPicked(Object &) { }
    virtual void ShowParcelTool(Object &) { }
    /// The end of a batch.
    virtual void CancelPick() { }
    /// Nothing that could be picked lies there.
    virtual void NothingPicked() { }
    /// Whether a tap on open ground opens the map toolbar at that place.
    virtual bool OffersMapToolbar() const { return false; }
    /// It is open, and follows every tap.
    virtual bool IsMapToolbarOpen() const { return false; }
    virtual void ShowMapToolbar(const PntXYZ &) { }
};
