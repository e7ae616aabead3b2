#pragma once

#include <QImage>
#include <QLabel>
#include <QPainter>
#include <memory>

/// Draws into a new picture.
class CBitmapDC {
public:
    CBitmapDC(int width, int height, const QColor &colour);

    /// For drawing until Close.
    QPainter &painter() { return *m_painter; }
    /// Ends the drawing and hands over the picture, once; a null picture afterwards.
    QPixmap Close();

private:
    QPixmap m_bitmap;
    std::unique_ptr<QPainter> m_painter;
};

/// A picture with direct access to its pixels, three bytes each.
class CSTScreenBuffer {
public:
    void Create(int width, int height);
    /// Each side is the picture's times the scale, cut to whole pixels.
    void Create(const QImage &picture, double scale = 1.0);
    /// A copy of a part of what a widget shows.
    void Create(QWidget &widget, const QRect &part);
    /// False when the file holds no picture.
    bool LoadBmp(const QString &path);
    void replaceColour(const QColor &from, const QColor &to);

    int width() const { return m_width; }
    int height() const { return m_image.height(); }
    /// Pixels from one row to the next: the width rounded up to a multiple of 4.
    int rowWidth() const { return m_image.width(); }
    uchar *row(int y) { return m_image.scanLine(y); }
    QImage image() const { return m_image.copy(0, 0, m_width, m_image.height()); }

private:
    QImage m_image;
    int m_width = 0;
};

/// A text over whatever lies below it, for instance the map.
class CTransparentLabel : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
    void SetTextColor(const QColor &colour);
};
