#include "kit/scene/labels.h"

#include <QFontMetricsF>
#include <QPaintEngine>
#include <QPainterPath>

#include <cmath>

namespace scene {

static constexpr double rimWidth = 2;

QFont Labels::fontOf(const Look &look)
{
    QFont font(look.family);
    font.setPixelSize(std::max(1, look.pixels));
    font.setWeight(look.isBold ? QFont::Bold : QFont::Medium);
    return font;
}

/// Returns the start of the text on its base line.
static QPointF baseOf(const QPointF &at, double width, const QFontMetricsF &metrics, const Alignment &alignment)
{
    const double x = alignment.horizontal == Alignment::Start ? at.x()
        : alignment.horizontal == Alignment::End              ? at.x() - width
                                                              : at.x() - width / 2;
    const double y = alignment.vertical == Alignment::Bottom ? at.y() - metrics.descent()
        : alignment.vertical == Alignment::Top               ? at.y() + metrics.ascent()
                                                             : at.y() + (metrics.ascent() - metrics.descent()) / 2;
    return {x, y};
}

QRectF Labels::bounds(const QPointF &at, const QString &text, const Look &look)
{
    const QFontMetricsF metrics(fontOf(look));
    const double width = metrics.horizontalAdvance(text);
    const QPointF base = baseOf(at, width, metrics, look.alignment);
    return {base.x(), base.y() - metrics.ascent(), width, metrics.height()};
}

/// Returns the text with a rim around it. The rim is two pixels wide, times the resolution.
static QImage withRim(const QImage &writing, const Labels::Look &look, double resolution)
{
    const int w = writing.width(), h = writing.height();
    const int reach = int(std::lround(rimWidth * resolution));
    std::vector<uchar> ink(std::size_t(w) * h), spread(ink.size()), across(ink.size());
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            ink[std::size_t(y) * w + x] = uchar(qAlpha(reinterpret_cast<const QRgb *>(writing.constScanLine(y))[x]));
    for (int dy = -reach; dy <= reach; ++dy) {
        const int half = int(std::lround(std::sqrt(double(reach * reach - dy * dy))));
        for (int y = std::max(0, -dy); y < std::min(h, h - dy); ++y)
            for (int dx = -half; dx <= half; ++dx) {
                const uchar *from = ink.data() + std::size_t(y + dy) * w;
                uchar *to = spread.data() + std::size_t(y) * w;
                for (int x = std::max(0, -dx); x < std::min(w, w - dx); ++x)
                    to[x] = std::max(to[x], from[x + dx]);
            }
    }
    QImage image(w, h, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < h; ++y) {
        auto *row = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < w; ++x) {
            const int on = ink[std::size_t(y) * w + x],
                      alpha = std::max<int>(on, spread[std::size_t(y) * w + x] * 9 / 10);
            const auto channel = [&](int text, int rim) { return (text * on + rim * (alpha - on)) / 255; };
            row[x] = qRgba(channel(qRed(look.colour), qRed(look.rim)), channel(qGreen(look.colour), qGreen(look.rim)),
                channel(qBlue(look.colour), qBlue(look.rim)), alpha);
        }
    }
    return image;
}

void Labels::draw(QPainter &painter, const QPointF &at, const QString &text, const Look &look)
{
    if (painter.paintEngine()->type() != QPaintEngine::Raster) {
        const QFont font = fontOf(look);
        const QFontMetricsF metrics(font);
        QPainterPath path;
        path.addText(baseOf(at, metrics.horizontalAdvance(text), metrics, look.alignment), font, text);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.strokePath(
            path, QPen(QColor::fromRgba(look.rim), 2 * rimWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.fillPath(path, QColor::fromRgba(look.colour));
        return;
    }
    const double resolution = painter.device()->devicePixelRatioF();
    const Drawn key{
        text, look.family, quint64(look.colour) << 32 | look.rim, look.pixels, int(resolution * 1000), look.isBold};
    QImage *image = m_images.object(key);
    if (!image) {
        const QFont font = fontOf(look);
        const QFontMetricsF metrics(font);
        const double width = metrics.horizontalAdvance(text);
        QImage writing(int(std::ceil((width + 2 * rimWidth + 2) * resolution)),
            int(std::ceil((metrics.height() + 2 * rimWidth + 2) * resolution)), QImage::Format_ARGB32_Premultiplied);
        writing.setDevicePixelRatio(resolution);
        writing.fill(0);
        QPainter into(&writing);
        into.setFont(font);
        into.setPen(Qt::black);
        into.drawText(QPointF(rimWidth + 1, rimWidth + 1 + metrics.ascent()), text);
        into.end();
        image = new QImage(withRim(writing, look, resolution));
        image->setDevicePixelRatio(resolution);
        const int cost = 1 + int(image->sizeInBytes() / 1024);
        if (!m_images.insert(key, image, cost))
            return;
    }
    const double w = image->width() / resolution, h = image->height() / resolution;
    const double x = look.alignment.horizontal == Alignment::Start ? at.x() - rimWidth - 1
        : look.alignment.horizontal == Alignment::End              ? at.x() - w + rimWidth + 1
                                                                   : at.x() - w / 2;
    const double y = look.alignment.vertical == Alignment::Bottom ? at.y() - h + rimWidth + 1
        : look.alignment.vertical == Alignment::Top               ? at.y() - rimWidth - 1
                                                                  : at.y() - h / 2;
    painter.drawImage(
        QPointF(std::round(x * resolution) / resolution, std::round(y * resolution) / resolution), *image);
}

} // namespace scene
