#include "uikit/ui/theme/screenbuffer.h"

CBitmapDC::CBitmapDC(int width, int height, const QColor &colour) : m_bitmap(width, height)
{
    m_bitmap.fill(colour);
    m_painter = std::make_unique<QPainter>(&m_bitmap);
}

QPixmap CBitmapDC::Close()
{
    m_painter.reset();
    return std::exchange(m_bitmap, {});
}

void CSTScreenBuffer::Create(int width, int height)
{
    m_width = width;
    m_image = QImage((width + 3) / 4 * 4, height, QImage::Format_RGB888);
    m_image.fill(Qt::black);
}

void CSTScreenBuffer::Create(const QImage &picture, double scale)
{
    const QSize size(int(picture.width() * scale), int(picture.height() * scale));
    Create(size.width(), size.height());
    if (m_image.isNull())
        return;
    QPainter painter(&m_image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, scale != 1.0);
    painter.drawImage(QRect(QPoint(0, 0), size), picture);
}

void CSTScreenBuffer::Create(QWidget &widget, const QRect &part)
{
    const QImage picture = widget.grab(part).toImage();
    Create(part.width(), part.height());
    QPainter(&m_image).drawImage(QRect(QPoint(0, 0), part.size()), picture);
}

bool CSTScreenBuffer::LoadBmp(const QString &path)
{
    const QImage picture(path);
    if (picture.isNull())
        return false;
    Create(picture);
    return true;
}

void CSTScreenBuffer::replaceColour(const QColor &from, const QColor &to)
{
    for (int y = 0; y < height(); ++y) {
        uchar *pixel = row(y);
        for (int x = 0; x < m_width; ++x, pixel += 3)
            if (pixel[0] == from.red() && pixel[1] == from.green() && pixel[2] == from.blue()) {
                pixel[0] = uchar(to.red());
                pixel[1] = uchar(to.green());
                pixel[2] = uchar(to.blue());
            }
    }
}

void CTransparentLabel::SetTextColor(const QColor &colour)
{
    QPalette colours = palette();
    colours.setColor(QPalette::WindowText, colour);
    setPalette(colours);
}
