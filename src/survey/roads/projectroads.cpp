#include "survey/roads/projectroads.h"

#include "datamodel/xml/fstream.h"
#include "document/roads/allroads.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/listname.h"
#include "document/roads/movedstations.h"
#include "document/roads/roadpoints.h"
#include "drawing/ndcmodel.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/formerpoints.h"
#include "job/points/pointstore.h"
#include "job/points/takennames.h"
#include "job/renamedpoint.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/workingcopy.h"
#include "survey/roads/zoneediting.h"
#include "text_survey_roads.h"

#include <QCryptographicHash>
#include <QJsonDocument>

/// The steps of one change to the design. They are undone, the last one first, when the design cannot be written.
class ProjectRoads::Change {
public:
    explicit Change(LXDocQM &design) : m_design(design) { }

    /// A step that undoes itself when it is done again.
    void toggle(const std::function<void()> &step)
    {
        step();
        m_undo.push_back(step);
    }
    void swap(Element &stored, Element &edited)
    {
        toggle([&stored, &edited] { swapContent(stored, edited); });
    }
    template <class T> T &add(Element &parent, std::unique_ptr<T> child)
    {
        T *added = static_cast<T *>(parent.addChild(std::move(child)));
        noteAdded(*added);
        return *added;
    }
    void noteAdded(Object &child)
    {
        m_undo.push_back([&child] { static_cast<Element *>(child.parent())->takeChild(&child); });
    }
    void remove(Object &child)
    {
        auto &parent = static_cast<Element &>(*child.parent());
        const std::size_t place = m_kept.size();
        m_kept.push_back(parent.takeChild(&child));
        m_undo.push_back([this, &parent, place] { parent.addChild(std::move(m_kept[place])); });
    }
    /// To be called before the element is changed in place.
    void remember(Element &element)
    {
        Element *before = static_cast<Element *>(m_kept.emplace_back(workingCopyOf(element, element.parent())).get());
        m_undo.push_back([&element, before] { swapContent(element, *before); });
    }

    bool isEmpty() const { return m_undo.empty(); }
    [[nodiscard]] std::optional<Failure> save()
    {
        const auto failure = m_design.SaveDesign();
        for (; failure && !m_undo.empty(); m_undo.pop_back())
            m_undo.back()();
        // In order: what was taken out first still asks its parent for the drawing.
        for (auto &kept : m_kept)
            kept.reset();
        return failure;
    }

private:
    LXDocQM &m_design;
    std::vector<std::function<void()>> m_undo;
    std::vector<std::unique_ptr<Object>> m_kept;
};

namespace {

QString lastName(QString chosen, const QStringList &names, const QMap<QString, QString> &replaced)
{
    while (!names.contains(chosen) && !replaced.value(chosen).isEmpty())
        chosen = replaced[chosen];
    return chosen;
}

/// The only one that is left has got another name.
QString presentName(const QString &chosen, const QStringList &names, const QMap<QString, QString> &replaced)
{
    const QString now = lastName(chosen, names, replaced);
    return names.contains(now) ? now : names.size() == 1 && !replaced.contains(now) ? names.first() : QString();
}

QByteArray wordsOf(const Object &element)
{
    QByteArray xml;
    {
        FStream out(xml);
        element.toXml(out);
    }
    return xml;
}

/// All that it says but its name: the office may give it another one.
template <class T> QByteArray contentOf(const T &element)
{
    const std::unique_ptr<T> unnamed = workingCopyOf(element, element.parent());
    unnamed->setName({});
    return QCryptographicHash::hash(wordsOf(*unnamed), QCryptographicHash::Md5);
}

/// All that a template says but its road, which may get another name.
QByteArray wordsOfTemplate(const GradeSurface &roadTemplate)
{
    QByteArray words = roadTemplate.getName().toUtf8();
    for (const auto &child : roadTemplate.children())
        words += wordsOf(*child);
    return words;
}

QByteArray sectionsOf(const AlignmentQM &road, const QString &surface)
{
    QByteArray all;
    for (const CrossSectQM *section : road.crossSects()->CrossSectList())
        if (const CrossSectSurfQM *each = section->FindSurface(surface))
            all += QByteArray::number(section->getSta(), 'f', 4) + contentOf(*each);
    return all;
}

/// Where it runs, and by which stations.
QByteArray lineContentOf(const AlignmentQM &road)
{
    QByteArray line = QByteArray::number(road.getStaStart(), 'f', 4);
    for (const CoordGeom *elements : road.coordGeom())
        line += wordsOf(*elements);
    for (const StaEquation *equation : road.staequation())
        line += wordsOf(*equation);
    return line;
}

} // namespace

