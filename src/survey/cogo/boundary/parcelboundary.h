#pragma once

#include "coding/path.h"

class LXDocQM;
class ParcelQM;
class ParcelsQM;

/// Returns all groups of parcels in the design. Each group is followed by the groups within its parcels.
std::vector<ParcelsQM *> parcelGroupsOf(const LXDocQM &design);
/// Returns the parcel with this name, or nullptr. If several groups use the name, the parcel with the boundary nearest
/// to `near` is returned.
const ParcelQM *findParcel(const LXDocQM &design, const QString &name, const PntXYZ &near);

struct ParcelBoundary {
    Path path; // its vertices have no names
    bool isComplete = true; // false if parts of the boundary are neither straight lines nor arcs
};
ParcelBoundary boundaryOf(const ParcelQM &parcel);
