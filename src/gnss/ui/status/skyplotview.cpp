#include "gnss/ui/status/skyplotview.h"

#include "gnss/viewmodels/satelliteview.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>

#include <algorithm>

void SkyPlotView::show(const G2DataSatelliteList &satellites, int elevationMask, int trackedSystems)
{
    m_satellites = satellites;
    m_elevationMask = elevationMask;
    // Includes the systems of the visible satellites, which simple receivers do not report separately.
    m_trackedSystems = trackedSystems;
    for (const G2DataSatellite &satellite : satellites.List)
        m_trackedSystems |= satellite.System;
    update();
}

void SkyPlotView::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    const QColor line = theme.colour(Tone::Line), ink = theme.colour(Tone::Text), ground = theme.colour(Tone::Surface);
    // Black dots would be invisible on a dark screen.
    const auto colourOf = [&](int system) {
        const QColor colour = colourOfSystem(system);
        return colour == QColor(Qt::black) ? ink : colour;
    };
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(theme.font(16, 500));
    const QFontMetrics metrics(painter.font());
    const SkyPlot sky(width(), height());
    const QPointF centre = sky.centre;
    const double radius = sky.radius;

    painter.setPen(line);
    painter.setBrush(ground);
    painter.drawEllipse(centre, radius, radius);
    painter.setBrush(Qt::NoBrush);
    for (const int elevation : {30, 60})
        painter.drawEllipse(centre, sky.radiusOf(elevation), sky.radiusOf(elevation));
    painter.drawLine(centre - QPointF(radius, 0), centre + QPointF(radius, 0));
    painter.drawLine(centre - QPointF(0, radius), centre + QPointF(0, radius));
    painter.setPen(ink);
    const double high = metrics.height(), wide = metrics.horizontalAdvance(u'W') + 4;
    painter.drawText(
        QRectF(centre.x() - wide, centre.y() - radius - high, 2 * wide, high), Qt::AlignCenter, QStringLiteral("N"));
    painter.drawText(
        QRectF(centre.x() - wide, centre.y() + radius, 2 * wide, high), Qt::AlignCenter, QStringLiteral("S"));
    painter.drawText(
        QRectF(centre.x() + radius + 2, centre.y() - high / 2, wide, high), Qt::AlignCenter, QStringLiteral("E"));
    painter.drawText(QRectF(centre.x() - radius - 2 - wide, centre.y() - high / 2, wide, high), Qt::AlignCenter,
        QStringLiteral("W"));
    if (m_elevationMask) {
        painter.setPen(QPen(theme.colour(Tone::Bad), 1, Qt::DashLine));
        painter.drawEllipse(centre, sky.radiusOf(m_elevationMask), sky.radiusOf(m_elevationMask));
    }

    const double dot = std::max(5.0, 0.3 * high);
    double y = height() - high;
    const std::vector<int> systems = systemsOf(m_trackedSystems);
    for (auto system = systems.rbegin(); system != systems.rend(); ++system, y -= 1.15 * high) {
        painter.setPen(colourOf(*system));
        painter.setBrush(colourOf(*system));
        painter.drawEllipse(QPointF(high, y), dot, dot);
        painter.setPen(ink);
        painter.drawText(
            QPointF(high + 2 * dot + 2, y + metrics.capHeight() / 2.0), G2DataSatellite::GetSystemName(*system));
    }

    for (const G2DataSatellite &satellite : m_satellites.List) {
        const QPointF place = sky.place(satellite);
        const QColor colour = colourOf(satellite.System);
        painter.setPen(QPen(colour, 2));
        painter.setBrush(satellite.Used ? colour : ground);
        painter.drawEllipse(place, dot, dot);
        painter.setPen(ink);
        painter.drawText(place + QPointF(dot, -dot), QString::number(satellite.Number));
    }
}
