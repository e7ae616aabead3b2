#pragma once

#include <QImage>
#include <QLabel>
#include <QPainter>
#include <memory>

/// Draws into a new pixmap.
class CBitmapDC {
public:
    CBitmapDC(int width, int height, const QColor &colour);

    /// Returns the painter, which is valid until Close().
    QPainter &painter() { return *m_painter; }
    /// Ends the drawing and returns the pixmap. A second call returns a null pixmap.
    QPixmap Close();

private:
    QPixmap m_bitmap;
    std::unique_ptr<QPainter> m_painter;
};

/// An image with direct access to its pixels, three bytes each: red, green, blue.
class CSTScreenBuffer {
public:
    void Create(int width, int height);
    /// Copies `picture`, scaled by `scale`. Width and height are rounded down to whole pixels.
    void Create(const QImage &picture, double scale = 1.0);
    /// Copies a part of what a widget shows.
    void Create(QWidget &widget, const QRect &part);
    /// Returns false if the file contains no image.
    bool LoadBmp(const QString &path);
    void replaceColour(const QColor &from, const QColor &to);

    int width() const { return m_width; }
    int height() const { return m_image.height(); }
    /// Returns the number of pixels from one row to the next: the width, rounded up to a multiple of 4.
    int rowWidth() const { return m_image.width(); }
    uchar *row(int y) { return m_image.scanLine(y); }
    QImage image() const { return m_image.copy(0, 0, m_width, m_image.height()); }

private:
    QImage m_image;
    int m_width = 0;
};

/// A label over other contents, such as the map.
class CTransparentLabel : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
    void SetTextColor(const QColor &colour);
};
