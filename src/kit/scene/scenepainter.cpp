#include "kit/scene/scenepainter.h"

#include "kit/scene/labels.h"
#include "kit/scene/picturelevels.h"

#include <QPaintEngine>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <vector>

namespace scene {

static constexpr double cellPixels = 4;
static constexpr double letterWidth = 0.55; // as a part of the height

static QRect cellsOf(const QRectF &box) { return QRectF(box.topLeft() / cellPixels, box.size() / cellPixels).toRect(); }

/// The space of a window that texts have taken. The sizes of texts are estimated, because measuring thousands of them
/// would take too long.
class TextSpace {
public:
    explicit TextSpace(const QRectF &area)
        : m_corner(area.topLeft()),
          m_cells(cellsOf({{}, area.size()})),
          m_isTaken(std::size_t(m_cells.width()) * std::size_t(m_cells.height()))
    {
    }
    /// Returns false and takes no space if the text would cover another one.
    bool take(const QPointF &at, const QString &text, const Labels::Look &look)
    {
        // One more letter, so that two numbers side by side are not read as one.
        const QSizeF size(letterWidth * look.pixels * double(text.size() + 1), look.pixels);
        const QPointF toCorner(size.width() * int(look.alignment.horizontal) / 2,
            size.height() * (Alignment::Top - look.alignment.vertical) / 2);
        const QRect cells = cellsOf({at - toCorner - m_corner, size}) & m_cells;
        const auto row = [&](int y) { return m_isTaken.begin() + y * m_cells.width() + cells.left(); };
        for (int y = cells.top(); y <= cells.bottom(); ++y)
            if (std::find(row(y), row(y) + cells.width(), true) != row(y) + cells.width())
                return false;
        for (int y = cells.top(); y <= cells.bottom(); ++y)
            std::fill_n(row(y), cells.width(), true);
        return true;
    }

private:
    QPointF m_corner;
    QRect m_cells;
    std::vector<bool> m_isTaken;
};

// With more line pieces than this, smooth lines would take too long to paint.
static constexpr std::size_t smoothPieces = 30000;
// The distance, in pixels, from which a symbol or text outside can reach into the window.
static constexpr double margin = 48;
static constexpr double pixelsOfSymbol = 60;
// If there are more texts than this, a text that would cover another one is left out.
static constexpr std::size_t crowdOfTexts = 40;

void ScenePainter::paint(QPainter &painter, const Scene &scene, Key root, const View &view, const SceneTheme &theme,
    const QRectF &part, Key leftOut, const PlaceNames &placeNames)
{
    const QRectF window = part.isNull() ? QRectF(QPointF(0, 0), view.size()) : part;
    m_markerCount = 0;
    m_textAreas.clear();
    m_isRaster = painter.paintEngine()->type() == QPaintEngine::Raster;
    // On paper, the faces are a picture with this resolution.
    m_resolution = m_isRaster ? painter.device()->devicePixelRatioF() : 3;
    m_area = window.adjusted(-margin, -margin, margin, margin);
    m_visible.collect(scene, root, view, m_area, leftOut);
    painter.save();
    painter.setClipRect(window);
    if (!view.isEmpty()) {
        paintPictures(painter, view);
        paintSurfaces(painter, view, theme, scene);
        paintPolygons(painter, view, theme, scene);
        gatherLines(view, theme, scene, window);
        auto canvas = Canvas::of(painter, window);
        m_strokes.paint(painter, m_strokes.pieces() <= smoothPieces, canvas ? &*canvas : nullptr);
        paintMarkers(painter, view, theme, scene, canvas ? &*canvas : nullptr);
        paintTexts(painter, view, theme, scene, placeNames);
    }
    painter.restore();
}

// --- faces

void ScenePainter::paintPictures(QPainter &painter, const View &view)
{
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (const Run &run : m_visible.runs) {
        if (!run.segment->extras || run.segment->extras->images.empty() || !(run.look.visible & Faces))
            continue;
        m_visible.items(run, view, m_area, [&](const Item &item) {
            if (item.type != Type::Picture)
                return;
            QPolygonF corners;
            for (const Point &p : run.segment->pointsOf(item)) {
                const View::Seen s = view.seen(p);
                if (!view.isInFrontOfCamera(s))
                    return;
                corners << view.toPixel(s);
            }
            const QImage &full = run.segment->extras->images[item.extra];
            const QImage image = levelFor(corners, full, run.segment->extras->coarserLevels.value(full.cacheKey()));
            const double w = image.width(), h = image.height();
            QTransform place;
            if (!QTransform::quadToQuad(QPolygonF({{0, 0}, {w, 0}, {w, h}, {0, h}}), corners, place))
                return;
            // Draws only the visible part. Otherwise, a picture of a whole town would be scaled to show one manhole.
            bool canInvert = false;
            const QRectF seen = place.inverted(&canInvert).mapRect(QRectF(QPointF(0, 0), view.size()));
            const QRectF part = canInvert ? seen.adjusted(-2, -2, 2, 2).toAlignedRect() & image.rect() : image.rect();
            painter.save();
            painter.setTransform(place, true);
            // The segment's face colour, if it is a colour of its own, determines the opacity of a picture.
            if (run.look.face.isOwn())
                painter.setOpacity(qAlpha(run.look.face.own()) / 255.0);
            painter.drawImage(part, image, part);
            painter.restore();
        });
    }
}

void ScenePainter::paintSurfaces(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene)
{
    SeenSurfaces seen{&scene, view.camera(), view.size(), view.elevationOf(std::nan("")), m_resolution, {}};
    std::vector<const Net *> nets;
    for (const Run &run : m_visible.runs) {
        if (!run.segment->extras || run.segment->extras->nets.empty() || !(run.look.visible & Faces))
            continue;
        m_visible.items(run, view, m_area, [&](const Item &item) {
            if (item.type != Type::Surface)
                return;
            nets.push_back(&run.segment->extras->nets[item.extra]);
            seen.surfaces.push_back({item.key, resolved(run.look.face, theme, scene.palette())});
        });
    }
    // A million triangles need not be painted again for each point that is stored on them.
    if (seen != m_seenSurfaces) {
        m_faces.start(view, m_resolution);
        for (std::size_t i = 0; i < nets.size(); ++i)
            m_faces.draw(*nets[i], view, seen.surfaces[i].colour);
        m_seenSurfaces = std::move(seen);
    }
    if (m_faces.isEmpty())
        return;
    // The colours suit dark lines and texts, so they are dimmed below light ones.
    constexpr double dimmed = 0.4;
    painter.save();
    painter.setOpacity(isDark(theme) ? dimmed : 1);
    painter.drawImage(QPointF(0, 0), m_faces.image());
    painter.restore();
}

/// Cuts an area to a rectangle with the algorithm of Sutherland and Hodgman, so that no coordinate is too large for
/// painting.
static void cutToWindow(std::vector<QPointF> &area, const QRectF &window)
{
    std::vector<QPointF> cut;
    const auto side = [&](auto inside, auto meet) {
        cut.clear();
        for (std::size_t i = 0; i < area.size(); ++i) {
            const QPointF a = area[i], b = area[(i + 1) % area.size()];
            if (inside(a))
                cut.push_back(a);
            if (inside(a) != inside(b))
                cut.push_back(meet(a, b));
        }
        area.swap(cut);
    };
    const auto atX = [](double x) {
        return [x](const QPointF &a, const QPointF &b) {
            return QPointF(x, std::lerp(a.y(), b.y(), (x - a.x()) / (b.x() - a.x())));
        };
    };
    const auto atY = [](double y) {
        return [y](const QPointF &a, const QPointF &b) {
            return QPointF(std::lerp(a.x(), b.x(), (y - a.y()) / (b.y() - a.y())), y);
        };
    };
    side([&](const QPointF &p) { return p.x() >= window.left(); }, atX(window.left()));
    side([&](const QPointF &p) { return p.x() <= window.right(); }, atX(window.right()));
    side([&](const QPointF &p) { return p.y() >= window.top(); }, atY(window.top()));
    side([&](const QPointF &p) { return p.y() <= window.bottom(); }, atY(window.bottom()));
}

void ScenePainter::paintPolygons(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene)
{
    std::vector<QPointF> area;
    painter.setPen(Qt::NoPen);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Run &run : m_visible.runs) {
        if (!(run.look.visible & run.segment->kinds & Faces) || run.segment->points.empty())
            continue;
        bool isReady = false;
        m_visible.items(run, view, m_area, [&](const Item &item) {
            if (item.type != Type::Polygon && item.type != Type::Disc)
                return;
            if (!isReady)
                painter.setBrush(QBrush(QColor::fromRgba(resolved(run.look.face, theme, scene.palette())),
                    run.look.facePattern == FacePattern::Hatched ? Qt::BDiagPattern : Qt::SolidPattern));
            isReady = true;
            area.clear();
            bool isInFrontOfCamera = true;
            const auto corner = [&](const View::Seen &s) {
                const QPointF at = view.toPixel(s);
                isInFrontOfCamera
                    = isInFrontOfCamera && view.isInFrontOfCamera(s) && std::isfinite(at.x()) && std::isfinite(at.y());
                area.push_back(at);
            };
            const auto points = run.segment->pointsOf(item);
            if (item.type == Type::Polygon) {
                for (const Point &p : points)
                    corner(view.seen(p));
            } else if (auto circle = Arc::through(points[0], points[1], points[2])) {
                circle->sweepRadians = 6.283185307179586;
                flatten(*circle, view, corner);
            }
            if (isInFrontOfCamera && area.size() > 2)
                cutToWindow(area, m_area);
            if (isInFrontOfCamera && area.size() > 2)
                painter.drawPolygon(area.data(), int(area.size()));
        });
    }
}

