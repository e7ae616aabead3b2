#pragma once

#include "coding/path.h"

class LXDocQM;
class ParcelQM;
class ParcelsQM;

/// Each group is followed by those that lie within its parcels.
std::vector<ParcelsQM *> parcelGroupsOf(const LXDocQM &design);
/// Groups may use the same names: of those parcels the one whose boundary passes nearest. Null when there is none.
const ParcelQM *findParcel(const LXDocQM &design, const QString &name, const PntXYZ &near);

struct ParcelBoundary {
    Path path; // without names
    bool isComplete = true; // it has nothing but straights and arcs
};
ParcelBoundary boundaryOf(const ParcelQM &parcel);
