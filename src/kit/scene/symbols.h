#pragma once
#include "kit/scene/attributes.h"

#include <QHash>
#include <QImage>
#include <QPainter>

namespace scene {

/// Point symbols, drawn once for each look and then copied.
class Symbols {
public:
    struct Look {
        MarkerSymbol symbol;
        int pixels = 8;
        QRgb colour = 0;
        QRgb ring = 0; // keeps it apart from lines below
        bool operator==(const Look &) const = default;
    };
    /// Its middle is the middle of the image.
    const QImage &image(const Look &look, double resolution);
    static void draw(QPainter &painter, const QPointF &at, const Look &look);

private:
    QHash<QString, QImage> m_images;
};

} // namespace scene
