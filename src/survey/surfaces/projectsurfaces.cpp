#include "survey/surfaces/projectsurfaces.h"

#include "datamodel/units.h"
#include "foundation/freememory.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "project/cogohistory.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "surface/engine/predicates.h"
#include "surface/records/nvbfile.h"
#include "surface/surfacemodule.h"
#include "survey/cogo/boundary/projectlines.h"
#include "text_answers.h"
#include "text_survey_surfaces.h"

#include <QFileInfo>
#include <QPointer>
#include <QUrl>

namespace {

const QString pointSetName = QStringLiteral("User Surfaces");
const QString pointSurfaceName = QStringLiteral("Points");
const QString formerPointSurfaceName = QStringLiteral("Point Database"); // its name in the settings of earlier versions
/// As fine as the map can draw. The chords of a half circle leave out one part in 20,000 of its area.
constexpr int boundaryPieces = 96;

QString encoded(const QString &text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }
QString decoded(const QString &text) { return QUrl::fromPercentEncoding(text.toLatin1()); }

/// Returns the surfaces that are switched on, such as "7:Apron,1:June".
QString shownText(const QHash<QString, int> &displays)
{
    QStringList shown;
    for (const auto &[name, display] : displays.asKeyValueRange())
        if (display != 0)
            shown << QString::number(display) + u':' + encoded(name);
    shown.sort();
    return shown.join(u',');
}

QHash<QString, int> shownIn(const QString &text)
{
    QHash<QString, int> displays;
    for (const QString &each : text.split(u',', Qt::SkipEmptyParts))
        displays[decoded(each.section(u':', 1))] = each.section(u':', 0, 0).toInt() & SurfaceQM::AllDisplays;
    return displays;
}

/// Returns a surface file as a layer of the project, with the names of its surfaces. When the project is opened again,
/// each surface gets the same name, so that staking uses the right one.
ProjectLayer layerOf(const SurfacesQM &set, const SurfaceManager &known)
{
    QStringList state{QStringLiteral("1"), set.name};
    for (const SurfaceManager::Entry &each : known.entries())
        if (each.file == set.file)
            state << encoded(each.storedName) + u':' + encoded(each.name);
    return {set.file, state.join(u',')};
}

void keepNames(const ProjectLayer &layer, SurfaceManager &known)
{
    for (const QString &each : layer.state.split(u',').mid(2))
        if (each.contains(u':'))
            known.registerWithName(layer.file, decoded(each.section(u':', 0, 0)), decoded(each.section(u':', 1)));
}

} // namespace

/// Connects the surface module with the surveyor. Collects messages until the work ends, and closes the progress window
/// before it asks or tells anything.
class ProjectSurfaces::Host : public SurfaceHost, public JobQuestions {
public:
    explicit Host(JobQuestions &surveyor) : m_surveyor(surveyor) { }

    void cad_alert(const QString &text) override
    {
        if (!messages.contains(text))
            messages << text;
    }
    /// The program only uses functions of the module that ask for yes or no.
    HostAnswer cad_getstring(const QString &prompt) override
    {
        showMessages();
        const bool isYes = confirmAction(CLoadStr(text::SurfacesTitle), prompt.section(u':', 0, -2).trimmed(),
            {text::AnswerStore, text::AnswerNotNow});
        return {HostNormal, isYes ? QStringLiteral("Yes") : QStringLiteral("No")};
    }
    bool cad_usrbrk(double done) override
    {
        if (rebuildProgress) {
            rebuildProgress->reach(done);
            return false;
        }
        if (isWorking && makeProgress && !m_progress)
            m_progress = makeProgress();
        isCancelled |= m_progress && !m_progress(int(100 * done));
        return isCancelled;
    }
    bool confirmAction(const QString &title, const QString &question, Answers answers) override
    {
        m_progress = nullptr;
        return m_surveyor.confirmAction(title, question, answers);
    }
    void tell(const QString &title, const QString &text) override
    {
        m_progress = nullptr;
        if (!text.isEmpty())
            m_surveyor.tell(title, text);
    }
    void showMessages()
    {
        tell(CLoadStr(text::SurfacesTitle), std::exchange(messages, {}).join(QStringLiteral("\n\n")));
    }

