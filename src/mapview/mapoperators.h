#pragma once

#include "mapview/ndcview.h"

/// A move of the finger or stylus on the map.
struct MapTouch {
    static constexpr double tapTolerance = 10; ///< pixels that a finger may move in a tap
    QPointF pixel;
    bool isShiftHeld = false;
    bool isControlHeld = false;
};

/// What the map does with the finger. One tool at a time; NDCView::SetOperator puts it in place.
class NDCOperator {
public:
    /// What became of a move.
    enum Result { NotUsed = 1, Cancelled = 2, Done = 3 };

    explicit NDCOperator(NDCView &view) : m_view(view) { }
    virtual ~NDCOperator() = default;
    virtual QString GetName() const = 0;
    virtual int OnLButtonDown(const MapTouch &touch);
    /// Moves with the finger down.
    virtual int OnLButtonDownAndMove(const MapTouch &touch);
    virtual int OnLButtonUp(const MapTouch &touch);
    /// What the tool shows over the map while it is at work.
    virtual void Paint(QPainter &) { }
    bool IsStarted() const { return m_isStarted; }

protected:
    /// The finger is still where it came down, as far as a finger can be.
    bool isTap(const MapTouch &touch) const;
    /// -1 to 1 from the lower left to the upper right corner.
    QPointF window(const QPointF &pixel) const;
    void paintRectangle(QPainter &painter, const QPointF &corner, const QPointF &opposite) const;

    NDCView &m_view;
    bool m_isStarted = false;
    QPointF m_start; // pixels
    QPointF m_current;
};

/// The place under the finger stays under it.
class NDCOpCameraPan : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Realtime 2D Camera Pan"; }
    int OnLButtonDown(const MapTouch &touch) override;
    int OnLButtonDownAndMove(const MapTouch &touch) override;

private:
    scene::Camera m_camera, m_aimed; // at the press
};

/// Up brings the middle of the map nearer, down takes it away.
class NDCOpCameraZoom : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Realtime Zoom"; }
    int OnLButtonDown(const MapTouch &touch) override;
    int OnLButtonDownAndMove(const MapTouch &touch) override;

private:
    scene::Camera m_camera;
};

/// Turns the drawing as if it lay in a ball below the finger.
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

/// Brings the drawn rectangle to the whole window, when there is something in it.
class NDCOpCameraZoomBox : public NDCOperator {
public:
    using NDCOperator::NDCOperator;
    QString GetName() const override { return "Zoom Window"; }
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;
    void Paint(QPainter &painter) override;
};

/// Picks one object when a tap ends; a finger that moves drags the map and picks nothing. Types: 0 and 5 nothing of the
/// project, 1 all, 2 points, 3 lines, 4 points and lines.
class NDCOpSelectAperture : public NDCOperator {
public:
    NDCOpSelectAperture(NDCView &view, int pickType);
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
    int m_pickType;
    NDCOpCameraPan m_drag;
};

/// Picks all points (6), lines (7) or both (8) in a drawn rectangle, or at a tap.
class NDCOpSelectArea : public NDCOperator {
public:
    NDCOpSelectArea(NDCView &view, int pickType);
    QString GetName() const override { return "Select By Window"; }
    int OnLButtonDownAndMove(const MapTouch &touch) override;
    int OnLButtonUp(const MapTouch &touch) override;
    void Paint(QPainter &painter) override;
    /// Highlighted so far, with shift held.
    const std::vector<scene::Key> &selection() const { return m_selection; }

private:
    void paintSelection(QPainter &painter);
    int m_pickType;
    std::vector<scene::Key> m_selection;
};
