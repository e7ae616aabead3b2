#pragma once

#include "mapview/ndcview.h"

#include <QLineF>
#include <QTimer>
#include <QTouchEvent>
#include <QWidget>

/// The map's colours and sizes from the program's theme.
MapTheme mapTheme();

/// Shows an NDCView and hands it the surveyor's fingers: one works the present tool, two move and zoom the map, the
/// wheel zooms about the pointer. While a large map follows the finger its last picture is moved along, and drawn in
/// full as soon as there is time. It also serves while only something over the drawing changes: the position, or a
/// progress bar.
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
    QImage m_picture; // the drawing without what lies over it
    scene::Camera m_pictureCamera;
    quint64 m_pictureNumber = 0; // of the drawing
    quint64 m_pictureRevision = 0;
    qint64 m_pictureMs = 0; // milliseconds
    QTimer m_settled;
    bool m_isMoving = false;
    bool m_hasKeys = false; // the focus came by a key, which the next one follows

    enum Fingers { None, Waiting, One, Two } m_fingers = None;
    QPointF m_firstTouch;
    QLineF m_pinch; // from one finger to the other
};
