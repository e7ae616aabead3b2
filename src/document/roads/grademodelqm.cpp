#include "document/roads/grademodelqm.h"

#include "document/lxdocqm.h"
#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

constexpr double stepMetres = 5; // between the cross lines of strips
constexpr int firstLeftColour = 23, firstRightColour = 33;
const QString builtSurfaceDescription = QStringLiteral("template");

double stepFor(const Object &object)
{
    const CSurveyUtility *units = unitsOf(object);
    return units ? units->fromMetres(stepMetres) : stepMetres;
}

/// Returns the distances at which the strip of a zone is divided: the zone's ends, the joints of the road's elements,
/// and steps in between.
std::vector<double> stationsAlong(const AlignmentGeometry &line, double from, double to, double step)
{
    from = std::max(from, 0.0);
    to = std::fmin(to, line.length()); // a zone without an end reaches to the end of the road
    std::vector<double> places;
    if (!(from < to))
        return places;
    places.push_back(from);
    for (const AlignmentGeometry::Element &element : line.elements())
        for (int i = element.firstPiece; i < element.firstPiece + element.pieceCount; ++i) {
            const double start = line.pieceStart(i), end = start + line.piece(i).length();
            if (end <= from || start >= to)
                continue;
            const double first = std::max(start, from), last = std::min(end, to);
            const int pieces = int(std::ceil((last - first) / step));
            for (int n = 1; n <= pieces; ++n)
                places.push_back(first + (last - first) * n / pieces);
        }
    return places;
}

/// Returns the strip of the road to which each zone belongs, from 1. A zone that begins where another one ends
/// continues its strip.
std::map<const Zone *, int> stripsOf(const std::vector<Zone *> &zones)
{
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= 0.0001; };
    std::vector<std::pair<double, double>> strips; // from station to station
    std::map<const Zone *, int> numbers;
    for (const Zone *zone : zones) {
        const double from = zone->getStaStart(), to = zone->hasValue_StaEnd() ? zone->getStaEnd() : HUGE_VAL;
        auto strip = std::ranges::find_if(
            strips, [&](const auto &each) { return isSame(each.second, from) || isSame(each.first, to); });
        if (strip == strips.end())
            strip = strips.insert(strip, {from, to});
        *strip = {std::min(strip->first, from), std::max(strip->second, to)};
        numbers[zone] = int(strip - strips.begin()) + 1;
    }
    return numbers;
}

} // namespace

RoadLine::RoadLine(const AlignmentQM &alignment) : m_line(alignment)
{
    if (const ProfAlignQM *profile = alignment.currentProfile())
        m_profile = profile->geometry();
}

std::optional<PntXYZ> RoadLine::placeAt(double distance, double offset) const
{
    if (!(distance >= -0.0001 && distance <= m_line.length() + 0.001))
        return std::nullopt;
    auto place = m_line.PointAtDistance(distance, offset);
    if (place)
        place->z = m_profile.ElevationAtDistance(distance);
    return place;
}

// One side

std::vector<int> ZonesQM::sides() const
{
    switch (getSide()) {
    case EnumSideofRoadType::left:
        return {-1};
    case EnumSideofRoadType::both:
        return {-1, 1};
    default:
        return {1};
    }
}

void ZonesQM::ColourZones(NDCModel &model)
{
    int colour = getSide() == EnumSideofRoadType::left ? firstLeftColour : firstRightColour;
    for (Zone *zone : zonesByPriority()) {
        if (!zone->segmentKey())
            zone->CreateNDCSegment({});
        if (!zone->segmentKey())
            continue;
        scene::Attributes &look = model.scene().attributes(zone->segmentKey());
        look.colour(scene::Faces, colour++);
        look.colour(scene::Edges, scene::Colour::Foreground);
        look.colour(scene::Lines, 5);
    }
}

void ZonesQM::BuildGraphics(NDCModel &model, const RoadLine &road, bool threeD, bool facesOn, double step)
{
    if (!segmentKey())
        CreateNDCSegment({});
    if (!segmentKey())
        return;
    scene::Attributes &look = model.scene().attributes(segmentKey());
    look.show(scene::Lines | scene::Edges);
    look.show(scene::Faces, facesOn);
    ColourZones(model);
    ResetGraphics(model);

    const StationNumbers &stations = road.line().stations();
    for (Zone *zone : zonesByPriority())
        for (const int side : sides()) {
            std::optional<std::array<scene::Point, 2>> previous;
            for (const double distance : stationsAlong(road.line(), stations.internalToDistance(zone->getStaStart()),
                     stations.internalToDistance(zone->getStaEnd()), step)) {
                const double internal = stations.distanceToInternal(distance);
                const double outer = getZoneOffset(*zone, internal), inner = outer - zone->getWidthAtSta(internal);
                const VertOffset heights = getZoneVertOffset(*zone, internal);
                const auto from = road.placeAt(distance, side * inner), to = road.placeAt(distance, side * outer);
                if (!from || !to) {
                    previous.reset();
                    continue;
                }
                const std::array<scene::Point, 2> across{
                    scene::Point{from->x, from->y, threeD ? from->z + heights.inner : 0},
                    scene::Point{to->x, to->y, threeD ? to->z + heights.outer : 0}};
                if (previous) {
                    const scene::Point corners[] = {(*previous)[0], (*previous)[1], across[1], across[0]};
                    model.scene().insertPolygon(zone->segmentKey(), corners);
                }
                previous = across;
            }
        }
    raiseBits(drawn);
}

void ZonesQM::ResetGraphics(NDCModel &model)
{
    for (const Zone *each : zone())
        if (each->segmentKey())
            model.scene().clear(each->segmentKey(), scene::Scene::Items);
}

