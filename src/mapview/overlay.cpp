#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "mapview/mapcamera.h"
#include "mapview/mapoperators.h"
#include "mapview/ndcview.h"
#include "text_mapview.h"
#include "units/surveyutility.h"

#include <QFontMetricsF>
#include <QPainterPath>

#include <cmath>

// Paints what is under the drawing, which is the track, and what is over it: labels, position, north arrow, scale bar
// and title.

using namespace scene;

static constexpr int titleSize = 18;

/// Paints the map as for paper, without the track.
void NDCView::Paint(QPainter &painter)
{
    painter.fillRect(QRectF(QPointF(0, 0), m_size), m_theme.background);
    PaintDrawing(painter);
    PaintOverlay(painter);
}

void NDCView::PaintGround(QPainter &painter)
{
    painter.fillRect(QRectF(QPointF(0, 0), m_size), m_theme.background);
    painter.setRenderHint(QPainter::Antialiasing);
    paintTrack(painter, view());
}

void NDCView::PaintDrawing(QPainter &painter, const QRectF &part, const Camera *camera)
{
    View now(camera ? *camera : m_camera, m_size, unknownElevation());
    const QRectF window = part.isNull() ? QRectF(QPointF(0, 0), m_size) : part;
    painter.save();
    painter.setClipRect(window);
    std::vector<MapLabel> names;
    const auto placeNames = [&](const QList<QRectF> &texts) {
        now.setFaces(&m_painter.faces());
        if (m_colorMode == 1)
            names = placeLabels(now, true, texts);
        QList<QRectF> areas;
        Labels::Look look = textLook(int(m_host.GetLabelSize()), false);
        for (const MapLabel &name : names) {
            look.alignment = name.alignment;
            areas << Labels::bounds(name.at, name.text, look);
        }
        return areas;
    };
    m_painter.paint(painter, m_model.scene(), m_model.SceneKey(), now, m_theme, part,
        isWorkareaSmall() ? m_model.WorkareaKey() : 0, placeNames);
    m_paintedBy = now.camera();
    m_paintedSize = m_size;
    paintLabels(painter, names);
    painter.restore();
}

void NDCView::PaintOverlay(QPainter &painter)
{
    const View now = view();
    if (isWorkareaSmall())
        m_workareaPainter.paint(painter, m_model.scene(), m_model.WorkareaKey(), now, m_theme);
    // Again the names of station and target, which a sketch may have covered.
    paintLabels(painter, placeLabels(now, false, m_painter.textAreas()));
    m_host.DrawStakingSketch(painter, now);
    painter.setRenderHint(QPainter::Antialiasing);
    paintPosition(painter, now);
    paintNorthArrow(painter, now);
    paintScaleBar(painter, now);
    paintTitle(painter);
    if (m_operator)
        m_operator->Paint(painter);
}

Labels::Look NDCView::textLook(int designSize, bool isBold) const
{
    Labels::Look look;
    look.family = m_theme.fontFamily;
    look.pixels = int(std::lround(designSize * m_theme.scale));
    look.isBold = isBold;
    look.colour = m_theme.foreground.rgba();
    look.rim = m_theme.background.rgba();
    return look;
}

/// Returns the areas of north arrow, scale bar and title, with a margin around them.
QList<QRectF> NDCView::overlayAreas(const View &view) const
{
    const double arrow = 48 * m_theme.scale + 16 + rotationTextWidth();
    QList<QRectF> areas{{m_size.width() - arrow, 0, arrow, 48 * m_theme.scale + 16}};
    if (m_showsScaleBar && m_viewMode == TopView) {
        const QSizeF bar(scaleBarPixels(view) + 24, 20 * m_theme.scale + 24);
        areas.append({QPointF(m_size.width() - bar.width(), m_size.height() - bar.height()), bar});
    }
    if (const QStringList title = titleLines(); !title.isEmpty()) {
        const QFontMetricsF metrics(Labels::fontOf(textLook(titleSize, true)));
        areas.append(
            {0, 0, metrics.size(0, title.join(u'\n')).width() + 24, 12 + 24 * m_theme.scale * double(title.size())});
    }
    return areas;
}

std::pair<double, double> NDCView::overlayMargins() const
{
    const double above = 48 * m_theme.scale + 24, below = m_showsScaleBar ? 20 * m_theme.scale + 32 : 0;
    const double share = std::min(1.0, 0.5 * m_size.height() / (above + below));
    return {above * share, below * share};
}

double NDCView::scaleBarPixels(const View &view) const
{
    return scaleBarFor(0.175 * m_size.width() / view.pixelsPerUnit()).length * view.pixelsPerUnit();
}

std::vector<MapLabel> NDCView::placeLabels(const View &view, bool all, const QList<QRectF> &texts) const
{
    const QFont font = Labels::fontOf(textLook(int(m_host.GetLabelSize()), false));
    return m_host.DrawPointLabels(view, all, font, overlayAreas(view), texts);
}

