#include "exchange/backgrounds/revisedroads.h"

#include "document/lxdocqm.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/allroads.h"
#include "document/roads/crosssectsqm.h"
#include "exchange/backgrounds/designmarks.h"

namespace {

Element &setOf(const AlignmentQM &road) { return static_cast<Element &>(*road.parent()); }

/// Whether the file says anything about the road that the design does not. What was added to the road here is none.
bool isRevised(const AlignmentQM &ours, const AlignmentQM &theirs)
{
    DesignMarks known;
    for (const auto &part : ours.children())
        known.insert(markOf(*part));
    const bool startsElsewhere = theirs.hasValue_StaStart() && theirs.getStaStart() != ours.getStaStart();
    return startsElsewhere
        || std::ranges::any_of(theirs.children(), [&](const auto &part) { return !known.contains(markOf(*part)); });
}

template <class Part> void copyMissing(const AlignmentQM &from, AlignmentQM &to)
{
    if (!to.childList<Part>().isEmpty())
        return;
    for (const Part *part : from.childList<Part>()) {
        auto copy = part->newOfKind();
        Object &added = *to.addChild(std::move(copy));
        added.Copy(*part);
    }
}

QMultiHash<QString, AlignmentQM *> roadsByName(const LXDocQM &design)
{
    QMultiHash<QString, AlignmentQM *> roads;
    for (AlignmentQM *road : allRoads(design))
        roads.insert(road->getName(), road);
    return roads;
}

} // namespace

RevisedRoads::RevisedRoads(LXDocQM &file, LXDocQM &design) : m_file(file)
{
    // Of several roads of one name nobody can tell which is meant.
    const auto ours = roadsByName(design), theirs = roadsByName(file);
    for (const auto &[name, road] : theirs.asKeyValueRange())
        if (ours.count(name) == 1 && theirs.count(name) == 1 && isRevised(*ours.value(name), *road))
            m_roads.push_back({ours.value(name), road});
}

RevisedRoads::~RevisedRoads() = default;

QStringList RevisedRoads::names() const
{
    QStringList names;
    for (const Road &road : m_roads)
        names << road.theirs->getName();
    names.sort();
    return names;
}

void RevisedRoads::takeOver()
{
    for (Road &road : m_roads) {
        copyMissing<Profile>(*road.ours, *road.theirs);
        copyMissing<CrossSectsQM>(*road.ours, *road.theirs);
        Element &set = setOf(*road.ours), &theirSet = setOf(*road.theirs);
        road.replaced = set.takeChild(road.ours);
        set.addChild(theirSet.takeChild(road.theirs));
        if (theirSet.children().empty())
            m_file.alignments().takeChild(&theirSet);
    }
}

void RevisedRoads::takeBack()
{
    for (Road &road : m_roads)
        if (road.replaced) {
            Element &set = setOf(*road.theirs);
            set.takeChild(road.theirs);
            set.addChild(std::move(road.replaced));
        }
}
