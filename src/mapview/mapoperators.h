#pragma once

#include "mapview/ndcview.h"
#include "mapview/pickmode.h"

/// A touch of the map by a finger or stylus.
struct MapTouch {
    static constexpr double tapTolerance = 10; ///< pixels that a finger may move during a tap
    QPointF pixel;
    bool isShiftHeld = false;
    bool isControlHeld = false;
};

/// A tool that handles touches of the map. One is active at a time; see NDCView::SetOperator().
class NDCOperator {
public:
    /// What a tool has done with a touch.
    enum Result { NotUsed = 1, Cancelled = 2, Done = 3 };

    explicit NDCOperator(NDCView &view) : m_view(view) { }
    virtual ~NDCOperator() = default;
    virtual QString GetName() const = 0;
    virtual int OnLButtonDown(const MapTouch &touch);
    /// Receives the moves of the finger while it is down.
    virtual int OnLButtonDownAndMove(const MapTouch &touch);
    virtual int OnLButtonUp(const MapTouch &touch);
    /// Draws the tool's own graphics over the map.
    virtual void Paint(QPainter &) { }
    bool IsStarted() const { return m_isStarted; }

protected:
    /// Returns whether the finger is still where it came down, within the tolerance for a tap.
    bool isTap(const MapTouch &touch) const;
    /// Converts a pixel to window coordinates, which go from -1, -1 in the lower left to 1, 1 in the upper right
    /// corner.
    QPointF window(const QPointF &pixel) const;
    void paintRectangle(QPainter &painter, const QPointF &corner, const QPointF &opposite) const;

    NDCView &m_view;
    bool m_isStarted = false;
    QPointF m_start; // pixels
    QPointF m_current;
};

/// Moves the map so that the place under the finger stays there.
class NDCOpCameraPan : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Realtime 2D Camera Pan"; }
    int OnLButtonDown(const MapTouch &touch) override;
    int OnLButtonDownAndMove(const MapTouch &touch) override;

private:
    scene::Camera m_camera, m_aimed; // at the press
};

/// Zooms in while the finger moves up, and out while it moves down.
class NDCOpCameraZoom : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Realtime Zoom"; }
    int OnLButtonDown(const MapTouch &touch) override;
    int OnLButtonDownAndMove(const MapTouch &touch) override;

private:
    scene::Camera m_camera;
};

/// Turns the drawing as if it were in a ball that the finger rolls.
class NDCOpCameraOrbit : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Orbit Camera"; }
    int OnLButtonDown(const MapTouch &touch) override;
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;
    void Paint(QPainter &painter) override;

private:
    scene::Box m_box;
};

/// Zooms to the rectangle that the finger draws, if there is something in it.
class NDCOpCameraZoomBox : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Zoom Window"; }
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;
    void Paint(QPainter &painter) override;
};

/// Picks one object when a tap ends. A finger that moves drags the map and picks nothing.
class NDCOpSelectAperture : public NDCOperator {
public:
    NDCOpSelectAperture(NDCView &view, PickMode mode);
    QString GetName() const override { return "Select By Aperture"; }
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;

private:
    void pickAt(QPointF pixel);
    scene::Key cornerOfDrawing(const std::vector<scene::Hit> &hits, const QPointF &pixel) const;
    void reportObject(const NDCView::Picked &picked);
    void reportPoint(Object &point, scene::Key key);
    void reportGeometry(Object &geometry, scene::Key key);
    bool offerMapToolbar(const NDCView::Picked &picked, const QPointF &pixel);
    PickMode m_mode;
    NDCOpCameraPan m_drag;
};

/// Picks all points, lines or both in a rectangle that the finger draws, or at a tap.
class NDCOpSelectArea : public NDCOperator {
public:
    NDCOpSelectArea(NDCView &view, PickMode mode);
    QString GetName() const override { return "Select By Window"; }
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;
    void Paint(QPainter &painter) override;
    /// Returns the items that were selected while the shift key was held. They are only highlighted.
    const std::vector<scene::Key> &selection() const { return m_selection; }

private:
    void paintSelection(QPainter &painter);
    PickMode m_mode;
    std::vector<scene::Key> m_selection;
};