    QStringList messages;
    std::function<PercentCallback()> makeProgress;
    bool isWorking = false; // work that the surveyor started is running
    bool isCancelled = false; // the surveyor cancelled that work
    Progress::Part *rebuildProgress = nullptr; // progress sign of a rebuild that can't be cancelled

private:
    JobQuestions &m_surveyor;
    PercentCallback m_progress;
};

/// Work that the surveyor started. It brings the surfaces up to date first and shows its messages at the end. Its
/// progress window lets other events through, which must not use the module meanwhile.
class ProjectSurfaces::Work {
public:
    explicit Work(ProjectSurfaces &owner) : m_owner(owner)
    {
        owner.ensureUpToDate();
        m_stakedTo = owner.stakingSurface();
        owner.m_host->isWorking = true;
    }
    Work(const Work &) = delete;
    ~Work()
    {
        m_owner.m_host->isWorking = m_owner.m_host->isCancelled = false;
        if (!m_stakedTo.isEmpty() && m_owner.stakingSurface().isEmpty()) {
            m_owner.m_host->cad_alert(CLoadStr(text::SurfaceToStakeGone).arg(m_stakedTo));
            m_owner.setStakingSurface({});
        }
        m_owner.m_rebuildTimer.start();
        emit m_owner.changed();
        m_owner.m_host->showMessages();
    }

private:
    ProjectSurfaces &m_owner;
    QString m_stakedTo;
};

ProjectSurfaces::ProjectSurfaces(
    CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions)
    : m_host(std::make_unique<Host>(questions)),
      m_module(std::make_unique<SurfaceModule>(*m_host)),
      m_sources{project, coding, model, *m_host, *m_module}
{
    m_module->nvLoadNv(project.place().folder);
    m_displays = shownIn(project.settings().surfaces.shown);
    QString &staked = project.settings().surfaces.staked;
    if (staked == formerPointSurfaceName)
        staked = pointSurfaceName;
    takeSettings();
    m_sets.push_back({pointSetName, SurfaceQM::PointDatabase});
    m_sets.front().surfaces.push_back(
        std::make_unique<SurfaceQM>(m_sources, pointSurfaceName, SurfaceQM::PointDatabase));
    for (const ProjectLayer &layer : project.settings().layers) {
        if (layer.isSurfaceSet())
            keepNames(layer, m_module->manager());
    }
    takeDesign();
    for (const ProjectLayer &layer : std::vector(project.settings().layers)) {
        const auto failure = layer.isSurfaceSet() ? LoadSurfaceFile(layer.file) : std::nullopt;
        if (failure) {
            // The set stays in the list, where it can be removed. Its file may be on a memory card that isn't inserted.
            m_sets.push_back({QFileInfo(layer.file).fileName(), SurfaceQM::SurfaceFile, layer.file});
            m_host->cad_alert(failure->text);
        }
    }
    if (!staked.isEmpty() && stakingSurface().isEmpty())
        m_host->cad_alert(CLoadStr(text::SurfaceToStakeGone).arg(staked));
    m_host->showMessages();

    m_rebuildTimer.setSingleShot(true);
    m_rebuildTimer.callOnTimeout(this, &ProjectSurfaces::rebuildInBackground);
    connect(&project.points(), &CSvPnts::pointsChanged, &m_rebuildTimer, qOverload<>(&QTimer::start));
    connect(&project.points(), &CSvPnts::pointsReplaced, &m_rebuildTimer, qOverload<>(&QTimer::start));
    connect(&coding.figures(), &CFigures::figuresChanged, this, &ProjectSurfaces::markStale);
    connect(&coding.codes(), &CEdFcfDoc::codesChanged, this, &ProjectSurfaces::markStale);
    connect(&project, &CQuillmarkDoc::designChanged, this, [this] {
        const Work work(*this);
        takeDesign();
    });
    project.design().surfaces().shownContours = std::bind_front(&ProjectSurfaces::exportContours, this);
    showAsBefore();
}

