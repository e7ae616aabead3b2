#include "document/roads/allroads.h"

#include "document/lxdocqm.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/roadpoints.h"

std::vector<AlignmentQM *> allRoads(const LXDocQM &design)
{
    std::vector<AlignmentQM *> roads;
    for (const Alignments *set : design.alignments())
        for (AlignmentQM *road : set->childList<AlignmentQM>())
            roads.push_back(road);
    return roads;
}

QStringList namesApartFromPoints(const LXDocQM &design)
{
    QStringList names;
    for (const AlignmentQM *road : allRoads(design)) {
        if (surveyPointsOf(*road).isEmpty())
            names << road->getName();
    }
    for (const Surfaces *set : design.surfaces()) {
        for (const Surface *surface : set->surfaces()) {
            if (surface->getDefinition())
                names << surface->getName();
        }
    }
    return names;
}