void ZonesQM::DrawSection(NDCModel &model, quint32 segment, Station internal, double baseElevation, double scale) const
{
    const std::vector<Edge> edges = edgesAt(internal);
    if (edges.empty())
        return;
    for (const int side : sides()) {
        std::vector<PntXYZ> line{{0, baseElevation * scale, 0}};
        for (const Edge &edge : edges) {
            line.push_back({side * edge.outerOffset, (baseElevation + edge.vertical.outer) * scale, 0});
            model.InsertMarker(segment, line.back());
        }
        model.InsertPolyline(segment, line);
    }
}

// The template

AlignmentQM *GradeSurfaceQM::alignment() const
{
    const Object *root = this;
    while (root->parent())
        root = root->parent();
    const auto document = dynamic_cast<const LXDocQM *>(root);
    return document && hasValue_AlignmentRef() ? document->FindAlignment(getAlignmentRef()) : nullptr;
}

std::optional<double> GradeSurfaceQM::internalOf(std::optional<double> station) const
{
    const AlignmentQM *line = station ? alignment() : nullptr;
    if (!line)
        return station;
    const StationNumbers stations = line->stations();
    return stations.distanceToInternal(stations.StationToDistance(*station));
}

void GradeSurfaceQM::BuildGraphics(NDCModel &model, bool threeD, bool facesOn)
{
    if (!segmentKey())
        CreateNDCSegment({});
    const AlignmentQM *line = alignment();
    if (!segmentKey() || !line)
        return;
    const RoadLine road(*line);
    for (ZonesQM *zones : zoneSets())
        zones->BuildGraphics(model, road, threeD, facesOn, stepFor(*this));
}

void GradeSurfaceQM::ResetZones(NDCModel &model)
{
    for (ZonesQM *zones : zoneSets())
        zones->ResetGraphics(model);
}

GradeSurfaceQM::Extents GradeSurfaceQM::ComputeSectionExtents(std::optional<double> station) const
{
    Extents extents;
    const auto internal = internalOf(station);
    for (const ZonesQM *zones : zoneSets())
        for (const Zones::Edge &edge : zones->edgesAt(internal)) {
            extents.lowest = std::fmin(extents.lowest, edge.vertical.outer);
            extents.highest = std::fmax(extents.highest, edge.vertical.outer);
            for (const int side : zones->sides()) {
                extents.left = side < 0 ? std::fmin(extents.left, -edge.outerOffset) : extents.left;
                extents.right = side > 0 ? std::fmax(extents.right, edge.outerOffset) : extents.right;
            }
        }
    return extents;
}

void GradeSurfaceQM::DrawSectionAtStation(
    NDCModel &model, quint32 segment, std::optional<double> station, double scale) const
{
    const auto internal = internalOf(station);
    for (const ZonesQM *zones : zoneSets())
        zones->DrawSection(model, segment, internal, 0, scale);
}

GradeSurfaceQM::BuiltSection GradeSurfaceQM::BuildCrossSection(double station, bool addToSet)
{
    const AlignmentQM *line = alignment();
    return line ? buildSectionAt(line->stations().StationToDistance(station), addToSet) : BuiltSection();
}

GradeSurfaceQM::BuiltSection GradeSurfaceQM::buildSectionAt(double distance, bool addToSet)
{
    AlignmentQM *line = alignment();
    if (!line)
        return {};
    const RoadLine road(*line);
    const StationNumbers &stations = road.line().stations();
    const double station = stations.DistanceToStation(distance), internal = stations.distanceToInternal(distance);
    const auto hinge = road.placeAt(distance, 0);
    if (!hinge)
        return {};

    BuiltSection built;
    CrossSectQM *section = addToSet ? line->FindCrossSection(station) : nullptr;
    if (!section) {
        built.section = std::make_unique<CrossSectQM>(&line->ensureCrossSects());
        section = built.section.get();
        section->setSta(internal);
        if (addToSet)
            line->ensureCrossSects().CrossSectList().append(std::move(built.section));
    }
    auto surface = std::make_unique<CrossSectSurfQM>();
    surface->setName(getName());
    surface->setDesc(builtSurfaceDescription);
    section->takeChild(section->FindSurface(surface->label()));
    built.surface = section->Surfaces().append(std::move(surface));
    PntList2D *pairs = built.surface->getPntList2D().append(std::make_unique<PntList2D>());
    // The corners are ordered from the left edge to the right one. They are not sorted by offset, so that the foot and
    // top of a kerb keep their order.
    struct Corner {
        CrossSectSurf::Pair pair;
        int strip;
    };
    std::vector<Corner> all{{{0, hinge->z}, 0}};
    for (const int side : {-1, 1})
        for (const ZonesQM *zones : zoneSets()) {
            const std::vector<int> sides = zones->sides();
            if (std::find(sides.begin(), sides.end(), side) == sides.end())
                continue;
            const std::map<const Zone *, int> strips = stripsOf(zones->zonesByPriority());
            for (const Zones::Edge &edge : zones->edgesAt(internal)) {
                if (const auto slopes = edge.zone->getCutFillAtSta(internal))
                    (side < 0 ? built.surface->leftSlopes : built.surface->rightSlopes)
                        = {slopes->cutSlope, slopes->fillSlope};
                const CrossSectSurf::Pair pair{side * edge.outerOffset, hinge->z + edge.vertical.outer};
                all.insert(side < 0 ? all.begin() : all.end(), {pair, side * strips.at(edge.zone)});
            }
            break;
        }
    for (const auto &[pair, strip] : all)
        if (isDefined(pair.offset) && isDefined(pair.elevation)) {
            pairs->append(pair.offset, pair.elevation);
            built.strips.push_back(strip);
        }
    return built;
}