/// Shows the surface of the points as it was when the project was closed. It is built while the surveyor is already
/// working.
void ProjectSurfaces::showAsBefore()
{
    m_sets.front().surfaces.front()->markAsBuilt(
        m_sources.project.settings().surfaces.pointsDisplay & SurfaceQM::AllDisplays);
    markStale();
}

ProjectSurfaces::~ProjectSurfaces()
{
    if (m_backgroundBuild)
        m_backgroundBuild->stop.request_stop(); // the destructor waits for the thread
    m_sources.project.design().surfaces().shownContours = nullptr;
}

/// Passes the contours that are shown to `receive`, and returns the names of their surfaces. Has no progress window: if
/// the surveyor cancelled there, the export would continue without contours.
QStringList ProjectSurfaces::exportContours(const std::function<void(double, const std::vector<PntXYZ> &)> &receive)
{
    ensureUpToDate();
    QStringList names;
    for (const SurfaceQM *each : surfaces()) {
        if (!(each->display() & SurfaceQM::Contours))
            continue;
        names << each->name();
        for (const ContourLine &line : m_module->nvContour(each->name()).value_or(std::vector<ContourLine>()))
            receive(line.elevation, line.points);
    }
    m_host->showMessages();
    return names;
}

std::vector<SurfaceQM *> ProjectSurfaces::surfaces() const
{
    std::vector<SurfaceQM *> all;
    for (const SurfacesQM &set : m_sets) {
        for (const auto &each : set.surfaces)
            all.push_back(each.get());
    }
    return all;
}

SurfaceQM *ProjectSurfaces::surface(const QString &name) const
{
    const std::vector<SurfaceQM *> all = surfaces();
    const auto found = std::ranges::find(all, name, &SurfaceQM::name);
    return found == all.end() ? nullptr : *found;
}

QStringList ProjectSurfaces::names() const
{
    QStringList built;
    for (const SurfaceQM *each : surfaces()) {
        if (each->isBuilt())
            built << each->name();
    }
    return built;
}

void ProjectSurfaces::select(const QString &name)
{
    m_selected = name;
    if (!selected().isEmpty())
        m_module->nvSetCurrent(name);
    emit changed();
}

QString ProjectSurfaces::stakingSurface() const
{
    const QString &staked = m_sources.project.settings().surfaces.staked;
    return surface(staked) ? staked : QString();
}

void ProjectSurfaces::setStakingSurface(const QString &name)
{
    m_sources.project.settings().surfaces.staked = name;
    m_sources.project.SaveProjectIni();
}

double ProjectSurfaces::elevationAt(const QString &name, double easting, double northing)
{
    ensureUpToDate();
    SurfaceQM *asked = surface(name);
    if (!asked || m_host->isWorking)
        return undefined;
    const QStringList messages = m_host->messages; // building a surface that is switched off shows no messages
    const bool isReady = asked->isReady(asked->source() == SurfaceQM::PointDatabase ? state() : 0);
    m_host->messages = messages;
    return isReady ? m_module->nvGetZ(name, easting, northing) : undefined;
}

std::function<double(double, double)> ProjectSurfaces::elevationFunction(const QString &name)
{
    return [self = QPointer(this), name](double easting, double northing) {
        return self ? self->elevationAt(name, easting, northing) : undefined;
    };
}

void ProjectSurfaces::setProgress(std::function<PercentCallback()> make) { m_host->makeProgress = std::move(make); }

