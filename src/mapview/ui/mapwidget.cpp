#include "mapview/ui/mapwidget.h"

#include "mapview/mapoperators.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/theme/theme.h"

#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPainter>
#include <QTouchEvent>
#include <QWheelEvent>

#include <cmath>

// The duration of a frame on the display. If a drawing takes longer, its last picture follows the finger.
static constexpr qint64 frameMs = 16;

MapTheme mapTheme()
{
    const Theme &theme = Theme::current();
    MapTheme map;
    map.foreground = theme.colour(Tone::Text);
    map.background = theme.colour(Tone::Surface);
    map.accent = theme.colour(Tone::Accent);
    map.soft = theme.colour(Tone::Line);
    map.fontFamily = theme.font(16).family();
    map.isDark = theme.isDark();
    map.scale = theme.textSize(16) / 16.0;
    return map;
}

MapWidget::MapWidget(NDCView &map, QWidget *parent) : QWidget(parent), m_map(map)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_AcceptTouchEvents);
    setFocusPolicy(Qt::StrongFocus); // a tap on the map ends the entry in a bar's field
    setMinimumSize(64, 64);
    m_map.SetTheme(mapTheme());
    connect(&Theme::current(), &Theme::changed, this, [this] {
        m_map.SetTheme(mapTheme());
        m_picture = {};
        update();
    });
    connect(&m_map, &NDCView::redrawNeeded, this, qOverload<>(&QWidget::update));
    m_settled.setSingleShot(true);
    connect(&m_settled, &QTimer::timeout, this, [this] {
        m_isMoving = false;
        update();
    });
}

// --- drawing

/// When the screen is rotated, the middle of the map stays in the middle. When a bar beside the map appears or
/// disappears, the visible drawing stays where it is on the screen.
void MapWidget::resizeEvent(QResizeEvent *event)
{
    const QSizeF before = event->oldSize();
    const bool isTurned = std::exchange(m_screen, window()->size()) != window()->size();
    if (isVisible() && !before.isEmpty() && !isTurned) {
        const scene::Point edge = m_map.view().toWorld({0, before.height() / 2});
        scene::Camera camera = m_map.GetCamera();
        camera.width *= width() / before.width();
        m_map.SetCamera(camera.moved(edge - scene::View(camera, size()).toWorld({0, height() / 2.0})));
    }
    m_map.SetWindowSize(size());
    m_picture = {};
}

/// Discards the picture, because the pages that covered the map may have changed its look.
void MapWidget::showEvent(QShowEvent *) { m_picture = {}; }

void MapWidget::drawPicture()
{
    QElapsedTimer timer;
    timer.start();
    const double ratio = devicePixelRatioF();
    if (m_picture.size() != size() * ratio) {
        m_picture = QImage((QSizeF(size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
        m_picture.setDevicePixelRatio(ratio);
    }
    m_picture.fill(Qt::transparent);
    QPainter painter(&m_picture);
    m_map.PaintDrawing(painter);
    m_pictureCamera = m_map.GetCamera();
    m_pictureNumber = m_map.drawingVersion();
    m_pictureRevision = m_map.sceneRevision();
    m_pictureMs = timer.elapsed();
}

bool MapWidget::isPictureCurrent() const
{
    return !m_picture.isNull() && m_pictureNumber == m_map.drawingVersion() && m_pictureCamera == m_map.GetCamera();
}

/// Returns whether the last picture can be used again: it took long to draw, and since then the map is being moved and
/// only its camera has changed.
bool MapWidget::canReusePicture() const
{
    const scene::Camera &now = m_map.GetCamera();
    const double grown = m_pictureCamera.width / now.width;
    if (!(grown > 0.5 && grown < 2)) // too coarse, or too much is missing around it
        return false;
    return m_isMoving && !m_picture.isNull() && m_pictureMs > frameMs && m_pictureRevision == m_map.sceneRevision()
        && now.projection == scene::Projection::Orthographic && m_pictureCamera.projection == now.projection
        && m_pictureCamera.up == now.up && scene::length(m_pictureCamera.direction() - now.direction()) < 1e-9;
}

/// Shifts the picture by whole pixels and draws only the strips that have become visible.
void MapWidget::shiftPicture()
{
    const double ratio = devicePixelRatioF();
    const scene::View before(m_pictureCamera, size()), now(m_map.GetCamera(), size());
    const QPointF exact = now.toPixel(before.toWorld({0, 0})) * ratio;
    const QPoint shift = exact.toPoint();
    if (shift.isNull())
        return;
    m_pictureNumber = 0; // drawn in full once the finger rests
    const QImage old = m_picture.copy();
    m_pictureCamera = m_pictureCamera.moved(before.toWorld({0, 0}) - before.toWorld(QPointF(shift) / ratio));
    QPainter painter(&m_picture);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(QPointF(shift) / ratio, old);
    const QRectF kept(QPointF(shift) / ratio, QSizeF(size()));
    const double w = width(), h = height();
    const QRectF bands[]
        = {{0, 0, std::min(kept.left(), w), h}, {std::max(kept.right(), 0.0), 0, w - std::max(kept.right(), 0.0), h},
            {0, 0, w, std::min(kept.top(), h)}, {0, std::max(kept.bottom(), 0.0), w, h - std::max(kept.bottom(), 0.0)}};
    for (const QRectF &band : bands)
        painter.fillRect(band, Qt::transparent);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    for (const QRectF &band : bands)
        if (band.width() > 0 && band.height() > 0)
            m_map.PaintDrawing(painter, band, &m_pictureCamera);
}

void MapWidget::paintEvent(QPaintEvent *)
{
    if (size().isEmpty())
        return;
    QPainter painter(this);
    m_map.PaintGround(painter);
    if (isPictureCurrent()) {
        painter.drawImage(QPointF(0, 0), m_picture);
    } else if (!canReusePicture()) {
        drawPicture();
        painter.drawImage(QPointF(0, 0), m_picture);
    } else if (const double grown = m_pictureCamera.width / m_map.GetCamera().width; std::abs(grown - 1) < 1e-9) {
        shiftPicture();
        painter.drawImage(QPointF(0, 0), m_picture);
    } else {
        const scene::View before(m_pictureCamera, size()), now(m_map.GetCamera(), size());
        painter.drawImage(QRectF(now.toPixel(before.toWorld({0, 0})), QSizeF(size()) * grown), m_picture);
    }
    m_map.PaintOverlay(painter);
    if (hasFocus() && m_hasKeys) {
        painter.setPen(QPen(Theme::current().colour(Tone::Text), 3));
        painter.drawRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5));
    }
}

void MapWidget::focusInEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        m_hasKeys = event->reason() != Qt::MouseFocusReason;
    QWidget::focusInEvent(event);
}

