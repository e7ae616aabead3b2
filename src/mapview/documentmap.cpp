#include "mapview/documentmap.h"

#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "foundation/text.h"
#include "text_datamodel.h"
#include "units/surveyutility.h"

#include <QFontMetricsF>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>

static constexpr double cellPixels = 2;

/// Assigns the space in a window to texts, in the order in which they ask. A text that would overlap another one or be
/// cut by the edge of the window is left out, because it could be misread as another number.
class LabelSpace {
public:
    LabelSpace(const QSizeF &window, const QFont &font)
        : m_window(QPointF(0, 0), window),
          m_metrics(font),
          m_cells(0, 0, std::max(0, int(window.width() / cellPixels) + 1),
              std::max(0, int(window.height() / cellPixels) + 1)),
          m_isTaken(std::size_t(m_cells.width()) * m_cells.height())
    {
    }

    /// Sets the gap in pixels between texts, for those that are placed from now on.
    void setSpacing(double spacing) { m_spacing = spacing; }
    void markTaken(const QRectF &area)
    {
        const QRect cells = cellsOf(area);
        for (int row = cells.top(); row <= cells.bottom(); ++row)
            std::fill_n(m_isTaken.begin() + row * m_cells.width() + cells.left(), cells.width(), 1);
    }
    /// Returns whether the point is under a text. It then gets no text of its own, because nobody could tell which text
    /// belongs to which point.
    bool isUnderText(const QPointF &point) const { return !isFree({point, QSizeF(0, 0)}); }
    /// Returns false if all four sides of the point are under texts or markers, so that none of its own texts would be
    /// clear. This quick test saves time where points are crowded.
    bool isClearBeside(const QPointF &point, double aside) const
    {
        return !isUnderText(point + QPointF(aside, 0)) || !isUnderText(point - QPointF(aside, 0))
            || !isUnderText(point + QPointF(0, aside)) || !isUnderText(point - QPointF(0, aside));
    }
    /// Returns whether the text covers nothing that is marked as taken.
    bool isClear(const MapLabel &label) const { return isFree(boundsOf(label)); }
    /// Reserves the space for all of these texts. Returns false and reserves nothing if one of them has no room.
    bool take(const std::vector<MapLabel> &labels)
    {
        const auto fits = [this](const MapLabel &label) {
            return m_window.contains(boundsOf(label)) && isFree(spaced(boundsOf(label)));
        };
        if (!std::ranges::all_of(labels, fits))
            return false;
        for (const MapLabel &label : labels)
            markTaken(boundsOf(label));
        return true;
    }

private:
    QRectF boundsOf(const MapLabel &label) const
    {
        double width = 0;
        for (const QChar character : label.text) {
            double uncommon = 0;
            double &known = character.unicode() < m_widths.size() ? m_widths[character.unicode()] : uncommon;
            if (known == 0)
                known = m_metrics.horizontalAdvance(character);
            width += known;
        }
        const double height = m_metrics.height();
        const auto side = label.alignment.horizontal;
        const double before = side == scene::Alignment::End ? width : side == scene::Alignment::Middle ? width / 2 : 0;
        const bool standsThere = label.alignment.vertical == scene::Alignment::Bottom;
        return {label.at.x() - before, label.at.y() - (standsThere ? height : 0), width, height};
    }
    /// Two numbers side by side need a larger gap than two numbers above each other.
    QRectF spaced(const QRectF &area) const
    {
        return area.adjusted(-2 * m_spacing, -m_spacing / 2, 2 * m_spacing, m_spacing / 2);
    }
    QRect cellsOf(const QRectF &area) const
    {
        const auto cell = [](const QPointF &pixel) {
            return QPoint(int(std::floor(pixel.x() / cellPixels)), int(std::floor(pixel.y() / cellPixels)));
        };
        return QRect(cell(area.topLeft()), cell(area.bottomRight())) & m_cells;
    }
    bool isFree(const QRectF &area) const
    {
        const QRect cells = cellsOf(area);
        for (int row = cells.top(); row <= cells.bottom(); ++row)
            if (std::memchr(m_isTaken.data() + row * m_cells.width() + cells.left(), 1, std::size_t(cells.width())))
                return false;
        return true;
    }

    QRectF m_window;
    QFontMetricsF m_metrics;
    double m_spacing = 0;
    QRect m_cells;
    std::vector<std::uint8_t> m_isTaken; // by cell, row after row
    mutable std::array<double, 256> m_widths{}; // of the common characters; 0 until measured
};