void ProjectSurfaces::build(SurfaceQM &surface, bool force)
{
    const bool isFed = force || !surface.isBuilt();
    if (isFed && surface.source() == SurfaceQM::PointDatabase)
        m_builtState = state();
    const auto failure = surface.Build(force);
    if (failure && !failure->text.isEmpty())
        m_host->cad_alert(CLoadStr(text::SurfaceNotBuilt).arg(surface.name(), failure->text));
    if (const QStringList remarks = surface.remarks(); isFed && !remarks.isEmpty())
        m_host->cad_alert(surface.name() + u'\n' + remarks.join(u'\n'));
}

void ProjectSurfaces::markStale()
{
    ++m_otherChanges;
    m_rebuildTimer.start();
}

/// Returns a number that grows with every change to what the surface of the points is made of. It includes the revision
/// of the points, because others may be notified of a change first and ask for the surface at once.
quint64 ProjectSurfaces::state() const { return m_sources.project.points().revision() + m_otherChanges; }

void ProjectSurfaces::showMessages(const QStringList &messages)
{
    for (const QString &message : messages)
        emit noticed(message);
}

void ProjectSurfaces::ensureUpToDate()
{
    SurfaceQM &ofPoints = *m_sets.front().surfaces.front();
    if (m_host->isWorking || !ofPoints.isBuilt() || m_builtState == state())
        return;
    Progress::Part work(m_sources.project.rawFile().progress());
    work.expect(std::size_t(m_sources.project.points().GetCount()));
    if (m_backgroundBuild && m_backgroundBuild->state == state())
        takeBackgroundResult(state()); // faster than starting over
    if (m_builtState == state())
        return;
    m_host->rebuildProgress = &work;
    m_builtState = state();
    static_cast<void>(ofPoints.Build(true)); // fails only when it is cancelled
    m_host->rebuildProgress = nullptr;
    showMessages(std::exchange(m_host->messages, {}));
    emit changed();
}

/// Collects the ground in short slices, then builds the surface in a thread of its own. Changes made meanwhile wait for
/// the next build. So the surface also grows if the surveyor never pauses.
void ProjectSurfaces::rebuildInBackground()
{
    constexpr int sliceMs = 15;
    const SurfaceQM &ofPoints = this->ofPoints();
    if (m_host->isWorking || !ofPoints.isBuilt() || m_builtState == state() || m_backgroundBuild)
        return;
    if (!m_collecting || m_collecting->state != state())
        m_collecting = Collecting{state()};
    if (!ofPoints.collect(m_collecting->ground, QDeadlineTimer(sliceMs, Qt::PreciseTimer)))
        return m_rebuildTimer.start();
    m_backgroundBuild = BackgroundBuild{state(), ofPoints.look()};
    m_backgroundBuild->built = std::async(std::launch::async,
        [this, state = state(), name = ofPoints.name(), ground = std::move(m_collecting->ground.found),
            settings = m_module->store().settings(), look = m_backgroundBuild->look,
            stop = m_backgroundBuild->stop.get_token()]() mutable {
            BuiltSurface built = BuiltSurface::of(name, std::move(ground), settings, look, stop);
            releaseFreedMemory();
            QMetaObject::invokeMethod(
                this, [this, state] { takeBackgroundResult(state); }, Qt::QueuedConnection);
            return built;
        });
    m_collecting.reset();
}

void ProjectSurfaces::takeBackgroundResult(quint64 state)
{
    if (!m_backgroundBuild || m_backgroundBuild->state != state)
        return;
    BackgroundBuild finished = std::move(*m_backgroundBuild);
    m_backgroundBuild.reset();
    BuiltSurface built = finished.built.get();
    SurfaceQM &ofPoints = *m_sets.front().surfaces.front();
    if (built.surface && !m_host->isWorking && ofPoints.isBuilt() && m_builtState < state
        && ofPoints.look() == finished.look) {
        m_builtState = state;
        const QStringList messages = built.messages;
        ofPoints.take(std::move(built));
        showMessages(messages);
        emit changed();
    }
    m_rebuildTimer.start(); // something may have changed since
}