void NDCView::paintLabels(QPainter &painter, const std::vector<MapLabel> &labels)
{
    Labels::Look look = textLook(int(m_host.GetLabelSize()), false);
    for (const MapLabel &label : labels) {
        look.alignment = label.alignment;
        m_painter.labels().draw(painter, label.at, label.text, look);
    }
}

/// Returns the direction that an azimuth at `from` has on the screen, in degrees clockwise from the top.
static double onScreen(const View &view, const PntXYZ &from, double azimuth)
{
    const double step = std::max(view.camera().width, 1e-3) * 0.01;
    const QPointF a = view.toPixel(scenePoint(from)), b = view.toPixel(scenePoint(traversed(from, azimuth, step)));
    return normang(cogo_radToDeg(std::atan2(b.x() - a.x(), a.y() - b.y())));
}

/// Draws the track as single dots under the drawing. Even a dotted line could be mistaken for a line between measured
/// points.
void NDCView::paintTrack(QPainter &painter, const View &view) const
{
    constexpr double gap = 14, dot = 3;
    QPolygonF steps;
    for (const PntXYZ &place : m_track) {
        const View::Seen seen = view.seen(scenePoint(place));
        const QPointF at = view.toPixel(seen);
        const bool isNext = steps.isEmpty() || QLineF(steps.back(), at).length() >= gap * m_theme.scale;
        if (isNext && view.isInFrontOfCamera(seen))
            steps << at;
    }
    painter.setPen(QPen(m_theme.soft, dot * m_theme.scale, Qt::SolidLine, Qt::RoundCap));
    painter.drawPoints(steps);
}

void NDCView::paintPosition(QPainter &painter, const View &view)
{
    m_painted = m_position.value_or(Position());
    if (!m_position || !view.isInFrontOfCamera(view.seen(scenePoint(m_position->place))))
        return;
    const QPointF at = view.toPixel(scenePoint(m_position->place));
    const bool isGnss = isGnssKind(m_host.GetInstrumentKind());
    const auto occupied = isGnss ? std::nullopt : m_host.GetOccupiedPoint();
    if (occupied && crds_xyDefined(*occupied)) {
        Strokes line;
        line.start(view);
        line.use({m_theme.accent.rgba(), 3, LinePattern::Dotted});
        line.moveTo(view.seen(scenePoint(m_position->place)));
        line.lineTo(view.seen(scenePoint(*occupied)));
        line.end();
        line.paint(painter, true, nullptr);
    }
    if (!QRectF(QPointF(0, 0), m_size).adjusted(-2000, -2000, 2000, 2000).contains(at))
        return;

    QColor halo = m_theme.accent;
    halo.setAlphaF(0.22f);
    const double spread = isDefined(m_accuracy) ? std::min(m_accuracy * view.pixelsPerUnit(), 1e4) : 0;
    const double size = m_theme.scale;
    painter.setPen(Qt::NoPen);
    painter.setBrush(halo);
    painter.drawEllipse(at, std::max(spread, 30 * size), std::max(spread, 30 * size));

    // The tip of a drop shows the direction of movement or, while the position rests, that of the station. Without such
    // a direction, the symbol is a circle.
    const bool moves = m_position->speed > 0.1 && isDefined(m_position->heading);
    std::optional<double> azimuth;
    if (moves)
        azimuth = m_position->heading;
    else if (occupied && crds_xyDefined(*occupied) && dist(m_position->place, *occupied) > 0)
        azimuth = azm(m_position->place, *occupied);
    painter.save();
    painter.translate(at);
    painter.scale(size, size);
    QPainterPath drop;
    if (azimuth) {
        painter.rotate(onScreen(view, m_position->place, *azimuth));
        drop.moveTo(0, -27);
        drop.cubicTo(4, -17, 12, -9, 12, 1);
        drop.cubicTo(12, 8, 7, 13, 0, 13);
        drop.cubicTo(-7, 13, -12, 8, -12, 1);
        drop.cubicTo(-12, -9, -4, -17, 0, -27);
    } else {
        drop.addEllipse(QPointF(0, 0), 12, 12);
    }
    painter.setPen(QPen(m_theme.background, 3));
    painter.setBrush(moves || isGnss ? m_theme.accent : m_theme.background);
    painter.drawPath(drop);
    if (!moves && !isGnss)
        painter.strokePath(drop, QPen(m_theme.accent, 3));
    painter.setPen(Qt::NoPen);
    painter.setBrush(moves || isGnss ? m_theme.background : m_theme.accent);
    painter.drawEllipse(QPointF(0, 0), 4, 4);
    painter.restore();
}

QString NDCView::GetRotationText() const
{
    if (m_viewMode != TopView)
        return CLoadStr(text::NorthUp); // only the arrow shows how the map is turned
    if (!m_rotationLabel.isEmpty())
        return m_rotationLabel;
    if (m_viewRotation == 0)
        return CLoadStr(text::NorthUp);
    if (m_viewRotation == 90)
        return CLoadStr(text::EastUp);
    if (m_viewRotation == 180)
        return CLoadStr(text::SouthUp);
    if (m_viewRotation == 270)
        return CLoadStr(text::WestUp);
    return QString::asprintf("%3.0f\u00B0", m_viewRotation);
}