using namespace scene;

static constexpr double tightSpacing = 3; // pixels between texts
static constexpr double thinSpacing = 10; // pixels between texts where points are crowded
// Square pixels of the window for each point. With less, the points count as crowded.
static constexpr double roomForAll = 1000;
static constexpr double besideMarker = 8; // pixels from a point to its texts
static constexpr double besideSymbol = 17; // pixels from a point to its texts where a tool has drawn a larger symbol
static constexpr std::size_t maxMarkers = 200'000; // in view; with more, a text could not be assigned to a single point

static CgPointQM *pointOf(const CgPointsQM &set, Key marker)
{
    return static_cast<CgPointQM *>(reinterpret_cast<Object *>(std::uintptr_t(set.scene()->directOwner(marker))));
}

Object *DocumentMapHost::FindPointByMarker(Object &points, Key marker)
{
    const auto *set = dynamic_cast<const CgPointsQM *>(&points);
    return set && set->scene() ? pointOf(*set, marker) : nullptr;
}

/// Returns the square in which the text of another point would be taken for that of this point. The point's own texts
/// begin just outside of it.
static QRectF around(const QPointF &point, double aside)
{
    const double reach = aside - cellPixels;
    return QRectF(point, point).adjusted(-reach, -reach, reach, reach);
}

std::vector<MapLabel> DocumentMapHost::DrawPointLabels(
    const View &view, bool all, const QFont &font, const QList<QRectF> &keptFree, const QList<QRectF> &writing)
{
    std::vector<MapLabel> labels;
    if (!m_document || view.isEmpty() || !(m_labels.names || m_labels.codes || m_labels.elevations))
        return labels;
    LabelSpace room(view.size(), font);
    room.setSpacing(tightSpacing);
    for (const QRectF &area : keptFree)
        room.markTaken(area);

    const CgPointsCollectionQM &sets = m_document->cgPoints();
    if (const auto *own = dynamic_cast<const CgPointsQM *>(sets.activeSet())) {
        for (const QString &name : GetAlwaysLabelled()) {
            const auto *point = static_cast<const CgPointQM *>(own->points().find(name));
            if (!point || !point->segmentKey())
                continue;
            const View::Seen seen = view.seen({point->getEasting(), point->getNorthing(), point->getElevation()});
            const QPointF at = view.toPixel(seen);
            if (!view.shows(seen) || !QRectF(QPointF(0, 0), view.size()).contains(at))
                continue;
            const std::size_t before = labels.size();
            labelPoint(*own, *point, at, besideSymbol, room, labels, coveredAround(*own, view, at, font, writing));
            if (labels.size() == before) // no side is clear, so the name covers neighbours
                labelPoint(*own, *point, at, besideSymbol, room, labels, LabelSpace(view.size(), font));
        }
        if (all)
            labelSet(*own, view, font, writing, room, labels);
        if (all && !writing.isEmpty()) // names without room elsewhere replace the texts of a drawing
            labelSet(*own, view, font, {}, room, labels);
    }
    for (const CgPoints *each : sets)
        if (const auto *set = dynamic_cast<const CgPointsQM *>(each))
            if (all && set != sets.activeSet() && set->hasBits(Object::visible))
                labelSet(*set, view, font, writing, room, labels);
    return labels;
}

/// Returns the markers and texts that are near enough to be covered by a text beside `at`.
LabelSpace DocumentMapHost::coveredAround(
    const CgPointsQM &set, const View &view, const QPointF &at, const QFont &font, const QList<QRectF> &writing) const
{
    constexpr double reach = 150;
    constexpr std::size_t most = 200;
    LabelSpace covered(view.size(), font);
    const QRectF area = QRectF(at, at).adjusted(-reach, -reach, reach, reach);
    for (const Hit &marker : pickArea(*set.scene(), set.segmentKey(), view, area, Markers, most, false))
        covered.markTaken(around(view.toPixel(marker.at), besideSymbol));
    for (const QRectF &text : writing)
        covered.markTaken(text);
    return covered;
}

