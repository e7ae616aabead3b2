#include "document/roads/allroads.h"

#include "document/lxdocqm.h"
#include "document/roads/alignmentqm.h"

std::vector<AlignmentQM *> allRoads(const LXDocQM &design)
{
    std::vector<AlignmentQM *> roads;
    for (const Alignments *set : design.alignments())
        for (AlignmentQM *road : set->childList<AlignmentQM>())
            roads.push_back(road);
    return roads;
}
