#pragma once
#include "kit/scene/attributes.h"

#include <QHash>
#include <QImage>
#include <QPainter>

namespace scene {

/// Draws the symbols of points. Each look is rendered once and then copied.
class Symbols {
public:
    struct Look {
        MarkerSymbol symbol;
        int pixels = 8;
        QRgb colour = 0;
        QRgb ring = 0; // a rim that separates the symbol from lines below it
        bool operator==(const Look &) const = default;
    };
    /// Returns the image of a symbol, whose middle is that of the image.
    const QImage &image(const Look &look, double resolution);
    static void draw(QPainter &painter, const QPointF &at, const Look &look);

private:
    QHash<QString, QImage> m_images;
};

} // namespace scene
