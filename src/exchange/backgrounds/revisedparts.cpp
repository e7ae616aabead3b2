#include "exchange/backgrounds/revisedparts.h"

#include "document/landxml.h"
#include "document/roads/allroads.h"
#include "document/roads/crosssectsqm.h"
#include "document/roads/grademodelqm.h"
#include "document/roads/listname.h"
#include "document/roads/movedstations.h"
#include "document/roads/roadpoints.h"

#include <QFile>

#include <ranges>

namespace {

using Kind = RevisedParts::Kind;

Element &setOf(const Object &part) { return static_cast<Element &>(*part.parent()); }

CgPoints *pointSet(Element &set) { return dynamic_cast<CgPoints *>(&set); }

Element &setsOf(const LXDocQM &design, Kind kind)
{
    Element *const sets[] = {&design.alignments(), &design.gradeModels(), &design.parcels(), &design.planFeatures(),
        &design.surfaces(), &design.roadways(), &design.cgPoints()};
    return *sets[kind];
}

/// A template may have its name from its set, or none.
QString nameOf(const Object &part)
{
    const auto roadTemplate = dynamic_cast<const GradeSurface *>(&part);
    if (!roadTemplate)
        return QString::fromUtf8(part.rawName());
    const QString own = roadTemplate->getName(), road = roadTemplate->getAlignmentRef();
    const QString name = own.isEmpty() ? QString::fromUtf8(setOf(part).rawName()) : own;
    return name.isEmpty() ? road : QStringLiteral("%1 (%2)").arg(name, road);
}

using Parts = QMultiMap<QString, Object *>;

void addPoints(const Element &sets, Parts &parts)
{
    for (const CgPoints *set : sets.childList<CgPoints>()) {
        addPoints(*set, parts);
        for (CgPoint *point : set->points())
            parts.insert(point->getName(), point);
    }
}

bool isPart(const Object &child, Kind kind)
{
    if (kind == Kind::Roads)
        return dynamic_cast<const AlignmentQM *>(&child);
    if (kind == Kind::Templates)
        return dynamic_cast<const GradeSurface *>(&child);
    return dynamic_cast<const Element *>(&child) && !child.rawName().isEmpty();
}

Parts partsOf(const LXDocQM &design, Kind kind)
{
    Parts parts;
    if (kind == Kind::Points)
        addPoints(design.cgPoints(), parts);
    else
        for (const Element *set : setsOf(design, kind).childList<Element>())
            for (const auto &part : set->children())
                if (isPart(*part, kind))
                    parts.insert(nameOf(*part), part.get());
    return parts;
}

std::unique_ptr<Object> take(const Object &part)
{
    Element &set = setOf(part);
    CgPoints *points = pointSet(set);
    return points ? points->points().take(static_cast<CgPoint *>(const_cast<Object *>(&part))) : set.takeChild(&part);
}

/// A set of points makes its own kind of them.
Object *put(std::unique_ptr<Object> part, Element &set)
{
    CgPoints *points = pointSet(set);
    return points ? points->points().append(points->copyOf(static_cast<const CgPoint &>(*part)))
                  : set.addChild(std::move(part));
}

/// Without one, a file only has other parts of a road, such as its profile.
bool hasLine(const Element &road) { return !road.childList<CoordGeom>().isEmpty(); }

/// Whether the file says anything about the road that the design does not. What was added to the road here is none;
/// station equations only come from files.
bool isRevised(const Object &ours, const Object &theirs)
{
    if (CgPoints *set = pointSet(setOf(ours)))
        return contentMarkOf(ours) != contentMarkOf(*set->copyOf(static_cast<const CgPoint &>(theirs)));
    const auto ourRoad = dynamic_cast<const AlignmentQM *>(&ours), road = dynamic_cast<const AlignmentQM *>(&theirs);
    if (!ourRoad || !road)
        return markOf(ours) != markOf(theirs);
    DesignMarks known;
    for (const auto &part : ourRoad->children())
        known.insert(markOf(*part));
    const bool startsElsewhere = road->hasValue_StaStart() && road->getStaStart() != ourRoad->getStaStart();
    const bool lacksEquation = hasLine(*road) && road->staequation().size() < ourRoad->staequation().size();
    return startsElsewhere || lacksEquation
        || std::ranges::any_of(road->children(), [&](const auto &part) { return !known.contains(markOf(*part)); });
}

template <class Part> void copyMissing(const Element &from, Element &to)
{
    if (!to.childList<Part>().isEmpty())
        return;
    for (const Part *part : from.childList<Part>())
        to.addChild(part->newOfKind())->Copy(*part);
}

void copyMissingLine(const AlignmentQM &from, AlignmentQM &to)
{
    if (hasLine(to))
        return;
    copyMissing<Start>(from, to);
    copyMissing<CoordGeom>(from, to);
    copyMissing<StaEquation>(from, to);
    if (!to.hasValue_StaStart())
        to.setStaStart(from.getStaStart());
    to.setLength(from.getLength());
}

/// Those of the outermost zone that has some count. A zone that is longer now has them to its end.
void copySlopes(const Zones &from, Zones &to)
{
    const std::vector<Zone *> zones = from.zonesByPriority();
    const auto source
        = std::find_if(zones.rbegin(), zones.rend(), [](const Zone *zone) { return !zone->zonecutfill().isEmpty(); });
    for (Zone *zone : source == zones.rend() ? std::vector<Zone *>() : to.zone().list())
        for (const ZoneCutFill *slopes : (*source)->zonecutfill()) {
            ZoneCutFill *copy = zone->zonecutfill().append(std::make_unique<ZoneCutFill>());
            copy->Copy(*slopes);
            if (slopes->getStaStart() == (*source)->getStaStart())
                copy->setStaStart(zone->getStaStart());
            if (slopes->getStaEnd() == (*source)->getStaEnd())
                copy->setStaEnd(zone->getStaEnd());
        }
}

/// The surveyor types the side slopes of a template whose file has none.
void copyMissingSlopes(const Object &ours, Object &theirs)
{
    const auto from = dynamic_cast<const GradeSurface *>(&ours);
    const auto to = dynamic_cast<GradeSurface *>(&theirs);
    const auto hasSlopes = [](const Zones *zones) {
        return std::ranges::any_of(
            zones->zone().list(), [](const Zone *zone) { return !zone->zonecutfill().isEmpty(); });
    };
    if (!from || !to || std::ranges::any_of(to->zones().list(), hasSlopes))
        return;
    for (const Zones *own : from->zones())
        for (Zones *side : to->zones())
            if (side->getSide() == own->getSide())
                copySlopes(*own, *side);
}

/// They know it by name. Those with one of the marks stay with the old name.
void handTemplatesOver(const LXDocQM &design, const RoadRenaming &names, const DesignMarks &except = {})
{
    const auto &[from, to] = names;
    for (const GradeModel *set : design.gradeModels())
        for (GradeSurface *each : set->gradeSurfaces()) {
            const bool isMeant = each->getAlignmentRef() == from || each->getStationAlignmentRef() == from;
            if (!isMeant || except.contains(markOf(*each)))
                continue;
            if (each->getAlignmentRef() == from)
                each->setAlignmentRef(to);
            if (each->getStationAlignmentRef() == from)
                each->setStationAlignmentRef(to);
        }
}

void renameRoad(const LXDocQM &design, const RoadRenaming &names)
{
    if (AlignmentQM *road = design.FindAlignment(names.first))
        road->setName(names.second);
    handTemplatesOver(design, names);
}

/// Into the set of the same name, or a new one.
Object *addCopy(const Object &part, LXDocQM &document, Kind kind)
{
    const Element &original = setOf(part);
    Element *set = setsOf(document, kind).childList<Element>().find(QString::fromUtf8(original.rawName()));
    if (!set) {
        set = static_cast<Element *>(document.add(
            kind == Kind::Points ? std::unique_ptr<Object>(document.newPointSet()) : original.newOfKind()));
        set->Object::Copy(original);
    }
    if (CgPoints *points = pointSet(*set))
        return points->points().append(points->copyOf(static_cast<const CgPoint &>(part)));
    Object *copy = set->addChild(part.newOfKind());
    copy->Copy(part);
    return copy;
}

/// The numbers of what was replaced are in the project's unit, whatever that is called by now.
void takeUnits(LXDocQM &kept, const LXDocQM &design)
{
    kept.units().DeleteAll();
    for (const Units *own : design.units())
        kept.units().append(std::make_unique<Units>())->Copy(*own);
}

std::optional<Failure> save(LXDocQM &kept, const QString &path)
{
    return kept.SaveAsLandXML(path, LXDocQM::Parts::design());
}

} // namespace