void ProjectSurfaces::setDisplay(const QString &name, int display)
{
    SurfaceQM *switched = surface(name);
    if (!switched)
        return;
    const Work work(*this);
    switched->setDisplay(display);
    build(*switched, false);
    keepDisplays();
}

void ProjectSurfaces::keepDisplays()
{
    for (const SurfaceQM *each : surfaces())
        if (each->source() != SurfaceQM::PointDatabase)
            m_displays[each->name()] = each->display();
    ProjectSettings::Surfaces &kept = m_sources.project.settings().surfaces;
    kept.pointsDisplay = ofPoints().display();
    kept.shown = shownText(m_displays);
    m_sources.project.SaveProjectIni();
}

void ProjectSurfaces::toggle(const QString &name)
{
    const SurfaceQM *switched = surface(name);
    if (!switched)
        return;
    const bool isOn = switched->display() == 0;
    setDisplay(name, isOn ? SurfaceQM::AllDisplays : 0);
    if (isOn ? names().contains(name) : name == m_selected)
        select(isOn ? name : QString());
}

void ProjectSurfaces::takeSettings()
{
    ProjectSettings::Surfaces &kept = m_sources.project.settings().surfaces;
    m_module->nvSetContourInterval(kept.contourInterval);
    m_module->nvSetMinZ(kept.minimumElevation);
    m_module->nvSetGridSize(kept.gridSize);
    m_module->nvSetMaxside(kept.maximumSide);
    m_module->nvSetTinOrTgrid(kept.usesGrid);
    kept.contourInterval = m_module->nvGetContourInterval();
    kept.minimumElevation = m_module->nvGetMinZ();
    kept.gridSize = m_module->nvGetGridSize();
    kept.maximumSide = m_module->nvGetMaxside();
    kept.usesGrid = m_module->nvGetTinOrTgrid();
}

void ProjectSurfaces::applySettings(const ProjectSettings::Surfaces &settings)
{
    const Work work(*this);
    ProjectSettings::Surfaces &kept = m_sources.project.settings().surfaces;
    kept.contourInterval = settings.contourInterval;
    kept.minimumElevation = settings.minimumElevation;
    kept.gridSize = settings.gridSize;
    kept.maximumSide = settings.maximumSide;
    kept.usesGrid = settings.usesGrid;
    takeSettings();
    m_sources.project.SaveProjectIni();
    for (SurfaceQM *each : surfaces())
        build(*each, true);
}

QString ProjectSurfaces::freeName(const QString &name, const QString &setName) const
{
    const auto isTaken = [&](const QString &wanted) {
        return wanted.isEmpty() || wanted == u"." || wanted == u"*" || m_module->manager().nv_mgr_find(wanted);
    };
    QString free = isTaken(name) ? QStringLiteral("%1 (%2)").arg(name, setName).trimmed() : name;
    for (int number = 2; isTaken(free); ++number)
        free = QStringLiteral("%1 (%2 %3)").arg(name, setName, QString::number(number)).trimmed();
    return free;
}

/// Takes the surfaces from the design. A surface that it still has, or has again, keeps its display, and is rebuilt
/// because its content may have changed.
void ProjectSurfaces::takeDesign()
{
    std::erase_if(m_sets, [](const SurfacesQM &set) { return set.source == SurfaceQM::LandXml; });
    SurfaceQM::DesignPlace place{};
    for (const Surfaces *stored : m_sources.project.design().surfaces()) {
        SurfacesQM set{
            stored->getName().isEmpty() ? CLoadStr(text::SurfaceSetOfDesign) : stored->getName(), SurfaceQM::LandXml};
        for (const Surface *each : stored->surfaces()) {
            if (!each->holdsSurveyLines()) {
                const QString name = freeName(each->getName(), set.name);
                set.surfaces.push_back(std::make_unique<SurfaceQM>(m_sources, name, SurfaceQM::LandXml, place));
                set.surfaces.back()->setDisplay(m_displays.value(name));
                build(*set.surfaces.back(), true);
            }
            ++place.surface;
        }
        place = {place.set + 1, 0};
        if (!set.surfaces.empty())
            m_sets.insert(std::ranges::find(m_sets, SurfaceQM::SurfaceFile, &SurfacesQM::source), std::move(set));
    }
}