ProjectRoads::ProjectRoads(CQuillmarkDoc &project, NDCModel &model)
    : m_project(project),
      m_design(project.design()),
      m_model(model)
{
    if (const auto choices = readRoadChoices(choicesFile()))
        m_choices = *choices;
    else
        m_untoldFailure = Failure{CLoadStr(text::RoadChoicesLost).arg(choicesFile())};
    keepShapes();
    takeChoices();
    noteDesigns();
    connect(this, &ProjectRoads::changed, this, &ProjectRoads::noteDesigns);
    connect(&project, &CQuillmarkDoc::roadsRenamed, this, [this](const auto &names) { takeNames(names); });
    connect(&project, &CQuillmarkDoc::designChanged, this, [this] {
        m_beforeEdits.clear();
        keepShapes();
        takeNames(findRenamed(), true);
        followRevisions();
        keepWhatCounted();
        takeChoices();
        emit changed();
    });
    connect(&project.points(), &CSvPnts::pointsChanged, this, &ProjectRoads::followPoints);
}

QString ProjectRoads::choicesFile() const { return m_project.place().file(QStringLiteral("_roads.json")); }

AlignmentQM *ProjectRoads::find(const QString &name) const { return m_design.FindAlignment(name); }

AlignmentQM *ProjectRoads::findRenamed(const QString &name) const
{
    if (AlignmentQM *road = find(name))
        return road;
    for (AlignmentQM *road : allRoads(m_design))
        if (m_choices.value(road->getName()).formerNames.contains(name))
            return road;
    return nullptr;
}

bool ProjectRoads::isAmbiguous(const QString &name) const
{
    return std::ranges::count(allRoads(m_design), name, &AlignmentQM::getName) > 1;
}

ProjectRoads::Templates ProjectRoads::templatesOf(const AlignmentQM &road) const
{
    Templates all;
    QStringList taken;
    for (const GradeModel *model : m_design.gradeModels())
        for (GradeSurfaceQM *each : model->childList<GradeSurfaceQM>())
            if (each->alignment() == &road)
                all.emplace_back(
                    takeListName({each->getName(), model->getName(), CLoadStr(text::UnnamedTemplate)}, taken), each);
    return all;
}

void ProjectRoads::draw(AlignmentQM &road)
{
    if (Object *set = road.parent(); !set->segmentKey())
        set->CreateNDCSegment(static_cast<Alignments *>(set)->getName());
    road.Rebuild(m_model);
    for (const auto &[name, profile] : road.namedProfiles())
        if (profile->segmentKey())
            m_model.scene().clear(profile->segmentKey(), scene::Scene::Items);
    if (ProfAlignQM *profile = road.currentProfile())
        profile->InsertGeometry(m_model);
}

// Choices

void ProjectRoads::takeChoices()
{
    for (const QString &name : m_choices.keys()) {
        AlignmentQM *road = find(name);
        const QString profile = road ? choicesOf(*road).profile : QString();
        if (road && road->currentProfileName() != profile) {
            road->setCurrentProfile(profile);
            draw(*road);
        }
    }
}

QStringList ProjectRoads::namesFor(const AlignmentQM &road, ElevationSource source) const
{
    switch (source) {
    case ElevationSource::Profile:
        return namesOf(road.namedProfiles());
    case ElevationSource::Template:
        return namesOf(templatesOf(road));
    case ElevationSource::CrossSections:
        return road.ListSectionSurfaces();
    case ElevationSource::Surface:
        break;
    }
    return {};
}

ProjectRoads::Contents ProjectRoads::contentsOf(const AlignmentQM &road, ElevationSource source) const
{
    Contents contents;
    if (source == ElevationSource::Profile)
        for (const auto &[name, profile] : road.namedProfiles())
            contents.insert(name, contentOf(*profile));
    else if (source == ElevationSource::Template)
        for (const auto &[name, each] : templatesOf(road))
            contents.insert(name, contentOf(*each));
    else
        for (const QString &name : namesFor(road, source))
            contents.insert(name, sectionsOf(road, name));
    return contents;
}

