#pragma once

#include "drawing/ndcmodel.h"
#include "kit/scene/scenepainter.h"

#include <QWidget>

/// A small live drawing in a dialog, such as a cross section. Fill SegmentKey(), then FitBox and Redraw.
class CNDCControl : public QWidget {
    Q_OBJECT
public:
    explicit CNDCControl(NDCModel &model, QWidget *parent = nullptr);
    /// Takes its drawing with it.
    ~CNDCControl() override;

    /// Where its drawing goes. It may include segments of the map.
    scene::Key SegmentKey() const { return m_segment; }
    scene::Scene &scene() { return m_model.scene(); }
    void Redraw() { update(); }
    void FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched = false);
    /// Brings a place to the middle.
    void PanCamera(double x, double y);
    /// Above 1 brings nearer.
    void ZoomCamera(double factor);
    void SetCamera(const scene::Camera &camera);
    const scene::Camera &GetCamera() const { return m_camera; }

    QSize sizeHint() const override { return {320, 240}; }

signals:
    /// A double tap: the surveyor wants to see it on the whole screen.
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