int ProjectSurfaces::lengthUnit() const
{
    return CSurveyUtility::GetUnitCode(m_sources.project.job().units.GetDistanceUnits());
}

/// Loads a surface file. Refuses a file in another length unit, because its numbers would be taken for the project's
/// unit.
std::optional<Failure> ProjectSurfaces::LoadSurfaceFile(const QString &path)
{
    QStringList stored;
    if (const auto failure = m_module->store().nv_nvb_read_names(path, stored))
        return failure;
    const int theirs = lengthUnitInNvb(path);
    const auto theirUnits = Units::forLengthUnit(theirs), ourUnits = Units::forLengthUnit(lengthUnit());
    if (theirs != 0 && theirs != lengthUnit() && theirUnits && ourUnits)
        return Failure{
            CLoadStr(text::SurfaceFileInOtherUnit)
                .arg(QFileInfo(path).fileName(), theirUnits->getLinearLongDesc(), ourUnits->getLinearLongDesc())};
    std::erase_if(m_sets, [&](const SurfacesQM &set) { return set.file == path; });
    for (const ProjectLayer &layer : m_sources.project.settings().layers)
        if (layer.file == path)
            keepNames(layer, m_module->manager());
    QStringList known;
    const auto failure = m_module->nvReadNvb(path, known);
    m_sets.push_back({QFileInfo(path).fileName(), SurfaceQM::SurfaceFile, path});
    for (const QString &name : known) {
        SurfaceQM &surface = *m_sets.back().surfaces.emplace_back(
            std::make_unique<SurfaceQM>(m_sources, name, SurfaceQM::SurfaceFile));
        surface.setDisplay(m_displays.value(name));
        build(surface, false);
    }
    return failure;
}

void ProjectSurfaces::forgetFile(const QString &path)
{
    std::erase_if(m_sources.project.settings().layers, [&](const ProjectLayer &layer) { return layer.file == path; });
}

std::optional<Failure> ProjectSurfaces::AddSurfaceSet(const QString &path)
{
    const Work work(*this);
    if (const auto failure = LoadSurfaceFile(path))
        return failure;
    forgetFile(path);
    m_sources.project.settings().layers.push_back(layerOf(m_sets.back(), m_module->manager()));
    m_sources.project.SaveProjectIni();
    return std::nullopt;
}

void ProjectSurfaces::RemoveSurfaceSet(const QString &path)
{
    if (path.isEmpty())
        return;
    const QString file = path; // a copy, because `path` may belong to the set that is removed
    const Work work(*this);
    std::erase_if(m_sets, [&](const SurfacesQM &set) { return set.file == file; });
    forgetFile(file);
    m_sources.project.SaveProjectIni();
}

std::optional<Failure> ProjectSurfaces::write(const QString &name, const QString &path, const QString &newName)
{
    const Work work(*this);
    if (nv_surface *stored = m_module->store().nv_surface_find(name))
        stored->length_unit = lengthUnit();
    if (const auto failure = m_module->nvWriteNVBfile(name, path, newName))
        return failure;
    const bool isOpen = std::ranges::find(m_sets, path, &SurfacesQM::file) != m_sets.end();
    return isOpen ? LoadSurfaceFile(path) : std::nullopt;
}

QString ProjectSurfaces::infoText(const QString &name)
{
    const Work work(*this);
    const SurfaceQM *asked = surface(name);
    const QString info = asked ? asked->GetInfoText() : QString();
    return info.isEmpty() ? info : info + u'\n' + scaleLineOf(name);
}

QString ProjectSurfaces::scaleLineOf(const QString &surface) const
{
    const SurfaceStats ground = m_module->nvGetStats(surface).value_or(SurfaceStats());
    return scaleLine(
        m_sources.project.job(), scaleAt({(ground.low.x + ground.high.x) / 2, (ground.low.y + ground.high.y) / 2}));
}