RoadChoices ProjectRoads::byPresentNames(const AlignmentQM &road, RoadChoices chosen) const
{
    chosen.replaced = m_choices.value(road.getName()).replaced;
    for (const ElevationSource source :
        {ElevationSource::Profile, ElevationSource::Template, ElevationSource::CrossSections}) {
        QString &name = chosen.name(source);
        name = presentName(name, namesFor(road, source), chosen.replaced[std::size_t(source)]);
    }
    if (!hasSurface(chosen.surface)) // and the only one that is left may be the ground
        chosen.surface = chosen.replaced[std::size_t(ElevationSource::Surface)].value(chosen.surface);
    if (!hasSurface(chosen.surface))
        chosen.surface.clear();
    return chosen;
}

RoadChoices ProjectRoads::present(const AlignmentQM &road, RoadChoices chosen) const
{
    const QMap<QString, QString> successors = m_choices.value(road.getName()).successors;
    chosen = byPresentNames(road, chosen);
    for (qsizetype step = 0; step < successors.size(); ++step) { // names may lead round
        const QString next = successors.value(sourceInWords(chosen));
        auto successor = roadChoicesOf(QJsonDocument::fromJson(next.toUtf8()).object());
        if (successor)
            successor = byPresentNames(road, *successor);
        if (!successor || isOpen(road, *successor)) // the office may have taken away what was typed beside its own
            break;
        chosen = *successor;
    }
    return chosen;
}

bool ProjectRoads::isLeft(const AlignmentQM &road, const RoadChoices &chosen) const
{
    const RoadChoices now = choicesOf(road);
    const QString words = sourceInWords(chosen), wordsNow = sourceInWords(now);
    return words != wordsNow && !isOpen(road, chosen) && !isOpen(road, now)
        && !m_choices.value(road.getName()).keptBeside.value(words).contains(wordsNow);
}

std::optional<Failure> ProjectRoads::settleLeft(const AlignmentQM &road, const RoadChoices &left, bool isReplaced)
{
    ChoicesByRoad all = m_choices;
    RoadChoices choices = choicesOf(road);
    const QString now = sourceInWords(choices);
    if (isReplaced)
        choices.successors[sourceInWords(left)] = now;
    else
        choices.keptBeside[sourceInWords(left)] << now;
    all[road.getName()] = choices;
    auto failure = keepChoices(all);
    if (!failure && isReplaced)
        emit m_project.designRevised(road.getName());
    return failure;
}

RoadChoices ProjectRoads::choicesOf(const AlignmentQM &road) const
{
    RoadChoices choices = byPresentNames(road, m_choices.value(road.getName()));
    const bool hasTemplate = !namesFor(road, ElevationSource::Template).isEmpty(),
               hasSections = !namesFor(road, ElevationSource::CrossSections).isEmpty();
    if (!m_choices.contains(road.getName()))
        choices.source = hasTemplate == hasSections ? ElevationSource::Profile
            : hasTemplate                           ? ElevationSource::Template
                                                    : ElevationSource::CrossSections;
    return choices;
}

bool ProjectRoads::hasStations(const AlignmentQM &road) const
{
    return !road.profile().isEmpty() || road.crossSects() || !templatesOf(road).empty();
}

bool ProjectRoads::isOpen(const AlignmentQM &road, RoadChoices choices) const
{
    const bool needsProfile = choices.source == ElevationSource::Profile || choices.source == ElevationSource::Template;
    if (needsProfile && choices.profile.isEmpty() && !road.namedProfiles().empty())
        return true;
    if (choices.source == ElevationSource::Surface && !hasSurface(choices.surface))
        return true;
    return choices.source != ElevationSource::Profile && choices.name(choices.source).isEmpty();
}

QString ProjectRoads::lostChoice(const AlignmentQM &road) const
{
    RoadChoices chosen = m_choices.value(road.getName());
    RoadChoices now = byPresentNames(road, chosen);
    for (const ElevationSource source : {chosen.source, ElevationSource::Profile})
        if (now.name(source).isEmpty() && !chosen.name(source).isEmpty())
            return chosen.name(source);
    return {};
}

