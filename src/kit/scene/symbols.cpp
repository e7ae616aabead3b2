#include "kit/scene/symbols.h"

#include <QPainterPath>

#include <cmath>

namespace scene {

static QPainterPath outlineOf(MarkerSymbol::Outline outline, double r)
{
    QPainterPath path;
    const auto polygon = [&](std::initializer_list<QPointF> corners) {
        path.addPolygon(QPolygonF(QList<QPointF>(corners)));
        path.closeSubpath();
    };
    switch (outline) {
    case MarkerSymbol::Circle:
        path.addEllipse(QPointF(0, 0), r, r);
        break;
    case MarkerSymbol::Square:
        path.addRect(-r * 0.88, -r * 0.88, r * 1.76, r * 1.76);
        break;
    case MarkerSymbol::Diamond:
        polygon({{0, -r}, {r, 0}, {0, r}, {-r, 0}});
        break;
    case MarkerSymbol::Up:
        polygon({{0, -r}, {r, r * 0.75}, {-r, r * 0.75}});
        break;
    case MarkerSymbol::Down:
        polygon({{0, r}, {r, -r * 0.75}, {-r, -r * 0.75}});
        break;
    case MarkerSymbol::Left:
        polygon({{-r, 0}, {r * 0.75, -r}, {r * 0.75, r}});
        break;
    case MarkerSymbol::Right:
        polygon({{r, 0}, {-r * 0.75, -r}, {-r * 0.75, r}});
        break;
    case MarkerSymbol::None:
        break;
    }
    return path;
}

void Symbols::draw(QPainter &painter, const QPointF &at, const Look &look)
{
    painter.save();
    painter.translate(at);
    painter.setRenderHint(QPainter::Antialiasing);
    const double r = look.pixels / 2.0;
    const QColor colour = QColor::fromRgba(look.colour), ring = QColor::fromRgba(look.ring);
    const double stroke = std::clamp(r / 3.5, 1.5, 3.0);
    const MarkerSymbol::Inside inside = look.symbol.inside;

    // Draws lines first wider in the colour of the ring, then in their own colour.
    const auto lines = [&](const QPainterPath &path) {
        painter.setBrush(Qt::NoBrush);
        painter.strokePath(path, QPen(ring, stroke + 2.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.strokePath(path, QPen(colour, stroke, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    };
    const auto cross = [](double size, bool upright, bool slanted) {
        QPainterPath path;
        const double s = size * 0.71;
        if (upright) {
            path.moveTo(-size, 0), path.lineTo(size, 0);
            path.moveTo(0, -size), path.lineTo(0, size);
        }
        if (slanted) {
            path.moveTo(-s, -s), path.lineTo(s, s);
            path.moveTo(-s, s), path.lineTo(s, -s);
        }
        return path;
    };
    const auto dot = [&](double radius) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(ring);
        painter.drawEllipse(QPointF(0, 0), radius + 1.5, radius + 1.5);
        painter.setBrush(colour);
        painter.drawEllipse(QPointF(0, 0), radius, radius);
    };

    const bool hasOutline = look.symbol.outline != MarkerSymbol::None;
    const QPainterPath outline = outlineOf(look.symbol.outline, r);
    if (hasOutline && inside == MarkerSymbol::Filled) {
        painter.strokePath(outline, QPen(ring, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.fillPath(outline, colour);
    } else if (hasOutline) {
        painter.fillPath(outline, ring);
        lines(outline);
    }
    const double inner = hasOutline ? r * 0.5 : r;
    switch (inside) {
    case MarkerSymbol::Dot:
        dot(hasOutline ? std::max(1.2, r * 0.3) : r * 0.85);
        break;
    case MarkerSymbol::Plus:
        lines(cross(inner, true, false));
        break;
    case MarkerSymbol::Cross:
        lines(cross(inner, false, true));
        break;
    case MarkerSymbol::Star:
        lines(cross(inner, true, true));
        break;
    case MarkerSymbol::Ring: {
        QPainterPath ringPath;
        ringPath.addEllipse(QPointF(0, 0), inner, inner);
        painter.strokePath(ringPath, QPen(colour, stroke * 0.8));
        break;
    }
    case MarkerSymbol::Filled:
        if (!hasOutline)
            dot(r);
        break;
    case MarkerSymbol::Empty:
        break;
    }
    painter.restore();
}

const QImage &Symbols::image(const Look &look, double resolution)
{
    const QString key = QString::asprintf(
        "%d %d %d %x %x %g", look.symbol.outline, look.symbol.inside, look.pixels, look.colour, look.ring, resolution);
    QImage &image = m_images[key];
    if (image.isNull()) {
        const int side = int(std::ceil((look.pixels + 6) * resolution)) | 1; // odd: the middle is a pixel
        image = QImage(side, side, QImage::Format_ARGB32_Premultiplied);
        image.fill(0);
        QPainter painter(&image);
        painter.translate(side / 2.0, side / 2.0);
        painter.scale(resolution, resolution);
        draw(painter, {0, 0}, look);
        painter.end();
        image.setDevicePixelRatio(resolution);
    }
    return image;
}

} // namespace scene