RevisedParts::RevisedParts(
    LXDocQM &file, LXDocQM &design, const DesignMarks &earlier, std::vector<RoadRenaming> renamed)
    : m_file(file),
      m_design(design),
      m_earlier(earlier),
      m_renamed(std::move(renamed))
{
    const auto noteSuperseded = [&](const Object *own) {
        if (!own || m_superseded.contains(own)) // by its former name
            return;
        if (earlier.contains(markOf(*own)))
            m_superseded << own;
        else if (const auto road = dynamic_cast<const AlignmentQM *>(own); road && hasOriginIn(earlier, *road))
            m_changedHere << own;
    };
    for (const RoadRenaming &names : m_renamed) {
        noteSuperseded(design.FindAlignment(names.first));
        renameRoad(design, names);
    }
    // Of several roads of one name nobody can tell which is meant.
    for (const Kind kind : allKinds) {
        const Parts ours = partsOf(design, kind), theirs = ours.isEmpty() ? Parts() : partsOf(file, kind);
        for (const auto &[name, part] : theirs.asKeyValueRange()) {
            Object *own = ours.value(name);
            if (ours.count(name) != 1 || theirs.count(name) != 1 || own->rawName() != part->rawName())
                continue;
            copyMissingSlopes(*own, *part);
            const bool isRenamed = kind == Roads && !formerName(name).isEmpty();
            if (!isRenamed && !isRevised(*own, *part))
                continue;
            noteSuperseded(own);
            m_parts[kind].push_back({name, own, part});
        }
    }
}

