#include "foundation/files/wholefile.h"
#include "mapview/ndcview.h"

#include <QBuffer>
#include <QPageLayout>
#include <QPdfWriter>
#include <QSvgGenerator>

using namespace scene;

// Exports lines and texts, not pixels, so that the map can be printed at any size.

std::optional<Failure> NDCView::ExportDrawing(ExportPart part, const QString &path)
{
    const QSizeF page(1123, 794); // A4 landscape at 96 dots per inch
    const Camera camera = m_camera;
    // The window may show more than the camera asks for, depending on its shape.
    if (camera.projection != Projection::Stretched && !m_size.isEmpty()) {
        const double scale = view().pixelsPerUnit();
        m_camera.width = m_size.width() / scale;
        m_camera.height = m_size.height() / scale;
    }
    const QSizeF size = std::exchange(m_size, page);
    const MapTheme theme = std::exchange(m_theme, MapTheme()); // paper is white
    const auto position = m_position;
    const QString hint = std::exchange(m_hint, {}); // a hint on what to tap now is no title for paper
    if (part != ExportPart::MapAsShown) {
        m_camera = fitted(m_camera,
            m_model.scene().extents(part == ExportPart::Project ? m_model.ModelKey() : m_model.SceneKey(), true),
            aspect());
        m_position.reset();
    }

    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    const auto paint = [&](QPaintDevice &device) {
        QPainter painter(&device);
        if (part == ExportPart::Project)
            m_painter.paint(painter, m_model.scene(), m_model.ModelKey(), view(), m_theme);
        else
            Paint(painter);
    };
    if (path.endsWith(".svg", Qt::CaseInsensitive)) {
        QSvgGenerator svg;
        svg.setOutputDevice(&buffer);
        svg.setResolution(96);
        svg.setSize(page.toSize());
        svg.setViewBox(QRectF(QPointF(0, 0), page));
        paint(svg);
    } else {
        QPdfWriter pdf(&buffer);
        pdf.setPageLayout(QPageLayout(QPageSize(QPageSize::A4), QPageLayout::Landscape, QMarginsF()));
        pdf.setResolution(96);
        paint(pdf);
    }
    buffer.close();
    m_paintedBy.reset();
    m_size = size;
    m_camera = camera;
    m_theme = theme;
    m_position = position;
    m_hint = hint;
    return writeWholeFile(path, bytes);
}