std::vector<PntXYZ> ProjectSurfaces::ringOf(const Path &corners) const
{
    const auto present = withCurrentCoordinates(corners, m_sources.project.points());
    std::vector<PntXYZ> ring = present ? figureVertices(m_sources, *present, boundaryPieces) : std::vector<PntXYZ>();
    if (ring.size() > 1 && isSamePlace(ring.front(), ring.back())) // a closed line
        ring.pop_back();
    return ring;
}

std::variant<Volumes, Failure> ProjectSurfaces::volumesOf(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary)
{
    static const QString belowHeap = QStringLiteral(" "); // no surface of the project can have this name
    if (boundary.empty())
        return m_module->nvVolSurface(question.top, question.second, question.elevation);
    if (question.isToFoot) {
        std::vector<PntXYZ> foot = boundary;
        foot.push_back(foot.front());
        nv_surface below = Ground{.lines = {{0, std::move(foot)}}}.toSurface(belowHeap);
        nv_tin_build(below, {}); // without the project's limits, which are meant for measured points
        m_module->store().put(std::move(below));
    }
    m_module->nvVolAreaStart(question.top, question.isToFoot ? belowHeap : question.second, question.elevation);
    m_module->nvVolAreaResetVertexList();
    for (const PntXYZ &vertex : boundary)
        m_module->nvVolAreaAddVertex(vertex.x, vertex.y);
    auto result = m_module->nvVolAreaEnd();
    if (question.isToFoot)
        m_module->nvClearSurface(belowHeap);
    return result;
}

/// Returns the corners of the boundary that are no longer in the project.
QStringList ProjectSurfaces::missingCorners(const Path &boundary) const
{
    QStringList missing;
    for (const PathVertex &corner : boundary.vertices)
        if (const QString &name = corner.point.name; !name.isEmpty() && !m_sources.project.points().PointExists(name))
            missing << name;
    missing.removeDuplicates();
    return missing;
}

std::variant<QString, Failure> ProjectSurfaces::volumeReport(const VolumeQuestion &question)
{
    const Work work(*this);
    const bool isBounded = question.isBounded || question.isToFoot;
    if (const QStringList missing = missingCorners(question.boundary); isBounded && !missing.isEmpty())
        return Failure{CLoadStr(text::VolumeCornerGone).arg(namedPoints(missing))};
    const std::vector<PntXYZ> boundary = isBounded ? ringOf(question.boundary) : std::vector<PntXYZ>();
    if (isBounded && boundary.size() < 3)
        return Failure{CLoadStr(text::VolumeNeedsBoundary)};
    if (question.isToFoot && std::ranges::any_of(boundary, [](const PntXYZ &each) { return !isDefined(each.z); }))
        return Failure{CLoadStr(text::VolumeFootNeedsPoints)};
    const SurfaceQM *top = surface(question.top), *second = surface(question.second);
    if (!names().contains(question.top) || (!question.second.isEmpty() && !names().contains(question.second)))
        return Failure{CLoadStr(text::SurfaceNotSwitchedOn)};
    const auto result = volumesOf(question, boundary);
    if (const auto failure = std::get_if<Failure>(&result))
        return failure->text.isEmpty() ? *failure
                                       : Failure{CLoadStr(text::VolumeNotComputed).arg(question.top, failure->text)};
    const JobState &job = m_sources.project.job();
    QStringList lines = volumeLines(question, boundary, std::get<Volumes>(result), job);
    lines << scaleLineOf(question.top);
    for (const SurfaceQM *used : {top, second})
        if (used)
            lines << used->originText() << used->remarks();
    const QString report = lines.join(u'\n');
    if (const auto failure = AppendCogoHistory(m_sources.project.place(), CLoadStr(text::VolumeTitle) + u'\n' + report))
        m_host->cad_alert(failure->text);
    return report;
}