RevisedParts::~RevisedParts() = default;

QStringList RevisedParts::names(Kind kind) const
{
    QStringList names;
    for (const Part &part : m_parts[kind])
        if (!part.replaced)
            names << part.name;
    return names;
}

QString RevisedParts::formerName(const QString &road) const
{
    const auto names = std::ranges::find(m_renamed, road, &RoadRenaming::second);
    return names == m_renamed.end() ? QString() : names->first;
}

void RevisedParts::removeEmptySets()
{
    for (const Kind kind : allKinds)
        for (Element *set : setsOf(m_file, kind).childList<Element>().list())
            if (set->children().empty() && !(pointSet(*set) && !pointSet(*set)->points().isEmpty()))
                setsOf(m_file, kind).takeChild(set);
}

/// What lies along the line and is not in the file, at its places on the ground. A profile that was typed before the
/// file had any gives way to those.
void RevisedParts::keepAlong(const AlignmentQM &own, AlignmentQM &next)
{
    const AlignmentGeometry former = own.geometry(), now = next.geometry();
    const double movedBy = stationsMovedBy(former, now);
    const QStringList names = namesOf(next.namedProfiles());
    QSet<const Object *> ofOffice;
    for (const auto &[name, design] : own.namedProfiles())
        if (names.contains(name) || m_earlier.contains(markOf(*design->parent())))
            ofOffice << design->parent();
    const bool hasProfiles = !next.profile().isEmpty(), hasSections = next.crossSects();
    bool hasKept = false;
    for (const Profile *profile : own.profile()) {
        const bool isTyped = !ofOffice.contains(profile);
        if (hasProfiles && (!isTyped || ofOffice.isEmpty()))
            continue;
        auto &copy = static_cast<Profile &>(*next.addChild(profile->newOfKind()));
        copy.Copy(*profile);
        moveStations(copy, movedBy);
        hasKept = true;
        if (isTyped)
            m_typed.insert(markOf(copy));
        if (hasProfiles)
            m_besideOffice << QStringLiteral("%1 (%2)").arg(profile->getName(), next.getName());
    }
    copyMissing<CrossSectsQM>(own, next);
    CrossSectsQM *sections = hasSections ? nullptr : next.crossSects();
    if (sections)
        moveStations(*sections, movedBy);
    hasKept |= sections != nullptr;
    for (const GradeModel *set : m_design.gradeModels())
        for (const GradeSurface *each : set->gradeSurfaces())
            hasKept |= each->getAlignmentRef() == next.getName();
    if (hasKept && isTurnedRound(former, now))
        m_turnedRound << next.getName();
}

void RevisedParts::takeOver(Part &part)
{
    if (const auto road = dynamic_cast<AlignmentQM *>(part.theirs)) {
        const auto &own = static_cast<const AlignmentQM &>(*part.ours);
        copyMissingLine(own, *road);
        keepAlong(own, *road);
    }
    Element &set = setOf(*part.ours);
    part.replaced = take(*part.ours);
    part.theirs = put(take(*part.theirs), set);
}

void RevisedParts::takeRenamed()
{
    for (Part &part : m_parts[Roads])
        if (!formerName(part.name).isEmpty())
            takeOver(part);
    removeEmptySets();
}

void RevisedParts::takeOver(Kind kind)
{
    for (Part &part : m_parts[kind])
        if (!part.replaced)
            takeOver(part);
    removeEmptySets();
}

void RevisedParts::leave(Kind kind)
{
    std::erase_if(m_parts[kind], [](const Part &part) { return !part.replaced && take(*part.theirs); });
    removeEmptySets();
}

void RevisedParts::joinSets()
{
    for (GradeModel *set : m_file.gradeModels()) {
        GradeModel *own = set->rawName().isEmpty() ? nullptr : m_design.gradeModels().find(set->getName());
        const Parts known = partsOf(m_design, Templates);
        for (const GradeSurface *each : own ? set->gradeSurfaces().list() : std::vector<GradeSurface *>())
            if (!known.contains(nameOf(*each)))
                own->addChild(set->takeChild(each));
    }
    removeEmptySets();
}