/// What was chosen and staked goes on with the road's new name.
void ProjectRoads::takeNames(const std::vector<RoadRenaming> &names, bool areGuessed)
{
    ChoicesByRoad all = m_choices;
    for (const auto &[former, name] : names) {
        if (!m_counted.contains(former))
            continue;
        const Counted counted = m_counted.take(former);
        RoadChoices choices = all.contains(former) ? all.take(former) : counted.choices;
        choices.formerNames.removeAll(name);
        choices.formerNames << former;
        choices.guessedName = areGuessed && !isUnchanged(counted, name) ? former : QString();
        all[name] = choices;
        m_counted.insert(name, counted);
        if (m_fitted.contains(former))
            m_fitted.insert(name, m_fitted.take(former));
    }
    if (auto failure = keepChoices(all))
        m_untoldFailure = std::move(failure);
}

/// Roads that are gone may only have got another name: then a new one runs where they did. So does a pipe under its
/// kerb, and nobody is asked.
std::vector<RoadRenaming> ProjectRoads::findRenamed() const
{
    std::vector<NamedRoad> gone, added;
    for (const auto &[name, counted] : m_counted.asKeyValueRange())
        if (counted.isThere && !find(name))
            gone.push_back({name, counted.line});
    for (const AlignmentQM *road : gone.empty() ? std::vector<AlignmentQM *>() : allRoads(m_design))
        if (!m_counted.value(road->getName()).isThere)
            added.push_back({road->getName(), road->geometry()});
    const double beside = m_project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    std::vector<RoadRenaming> renamed = findRenamedRoads(gone, added, beside);
    const auto areApart
        = [this](const QString &one, const QString &other) { return m_choices.value(one).otherRoads.contains(other); };
    std::erase_if(renamed, [&](const RoadRenaming &names) {
        return !areAlike(names) || areApart(names.first, names.second) || areApart(names.second, names.first);
    });
    return renamed;
}

/// But for its name.
bool ProjectRoads::isUnchanged(const Counted &before, const QString &name) const
{
    const AlignmentQM *road = find(name);
    const auto isSame = [&](ElevationSource source) {
        const Contents &former = before.contents[std::size_t(source)], now = contentsOf(*road, source);
        return QSet(former.begin(), former.end()) == QSet(now.begin(), now.end());
    };
    return road && lineContentOf(*road) == before.lineContent && std::ranges::all_of(allSources, isSame);
}

std::optional<Failure> ProjectRoads::settleName(AlignmentQM &road, bool isNextVersion)
{
    ChoicesByRoad all = m_choices;
    const QString name = road.getName(), former = std::exchange(all[name].guessedName, {});
    if (!isNextVersion) {
        RoadChoices choices = all.take(name);
        choices.formerNames.removeAll(former);
        choices.otherRoads << name;
        all[former] = choices;
        road.setCurrentProfile({});
    }
    if (auto failure = keepChoices(all))
        return failure;
    if (!isNextVersion)
        emit changed();
    return std::nullopt;
}

/// A road goes on by what counted before the office revised it, also where nobody had to choose. What stood beside
/// that is no new version of it.
void ProjectRoads::keepWhatCounted()
{
    ChoicesByRoad all = m_choices;
    for (const auto &[name, before] : std::as_const(m_counted).asKeyValueRange()) {
        const AlignmentQM *road = find(name);
        if (!road)
            continue;
        RoadChoices kept = all.value(name, before.choices);
        for (const ElevationSource source : allSources) {
            const Contents &former = before.contents[std::size_t(source)], now = contentsOf(*road, source);
            QMap<QString, QString> &replaced = kept.replaced[std::size_t(source)];
            for (const auto &[each, content] : former.asKeyValueRange()) {
                const QString renamed = now.key(content);
                if (renamed.isEmpty() || now.contains(each) || former.contains(renamed))
                    continue;
                replaced.remove(renamed);
                replaced.insert(each, renamed);
            }
            const QString only = now.size() == 1 ? now.begin().key() : QString();
            if (now.size() == 1 && !former.contains(only))
                replaced.removeIf([](const auto &each) { return each.value().isEmpty(); });
            else if (now.size() == 1)
                for (const auto &[each, content] : former.asKeyValueRange())
                    if (each != only)
                        replaced.insert(each, {});
        }
        const bool isLost = isOpen(*road, choicesOf(*road)) && !isOpen(*road, before.choices);
        if (isLost || (all.contains(name) && kept != all[name]))
            all[name] = kept;
    }
    if (auto failure = keepChoices(all))
        m_untoldFailure = std::move(failure);
}

