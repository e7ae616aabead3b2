#pragma once
#include "kit/scene/attributes.h"

#include <QCache>
#include <QFont>
#include <QImage>
#include <QPainter>

namespace scene {

/// Draws texts with a rim that keeps them readable on any background. Each text is rendered once and then copied.
class Labels {
public:
    struct Look {
        QString family = "Roboto";
        int pixels = 16;
        bool isBold = false;
        QRgb colour = 0;
        QRgb rim = 0;
        Alignment alignment = {};
    };
    void draw(QPainter &painter, const QPointF &at, const QString &text, const Look &look);
    static QFont fontOf(const Look &look);
    /// Returns the area of the text in the window.
    static QRectF bounds(const QPointF &at, const QString &text, const Look &look);

private:
    struct Drawn {
        QString text, family;
        quint64 colours;
        int pixels, thousandths;
        bool isBold;
        bool operator==(const Drawn &) const = default;
        friend size_t qHash(const Drawn &d, size_t seed) { return qHashMulti(seed, d.text, d.colours, d.pixels); }
    };
    QCache<Drawn, QImage> m_images{32 * 1024}; // in kilobytes
};

} // namespace scene