// --- lines

void ScenePainter::gatherLines(const View &view, const SceneTheme &theme, const Scene &scene, const QRectF &window)
{
    m_strokes.start(view, window, view.isPlan() || m_faces.isEmpty() ? nullptr : &m_faces);
    for (const Run &run : m_visible.runs) {
        const bool hasLines = run.look.visible & run.segment->kinds & Lines;
        const bool hasEdges = (run.look.visible & Edges) && (run.segment->kinds & Faces);
        if (!hasLines && !hasEdges)
            continue;
        const auto pen = [&](Colour colour) {
            return Strokes::Pen{legible(resolved(colour, theme, scene.palette()), theme),
                float(run.look.lineWeight > 1 ? run.look.lineWeight * theme.scale : run.look.lineWeight),
                run.look.linePattern, run.look.arrow};
        };
        const Strokes::Pen linePen = pen(run.look.line), edgePen = pen(run.look.edge);
        m_visible.items(run, view, m_area, [&](const Item &item) {
            const bool isEdge = item.type == Type::Polygon || item.type == Type::Disc || item.type == Type::Surface;
            if (item.type == Type::Marker || !(isEdge ? hasEdges : hasLines))
                return;
            m_strokes.use(isEdge ? edgePen : linePen);
            gatherLine(run, item, view);
        });
    }
}