GradeSurfaceQM *ProjectRoads::currentTemplate(const AlignmentQM &road) const
{
    const QString chosen = choicesOf(road).roadTemplate;
    for (const auto &[name, each] : templatesOf(road))
        if (name == chosen)
            return each;
    return nullptr;
}

std::optional<Failure> ProjectRoads::keepChoices(const ChoicesByRoad &choices)
{
    auto failure = choices == m_choices ? std::nullopt : writeRoadChoices(choicesFile(), choices);
    if (!failure)
        m_choices = choices;
    return failure;
}

std::optional<Failure> ProjectRoads::choose(AlignmentQM &road, RoadChoices choices)
{
    ChoicesByRoad all = m_choices;
    RoadChoices before = m_choices.value(road.getName());
    choices.replaced = before.replaced;
    choices.successors = before.successors;
    choices.keptBeside = before.keptBeside;
    for (const ElevationSource source : allSources) {
        QString &name = choices.name(source);
        const QStringList names = namesFor(road, source);
        const QString former = lastName(before.name(source), names, before.replaced[std::size_t(source)]);
        const bool isThere = source == ElevationSource::Surface ? hasSurface(former) : names.contains(former);
        if (name.isEmpty())
            name = former; // he has not chosen another one yet
        if (isThere || former.isEmpty() || name == former)
            continue;
        QMap<QString, QString> &replaced = choices.replaced[std::size_t(source)];
        replaced.remove(name);
        replaced[former] = name;
    }
    choices.successors.remove(sourceInWords(choices)); // it counts again
    all[road.getName()] = choices;
    if (all == m_choices)
        return std::nullopt;
    if (auto failure = keepChoices(all))
        return failure;
    takeChoices();
    emit changed();
    return std::nullopt;
}

// Whole roads

std::optional<Failure> ProjectRoads::checkRoadName(const QString &name) const
{
    if (name.isEmpty())
        return Failure{CLoadStr(text::RoadNeedsName)};
    if (find(name))
        return Failure{CLoadStr(text::RoadNameTaken).arg(name)};
    return std::nullopt;
}

std::optional<Failure> ProjectRoads::create(Alignments *set, const QString &name)
{
    if (auto failure = checkRoadName(name))
        return failure;
    Change change(m_design);
    if (!set) {
        set = &change.add(m_design.alignments(), std::make_unique<Alignments>());
        set->setName(m_project.place().name);
    }
    if (!set->segmentKey())
        set->CreateNDCSegment(set->getName());
    AlignmentQM &road = *AlignmentQM::CreateCoordGeom(*set, name);
    change.noteAdded(road);
    road.setStaStart(0);
    road.setLength(0);
    if (auto failure = change.save())
        return failure;
    m_choices.remove(name);
    emit changed();
    return std::nullopt;
}

std::optional<Failure> ProjectRoads::rename(AlignmentQM &road, const QString &name)
{
    if (auto failure = checkRoadName(name))
        return failure;
    Change change(m_design);
    QString other = name;
    change.toggle([&] { road.setName(std::exchange(other, road.getName())); });
    return change.save();
}

std::optional<Failure> ProjectRoads::remove(AlignmentQM &road)
{
    const QString name = road.getName();
    auto &set = static_cast<Alignments &>(*road.parent());
    Change change(m_design);
    for (const auto &[templateName, each] : templatesOf(road)) {
        auto &model = static_cast<GradeModel &>(*each->parent());
        change.remove(*each);
        if (model.children().empty())
            change.remove(model);
    }
    change.remove(road);
    if (set.children().empty()) // LandXML has no empty sets
        change.remove(set);
    auto failure = change.save();
    if (failure)
        return failure;
    if (!find(name) && m_choices.remove(name))
        failure = writeRoadChoices(choicesFile(), m_choices);
    tellEdited(name);
    return failure;
}

// Their parts

/// Where a point of this name lay that is no longer there. It may be typed anew, or another one take its name.
static std::optional<PntXYZ> lastPlace(const QString &name, CSvPnts &points)
{
    const auto former = readFormerPoints(points);
    const auto place = former.constFind(name);
    return place == former.cend() || place->reason == FormerPoint::Renamed ? std::nullopt : std::optional(place->place);
}

