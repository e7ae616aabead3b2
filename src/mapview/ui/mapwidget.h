#pragma once

#include "mapview/ndcview.h"

#include <QLineF>
#include <QTimer>
#include <QTouchEvent>
#include <QWidget>

/// Returns the map's colours and sizes from the program's theme.
MapTheme mapTheme();

/// Shows an NDCView and passes on the surveyor's touches: one finger works with the present tool, two move and zoom the
/// map, and the wheel zooms about the pointer. If the map takes long to draw, its last picture follows the finger and
/// is replaced by a complete one as soon as there is time. The picture is also reused while only something over the
/// drawing changes, such as the position or a progress bar.
class MapWidget : public QWidget {
    Q_OBJECT
public:
    explicit MapWidget(NDCView &map, QWidget *parent = nullptr);

    NDCView &map() { return m_map; }

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override;
    void showEvent(QShowEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;

private:
    void touch(QTouchEvent &event);
    void pinch(const QTouchEvent &event);
    void press(const QPointF &at, Qt::KeyboardModifiers keys);
    void move(const QPointF &at, Qt::KeyboardModifiers keys);
    void release(const QPointF &at, Qt::KeyboardModifiers keys);
    void drawPicture();
    bool isPictureCurrent() const;
    bool canReusePicture() const;
    void shiftPicture();
    void followed();

    NDCView &m_map;
    QSize m_screen;
    QImage m_picture; // the drawing without the overlay
    scene::Camera m_pictureCamera;
    quint64 m_pictureNumber = 0; // its NDCView::drawingVersion()
    quint64 m_pictureRevision = 0;
    qint64 m_pictureMs = 0; // milliseconds
    QTimer m_settled;
    bool m_isMoving = false;
    bool m_hasKeys = false; // the focus came by a key, so a frame must show it

    enum Fingers { None, Waiting, One, Two } m_fingers = None;
    QPointF m_firstTouch;
    QLineF m_pinch; // from one finger to the other
};