void ScenePainter::gatherLine(const Run &run, const Item &item, const View &view)
{
    const auto points = run.segment->pointsOf(item);
    const auto seen = [&](const Point &p) { return view.seen(p); };
    const auto line = [&](const Point &from, const Point &to) {
        m_strokes.moveTo(seen(from));
        m_strokes.lineTo(seen(to));
        m_strokes.end();
    };
    switch (item.type) {
    case Type::Polyline:
    case Type::Polygon:
        if (points.size() < 2)
            return;
        m_strokes.moveTo(seen(points[0]));
        for (std::size_t i = 1; i < points.size(); ++i)
            m_strokes.lineTo(seen(points[i]));
        if (item.type == Type::Polygon)
            m_strokes.lineTo(seen(points[0]));
        m_strokes.end();
        return;
    case Type::Arc:
    case Type::Circle:
    case Type::Disc:
        if (auto arc = Arc::through(points[0], points[1], points[2])) {
            if (item.type != Type::Arc)
                arc->sweepRadians = 6.283185307179586;
            bool isFirst = true;
            flatten(*arc, view, [&](const View::Seen &s) {
                isFirst ? m_strokes.moveTo(s) : m_strokes.lineTo(s);
                isFirst = false;
            });
            m_strokes.end();
        }
        return;
    case Type::Grid: {
        const CellCount cells = run.segment->extras->cells[item.extra];
        const Point along = points[1] - points[0], up = points[2] - points[0];
        for (int i = 0; i <= cells.along; ++i)
            line(points[0] + along * (double(i) / cells.along), points[0] + along * (double(i) / cells.along) + up);
        for (int i = 0; i <= cells.up; ++i)
            line(points[0] + up * (double(i) / cells.up), points[0] + up * (double(i) / cells.up) + along);
        return;
    }
    case Type::Surface: {
        const Net &net = run.segment->extras->nets[item.extra];
        // Edges of only a few pixels would make the surface black.
        const Point size = run.segment->reach.size();
        const double tilt = std::abs(view.camera().direction().z);
        const double pixelsEach
            = size.x * size.y * tilt * view.pixelsPerUnit() * view.pixelsPerUnit() / double(net.triangles.size());
        if (pixelsEach < 200)
            return;
        for (const auto &t : net.triangles)
            for (int i = 0; i < 3; ++i)
                line(net.points[t[i]], net.points[t[(i + 1) % 3]]);
        return;
    }
    default:
        return;
    }
}

// --- markers

