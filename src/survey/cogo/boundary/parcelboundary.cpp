#include "survey/cogo/boundary/parcelboundary.h"

#include "datamodel/roads/alignmentgeometry.h"
#include "document/lxdocqm.h"
#include "document/parcelsqm.h"
#include "document/roads/coordgeomqm.h"

namespace {

void addGroup(ParcelsQM &group, std::vector<ParcelsQM *> &groups)
{
    groups.push_back(&group);
    for (const ParcelQM *parcel : group.parcels()) {
        if (auto *inner = dynamic_cast<ParcelsQM *>(parcel->getExtraElement()))
            addGroup(*inner, groups);
    }
}

double distanceTo(const ParcelQM &parcel, const PntXYZ &place)
{
    const CoordGeom *geometry = parcel.getCoordGeom();
    const auto foot = geometry ? AlignmentGeometry(*geometry).DistanceOffsetOfPoint(place, true) : std::nullopt;
    double nearest = foot ? std::abs(foot->offset) : std::numeric_limits<double>::infinity();
    for (const PathVertex &vertex : boundaryOf(parcel).path.vertices) {
        if (vertex.kind == Straight)
            nearest = std::min(nearest, dist(vertex.point, place));
    }
    return nearest;
}

} // namespace

std::vector<ParcelsQM *> parcelGroupsOf(const LXDocQM &design)
{
    std::vector<ParcelsQM *> groups;
    for (ParcelsQM *group : design.parcels())
        addGroup(*group, groups);
    return groups;
}

const ParcelQM *findParcel(const LXDocQM &design, const QString &name, const PntXYZ &near)
{
    const ParcelQM *found = nullptr;
    for (const ParcelsQM *group : parcelGroupsOf(design)) {
        for (const ParcelQM *parcel : group->parcels()) {
            if (parcel->getName() == name && (!found || distanceTo(*parcel, near) < distanceTo(*found, near)))
                found = parcel;
        }
    }
    return found;
}

ParcelBoundary boundaryOf(const ParcelQM &parcel)
{
    ParcelBoundary boundary;
    const auto *geometry = dynamic_cast<const CoordGeomQM *>(parcel.getCoordGeom());
    if (!geometry)
        return boundary;
    const auto gather = [&](const Pnt &point, int kind) {
        boundary.path.vertices.push_back({Pnt(PntXYZ(point)), kind});
    };
    boundary.isComplete = !geometry->StoreAsPoints({[](Pnt &) { return std::nullopt; }, gather});
    for (const CoordGeomType *element : geometry->GeomList())
        boundary.isComplete &= !getSegment(*element).empty();
    return boundary;
}
