#include "exchange/backgrounds/revisedroads.h"

#include "document/landxml.h"
#include "document/roads/allroads.h"
#include "document/roads/crosssectsqm.h"
#include "document/roads/grademodelqm.h"
#include "document/roads/roadpoints.h"

#include <QFile>

namespace {

constexpr RevisedRoads::Kind bothKinds[] = {RevisedRoads::Roads, RevisedRoads::Templates};

Element &setOf(const Element &part) { return static_cast<Element &>(*part.parent()); }

Element &setsOf(const LXDocQM &design, RevisedRoads::Kind kind)
{
    if (kind == RevisedRoads::Roads)
        return design.alignments();
    return design.gradeModels();
}

/// A template may have its name from its set, or none.
QString nameOf(const Element &part)
{
    const auto roadTemplate = dynamic_cast<const GradeSurface *>(&part);
    if (!roadTemplate)
        return QString::fromUtf8(part.rawName());
    const QString own = roadTemplate->getName(), road = roadTemplate->getAlignmentRef();
    const QString name = own.isEmpty() ? QString::fromUtf8(setOf(part).rawName()) : own;
    return name.isEmpty() ? road : QStringLiteral("%1 (%2)").arg(name, road);
}

using Parts = QMultiMap<QString, Element *>;

Parts partsOf(const LXDocQM &design, RevisedRoads::Kind kind)
{
    Parts parts;
    for (const Element *set : setsOf(design, kind).childList<Element>())
        for (Element *part : set->childList<Element>())
            if (dynamic_cast<AlignmentQM *>(part) || dynamic_cast<GradeSurface *>(part))
                parts.insert(nameOf(*part), part);
    return parts;
}

/// Without one, a file only has other parts of a road, such as its profile.
bool hasLine(const Element &road) { return !road.childList<CoordGeom>().isEmpty(); }

/// Whether the file says anything about the road that the design does not. What was added to the road here is none;
/// station equations only come from files.
bool isRevised(const Element &ours, const Element &theirs)
{
    const auto ourRoad = dynamic_cast<const AlignmentQM *>(&ours), road = dynamic_cast<const AlignmentQM *>(&theirs);
    if (!ourRoad || !road)
        return markOf(ours) != markOf(theirs);
    DesignMarks known;
    for (const auto &part : ours.children())
        known.insert(markOf(*part));
    const bool startsElsewhere = road->hasValue_StaStart() && road->getStaStart() != ourRoad->getStaStart();
    const bool lacksEquation = hasLine(*road) && road->staequation().size() < ourRoad->staequation().size();
    return startsElsewhere || lacksEquation
        || std::ranges::any_of(theirs.children(), [&](const auto &part) { return !known.contains(markOf(*part)); });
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

/// Into the set of the same name, or a new one.
void addCopy(const Element &part, LXDocQM &document, RevisedRoads::Kind kind)
{
    const Element &original = setOf(part);
    Element *set = setsOf(document, kind).childList<Element>().find(QString::fromUtf8(original.rawName()));
    if (!set) {
        set = static_cast<Element *>(document.add(original.newOfKind()));
        set->Object::Copy(original);
    }
    set->addChild(part.newOfKind())->Copy(part);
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
    return kept.SaveAsLandXML(path, {.alignments = true, .gradeModels = true});
}

} // namespace

RevisedRoads::RevisedRoads(LXDocQM &file, LXDocQM &design) : m_file(file), m_design(design)
{
    // Of several roads of one name nobody can tell which is meant.
    for (const Kind kind : bothKinds) {
        const Parts ours = partsOf(design, kind), theirs = partsOf(file, kind);
        for (const auto &[name, part] : theirs.asKeyValueRange())
            if (Element *own = ours.value(name); ours.count(name) == 1 && theirs.count(name) == 1
                && own->rawName() == part->rawName() && isRevised(*own, *part))
                m_parts[kind].push_back({name, own, part});
    }
}

RevisedRoads::~RevisedRoads() = default;

QStringList RevisedRoads::names(Kind kind) const
{
    QStringList names;
    for (const Part &part : m_parts[kind])
        names << part.name;
    return names;
}

void RevisedRoads::removeEmptySets()
{
    for (const Kind kind : bothKinds)
        for (const Element *set : setsOf(m_file, kind).childList<Element>().list())
            if (set->children().empty())
                setsOf(m_file, kind).takeChild(set);
}

void RevisedRoads::takeOver(Kind kind)
{
    for (Part &part : m_parts[kind]) {
        if (const auto road = dynamic_cast<AlignmentQM *>(part.theirs))
            copyMissingLine(static_cast<const AlignmentQM &>(*part.ours), *road);
        copyMissing<Profile>(*part.ours, *part.theirs);
        copyMissing<CrossSectsQM>(*part.ours, *part.theirs);
        Element &set = setOf(*part.ours);
        part.replaced = set.takeChild(part.ours);
        set.addChild(setOf(*part.theirs).takeChild(part.theirs));
    }
    removeEmptySets();
}

void RevisedRoads::leave(Kind kind)
{
    for (const Part &part : m_parts[kind])
        setOf(*part.theirs).takeChild(part.theirs);
    m_parts[kind].clear();
    removeEmptySets();
}

void RevisedRoads::joinSets()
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

void RevisedRoads::takeBack()
{
    for (const Kind kind : bothKinds)
        for (Part &part : m_parts[kind])
            if (part.replaced) {
                Element &set = setOf(*part.theirs);
                set.takeChild(part.theirs);
                set.addChild(std::move(part.replaced));
            }
}

std::optional<Failure> RevisedRoads::keepReplaced(const QString &path) const
{
    LXDocQM kept;
    if (auto failure = QFile::exists(path) ? LandXML().Load(path, kept) : std::nullopt)
        return failure;
    bool hasNew = false;
    for (const Kind kind : bothKinds)
        for (const Part &part : m_parts[kind])
            if (part.replaced && !partsOf(kept, kind).contains(part.name)) {
                addCopy(*part.ours, kept, kind);
                hasNew = true;
            }
    takeUnits(kept, m_design);
    return hasNew ? save(kept, path) : std::nullopt;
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

ReplacedRoads::ReplacedRoads(const QString &path, LXDocQM &design, const DesignMarks &brought) : m_design(design)
{
    if (!QFile::exists(path))
        return;
    LandXML reader;
    if ((m_failure = reader.ParseFile(path)))
        return;
    m_kept = reader.takeDocument();
    takeUnits(*m_kept, design);
    design.adaptUnits(*m_kept);
    for (const RevisedRoads::Kind kind : bothKinds) {
        const Parts present = partsOf(design, kind);
        for (const auto &[name, older] : partsOf(*m_kept, kind).asKeyValueRange()) {
            const QList<Element *> successors = present.values(name);
            const auto unchanged = std::ranges::find_if(
                successors, [&](const Element *successor) { return brought.contains(markOf(*successor)); });
            if (successors.isEmpty() || unchanged != successors.end())
                m_parts.push_back({kind, older, successors.isEmpty() ? nullptr : *unchanged});
        }
    }
}

ReplacedRoads::~ReplacedRoads() = default;

QStringList ReplacedRoads::names() const
{
    QStringList names;
    for (const Part &part : m_parts)
        names << nameOf(*part.older);
    return names;
}

void ReplacedRoads::comeBack()
{
    for (const Part &part : m_parts)
        if (part.successor) {
            Element &set = setOf(*part.successor);
            const auto gone = set.takeChild(part.successor);
            set.addChild(setOf(*part.older).takeChild(part.older));
        } else {
            addCopy(*part.older, m_design, part.kind);
        }
}