/// Returns the width of the text beside the north arrow with a margin; 0 if there is none.
double NDCView::rotationTextWidth() const
{
    const QString label = GetRotationText();
    return label == CLoadStr(text::NorthUp)
        ? 0
        : QFontMetricsF(Labels::fontOf(textLook(16, true))).horizontalAdvance(label.trimmed()) + 8;
}

/// Returns the angle by which the north arrow is turned to show this azimuth. In a view along the ground, the direction
/// of view points up, although it hardly rises on the screen.
static double onCompass(const View &view, double azimuth)
{
    constexpr double flattest = 0.35;
    const Point &target = view.camera().target;
    const double angle = degToRad(azimuth);
    const View::Seen way = view.seen(target + Point{std::sin(angle), std::cos(angle), 0});
    const double steepness = -view.seen(target + Point{0, 0, 1}).beyond;
    const double up
        = std::abs(steepness) < flattest ? way.beyond * flattest / std::sqrt(1 - steepness * steepness) : way.up;
    return normang(cogo_radToDeg(std::atan2(way.right, up)));
}

void NDCView::paintNorthArrow(QPainter &painter, const View &view)
{
    const double size = m_theme.scale, radius = 24 * size;
    const QPointF middle(m_size.width() - radius - 8, radius + 12);
    painter.setPen(QPen(m_theme.soft, 1));
    painter.setBrush(m_theme.background);
    painter.drawEllipse(middle, radius, radius);

    const double turn = onCompass(view, m_host.SouthOriented() ? 180 : 0);
    painter.save();
    painter.translate(middle);
    painter.rotate(turn);
    painter.scale(size, size);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_theme.foreground);
    const QPointF needle[] = {{0, -20}, {7, -1}, {0, -5}, {-7, -1}};
    painter.drawPolygon(needle, 4);
    painter.restore();

    const QString label = GetRotationText(), north = CLoadStr(text::NorthUp);
    Labels::Look look = textLook(16, true);
    look.alignment = {scene::Alignment::Middle, scene::Alignment::Centre};
    const double angle = degToRad(turn);
    m_painter.labels().draw(painter, middle - QPointF(std::sin(angle), -std::cos(angle)) * 10 * size, north, look);
    if (label != north) {
        look.alignment = {scene::Alignment::End, scene::Alignment::Centre};
        m_painter.labels().draw(painter, middle - QPointF(radius + 8, 0), label.trimmed(), look);
    }
}

QString NDCView::GetScaleText() const
{
    const ScaleBar bar = scaleBarFor(0.175 * m_size.width() / view().pixelsPerUnit());
    if (m_viewMode != TopView || bar.length == 0 || m_size.isEmpty())
        return {};
    return m_units.FormatDistance(bar.length, false, 0, 0, bar.decimals);
}

void NDCView::paintScaleBar(QPainter &painter, const View &view)
{
    QString label = m_showsScaleBar ? GetScaleText() : QString();
    if (label.isEmpty())
        return;
    if (label.endsWith(u'm'))
        label.insert(label.size() - 1, QChar(0x202f));
    const double width = scaleBarPixels(view);
    const double right = m_size.width() - 16, y = m_size.height() - 16, tick = 6;
    const QPointF bar[] = {{right - width, y - tick}, {right - width, y}, {right, y}, {right, y - tick}};
    const double high = textLook(16, false).pixels * 1.3;
    painter.fillRect(QRectF(right - width - 6, y - high - 4, width + 12, high + 10), m_theme.background);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(m_theme.foreground, 2.5, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    painter.drawPolyline(bar, 4);
    Labels::Look look = textLook(16, false);
    look.alignment = {scene::Alignment::Middle, scene::Alignment::Bottom};
    m_painter.labels().draw(painter, {right - width / 2, y - 4}, label, look);
}

/// Returns the title or hint in lines that end before the north arrow.
QStringList NDCView::titleLines() const
{
    const QFontMetricsF metrics(Labels::fontOf(textLook(titleSize, true)));
    const double room = m_size.width() - 48 * m_theme.scale - 36 - rotationTextWidth();
    QStringList lines;
    for (const QString &line : GetTitle().split(u'\n', Qt::SkipEmptyParts)) {
        lines << QString();
        for (const QString &word : line.split(u' ')) {
            const QString longer = lines.last().isEmpty() ? word : lines.last() + u' ' + word;
            if (lines.last().isEmpty() || metrics.horizontalAdvance(longer) <= room)
                lines.last() = longer;
            else
                lines << word;
        }
    }
    return lines;
}

void NDCView::paintTitle(QPainter &painter)
{
    Labels::Look look = textLook(titleSize, true);
    look.alignment = {scene::Alignment::Start, scene::Alignment::Top};
    double y = 12;
    for (const QString &line : titleLines()) {
        const double width = QFontMetricsF(Labels::fontOf(look)).horizontalAdvance(line);
        painter.fillRect(QRectF(6, y - 4, width + 12, look.pixels * 1.3 + 4), m_theme.background);
        m_painter.labels().draw(painter, {12, y}, line, look);
        y += look.pixels * 1.3;
    }
}
