#include "survey/roads/projectroads.h"

#include "document/lxdocqm.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/listname.h"
#include "document/roads/roadpoints.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/workingcopy.h"
#include "text_survey_roads.h"

/// One change to the design, made of steps. If the design can't be saved, the steps are undone in reverse order.
class ProjectRoads::Change {
public:
    explicit Change(LXDocQM &design) : m_design(design) { }

    /// Performs a step that undoes itself when it is repeated.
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
    [[nodiscard]] std::optional<Failure> save()
    {
        const auto failure = m_design.SaveDesign();
        for (; failure && !m_undo.empty(); m_undo.pop_back())
            m_undo.back()();
        // Deletes in this order, because a removed element uses its parent's drawing, and the parent may have been
        // removed after it.
        for (auto &kept : m_kept)
            kept.reset();
        return failure;
    }

private:
    LXDocQM &m_design;
    std::vector<std::function<void()>> m_undo;
    std::vector<std::unique_ptr<Object>> m_kept;
};

ProjectRoads::ProjectRoads(CQuillmarkDoc &project, NDCModel &model)
    : m_project(project),
      m_design(project.design()),
      m_model(model)
{
    if (const auto choices = readRoadChoices(choicesFile()))
        m_choices = *choices;
    else
        m_pendingFailure = Failure{CLoadStr(text::RoadChoicesLost).arg(choicesFile())};
    normaliseDesign();
    takeChoices();
    connect(&project, &CQuillmarkDoc::designChanged, this, [this] {
        normaliseDesign();
        takeChoices();
        emit changed();
    });
    connect(&project.points(), &CSvPnts::pointsChanged, this, &ProjectRoads::followPoints);
}

QString ProjectRoads::choicesFile() const { return m_project.place().file(QStringLiteral("_roads.json")); }

AlignmentQM *ProjectRoads::find(const QString &name) const { return m_design.FindAlignment(name); }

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
        const QString profile = m_choices[name].profile;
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

RoadChoices ProjectRoads::choicesOf(const AlignmentQM &road) const
{
    RoadChoices choices = m_choices.value(road.getName());
    for (const ElevationSource source : allSources)
        if (choices.name(source).isEmpty())
            choices.name(source) = namesFor(road, source).value(0);
    const bool hasTemplate = !choices.roadTemplate.isEmpty(), hasSections = !choices.sectionSurface.isEmpty();
    if (!m_choices.contains(road.getName()))
        choices.source = hasTemplate == hasSections ? ElevationSource::Profile
            : hasTemplate                           ? ElevationSource::Template
                                                    : ElevationSource::CrossSections;
    return choices;
}

QString ProjectRoads::missingChoiceOf(const AlignmentQM &road, RoadChoices choices) const
{
    const auto lost = [&](ElevationSource source) {
        const QString name = choices.name(source);
        const bool isThere
            = source == ElevationSource::Surface ? hasSurface(name) : namesFor(road, source).contains(name);
        return isThere ? QString() : name;
    };
    const QString own = lost(choices.source);
    return own.isEmpty() && choices.source == ElevationSource::Template ? lost(ElevationSource::Profile) : own;
}

GradeSurfaceQM *ProjectRoads::currentTemplate(const AlignmentQM &road) const
{
    const QString chosen = choicesOf(road).roadTemplate;
    for (const auto &[name, each] : templatesOf(road))
        if (name == chosen)
            return each;
    return nullptr;
}

std::optional<Failure> ProjectRoads::choose(AlignmentQM &road, const RoadChoices &choices)
{
    ChoicesByRoad all = m_choices;
    all[road.getName()] = choices;
    if (all == m_choices)
        return std::nullopt;
    if (auto failure = writeRoadChoices(choicesFile(), all))
        return failure;
    m_choices = all;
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
    emit changed();
    return failure;
}

// Parts of roads

/// Updates a road after changes of survey points. Returns whether the road runs through any of these points.
static bool applyPointEvents(AlignmentQM &road, const std::vector<PointEvent> &events, const CSvPnts &points)
{
    QSet<QString> names = surveyPointsOf(road);
    if (names.isEmpty())
        return false;
    bool isMeant = false;
    for (const PointEvent &each : events) {
        isMeant |= names.contains(each.name);
        if (each.kind == PointEvent::Changed && road.getStart() && road.getStart()->getPntRef() == each.name)
            moveWithStart(road, *each.before, points.pointRecord(each.name).value_or(Pnt()));
    }
    eachRenamed(events, [&](const QString &from, const QString &to) {
        if (!names.remove(from))
            return;
        renameSurveyPoint(road, from, to);
        names << to;
        isMeant = true;
    });
    return isMeant;
}

/// Prepares roads from other programs. If two roads have the same name, the second one is renamed, because templates
/// and choices refer to a road by its name. Chains of other programs leave it to their points which of them lie on an
/// arc. Here that would change with the line work, so it is stored in the chain.
void ProjectRoads::normaliseDesign()
{
    bool hasKept = !numberRepeatedRoads(m_design).empty();
    for (AlignmentQM *road : allRoads(m_design)) {
        for (CoordGeomType *element : road->elements()) {
            auto *chain = dynamic_cast<Chain *>(element);
            if (!chain || chain->hasValue_Shape() || !chain->CheckPoints())
                continue;
            chain->changePointRefs(chain->pointRefs());
            hasKept = true;
        }
    }
    if (auto failure = hasKept ? m_design.SaveDesign() : std::nullopt)
        m_pendingFailure = std::move(failure);
}

void ProjectRoads::followPoints(const std::vector<PointEvent> &events)
{
    bool hasFollowed = false;
    for (AlignmentQM *road : allRoads(m_design))
        if (applyPointEvents(*road, events, m_project.points())) {
            hasFollowed = true;
            if (missingPointOf(*road).isEmpty()) // without that point, the road would become shorter
                recomputeGeometry(*road);
            draw(*road);
        }
    if (!hasFollowed)
        return;
    if (auto failure = m_design.SaveDesign())
        m_pendingFailure = std::move(failure);
    emit changed();
}

std::optional<Failure> ProjectRoads::store(AlignmentQM &road, RoadDraft &draft)
{
    AlignmentQM &edited = draft.road();
    Change change(m_design);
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
    if (auto failure = change.save())
        return failure;
    draft.centreLine().clearChildren(); // removes the old elements from the map
    draw(road);
    emit changed();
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
    draw(road);
    emit changed();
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
    emit changed();
    return std::nullopt;
}