void ScenePainter::paintMarkers(
    QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene, Canvas *canvas)
{
    const int width = int(view.size().width() + 2 * margin) + 1, height = int(view.size().height() + 2 * margin) + 1;
    for (const Run &run : m_visible.runs) {
        if (!(run.look.visible & run.segment->kinds & Markers))
            continue;
        const QImage *image = nullptr;
        Symbols::Look look;
        // Symbols that would cover each other become dots, of which only one is drawn in each pixel.
        const bool isCrowd = m_isRaster && run.segment->items.size() > 2000
            && double(m_visible.estimate(run, view, m_area)) * pixelsOfSymbol > m_area.width() * m_area.height();
        if (isCrowd)
            m_taken.assign(std::size_t(width) * height, false);
        m_visible.items(run, view, m_area, [&](const Item &item) {
            if (item.type != Type::Marker)
                return;
            const View::Seen s = view.seen(run.segment->points[item.first]);
            if (!view.isInFrontOfCamera(s))
                return;
            const QPointF at = view.toPixel(s);
            if (!(at.x() >= m_area.left() && at.x() < m_area.right() && at.y() >= m_area.top()
                    && at.y() < m_area.bottom()))
                return;
            if (!view.isPlan() && m_faces.hides(at, view.nearness(s), view))
                return;
            ++m_markerCount;
            if (!image) {
                look = {run.look.markerSymbol, int(std::lround(markerPixels(run.look.markerSize) * theme.scale)),
                    legible(resolved(run.look.marker, theme, scene.palette()), theme), theme.background.rgba()};
                if (isCrowd)
                    look = {{MarkerSymbol::None, MarkerSymbol::Dot}, int(std::lround(4 * theme.scale)), look.colour, 0};
                image = &m_symbols.image(look, m_resolution);
            }
            if (!m_isRaster) {
                Symbols::draw(painter, at, look);
                return;
            }
            if (isCrowd) {
                auto taken = m_taken[std::size_t(at.y() + margin) * width + std::size_t(at.x() + margin)];
                if (taken)
                    return;
                taken = true;
            }
            if (canvas) {
                canvas->symbol(at, *image);
                return;
            }
            const double side = image->width();
            painter.drawImage(QPointF(std::floor(at.x() * m_resolution - side / 2 + 0.5) / m_resolution,
                                  std::floor(at.y() * m_resolution - side / 2 + 0.5) / m_resolution),
                *image);
        });
    }
}

// --- writing

void ScenePainter::paintTexts(
    QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene, const PlaceNames &placeNames)
{
    struct Writing {
        QPointF at;
        const QString *text;
        Labels::Look look;
    };
    std::vector<Writing> inSight;
    for (const Run &run : m_visible.runs) {
        if (!(run.look.visible & run.segment->kinds & Texts))
            continue;
        Labels::Look look;
        look.family = theme.fontFamily;
        look.pixels = int(std::lround(16 * theme.scale));
        look.colour = legible(resolved(run.look.text, theme, scene.palette()), theme);
        look.rim = theme.background.rgba();
        look.alignment = run.look.alignment;
        if (run.look.font) {
            const double pixels = run.look.font->objectUnits > 0 ? run.look.font->objectUnits * view.pixelsPerUnit()
                                                                 : run.look.font->pixels * theme.scale;
            if (pixels < 5) // too small to be read
                continue;
            look.pixels = int(std::lround(std::min(pixels, 200.0)));
            look.isBold = run.look.font->isBold;
            if (!run.look.font->family.isEmpty())
                look.family = run.look.font->family;
        }
        m_visible.items(run, view, m_area, [&](const Item &item) {
            if (item.type != Type::Text)
                return;
            const View::Seen s = view.seen(run.segment->points[item.first]);
            const QPointF at = view.toPixel(s);
            if (view.isInFrontOfCamera(s) && m_area.contains(at)
                && (view.isPlan() || !m_faces.hides(at, view.nearness(s), view)))
                inSight.push_back({at, &run.segment->extras->texts[item.extra], look});
        });
    }
    if (inSight.size() > crowdOfTexts) {
        // The texts on top, such as those of a tool's sketch, get their space first.
        TextSpace room(m_area);
        std::vector<Writing> legibleOnes;
        for (auto each = inSight.rbegin(); each != inSight.rend(); ++each)
            if (room.take(each->at, *each->text, each->look))
                legibleOnes.push_back(*each);
        inSight.swap(legibleOnes);
    }
    for (const Writing &each : inSight)
        m_textAreas.append(Labels::bounds(each.at, *each.text, each.look));
    const QList<QRectF> names = placeNames ? placeNames(m_textAreas) : QList<QRectF>();
    for (std::size_t i = 0; i < inSight.size(); ++i) {
        const Writing &each = inSight[i];
        if (std::ranges::none_of(names, [&](const QRectF &name) { return name.intersects(m_textAreas[qsizetype(i)]); }))
            m_labels.draw(painter, each.at, *each.text, each.look);
    }
}

} // namespace scene