/// Where a point of the road lay until now.
static std::optional<PntXYZ> formerPlace(const PointNews &news, CSvPnts &points)
{
    if (news.kind == PointNews::Changed || news.kind == PointNews::Deleted)
        return *news.before;
    return lastPlace(news.name, points);
}

/// Profiles that were made from the elevation which one of the road's points had until now.
static QStringList profilesFrom(const AlignmentQM &road, const PntXYZ &former, const Pnt &now)
{
    constexpr double written = 0.0005;
    const auto place = road.geometry().StationOffsetOfPoint(now);
    QStringList profiles;
    if (!place || !(std::abs(former.z - now.z) > written))
        return profiles;
    const double distance = road.StationToDistance(place->station), moved = dist(former, now);
    for (const auto &[name, profile] : road.namedProfiles()) {
        const auto isFormer = [&](const ProfileGeometry::Vertex &vertex) {
            return std::abs(vertex.elevation - former.z) <= written
                && std::abs(vertex.distance - distance) <= 1 + moved;
        };
        if (std::ranges::any_of(profile->geometry().vertices(), isFormer))
            profiles << CLoadStr(text::RoadProfileFrom).arg(name, road.getName(), now.name);
    }
    return profiles;
}

/// What to tell of roads that have followed their points.
struct RoadNews {
    QStringList formerProfiles = {};
    QStringList otherPoints = {}; // far from those that had their names
};

/// Whether the news are about one of its points.
static bool takeNews(
    AlignmentQM &road, const std::vector<PointNews> &news, CSvPnts &points, double sameMark, RoadNews &told)
{
    QSet<QString> names = surveyPointsOf(road);
    if (names.isEmpty())
        return false;
    bool isMeant = false;
    for (const PointNews &each : news) {
        isMeant |= names.contains(each.name);
        const bool isStart = road.getStart() && road.getStart()->getPntRef() == each.name;
        const auto former = names.contains(each.name) ? formerPlace(each, points) : std::nullopt;
        if (former && each.kind == PointNews::Deleted) {
            // It may have taken the name of one that was deleted before, and the road with it.
            if (const auto before = isStart && each.isUndo ? lastPlace(each.name, points) : std::nullopt)
                carryWithStart(road, *former, *before);
        } else if (former) {
            const Pnt now = points.pointRecord(each.name).value_or(Pnt());
            told.formerProfiles << profilesFrom(road, *former, now);
            if (each.kind != PointNews::Changed && dist(*former, now) > sameMark)
                told.otherPoints << CLoadStr(text::RoadThroughPoint).arg(road.getName(), each.name);
            if (isStart)
                carryWithStart(road, *former, now);
        }
    }
    eachRenamed(news, [&](const QString &from, const QString &to) {
        if (!names.remove(from))
            return;
        renameSurveyPoint(road, from, to);
        names << to;
        isMeant = true;
    });
    return isMeant;
}

/// The chains of other programs leave it to their points which of them lie on an arc. Here that changes with the line
/// work, and a road must not change with it.
void ProjectRoads::keepShapes()
{
    bool hasKept = false;
    for (AlignmentQM *road : allRoads(m_design))
        for (int i = 0; CoordGeomType *element = road->ElementAt(i); ++i) {
            auto *chain = dynamic_cast<Chain *>(element);
            if (!chain || chain->hasValue_Shape() || !chain->CheckPoints())
                continue;
            chain->changePointRefs(chain->pointRefs());
            hasKept = true;
        }
    if (auto failure = hasKept ? m_design.SaveDesign() : std::nullopt)
        m_untoldFailure = std::move(failure);
}

QString ProjectRoads::tellLeft(const std::vector<Pnt> &marks) const
{
    QStringList left;
    for (const AlignmentQM *road : allRoads(m_design)) {
        for (const QString &name : surveyPointsOf(*road)) {
            const auto point = m_project.points().pointRecord(name);
            const auto isFormer
                = [&](const Pnt &mark) { return mark.id == point->id && mark.name != name && isAtPlace(mark, *point); };
            if (point && std::ranges::any_of(marks, isFormer))
                left << CLoadStr(text::RoadThroughPoint).arg(road->getName(), name);
        }
    }
    return left.isEmpty() ? QString() : CLoadStr(text::RoadsLeft).arg(someNames(left));
}

