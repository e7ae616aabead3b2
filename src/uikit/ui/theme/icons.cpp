#include "uikit/ui/theme/icons.h"

#include <QFile>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {

QString pathOf(const QString &name)
{
    for (const char *folder : {"survey", "common"}) {
        const QString path = QStringLiteral(":/icons/%1/%2.svg").arg(QLatin1String(folder), name);
        if (QFile::exists(path))
            return path;
    }
    return {};
}

QByteArray drawing(const QString &path, const QColor &colour)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QByteArray svg = file.readAll();
    // The common icons are drawn for indoor screens: a thin outline makes their lines strong enough for sunlight.
    if (path.contains(QLatin1String("/common/"))) {
        svg.replace("viewBox=\"0 0 16 16\"", "viewBox=\"-0.2 -0.2 16.4 16.4\"");
        svg.replace("<svg ", "<svg stroke=\"currentColor\" stroke-width=\"0.35\" stroke-linejoin=\"round\" ");
    }
    return svg.replace("currentColor", colour.name().toLatin1());
}

} // namespace

QPixmap icons::pixmap(const QString &name, int size, const QColor &colour, qreal pixelRatio)
{
    const QString key = QStringLiteral("icon %1 %2 %3 %4").arg(name, colour.name()).arg(size).arg(pixelRatio);
    QPixmap image;
    if (name.isEmpty() || size <= 0 || QPixmapCache::find(key, &image))
        return image;
    const QString path = pathOf(name);
    if (path.isEmpty()) {
        qWarning("There is no icon \"%s\"", qPrintable(name));
        return image;
    }

    image = QPixmap(QSize(size, size) * pixelRatio);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    QSvgRenderer(drawing(path, colour)).render(&painter);
    painter.end();
    image.setDevicePixelRatio(pixelRatio);
    QPixmapCache::insert(key, image);
    return image;
}
