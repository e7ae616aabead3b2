#include "document/roads/profalignqm.h"

#include "document/roads/alignmentqm.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "text_roads.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

struct Stretch {
    double from, to; // distances
};

/// Returns the curves of a profile and the straight grades between them.
std::vector<Stretch> stretchesOf(const ProfileGeometry &profile)
{
    std::vector<Stretch> all;
    const auto add = [&all](double from, double to) {
        if (to - from >= 0.001)
            all.push_back({from, to});
    };
    const auto &vertices = profile.vertices();
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        add(vertices[i - 1].end(), vertices[i].begin());
        add(vertices[i].begin(), vertices[i].end());
    }
    return all;
}

} // namespace

const AlignmentQM *ProfAlignQM::alignment() const
{
    return parent() ? dynamic_cast<const AlignmentQM *>(parent()->parent()) : nullptr;
}

ProfileGeometry ProfAlignQM::geometry() const
{
    const AlignmentQM *line = alignment();
    return ProfileGeometry(*this, line ? line->stations() : StationNumbers());
}

double ProfAlignQM::StationToDistance(double station) const
{
    const AlignmentQM *line = alignment();
    return line ? line->StationToDistance(station) : undefined;
}

static std::optional<PntXYZ> placeAt(const AlignmentGeometry &line, const ProfileGeometry &profile, double distance)
{
    auto place = line.PointAtDistance(distance, 0, true);
    if (!place)
        return std::nullopt;
    place->z = profile.ElevationAtDistance(distance);
    return isDefined(place->z) ? place : std::nullopt;
}

std::optional<PntXYZ> ProfAlignQM::PointAtDistance(double distance) const
{
    const AlignmentQM *line = alignment();
    return line ? placeAt(line->geometry(), geometry(), distance) : std::nullopt;
}

ProfileElement *ProfAlignQM::FindOverlap() const
{
    const int number = geometry().FindOverlap();
    return number < 0 ? nullptr : PVIElements().list()[std::size_t(number)];
}

ProfAlignQM::Extents ProfAlignQM::ComputeExtents() const
{
    const ProfileGeometry profile = geometry();
    const AlignmentQM *line = alignment();
    const StationNumbers stations = line ? line->stations() : StationNumbers();
    Extents extents;
    for (const ProfileGeometry::KeyPoint &point : profile.KeyPoints()) {
        const double station = stations.distanceToInternal(point.distance);
        extents.firstStation = std::fmin(extents.firstStation, station);
        extents.lastStation = std::fmax(extents.lastStation, station);
        extents.lowest = std::fmin(extents.lowest, point.elevation);
        extents.highest = std::fmax(extents.highest, point.elevation);
    }
    for (const ProfileGeometry::Vertex &vertex : profile.vertices())
        for (const double end : {vertex.begin(), vertex.end()}) { // a level grade has no high or low point
            extents.lowest = std::fmin(extents.lowest, profile.ElevationAtDistance(end));
            extents.highest = std::fmax(extents.highest, profile.ElevationAtDistance(end));
        }
    return extents;
}

void ProfAlignQM::DrawProfile(NDCModel &model, quint32 segment, double exaggeration) const
{
    const ProfileGeometry profile = geometry();
    const Extents extents = ComputeExtents();
    if (!isDefined(extents.lowest))
        return;
    const AlignmentQM *line = alignment();
    const StationNumbers stations = line ? line->stations() : StationNumbers();
    constexpr int pieces = 48;
    for (const Stretch &stretch : stretchesOf(profile)) {
        model.RestartInk();
        for (int i = 0; i <= pieces; ++i) {
            const double distance = stretch.from + (stretch.to - stretch.from) * i / pieces;
            const double elevation = profile.ElevationAtDistance(distance);
            if (isDefined(elevation))
                model.InsertInk(segment, {stations.distanceToInternal(distance), elevation * exaggeration, 0});
        }
    }
    model.RestartInk();
    const scene::Key axis = model.scene().segment(segment, "axis");
    model.scene().clear(axis, scene::Scene::Items);
    model.scene().attributes(axis).colour(scene::Lines, scene::Colour::Foreground);
    const PntXYZ corner{extents.firstStation, extents.lowest * exaggeration, 0};
    model.InsertLine(axis, corner, {extents.lastStation, corner.y, 0});
    model.InsertLine(axis, corner, {corner.x, extents.highest * exaggeration, 0});
}

/// Continues the line to the distance `to`, by chords so close to its arcs that no difference is visible.
static void subdivide(std::vector<PntXYZ> &places, double from, double to,
    const std::function<std::optional<PntXYZ>(double distance)> &placeAt)
{
    constexpr double unseen = 0.01, shortest = 0.5;
    const auto start = placeAt(from), end = placeAt(to);
    const auto leavesChord = [&](double share) {
        const auto place = placeAt(std::lerp(from, to, share));
        return place && dist(*place, {std::lerp(start->x, end->x, share), std::lerp(start->y, end->y, share)}) > unseen;
    };
    if (start && end && to - from > shortest
        && (leavesChord(0.5) || leavesChord(0.25))) { // an S-shaped line may cross the chord in the middle
        subdivide(places, from, (from + to) / 2, placeAt);
        subdivide(places, (from + to) / 2, to, placeAt);
    } else if (end) {
        places.push_back(*end);
    }
}

void ProfAlignQM::InsertGeometry(NDCModel &model)
{
    const AlignmentQM *alignment = this->alignment();
    if (Object *profile = parent(); profile && !profile->segmentKey())
        profile->CreateNDCSegment({});
    if (!segmentKey())
        CreateNDCSegment({});
    if (!alignment || !segmentKey())
        return;
    model.scene().clear(segmentKey(), scene::Scene::Items);
    model.scene().attributes(segmentKey()).setSelectable(scene::Everything, false);
    raiseBits(drawn);
    const AlignmentGeometry line = alignment->geometry();
    const ProfileGeometry profile = geometry();
    for (const Stretch &stretch : stretchesOf(profile)) {
        const auto place = [&](double distance) { return placeAt(line, profile, distance); };
        const double step = (std::min(stretch.to, line.length()) - stretch.from) / model.ViewResolution();
        std::vector<PntXYZ> places;
        if (const auto start = place(stretch.from))
            places.push_back(*start);
        for (int i = 0; i < model.ViewResolution(); ++i)
            subdivide(places, stretch.from + step * i, stretch.from + step * (i + 1), place);
        if (places.size() < 2)
            continue;
        model.InsertPolyline(segmentKey(), places);
        model.InsertMarker(segmentKey(), places.front());
        model.InsertMarker(segmentKey(), places.back());
    }
}

void ProfAlignQM::getHUDInfo(QString &info) const
{
    ProfAlign::getHUDInfo(info);
    info += (info.isEmpty() ? "" : "\n") + CLoadStr(text::ProfileInfo) + getName();
}