/// Templates have stations of their own.
static void moveAlong(AlignmentQM &road, double by)
{
    for (Profile *profile : road.profile())
        moveStations(*profile, by);
    if (CrossSectsQM *sections = road.crossSects())
        moveStations(*sections, by);
}

void ProjectRoads::followPoints(const std::vector<PointNews> &news)
{
    bool hasFollowed = false;
    const double sameMark = sameMarkWithin(m_project.job().units);
    RoadNews told;
    for (AlignmentQM *road : allRoads(m_design))
        if (takeNews(*road, news, m_project.points(), sameMark, told)) {
            hasFollowed = true;
            if (lostPointOf(*road).isEmpty()) { // else it would become shorter
                measureAnew(*road);
                moveAlong(*road, stationsMovedBy(m_counted.value(road->getName()).line, road->geometry()));
            }
            draw(*road);
        }
    if (!hasFollowed)
        return;
    if (auto failure = m_design.SaveDesign())
        m_untoldFailure = std::move(failure);
    followRevisions();
    const QHash<QString, Fitted> before = m_fitted;
    emit changed();
    // A point may come back from where it was moved, or from the deleted ones. Until then templates reach as far as the
    // longer road, and zones that end before that do so on purpose.
    for (auto road = m_fitted.begin(); road != m_fitted.end(); ++road)
        road->length = std::fmax(road->length, before.value(road.key(), *road).length);
    if (!told.formerProfiles.isEmpty())
        emit noticed(CLoadStr(text::RoadProfilesLeft).arg(someNames(told.formerProfiles)));
    if (!told.otherPoints.isEmpty())
        emit noticed(CLoadStr(text::RoadThroughOther).arg(someNames(told.otherPoints)));
}

void ProjectRoads::followGrowth(Change &change, const AlignmentQM &road, const Reach &former, QStringList *shortZones,
    const QSet<QByteArray> *older, double movedBy)
{
    constexpr double rounding = 0.000001;
    const double start = road.getStaStart(), end = start + road.geometry().length();
    const bool beginsEarlier = start<former.start - rounding, endsLater = end> former.end + rounding;
    if (!beginsEarlier && !endsLater && movedBy == 0)
        return;
    for (const auto &[name, each] : templatesOf(road)) {
        if (older && !older->contains(wordsOfTemplate(*each)))
            continue; // it came with the road, and ends where it should
        change.remember(*each);
        if (movedBy != 0)
            moveZones(*each, movedBy);
        QStringList stayed = endsLater ? extendZones(*each, former.end, end) : QStringList();
        if (beginsEarlier)
            stayed << extendZones(*each, former.start, start);
        stayed.removeDuplicates();
        if (shortZones)
            *shortZones << stayed;
    }
}

void ProjectRoads::noteDesigns()
{
    m_fitted.clear();
    const std::vector<AlignmentQM *> roads = allRoads(m_design);
    for (Counted &each : m_counted)
        each.isThere &= roads.empty();
    for (const AlignmentQM *road : roads) {
        Counted &counted = m_counted[road->getName()];
        counted.isThere = true;
        if (counted.line.isEmpty() || lostPointOf(*road).isEmpty()) // the point may be typed anew
            counted.line = road->geometry();
        counted.lineContent = lineContentOf(*road);
        counted.choices = choicesOf(*road);
        for (const ElevationSource source : allSources)
            counted.contents[std::size_t(source)] = contentsOf(*road, source);
        QSet<QByteArray> templates;
        for (const auto &[name, each] : templatesOf(*road))
            templates.insert(wordsOfTemplate(*each));
        if (!templates.isEmpty())
            m_fitted.insert(road->getName(), {road->geometry().length(), templates});
    }
}

/// By hand. What is new was part of no result yet.
void ProjectRoads::tellEdited(const QString &name)
{
    const Counted before = m_counted.value(name);
    const AlignmentQM *road = find(name);
    bool isOther = !before.line.isEmpty() && (!road || lineContentOf(*road) != before.lineContent);
    for (const ElevationSource source : allSources) {
        const Contents now = road ? contentsOf(*road, source) : Contents();
        for (const auto &[each, content] : before.contents[std::size_t(source)].asKeyValueRange())
            isOther |= now.value(each) != content;
    }
    emit changed();
    if (isOther)
        emit m_project.designRevised(name);
}

