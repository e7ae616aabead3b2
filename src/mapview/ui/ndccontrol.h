#pragma once

#include "drawing/ndcmodel.h"
#include "kit/scene/scenepainter.h"

#include <QWidget>

/// A small view of a drawing in a dialog, such as a cross section. Draw into SegmentKey(), then call FitBox() and
/// Redraw().
class CNDCControl : public QWidget {
    Q_OBJECT
public:
    explicit CNDCControl(NDCModel &model, QWidget *parent = nullptr);
    /// Deletes its drawing.
    ~CNDCControl() override;

    /// Returns the segment to draw into. It may include segments of the map.
    scene::Key SegmentKey() const { return m_segment; }
    scene::Scene &scene() { return m_model.scene(); }
    void Redraw() { update(); }
    void FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched = false);
    /// Moves this place to the middle of the view.
    void PanCamera(double x, double y);
    /// A factor above 1 zooms in.
    void ZoomCamera(double factor);
    void SetCamera(const scene::Camera &camera);
    const scene::Camera &GetCamera() const { return m_camera; }

    QSize sizeHint() const override { return {320, 240}; }

signals:
    /// A double tap: the surveyor wants to see the drawing on the whole screen.
    void mapRequested();

protected:
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    NDCModel &m_model;
    scene::Key m_segment;
    scene::Camera m_camera;
    scene::Camera m_pressCamera;
    QPointF m_pressedAt;
    bool m_isDragging = false;
    scene::ScenePainter m_painter;
};
