#include "kit/scene/picturelevels.h"

#include <QLineF>

namespace scene {

namespace {

constexpr int smallestSide = 256;
constexpr int bandRows = 64; // rows that are converted at a time, so that no second copy of the whole picture is needed

QRgb meanOf(QRgb a, QRgb b, QRgb c, QRgb d)
{
    // Computes two of the four channels at once.
    constexpr quint32 mask = 0x00FF00FF, half = 0x00020002;
    const auto mean = [&](int shift) {
        const quint32 sum = (a >> shift & mask) + (b >> shift & mask) + (c >> shift & mask) + (d >> shift & mask);
        return ((sum + half) >> 2 & mask) << shift;
    };
    return mean(0) | mean(8);
}

QImage halved(const QImage &picture)
{
    const auto format = picture.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    QImage half((picture.width() + 1) / 2, (picture.height() + 1) / 2, format);
    for (int top = 0; top < picture.height() && !half.isNull(); top += bandRows) {
        const int rows = std::min(bandRows, picture.height() - top);
        const QImage band = picture.copy(0, top, picture.width(), rows).convertToFormat(format);
        const int lastColumn = band.width() - 1, columns = half.width();
        for (int row = 0; row < rows; row += 2) {
            const auto upper = reinterpret_cast<const QRgb *>(band.constScanLine(row));
            const auto lower = reinterpret_cast<const QRgb *>(band.constScanLine(std::min(row + 1, rows - 1)));
            const auto into = reinterpret_cast<QRgb *>(half.scanLine((top + row) / 2));
            for (int column = 0; column < columns; ++column) {
                const int left = 2 * column, right = std::min(left + 1, lastColumn);
                into[column] = meanOf(upper[left], upper[right], lower[left], lower[right]);
            }
        }
    }
    return half;
}

} // namespace

std::vector<QImage> mipmapsOf(const QImage &picture)
{
    std::vector<QImage> levels;
    for (QImage last = picture; std::max(last.width(), last.height()) > smallestSide; levels.push_back(last))
        last = halved(last);
    return levels;
}

QImage levelFor(const QPolygonF &corners, const QImage &picture, const std::vector<QImage> &coarser)
{
    const auto side = [&](int from, int to) { return QLineF(corners[from], corners[to]).length(); };
    const double width = std::max(side(0, 1), side(3, 2)), height = std::max(side(0, 3), side(1, 2));
    for (auto level = coarser.rbegin(); level != coarser.rend(); ++level)
        if (level->width() >= width && level->height() >= height)
            return *level;
    return picture;
}

} // namespace scene