void ProjectRoads::followRevisions()
{
    Change change(m_design);
    QStringList shortZones;
    for (const auto &[name, fitted] : std::as_const(m_fitted).asKeyValueRange())
        if (const AlignmentQM *road = find(name)) {
            const AlignmentGeometry former = m_counted.value(name).line;
            const double movedBy = stationsMovedBy(former, road->geometry());
            const StationNumbers &stations = former.stations();
            followGrowth(change, *road,
                {stations.distanceToInternal(0) + movedBy, stations.distanceToInternal(fitted.length) + movedBy},
                &shortZones, &fitted.templates, movedBy);
        }
    if (!shortZones.isEmpty())
        m_untoldFailure = Failure{CLoadStr(text::RoadZonesStayShort).arg(shortZones.join(QStringLiteral(", ")))};
    if (auto failure = change.isEmpty() ? std::nullopt : change.save())
        m_untoldFailure = std::move(failure);
}

std::optional<Failure> ProjectRoads::store(AlignmentQM &road, RoadDraft &draft, QStringList *shortZones)
{
    AlignmentQM &edited = draft.road();
    const QString name = road.getName();
    const double oldLength = road.geometry().length();
    const AlignmentGeometry former = m_beforeEdits.value(name, road.geometry());
    const bool isNumberedAnew = edited.getStaStart() != road.stations().distanceToInternal(0);
    const double by = isNumberedAnew ? 0 : stationsMovedBy(former, edited.geometry());
    const double movedBy = by != 0 && hasStations(road) && keepsPlaces(name, by) ? by : 0;
    Change change(m_design);
    if (movedBy != 0) {
        for (Profile *profile : road.profile())
            change.remember(*profile);
        if (CrossSectsQM *sections = road.crossSects())
            change.remember(*sections);
        moveAlong(road, movedBy);
    }
    change.toggle([&] { swapAttributes(road, edited); });
    if (const Start *start = edited.getStart()) {
        if (Start *old = road.getStart())
            change.remove(*old);
        change.add(road, std::make_unique<Start>()).Copy(*start);
    }
    if (road.coordGeom().isEmpty() && !draft.elements().empty())
        change.add(road, std::make_unique<CoordGeomQM>());
    if (CoordGeom *line = road.coordGeom().first())
        change.swap(*line, draft.centreLine());
    for (const Profile *profile : edited.profile())
        change.add(road, workingCopyOf(*profile, &road));
    const double start = road.getStaStart() + movedBy;
    followGrowth(change, road, {start, start + oldLength}, shortZones, nullptr, movedBy);
    if (auto failure = change.save())
        return failure;
    m_beforeEdits.insert(name, isNumberedAnew || by != 0 ? road.geometry() : former);
    draft.centreLine().clearChildren(); // the old elements leave the map
    draw(road);
    tellEdited(road.getName());
    return std::nullopt;
}

std::optional<Failure> ProjectRoads::store(AlignmentQM &road, ProfAlignQM *stored, ProfAlignQM &edited)
{
    Change change(m_design);
    if (!stored) {
        Profile &profile = change.add(road, std::make_unique<Profile>());
        profile.setName(edited.getName());
        stored = &change.add(profile, std::make_unique<ProfAlignQM>());
    }
    change.swap(*stored, edited);
    if (auto failure = change.save())
        return failure;
    m_beforeEdits.remove(road.getName());
    draw(road);
    tellEdited(road.getName());
    return std::nullopt;
}

std::optional<Failure> ProjectRoads::store(GradeSurfaceQM *stored, GradeSurfaceQM &edited)
{
    Change change(m_design);
    if (!stored) {
        GradeModel *model = m_design.gradeModels().first();
        if (!model)
            model = &change.add(m_design.gradeModels(), std::make_unique<GradeModelQM>());
        stored = &change.add(*model, std::make_unique<GradeSurfaceQM>());
    }
    change.swap(*stored, edited);
    if (auto failure = change.save())
        return failure;
    m_beforeEdits.remove(stored->getAlignmentRef());
    tellEdited(stored->getAlignmentRef());
    return std::nullopt;
}
