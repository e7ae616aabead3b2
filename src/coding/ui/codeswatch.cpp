#include "coding/ui/codeswatch.h"

#include "coding/automap.h"
#include "drawing/ndcmodel.h"
#include "kit/scene/scenetheme.h"
#include "kit/scene/symbols.h"
#include "uikit/ui/theme/theme.h"

#include <QGuiApplication>

namespace {

QPixmap blank(int size)
{
    const qreal ratio = qGuiApp->devicePixelRatio();
    QPixmap picture(QSize(size, size) * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    return picture;
}

} // namespace

QPixmap symbolPicture(const AutomapCollectionQM &list, int symbol, int colour, int size)
{
    const scene::SceneTheme theme{
        .foreground = Theme::current().colour(Tone::Text), .background = Theme::current().colour(Tone::Surface)};
    const QRgb ink = scene::resolved(list.visible(std::clamp(colour, 0, 255)), theme, list.model().scene().palette());
    QPixmap picture = blank(size);
    QPainter painter(&picture);
    scene::Symbols::draw(painter, {size / 2.0, size / 2.0},
        {.symbol = scene::markerSymbol(QString::fromLatin1(AutomapObjectQM::symbolText(symbol))),
            .pixels = size * 3 / 4,
            .colour = scene::legible(ink, theme),
            .ring = theme.background.rgb()});
    return picture;
}

QPixmap colourPicture(const AutomapCollectionQM &list, int colour, int size)
{
    const QColor fill = list.model().scene().palette()[std::size_t(colour >= 0 && colour <= 254 ? colour : 0)];
    const QColor ivory(255, 255, 240);
    QPixmap picture = blank(size);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Theme::current().colour(Tone::Line), 2));
    painter.setBrush(fill == Qt::white ? ivory : fill);
    painter.drawRoundedRect(QRect(1, 1, size - 2, size - 2), 4, 4);
    return picture;
}