void RevisedParts::takeBack()
{
    for (const Kind kind : allKinds)
        for (Part &part : m_parts[kind])
            if (part.replaced) {
                Element &set = setOf(*part.theirs);
                take(*part.theirs);
                put(std::move(part.replaced), set);
            }
    for (const auto &[former, now] : m_renamed | std::views::reverse)
        renameRoad(m_design, {now, former});
    m_renamed.clear();
}

std::optional<Failure> RevisedParts::keepReplaced(const QString &path) const
{
    LXDocQM kept;
    if (auto failure = QFile::exists(path) ? LandXML().Load(path, kept) : std::nullopt)
        return failure;
    bool hasNew = false;
    for (const Kind kind : allKinds)
        for (const Part &part : m_parts[kind]) {
            const QString former = kind == Roads ? formerName(part.name) : QString();
            if (!part.replaced || m_superseded.contains(part.ours)
                || partsOf(kept, kind).contains(former.isEmpty() ? part.name : former))
                continue;
            hasNew = true;
            Object *copy = addCopy(*part.ours, kept, kind);
            if (former.isEmpty())
                continue;
            static_cast<AlignmentQM *>(copy)->setName(former);
            static_cast<AlignmentQM *>(copy)->setNextName(part.name);
        }
    takeUnits(kept, m_design);
    return hasNew ? save(kept, path) : std::nullopt;
}

DesignMarks RevisedParts::staying() const
{
    DesignMarks marks = m_typed;
    for (const Part &part : m_parts[Roads])
        if (part.replaced && m_changedHere.contains(part.ours))
            marks.insert(markOf(*part.theirs));
    return marks;
}

std::optional<Failure> renamePointsOfReplaced(
    const QString &path, const std::vector<std::pair<QString, QString>> &names)
{
    LandXML reader;
    if (auto failure = reader.ParseFile(path))
        return failure;
    bool isMeant = false;
    for (AlignmentQM *road : allRoads(*reader.document()))
        for (const auto &[oldName, newName] : names)
            if (surveyPointsOf(*road).contains(oldName)) {
                renameSurveyPoint(*road, oldName, newName);
                isMeant = true;
            }
    return isMeant ? save(*reader.document(), path) : std::nullopt;
}

/// By which a road that was replaced is in the design now; for others their own.
static QString presentNameOf(const Object &older)
{
    const auto road = dynamic_cast<const AlignmentQM *>(&older);
    return road && road->hasValue_NextName() ? road->getNextName() : nameOf(older);
}

ReplacedParts::ReplacedParts(const QString &path, LXDocQM &design, const DesignMarks &brought)
    : m_design(design),
      m_brought(brought)
{
    if (!QFile::exists(path))
        return;
    LandXML reader;
    if ((m_failure = reader.ParseFile(path)))
        return;
    m_kept = reader.takeDocument();
    takeUnits(*m_kept, design);
    design.adaptUnits(*m_kept);
    for (const Kind kind : RevisedParts::allKinds) {
        const Parts present = partsOf(design, kind);
        for (const auto &[name, older] : partsOf(*m_kept, kind).asKeyValueRange()) {
            const QString presentName = presentNameOf(*older);
            if (presentName != name && present.contains(name))
                continue; // the surveyor has made another road of that name
            const QList<Object *> successors = present.values(presentName);
            const auto unchanged = std::ranges::find_if(
                successors, [&](const Object *successor) { return brought.contains(markOf(*successor)); });
            if (successors.isEmpty() || unchanged != successors.end())
                m_parts.push_back({kind, older, successors.isEmpty() ? nullptr : *unchanged});
        }
    }
}

ReplacedParts::~ReplacedParts() = default;

QStringList ReplacedParts::names() const
{
    QStringList names;
    for (const Part &part : m_parts)
        names << nameOf(*part.older);
    return names;
}

std::vector<RoadRenaming> ReplacedParts::comeBack()
{
    std::vector<RoadRenaming> renamed;
    for (const Part &part : m_parts) {
        const RoadRenaming names{presentNameOf(*part.older), nameOf(*part.older)};
        if (names.first != names.second) {
            static_cast<AlignmentQM *>(part.older)->resetValue_NextName();
            renamed.push_back(names);
        }
        if (part.successor) {
            Element &set = setOf(*part.successor);
            const auto gone = take(*part.successor);
            put(take(*part.older), set);
        } else {
            addCopy(*part.older, m_design, part.kind);
        }
    }
    for (const RoadRenaming &names : renamed)
        handTemplatesOver(m_design, names, m_brought);
    return renamed;
}