// The point stored last comes first; it has the highest key. This order does not depend on the view, so the same texts
// stay while the map moves. A stake is at the same place as its design point, whose name the surveyor looks for, so
// stakes come last.
void DocumentMapHost::labelSet(const CgPointsQM &set, const View &view, const QFont &font, const QList<QRectF> &writing,
    LabelSpace &room, std::vector<MapLabel> &labels) const
{
    if (!set.scene() || !set.segmentKey())
        return;
    const QRectF window(QPointF(0, 0), view.size());
    if (certainlyHasAtLeast(*set.scene(), set.segmentKey(), view, window, Markers, maxMarkers))
        return;
    std::vector<Hit> markers = pickArea(*set.scene(), set.segmentKey(), view, window, Markers, maxMarkers, false);
    if (markers.size() == maxMarkers)
        return;
    std::ranges::sort(markers, std::greater(), &Hit::item);
    const bool isCrowd = double(markers.size()) * roomForAll > window.width() * window.height();
    room.setSpacing(isCrowd && m_labels.thinOut ? thinSpacing : tightSpacing);
    LabelSpace covered(view.size(), font);
    for (const Hit &marker : markers)
        covered.markTaken(around(view.toPixel(marker.at), besideMarker));
    for (const QRectF &area : writing)
        covered.markTaken(area);
    std::vector<Hit> stakes;
    const auto label = [&](const Hit &marker, bool isStakesTurn) {
        const QPointF at = view.toPixel(marker.at);
        const bool hasRoom = !room.isUnderText(at) && covered.isClearBeside(at, besideMarker);
        const CgPointQM *point = hasRoom ? pointOf(set, marker.item) : nullptr;
        if (point && !isStakesTurn && point->getRole() == EnumSurveyRoleType::storedDuringStakeOut)
            stakes.push_back(marker);
        else if (point)
            labelPoint(set, *point, at, besideMarker, room, labels, covered);
    };
    for (const Hit &marker : markers)
        label(marker, false);
    for (const Hit &stake : stakes)
        label(stake, true);
}

static std::vector<MapLabel> toTheLeft(std::vector<MapLabel> texts, const QPointF &point)
{
    for (MapLabel &text : texts) {
        text.at.setX(2 * point.x() - text.at.x());
        const bool startsThere = text.alignment.horizontal == scene::Alignment::Start;
        text.alignment.horizontal = startsThere ? scene::Alignment::End : scene::Alignment::Start;
    }
    return texts;
}

void DocumentMapHost::labelPoint(const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside,
    LabelSpace &room, std::vector<MapLabel> &labels, const LabelSpace &covered) const
{
    const bool isFaded = set.rules().fadeStakedOut && point.getRole() == EnumSurveyRoleType::stakedOut;
    if (isFaded || !point.LabelsShown())
        return;
    const std::vector<MapLabel> texts = textsOf(set, point, at, aside);
    if (texts.empty())
        return;
    const auto take = [&](const std::vector<MapLabel> &placed) {
        const auto isClear = [&](const MapLabel &text) { return covered.isClear(text); };
        if (!std::ranges::all_of(placed, isClear) || !room.take(placed))
            return false;
        room.markTaken(around(at, aside)); // other points at the same place get no text
        labels.insert(labels.end(), placed.begin(), placed.end());
        return true;
    };
    // A name on the left could be taken for the elevation.
    const auto takeSide = [&](const std::vector<MapLabel> &placed) {
        return take(placed) || (!m_labels.elevations && take(toTheLeft(placed, at)));
    };
    const MapLabel &name = texts.front();
    const QPointF over(0, aside);
    using Side = scene::Alignment;
    if (!takeSide(texts) && !takeSide({name}) && !take({{at - over, name.text, {Side::Middle, Side::Bottom}}}))
        take({{at + over, name.text, {Side::Middle, Side::Top}}});
}

std::vector<MapLabel> DocumentMapHost::textsOf(
    const CgPointsQM &set, const CgPointQM &point, const QPointF &at, double aside) const
{
    using Side = scene::Alignment;
    const QPointF beside(aside, 0);
    std::vector<MapLabel> texts;
    if (m_labels.names)
        texts.push_back({at + beside, point.getName(), {Side::Start, Side::Bottom}});
    const QString code = m_labels.codes ? point.getCode() : QString();
    if (!code.trimmed().isEmpty() && code != CLoadStr(text::NoDescriptionCode) && code != CLoadStr(text::NoDescription))
        texts.push_back({at + beside, code, {Side::Start, Side::Top}});
    if (m_labels.elevations && point.hasValue_Elevation() && set.rules().units)
        texts.push_back(
            {at - beside, set.rules().units->FormatDistance(point.getElevation()), {Side::End, Side::Bottom}});
    return texts;
}
