#include "mapview/ui/ndccontrol.h"

#include "mapview/ui/mapwidget.h"
#include "uikit/ui/theme/theme.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

CNDCControl::CNDCControl(NDCModel &model, QWidget *parent)
    : QWidget(parent),
      m_model(model),
      m_segment(model.scene().segment(model.LibraryKey({"previews"})))
{
    setMinimumSize(96, 72);
    connect(&Theme::current(), &Theme::changed, this, qOverload<>(&QWidget::update));
}

CNDCControl::~CNDCControl() { m_model.scene().remove(m_segment); }

void CNDCControl::SetCamera(const scene::Camera &camera)
{
    m_camera = camera;
    update();
}

void CNDCControl::FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched)
{
    SetCamera(boxed(x1, x2, y1, y2, factor, isStretched));
}

void CNDCControl::PanCamera(double x, double y) { SetCamera(m_camera.moved(scene::Point{x, y, 0} - m_camera.target)); }

void CNDCControl::ZoomCamera(double factor) { SetCamera(m_camera.zoomed(factor)); }

void CNDCControl::paintEvent(QPaintEvent *)
{
    if (size().isEmpty())
        return;
    // Paints into an image first, because thousands of lines are drawn much faster there than in a window.
    const double ratio = devicePixelRatioF();
    const MapTheme theme = mapTheme();
    QImage picture((QSizeF(size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(ratio);
    picture.fill(theme.background);
    QPainter into(&picture);
    m_painter.paint(into, m_model.scene(), m_segment, scene::View(m_camera, size()), theme);
    into.end();

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath card;
    card.addRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), Theme::radius, Theme::radius);
    painter.setClipPath(card);
    painter.drawImage(QPointF(0, 0), picture);
    painter.setClipping(false);
    painter.strokePath(card, QPen(Theme::current().colour(Tone::Divider), 1));
}

void CNDCControl::mousePressEvent(QMouseEvent *event)
{
    m_isDragging = event->button() == Qt::LeftButton;
    m_pressedAt = event->position();
    m_pressCamera = m_camera;
}

void CNDCControl::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_isDragging)
        return;
    const scene::View atPress(m_pressCamera, size());
    SetCamera(m_pressCamera.moved(atPress.toWorld(m_pressedAt) - atPress.toWorld(event->position())));
}

void CNDCControl::mouseReleaseEvent(QMouseEvent *) { m_isDragging = false; }

void CNDCControl::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QPointF at = event->position();
    if (at.x() > 0 && at.y() > 0 && at.x() < width() - 1 && at.y() < height() - 1)
        emit mapRequested();
}
