#include "mapview/documentmap.h"

#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "foundation/text.h"
#include "kit/scene/picking.h"
#include "text_datamodel.h"
#include "units/surveyutility.h"

#include <cmath>

using namespace scene;

static Owner ownerOf(const Object &point) { return Owner(reinterpret_cast<std::uintptr_t>(&point)); }

/// The points behind these markers. Each marker keeps its point, so that a large set is gone through only once.
std::vector<const CgPointQM *> DocumentMapHost::pointsOf(const CgPointsQM &set, const std::vector<Hit> &markers)
{
    Scene &drawing = *set.scene();
    const auto isNew = [&](const Hit &marker) { return drawing.ownOwner(marker.item) == 0; };
    if (std::count_if(markers.begin(), markers.end(), isNew) > 8)
        for (const CgPoint *point : set.points())
            drawing.setOwner(point->segmentKey(), ownerOf(*point));
    std::vector<const CgPointQM *> points;
    for (const Hit &marker : markers) {
        if (isNew(marker))
            if (const CgPointQM *point = set.FindPointByMarker(marker.item))
                drawing.setOwner(marker.item, ownerOf(*point));
        if (const Owner owner = drawing.ownOwner(marker.item))
            points.push_back(static_cast<const CgPointQM *>(reinterpret_cast<const Object *>(std::uintptr_t(owner))));
    }
    return points;
}

Object *DocumentMapHost::FindPointByMarker(Object &points, Key marker)
{
    const auto *set = dynamic_cast<const CgPointsQM *>(&points);
    if (!set || !set->scene())
        return nullptr;
    const auto found = pointsOf(*set, {{marker, Markers, {}, 0}});
    return found.empty() ? nullptr : const_cast<CgPointQM *>(found.front());
}

std::vector<MapLabel> DocumentMapHost::DrawPointLabels(const View &view, bool all)
{
    std::vector<MapLabel> labels;
    if (!m_document || !(m_labels.names || m_labels.codes || m_labels.elevations))
        return labels;
    // A label for each 1000 pixels of the window is the most that can be read.
    std::size_t room = std::size_t(std::max(0.0, std::ceil(view.size().width() * view.size().height() / 1000) - 1));
    const bool thinsOut = all && m_labels.thinOut && !view.isPerspective();
    // The project's own points first: they have the first claim on the room.
    const CgPointsCollectionQM &sets = m_document->cgPoints();
    std::vector<const CgPoints *> shown{sets.activeSet()};
    for (const CgPoints *set : sets)
        if (all && set != sets.activeSet() && set->hasBits(Object::visible))
            shown.push_back(set);
    for (const CgPoints *each : shown) {
        const auto *set = dynamic_cast<const CgPointsQM *>(each);
        if (!set || !set->scene() || !set->segmentKey())
            continue;
        const auto markers = pickArea(*set->scene(), set->segmentKey(), view, QRectF(QPointF(0, 0), view.size()),
            Markers, thinsOut ? 4 * room + 1 : ~std::size_t(0), false);
        std::vector<const CgPointQM *> points = pointsOf(*set, markers);
        std::erase_if(points, [&](const CgPointQM *point) { return !isLabelled(*set, *point, all); });
        if (thinsOut) {
            if (points.size() > room || markers.size() > 4 * room)
                continue;
            room -= points.size();
        }
        for (const CgPointQM *point : points)
            addLabels(*set, *point, view, labels);
    }
    return labels;
}

bool DocumentMapHost::isLabelled(const CgPointsQM &set, const CgPointQM &point, bool all) const
{
    const bool isFaded = set.rules().fadeStakedOut && point.getRole() == EnumSurveyRoleType::stakedOut;
    return !isFaded && (all || IsAlwaysLabelled(point)) && point.LabelsShown();
}

void DocumentMapHost::addLabels(
    const CgPointsQM &set, const CgPointQM &point, const View &view, std::vector<MapLabel> &labels) const
{
    const QPointF at = view.toPixel(Point{point.getEasting(), point.getNorthing(), point.getElevation()});
    using Side = scene::Alignment;
    constexpr Side above{Side::Start, Side::Bottom}, below{Side::Start, Side::Top};
    if (m_labels.names)
        labels.push_back({at + QPointF(8, 0), point.getName(), above});
    const QString code = m_labels.codes ? point.getCode() : QString();
    if (!code.trimmed().isEmpty() && code != CLoadStr(text::NoDescriptionCode) && code != CLoadStr(text::NoDescription))
        labels.push_back({at + QPointF(8, 0), code, below});
    if (m_labels.elevations && point.hasValue_Elevation() && set.rules().units)
        labels.push_back(
            {at - QPointF(8, 0), set.rules().units->FormatDistance(point.getElevation()), {Side::End, Side::Bottom}});
}