void MapWidget::followed()
{
    m_isMoving = true;
    m_settled.start(120);
}

// --- fingers

static MapTouch touchOf(const QPointF &at, Qt::KeyboardModifiers keys)
{
    return {at, keys.testFlag(Qt::ShiftModifier), keys.testFlag(Qt::ControlModifier)};
}

void MapWidget::press(const QPointF &at, Qt::KeyboardModifiers keys)
{
    if (const auto tool = m_map.GetOperator())
        tool->OnLButtonDown(touchOf(at, keys));
}

void MapWidget::move(const QPointF &at, Qt::KeyboardModifiers keys)
{
    if (const auto tool = m_map.GetOperator()) {
        followed();
        tool->OnLButtonDownAndMove(touchOf(at, keys));
    }
}

void MapWidget::release(const QPointF &at, Qt::KeyboardModifiers keys)
{
    if (const auto tool = m_map.GetOperator())
        tool->OnLButtonUp(touchOf(at, keys));
}

void MapWidget::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        press(event->position(), event->modifiers());
    else if (event->button() == Qt::MiddleButton)
        m_map.PanCamera(0, 1);
}

void MapWidget::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() & Qt::LeftButton)
        move(event->position(), event->modifiers());
}

void MapWidget::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        release(event->position(), event->modifiers());
}

void MapWidget::wheelEvent(QWheelEvent *event)
{
    followed();
    m_map.ZoomAbout(event->position(), std::pow(1.25, event->angleDelta().y() / 120.0));
    event->accept();
}

bool MapWidget::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TouchCancel:
        touch(*static_cast<QTouchEvent *>(event));
        event->accept();
        return true;
    default:
        return QWidget::event(event);
    }
}

// The first finger counts only when it moves or leaves the screen, because a second finger may follow, and then nothing
// must be picked.
void MapWidget::touch(QTouchEvent &event)
{
    const Qt::KeyboardModifiers keys = event.modifiers();
    const QPointF at = event.points().isEmpty() ? m_firstTouch : event.points().first().position();
    if (event.type() == QEvent::TouchCancel) {
        if (m_fingers == One)
            release(at, keys);
        m_fingers = None;
        return;
    }
    if (event.points().size() >= 2) {
        if (m_fingers == One)
            release(at, keys);
        m_fingers = Two;
        pinch(event);
    } else if (event.type() == QEvent::TouchBegin) {
        m_fingers = tapguard::isGuarding() ? None : Waiting;
        m_firstTouch = at;
    } else if (m_fingers == Waiting && QLineF(m_firstTouch, at).length() > MapTouch::tapTolerance) {
        m_fingers = One;
        press(m_firstTouch, keys);
    }
    if (m_fingers == One && event.type() == QEvent::TouchUpdate)
        move(at, keys);
    if (event.type() != QEvent::TouchEnd)
        return;
    const Fingers were = std::exchange(m_fingers, None);
    if (were == Waiting)
        press(m_firstTouch, keys);
    if (were == Waiting || were == One)
        release(at, keys);
}

void MapWidget::pinch(const QTouchEvent &event)
{
    const QEventPoint &a = event.points()[0], &b = event.points()[1];
    const bool isNew = a.state() == QEventPoint::Pressed || b.state() == QEventPoint::Pressed;
    const QLineF now(a.position(), b.position()), before = isNew ? now : m_pinch;
    m_pinch = now;
    if (isNew || before.length() < 1 || now.length() < 1)
        return;
    followed();
    // The place between the fingers stays between them.
    const scene::View view = m_map.view();
    m_map.SetCamera(m_map.GetCamera().moved(view.toWorld(before.center()) - view.toWorld(now.center())));
    m_map.ZoomAbout(now.center(), now.length() / before.length());
}
