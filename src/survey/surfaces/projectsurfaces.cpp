#include "survey/surfaces/surfaceswork.h"

#include "datamodel/units.h"
#include "foundation/freememory.h"
#include "foundation/somenames.h"
#include "job/footing/savedsurfaces.h"
#include "job/renamedpoint.h"
#include "project/formerlines.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "surface/engine/grids.h"
#include "surface/engine/predicates.h"
#include "surface/records/nvbfile.h"
#include "survey/surfaces/earlierground.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/stakedground.h"
#include "text_surface.h"

#include <QDateTime>
#include <QFileInfo>
#include <QPointer>
#include <QUrl>

#include <numbers>
#include <set>

namespace {

const QString pointSetName = QStringLiteral("User Surfaces");
const QString pointSurfaceName = QStringLiteral("Point Database");

/// The lines of a survey have no place in LandXML but the source data of a surface, which is none then.
bool holdsSurveyLines(const Surface &surface)
{
    const SourceData *source = surface.sourceData();
    return source && !surface.getDefinition() && !source->Chains().isEmpty()
        && std::ranges::all_of(source->children(), [](const auto &child) { return child->kind() == kindChain; });
}

} // namespace

/// Such as "7:Apron,1:June", without the surface of the points.
static QString shownText(const std::vector<SurfaceQM *> &surfaces)
{
    QStringList shown;
    for (const SurfaceQM *each : surfaces) {
        if (each->source() != SurfaceQM::PointDatabase && each->display() != 0)
            shown << QString::number(each->display()) + u':'
                    + QString::fromLatin1(QUrl::toPercentEncoding(each->name()));
    }
    return shown.join(u',');
}

static QHash<QString, int> shownIn(const QString &text)
{
    QHash<QString, int> displays;
    for (const QString &each : text.split(u',', Qt::SkipEmptyParts))
        displays[QUrl::fromPercentEncoding(each.section(u':', 1).toLatin1())] = each.section(u':', 0, 0).toInt();
    return displays;
}

/// A surface file among the project's layers, with its surfaces: what is staked to one is not to find another one of
/// the same name the next morning.
static ProjectLayer layerOf(const SurfacesQM &set, const SurfaceManager &known)
{
    QStringList state{QStringLiteral("1"), set.name};
    for (const SurfaceManager::Entry &each : known.entries()) {
        if (each.file == set.file)
            state << QString::fromLatin1(
                QUrl::toPercentEncoding(each.storedName) + ':' + QUrl::toPercentEncoding(each.name));
    }
    return {set.file, state.join(u',')};
}

/// Such as "Apron,Car%20park".
static QStringList namesIn(const QString &text)
{
    QStringList names;
    for (const QString &each : text.split(u',', Qt::SkipEmptyParts))
        names << QUrl::fromPercentEncoding(each.toLatin1());
    return names;
}

static FileState stateOf(const QString &path)
{
    QFile file(path);
    return !path.isEmpty() && file.open(QIODevice::ReadOnly) ? FileState::of(file.handle()) : FileState();
}

static void keepNames(const ProjectLayer &layer, SurfaceManager &known)
{
    const auto decoded = [](const QString &text) { return QUrl::fromPercentEncoding(text.toLatin1()); };
    for (const QString &each : layer.state.split(u',').mid(2)) {
        if (each.contains(u':'))
            known.keepName(layer.file, decoded(each.section(u':', 0, 0)), decoded(each.section(u':', 1)));
    }
}

ProjectSurfaces::ProjectSurfaces(
    CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions)
    : m_host(std::make_unique<Host>(questions)),
      m_module(std::make_unique<SurfaceModule>(*m_host)),
      m_sources{project, coding, model, *m_host, *m_module},
      m_lastVolume(VolumeQuestion::fromText(project.settings().surfaces.lastVolume)),
      m_heights(project, [this] { m_lastVolume.elevation = undefined; })
{
    m_module->nvLoadNv(project.place().folder);
    m_displays = shownIn(project.settings().surfaces.shown);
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
            // It stays in the list, where it can be removed; it may only be on a card that is not put in.
            m_sets.push_back(
                {QFileInfo(layer.file).fileName(), SurfaceQM::SurfaceFile, layer.file, stateOf(layer.file)});
            m_host->cad_alert(failure->text);
        }
    }
    m_host->tellMessages();

    m_catchUpTimer.setSingleShot(true);
    m_catchUpTimer.callOnTimeout(this, &ProjectSurfaces::catchUpBeside);
    connect(&project.points(), &CSvPnts::pointsChanged, &m_catchUpTimer, qOverload<>(&QTimer::start));
    connect(&project.points(), &CSvPnts::pointsChanged, this, [this](const std::vector<PointNews> &news) {
        QHash<QString, QString> newNames;
        for (const PointNews &point : news)
            if (point.kind == PointNews::Renamed)
                newNames.insert(point.oldName(), point.name);
        QString &former = m_sources.project.settings().surfaces.formerLines, lines = former;
        eachRenamed(news, [&](const QString &oldName, const QString &newName) {
            if (m_lastVolume.boundary)
                followRenamed(*m_lastVolume.boundary, oldName, newName);
            lines = FormerLines::withRenamed(lines, oldName, newName);
        });
        if (!newNames.isEmpty())
            keepLastVolume();
        QString &earlier = m_sources.project.settings().surfaces.earlierGrounds;
        const QString grounds = newNames.isEmpty() ? earlier : withRenamedInGrounds(earlier, newNames);
        const bool hasNewLines = std::exchange(former, lines) != lines;
        if (std::exchange(earlier, grounds) != grounds || hasNewLines)
            m_sources.project.SaveProjectIni();
        if (isEarlierGround(news))
            emit earlierGroundChanged();
        tellOfRecoded(news);
    });
    connect(&project.points(), &CSvPnts::pointsReplaced, &m_catchUpTimer, qOverload<>(&QTimer::start));
    connect(this, &ProjectSurfaces::changed, this, &ProjectSurfaces::tellOfGround);
    connect(&coding.figures(), &CFigures::figuresChanged, this, &ProjectSurfaces::markStale);
    connect(&coding.codes(), &CEdFcfDoc::codesChanged, this, &ProjectSurfaces::markStale);
    connect(&project, &CQuillmarkDoc::groundChosen, this, &ProjectSurfaces::markStale);
    connect(&project, &CQuillmarkDoc::groundChosen, this, [this] { m_earlierSurfaces.clear(); });
    connect(&project, &CQuillmarkDoc::designChanged, this, [this] {
        const Work work(*this);
        takeDesign();
    });
    project.design().surfaces().shownContours = std::bind_front(&ProjectSurfaces::handOutContours, this);
    project.design().surfaces().leftOutPoints = [this] {
        if (const auto failure = settleFormerGround())
            m_host->tell(CLoadStr(text::SurfacesTitle), failure->text);
        return ofPoints().leftOutPoints();
    };
    project.design().surfaces().groundInDoubt = std::bind_front(&ProjectSurfaces::remarkOnFormerGround, this);
    showAsBefore();
}

/// A project opens with the surface of its points as it was left. It is built while the surveyor works already.
void ProjectSurfaces::showAsBefore()
{
    SurfaceQM &ofPoints = *m_sets.front().surfaces.front();
    ofPoints.awaitBuild(m_sources.project.settings().surfaces.pointsDisplay);
    if (ofPoints.isBuilt()) {
        m_selected = ofPoints.name();
        markStale();
        m_awaitsGround = true;
    }
    // A design is staked and compared with, not the ground that it is built on.
    const std::vector<SurfaceQM *> all = surfaces();
    const auto design = std::ranges::find_if(
        all, [](const SurfaceQM *each) { return each->source() == SurfaceQM::LandXml && each->isBuilt(); });
    if (design != all.end())
        select((*design)->name());
}

ProjectSurfaces::~ProjectSurfaces()
{
    if (m_beside)
        m_beside->stop.request_stop(); // it is waited for
    m_sources.project.design().surfaces().shownContours = nullptr;
    m_sources.project.design().surfaces().leftOutPoints = nullptr;
    m_sources.project.design().surfaces().groundInDoubt = nullptr;
}

/// Without a progress window of its own: cancelled there, the export would go on and lack them.
QString ProjectSurfaces::handOutContours(const std::function<void(double, const std::vector<PntXYZ> &)> &receive)
{
    QStringList waiting, names, level, inDoubt;
    if (ofPoints().display() & SurfaceQM::Contours)
        if (const auto failure = settleFormerGround())
            m_host->tell(CLoadStr(text::SurfacesTitle), failure->text);
    readReplacedFiles();
    catchUp();
    for (const SurfaceQM *each : surfaces()) {
        if (!(each->display() & SurfaceQM::Contours))
            continue;
        waiting << each->waitingPoints();
        const auto lines = m_module->nvContour(each->name()).value_or(std::vector<ContourLine>());
        for (const ContourLine &line : lines)
            receive(line.elevation, line.points);
        (lines.empty() ? level : names) << each->name();
        inDoubt << remarkOn(each->name());
        if (const QStringList alone = each->leftOutAlone(); !alone.isEmpty())
            inDoubt << CLoadStr(text::SurfaceLeftOutAlone).arg(namedPoints(alone));
    }
    m_host->tellMessages();
    QStringList remarks;
    if (!names.isEmpty())
        remarks << CLoadStr(text::SurfaceContoursOf).arg(names.join(QStringLiteral(", ")));
    if (!level.isEmpty())
        remarks << CLoadStr(text::SurfaceWithoutContours).arg(level.join(QStringLiteral(", ")));
    if (!waiting.isEmpty())
        remarks << CLoadStr(text::SurfaceContoursLack).arg(namedPoints(waiting));
    remarks << inDoubt;
    remarks.removeAll(QString());
    return remarks.join(QStringLiteral("\n\n"));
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

void ProjectSurfaces::selectForStaking(const QString &name)
{
    tellOfFormerGround(name);
    m_staked = name;
    select(name);
}

void ProjectSurfaces::tellOfFormerGround(const QString &name)
{
    readReplacedFiles();
    if (const auto failure = name == ofPoints().name() ? settleFormerGround() : std::nullopt)
        m_host->tell(CLoadStr(text::SurfacesTitle), failure->text);
    QStringList remarks{remarkOn(name), remarkOnSteps(name)};
    remarks.removeAll(QString());
    tellInDoubt(remarks.join(QStringLiteral("\n\n")));
}

/// Such as a terrace and the lawn below it, whose border has the same corners.
QString ProjectSurfaces::remarkOnSteps(const QString &name)
{
    catchUp();
    const nv_surface *surface = m_host->isWorking ? nullptr : m_module->store().nv_surface_find(name);
    const auto built = surface ? surface->triangulation : nullptr;
    if (!built || built->remarks.duplicates == 0)
        return {};
    const double least = m_sources.project.job().units.ConvertDistance(0.01, unit::Metre, unit::Display);
    std::set<std::array<double, 3>> others;
    for (std::size_t i = 0; i < surface->points.size(); ++i)
        if (const TinIndex vertex = built->vertexOfPoint[i];
            vertex != noTinIndex && std::abs(built->tin.vertices[vertex].z - surface->points[i].z) > least)
            others.insert({surface->points[i].x, surface->points[i].y, surface->points[i].z});
    QStringList names;
    if (others.empty())
        return {};
    for (const CgPoint *point : m_sources.project.points().collection()->points())
        if (others.contains({point->getEasting(), point->getNorthing(), point->getElevation()}))
            names << point->getName();
    return names.isEmpty() ? QString() : CLoadStr(text::SurfaceSteps).arg(namedPoints(names), name);
}

void ProjectSurfaces::tellInDoubt(const QString &remark)
{
    if (std::exchange(m_toldInDoubt, remark) != remark)
        m_host->tell(CLoadStr(text::SurfacesTitle), remark);
}

QString ProjectSurfaces::remarkOn(const QString &name)
{
    return name == ofPoints().name() ? remarkOnFormerGround() : remarkOnSaved(name);
}

const SurfaceQM *ProjectSurfaces::savedSurface(const QString &name) const
{
    const SurfaceQM *found = surface(name);
    return found && found->source() == SurfaceQM::SurfaceFile ? found : nullptr;
}

QString ProjectSurfaces::remarkOnHeights(const QString &name, const SurfaceQM::CommonPoints &common) const
{
    const nv_surface *file = m_module->store().nv_surface_find(name);
    const QString theirs = file ? file->height_reference : QString(), ours = heightReference(m_sources.project);
    // Points of this project tell by their heights whether anything has changed.
    return common.changed + common.kept > 0 || theirs.isEmpty() || ours.isEmpty() || theirs == ours
        ? QString()
        : CLoadStr(text::SurfaceOtherHeights).arg(name, shownHeightReference(theirs), shownHeightReference(ours));
}

QString ProjectSurfaces::remarkOnSaved(const QString &name) const
{
    const SurfaceQM *saved = savedSurface(name);
    if (!saved)
        return {};
    const SurfaceQM::CommonPoints common = ofPoints().pointsAlsoIn(*saved);
    const CSurveyUtility &units = m_sources.project.job().units;
    return common.changed == 0 ? remarkOnHeights(name, common)
                               : CLoadStr(text::SurfaceSavedBefore)
                                     .arg(common.changed)
                                     .arg(name, units.FormatDistance(common.mostInPlan),
                                         units.FormatDistance(common.mostInHeight), ofPoints().name());
}

/// The way from a peg beside the edge to a place on the surface that goes on behind it.
static std::optional<PntXYZ> wayOntoSurface(
    const std::function<double(double, double)> &elevationAt, double easting, double northing, double reach)
{
    constexpr int directions = 16;
    for (const double away : {reach / 4, reach / 2, reach}) {
        for (int i = 0; i < directions; ++i) {
            const double angle = 2 * std::numbers::pi * i / directions, east = away * std::cos(angle),
                         north = away * std::sin(angle);
            if (isDefined(elevationAt(easting + east, northing + north)
                    + elevationAt(easting + 2 * east, northing + 2 * north)))
                return PntXYZ{east, north, 0};
        }
    }
    return std::nullopt;
}

/// Undefined off the surface by more than that reach.
static double elevationBeside(
    const std::function<double(double, double)> &elevationAt, double easting, double northing, double reach)
{
    if (const double found = elevationAt(easting, northing); isDefined(found))
        return found;
    const auto way = wayOntoSurface(elevationAt, easting, northing, reach);
    return way ? 2 * elevationAt(easting + way->x, northing + way->y)
            - elevationAt(easting + 2 * way->x, northing + 2 * way->y)
               : undefined;
}

/// What the surveyor has switched off is built without a word.
bool ProjectSurfaces::isReady(SurfaceQM &surface)
{
    if (!surface.isReady()) {
        ::Progress::Part work(m_sources.project.rawFile().progress());
        const QStringList messages = m_host->messages;
        m_host->sign = &work;
        surface.makeReady();
        m_host->sign = nullptr;
        m_host->messages = messages;
    }
    return *surface.isReady();
}

double ProjectSurfaces::elevationAt(const QString &name, double easting, double northing)
{
    catchUp();
    SurfaceQM *asked = surface(name);
    if (!asked || m_host->isWorking || !isReady(*asked))
        return undefined;
    const auto find = [&](double east, double north) { return m_module->nvGetZ(name, east, north); };
    return elevationBeside(find, easting, northing, pegWidth());
}

bool ProjectSurfaces::isWorking() const { return m_host->isWorking; }

double ProjectSurfaces::pegWidth() const
{
    return m_sources.project.job().units.ConvertDistance(0.03, unit::Metre, unit::Display);
}

std::optional<std::array<PntXYZ, 3>> ProjectSurfaces::cornersAround(
    const QString &name, double easting, double northing)
{
    catchUp();
    const auto built = m_host->isWorking ? nullptr : m_module->nvGetPointsCurrentSurface(name);
    if (!built)
        return std::nullopt;
    TinWalker walker;
    const auto find = [&](double east, double north) { return walker.elevationAt(built->tin, east, north); };
    if (!isDefined(find(easting, northing))) {
        const auto way = wayOntoSurface(find, easting, northing, pegWidth());
        if (!way || !isDefined(find(easting + way->x, northing + way->y)))
            return std::nullopt;
    }
    return built->tin.triangle(walker.triangle());
}

QStringList ProjectSurfaces::pointsAround(const QString &name, double easting, double northing)
{
    const auto corners = name == ofPoints().name() ? cornersAround(name, easting, northing) : std::nullopt;
    if (!corners)
        return {};
    QStringList names(qsizetype(corners->size()));
    for (const CgPoint *point : m_sources.project.points().collection()->points()) {
        const PntXYZ place{point->getEasting(), point->getNorthing(), point->getElevation()};
        for (std::size_t i = 0; i < corners->size(); ++i)
            if (names[qsizetype(i)].isEmpty() && isAtPlace(place, (*corners)[i]))
                names[qsizetype(i)] = point->getName();
    }
    names.removeAll(QString());
    return names;
}

QStringList ProjectSurfaces::kindsOf(const QStringList &points) const
{
    QStringList kinds;
    for (const QString &name : points)
        if (const CgPoint *point = m_sources.project.points().FindPoint(name))
            kinds << groundKind(*point, m_sources.coding.stakingList());
    kinds.removeAll(QString());
    kinds.removeDuplicates();
    return kinds;
}

bool ProjectSurfaces::isMeasured(const CgPoint &point) const
{
    return settledKind(m_sources.coding.stakingList().roleBefore(point)) == 0;
}

bool ProjectSurfaces::isOnOtherGround(
    const CgPoint &point, const QStringList &points, const QString &time, bool isSameSurface) const
{
    if (points.contains(point.getName()) || !isMeasured(point))
        return false;
    const bool isOther = !isSameSurface || point.getRole() == EnumSurveyRoleType::storedDuringStakeOut;
    const QDateTime set = QDateTime::fromString(time, Qt::ISODate);
    return point.getTimeStamp() >= (isOther ? time : set.addSecs(oneHour).toString(Qt::ISODate));
}

std::function<bool(const StakedGround &, const PntXYZ &)> ProjectSurfaces::newGround()
{
    using ByPlace = std::map<std::pair<double, double>, const CgPoint *>;
    return [this, byPlace = std::make_shared<ByPlace>()](const StakedGround &staked, const PntXYZ &place) {
        const auto &[points, kinds, time] = staked;
        const CSvPnts &all = m_sources.project.points();
        const GroundRule rule(m_sources.project, m_sources.coding);
        if (byPlace->empty())
            for (const CgPoint *point : all.collection()->points())
                if (rule.includes(*point))
                    byPlace->emplace(std::pair(point->getEasting(), point->getNorthing()), point);
        const auto corners = cornersAround(ofPoints().name(), place.x, place.y);
        if (!corners)
            return false;
        std::vector<const CgPoint *> present;
        for (const PntXYZ &corner : *corners)
            if (const auto found = byPlace->find({corner.x, corner.y}); found != byPlace->end())
                present.push_back(found->second);
        if (std::ranges::none_of(points, [&](const QString &name) { return all.FindPoint(name); })) {
            // The next version of a deleted plan was never measured. With other codes, it came after the peg.
            const bool isKept = std::ranges::any_of(kinds, [&](const QString &kind) { return isInGround(kind, rule); });
            const auto isNoVersion = [&](const CgPoint *point) {
                return isMeasured(*point) || (!isKept && !kinds.isEmpty() && point->getTimeStamp() < time);
            };
            return std::ranges::none_of(kinds, [](const QString &kind) { return kind.startsWith(measuredKind); })
                && std::ranges::all_of(present, isNoVersion);
        }
        const bool isSameGround = std::ranges::all_of(points, [&](const QString &name) {
            const CgPoint *point = all.FindPoint(name);
            return point && isMeasured(*point) && rule.includes(*point);
        });
        return std::ranges::any_of(
            present, [&](const CgPoint *point) { return isOnOtherGround(*point, points, time, isSameGround); });
    };
}

static std::size_t sumOf(const auto &values, std::size_t seed)
{
    return qHashBits(values.data(), values.size() * sizeof(values.front()), seed);
}

/// Triangulated again only when something of it has changed.
const ProjectSurfaces::EarlierSurface &ProjectSurfaces::earlierSurface(std::size_t number, const EarlierGround &ground)
{
    EarlierSurface &surface = m_earlierSurfaces[number];
    if (surface.built && surface.state == state())
        return surface;
    surface.state = state();
    surface.measured.clear();
    OtherGround otherwise;
    const GroundRule rule(m_sources.project, m_sources.coding);
    for (const CgPoint *point : m_sources.project.points().collection()->points()) {
        const bool isIn = ground.includes(*point, m_sources.coding.stakingList());
        if (isIn != rule.includes(*point))
            otherwise.said.insert(point->getName(), isIn);
        if (isIn && isMeasured(*point))
            surface.measured.emplace(std::pair(point->getEasting(), point->getNorthing()), point->getName());
    }
    nv_surface all = ofPoints().groundWithoutLinesOn({}, otherwise).toSurface(QString());
    const std::size_t now = sumOf(all.points, sumOf(all.break_vertices, sumOf(all.break_line_starts, 1)));
    if (std::exchange(surface.checksum, now) != now || !surface.built) {
        nv_tin_build(all, m_module->store().settings());
        surface.built = all.triangulation;
    }
    return surface;
}

bool ProjectSurfaces::isEarlierGround(const std::vector<PointNews> &news) const
{
    const std::vector<EarlierGround> grounds = earlierGrounds(m_sources.project.settings().surfaces.earlierGrounds);
    return !grounds.empty() && std::ranges::any_of(news, [&](const PointNews &each) {
        const bool hasComeOrGone = each.kind == PointNews::Added || each.kind == PointNews::Deleted;
        if (!hasComeOrGone || each.role == EnumSurveyRoleType::measured)
            return false;
        const CgPoint *point = m_sources.project.points().FindPoint(each.name);
        const auto hasPoint = [&](const EarlierGround &ground) {
            return point && ground.includes(*point, m_sources.coding.stakingList());
        };
        return each.kind == PointNews::Deleted || std::ranges::any_of(grounds, hasPoint);
    });
}

/// A wall's top was stored with the ground's code, and surface files have it still.
void ProjectSurfaces::tellOfRecoded(const std::vector<PointNews> &news)
{
    QStringList names;
    std::optional<GroundRule> rule;
    for (const PointNews &each : news) {
        const CgPoint *point = each.kind == PointNews::Changed && each.lookChanged && !each.isUndo
            ? m_sources.project.points().FindPoint(each.name)
            : nullptr;
        if (!point || codeKey(point->getCode()) == codeKey(each.before->code))
            continue;
        if (!rule)
            rule.emplace(m_sources.project, m_sources.coding);
        if (rule->isGround(point->getRole(), each.before->code) && !rule->includes(*point))
            names << each.name;
    }
    if (const QString remark = remarkOnSavedSurfaces(savedSurfacesWith(m_sources.project.rawFile(), names));
        !remark.isEmpty())
        QMetaObject::invokeMethod(
            this,
            [this, remark] {
                const Work work(*this);
                m_host->cad_alert(remark);
            },
            Qt::QueuedConnection);
}

std::function<std::optional<double>(const StakedGround &, const PntXYZ &)> ProjectSurfaces::earlierGround()
{
    return [this, grounds = std::make_shared<std::optional<std::vector<EarlierGround>>>()](
               const StakedGround &staked, const PntXYZ &place) -> std::optional<double> {
        const auto &[points, kinds, time] = staked;
        const GroundRule rule(m_sources.project, m_sources.coding);
        std::vector<const CgPoint *> corners;
        for (const QString &name : points)
            if (const CgPoint *point = m_sources.project.points().FindPoint(name))
                corners.push_back(point);
        const auto isOn = [&](const auto &hasPoint, const auto &hasKind) { // what came in place of deleted ones
            return corners.empty() ? std::ranges::any_of(kinds, hasKind) : std::ranges::any_of(corners, hasPoint);
        };
        if (isOn([&](const CgPoint *point) { return rule.includes(*point); },
                [&](const QString &kind) { return isInGround(kind, rule); }))
            return std::nullopt;
        if (!*grounds)
            *grounds = earlierGrounds(m_sources.project.settings().surfaces.earlierGrounds);
        // The last one that it followed: points may have been left out by then that were in by mistake.
        const auto ground = std::ranges::find_if(**grounds, [&](const EarlierGround &each) {
            return isOn([&](const CgPoint *point) { return each.includes(*point, m_sources.coding.stakingList()); },
                [&](const QString &kind) { return each.includes(kind); });
        });
        // A deleted plan may have its next version in the present one, with other codes.
        const auto nowhere = corners.empty() ? std::nullopt : std::optional(undefined);
        if (ground == (*grounds)->end())
            return nowhere;
        const EarlierSurface &surface = earlierSurface(std::size_t(ground - (*grounds)->begin()), *ground);
        if (!surface.built || surface.built->tin.triangleCount() == 0)
            return nowhere;
        const Tin &tin = surface.built->tin;
        TinWalker walker;
        const auto find = [&](double east, double north) { return walker.elevationAt(tin, east, north); };
        const double elevation = elevationBeside(find, place.x, place.y, pegWidth());
        if (!isDefined(elevation))
            return nowhere;
        const bool isMeasuredGround = corners.size() == std::size_t(points.size())
            && std::ranges::all_of(corners, [this](const CgPoint *point) { return isMeasured(*point); });
        const auto isLater = [&](const PntXYZ &corner) {
            const auto measured = surface.measured.find({corner.x, corner.y});
            const CgPoint *point
                = measured == surface.measured.end() ? nullptr : m_sources.project.points().FindPoint(measured->second);
            return point && isOnOtherGround(*point, points, time, isMeasuredGround);
        };
        return std::ranges::any_of(tin.triangle(walker.triangle()), isLater) ? undefined : elevation;
    };
}

/// What a revised list adds to the design that a file was saved from: gullies amid the yard, with its code.
static std::vector<PntXYZ> addedToDesign(const nv_surface &saved, CQuillmarkDoc &project, StakingListQM &list)
{
    std::vector<PntXYZ> added;
    const QString savedOn = saved.saved_on.toString(Qt::ISODate);
    const QSet<QString> names(saved.point_names.begin(), saved.point_names.end());
    QSet<QString> kinds;
    for (const QString &name : saved.point_names)
        if (const CgPoint *point = project.points().FindPoint(name))
            kinds << groundKind(*point, list);
    const auto *all = project.points().collection();
    if (!all || savedOn.isEmpty())
        return added;
    for (const CgPoint *point : all->points())
        if (const QString kind = groundKind(*point, list); kind.startsWith(u'+') && kinds.contains(kind)
            && !names.contains(point->getName()) && isDefined(point->getElevation())
            && static_cast<const CgPointQM *>(point)->getTimeStamp() > savedOn)
            added.emplace_back(point->getEasting(), point->getNorthing(), point->getElevation());
    return added;
}

namespace {

/// The ground of a surface file as it is now: with its points where they lie, and with what was added.
class GroundSinceSaved {
public:
    void move(const PntXYZ &before, const PntXYZ &now) { m_moves.emplace(std::pair(before.x, before.y), now); }
    void add(const nv_surface &file, const std::vector<PntXYZ> &added, const KeepGoing &keepGoing)
    {
        if (added.empty())
            return;
        m_withAdded.points = file.points;
        m_withAdded.break_vertices = file.break_vertices;
        m_withAdded.break_line_starts = file.break_line_starts;
        std::ranges::transform(
            m_withAdded.points, m_withAdded.points.begin(), [this](const PntXYZ &point) { return placeNow(point); });
        m_withAdded.points.insert(m_withAdded.points.end(), added.begin(), added.end());
        nv_tin_build(m_withAdded, {}, keepGoing);
    }
    bool hasChanged() const { return !m_moves.empty() || m_withAdded.tin(); }
    /// Within what was this triangle.
    double elevationAt(const PntXYZ &place, std::array<PntXYZ, 3> corners)
    {
        if (m_withAdded.tin())
            return m_walker.elevationAt(*m_withAdded.tin(), place.x, place.y);
        std::ranges::transform(corners, corners.begin(), [this](const PntXYZ &corner) { return placeNow(corner); });
        return TrendPlane(corners)(place.x, place.y);
    }

private:
    PntXYZ placeNow(const PntXYZ &point) const
    {
        const auto moved = m_moves.find({point.x, point.y});
        return moved == m_moves.end() ? point : moved->second;
    }

    std::map<std::pair<double, double>, PntXYZ> m_moves;
    nv_surface m_withAdded; // built where there is more in it
    TinWalker m_walker;
};

} // namespace

std::function<double(const QString &, const PntXYZ &)> ProjectSurfaces::riseSinceSaved()
{
    return [this, kept = std::make_shared<std::map<QString, GroundSinceSaved>>()](
               const QString &name, const PntXYZ &place) {
        const auto [found, isNew] = kept->try_emplace(name);
        GroundSinceSaved &ground = found->second;
        const SurfaceQM *saved = isNew ? savedSurface(name) : nullptr;
        if (const nv_surface *file = saved ? m_module->store().nv_surface_find(name) : nullptr) {
            for (const auto &[before, now] : ofPoints().pointsAlsoIn(*saved).moves)
                ground.move(before, now);
            ground.add(*file, addedToDesign(*file, m_sources.project, m_sources.coding.stakingList()),
                m_module->store().keepGoing());
        }
        if (!ground.hasChanged() || !isDefined(elevationAt(name, place.x, place.y))) // which builds it
            return 0.0;
        const auto before = cornersAround(name, place.x, place.y);
        const double now = before ? ground.elevationAt(place, *before) : undefined;
        return isDefined(now) ? now - TrendPlane(*before)(place.x, place.y) : 0.0;
    };
}

std::function<double(double, double)> ProjectSurfaces::elevationFunction(const QString &name)
{
    // Not at once, as it may tell something.
    QMetaObject::invokeMethod(this, &ProjectSurfaces::readReplacedFiles, Qt::QueuedConnection);
    return [self = QPointer(this), name](double easting, double northing) {
        return self ? self->elevationAt(name, easting, northing) : undefined;
    };
}

void ProjectSurfaces::setProgress(std::function<Progress()> make) { m_host->makeProgress = std::move(make); }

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
    m_catchUpTimer.start();
}

static std::size_t checksumOf(const Tin &tin) { return sumOf(tin.vertices, sumOf(tin.corners, sumOf(tin.hidden, 1))); }

/// Whoever hears of it may ask for elevations without waiting.
void ProjectSurfaces::tellOfGround()
{
    if (m_host->isWorking || !ofPoints().isBuilt() || m_builtState != state())
        return;
    const auto built = m_module->nvGetPointsCurrentSurface(ofPoints().name());
    const std::size_t now = built ? checksumOf(built->tin) : 0;
    if (std::exchange(m_toldGround, now) != now && !std::exchange(m_awaitsGround, false))
        emit groundChanged();
}

/// Grows with every change to what the points' surface is made of. Whoever hears of a change to points may ask for the
/// surface before it has heard of it.
quint64 ProjectSurfaces::state() const { return m_sources.project.points().revision() + m_otherChanges; }

void ProjectSurfaces::tellMessages(const QStringList &messages)
{
    for (const QString &message : messages)
        emit noticed(message);
}

void ProjectSurfaces::catchUp()
{
    SurfaceQM &ofPoints = *m_sets.front().surfaces.front();
    if (m_host->isWorking || !ofPoints.isBuilt() || m_builtState == state())
        return;
    ::Progress::Part work(m_sources.project.rawFile().progress());
    work.expect(std::size_t(m_sources.project.points().GetCount()));
    if (m_beside && m_beside->state == state())
        takeFromBeside(state()); // sooner than beginning anew
    if (m_builtState == state())
        return;
    m_host->sign = &work;
    m_builtState = state();
    static_cast<void>(ofPoints.Build(true)); // fails only when it is cancelled
    m_host->sign = nullptr;
    tellMessages(std::exchange(m_host->messages, {}));
    emit changed();
}

/// In portions of a moment each, then in a thread of its own. Changes meanwhile wait for the next time, so that a
/// surveyor who never rests sees the surface grow, too.
void ProjectSurfaces::catchUpBeside()
{
    constexpr int momentMs = 15;
    const SurfaceQM &ofPoints = this->ofPoints();
    if (m_host->isWorking || !ofPoints.isBuilt() || m_builtState == state() || m_beside)
        return;
    if (!m_collecting || m_collecting->state != state())
        m_collecting = Collecting{state()};
    if (!ofPoints.collect(m_collecting->ground, QDeadlineTimer(momentMs, Qt::PreciseTimer)))
        return m_catchUpTimer.start();
    m_beside = Beside{state(), ofPoints.look()};
    m_beside->built = std::async(std::launch::async,
        [this, state = state(), name = ofPoints.name(), ground = std::move(m_collecting->ground.found),
            settings = m_module->store().settings(), look = m_beside->look,
            stop = m_beside->stop.get_token()]() mutable {
            BuiltSurface built = BuiltSurface::of(name, std::move(ground), settings, look, stop);
            giveBackMemory();
            QMetaObject::invokeMethod(
                this, [this, state] { takeFromBeside(state); }, Qt::QueuedConnection);
            return built;
        });
    m_collecting.reset();
}

void ProjectSurfaces::takeFromBeside(quint64 state)
{
    if (!m_beside || m_beside->state != state)
        return;
    Beside beside = std::move(*m_beside);
    m_beside.reset();
    BuiltSurface built = beside.built.get();
    SurfaceQM &ofPoints = *m_sets.front().surfaces.front();
    if (built.surface && !m_host->isWorking && ofPoints.isBuilt() && m_builtState < state
        && ofPoints.look() == beside.look) {
        m_builtState = state;
        const QStringList messages = built.messages;
        ofPoints.take(std::move(built));
        tellMessages(messages);
        emit changed();
    }
    m_catchUpTimer.start(); // something may have changed since
}

void ProjectSurfaces::setDisplay(const QString &name, int display)
{
    bool isShownNow = false, isHiddenNow = false;
    {
        const Work work(*this);
        SurfaceQM *switched = surface(name);
        if (!switched)
            return;
        isShownNow = switched->display() == 0;
        isHiddenNow = !isShownNow && display == 0;
        switched->setDisplay(display);
        std::optional<::Progress::Part> drawing; // anew takes a moment
        if (const auto built = switched->isBuilt() ? m_module->nvGetPointsCurrentSurface(name) : nullptr) {
            m_host->sign = &drawing.emplace(m_sources.project.rawFile().progress());
            drawing->expect(built->tin.vertices.size());
        }
        build(*switched, false);
        m_host->sign = nullptr;
        drawing.reset();
        ProjectSettings::Surfaces &kept = m_sources.project.settings().surfaces;
        const std::pair now((kept.pointsDisplay & SettledAll) | ofPoints().display(), shownText(surfaces()));
        if (std::pair(kept.pointsDisplay, kept.shown) != now) {
            std::tie(kept.pointsDisplay, kept.shown) = now;
            m_sources.project.SaveProjectIni();
        }
        isShownNow &= switched->isBuilt();
    }
    if (isShownNow)
        tellInDoubt(remarkOnSaved(name));
    if (isHiddenNow && name == m_sources.project.settings().surfaces.staked)
        m_host->tell(CLoadStr(text::SurfacesTitle),
            CLoadStr(forPoints().isEmpty() ? text::SurfaceToStakeOff : text::SurfaceToStakeHidden).arg(name));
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
    if (isOn && !names().contains(m_staked)) // it may be the next version
        m_staked.clear();
}

/// What the map shows does not matter. Only the surface of the points is not there while it is switched off.
QString ProjectSurfaces::forPoints() const
{
    const SurfaceQM *chosen = surface(m_sources.project.settings().surfaces.staked);
    return chosen && (chosen->isBuilt() || chosen->source() != SurfaceQM::PointDatabase) ? chosen->name() : QString();
}

/// Points would silently be staked to their own elevations.
void ProjectSurfaces::leaveLostSurface()
{
    const QString lost = m_sources.project.settings().surfaces.staked;
    if (lost.isEmpty() || surface(lost))
        return;
    m_host->cad_alert(CLoadStr(text::SurfaceToStakeGone).arg(lost));
    useForPoints({});
}

void ProjectSurfaces::useForPoints(const QString &name)
{
    tellOfFormerGround(name);
    m_sources.project.settings().surfaces.staked = name;
    m_sources.project.SaveProjectIni();
}

QStringList ProjectSurfaces::othersOfItsPoints(const QString &name) const
{
    const auto isIn = [](const SurfacesQM &set, const QString &surface) {
        return std::ranges::any_of(set.surfaces, [&](const auto &each) { return each->name() == surface; });
    };
    QStringList others;
    const auto own = std::ranges::find_if(m_sets, [&](const SurfacesQM &set) { return isIn(set, name); });
    const auto points = own == m_sets.end() || own->file.isEmpty() ? std::nullopt : pointNamesInNvb(own->file);
    for (const SurfacesQM &set : m_sets)
        if (points && !set.file.isEmpty() && set.file != own->file && pointNamesInNvb(set.file) == points)
            for (const auto &each : set.surfaces)
                others << each->name();
    return others;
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
    m_inDoubt = {};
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

/// A surface that the design still has, or has again, keeps its display, and is built anew because its content may be
/// new.
void ProjectSurfaces::takeDesign()
{
    removeSets([](const SurfacesQM &set) { return set.source == SurfaceQM::LandXml; });
    SurfaceQM::DesignPlace place{};
    for (const Surfaces *stored : m_sources.project.design().surfaces()) {
        SurfacesQM set{
            stored->getName().isEmpty() ? CLoadStr(text::SurfaceSetOfDesign) : stored->getName(), SurfaceQM::LandXml};
        for (const Surface *each : stored->surfaces()) {
            if (holdsSurveyLines(*each)) {
                ++place.surface;
                continue;
            }
            const QString name = freeName(each->getName(), set.name);
            set.surfaces.push_back(std::make_unique<SurfaceQM>(m_sources, name, SurfaceQM::LandXml, place));
            set.surfaces.back()->setDisplay(m_displays.value(name));
            build(*set.surfaces.back(), true);
            ++place.surface;
        }
        place = {place.set + 1, 0};
        for (const auto &each : set.surfaces)
            if (QString &names = m_sources.project.settings().surfaces.ofDesign;
                !namesIn(names).contains(each->name())) {
                names += u',' + QString::fromLatin1(QUrl::toPercentEncoding(each->name()));
                m_sources.project.SaveProjectIni();
            }
        if (!set.surfaces.empty())
            m_sets.insert(std::ranges::find(m_sets, SurfaceQM::SurfaceFile, &SurfacesQM::source), std::move(set));
    }
}

int ProjectSurfaces::lengthUnit() const
{
    return CSurveyUtility::GetUnitCode(m_sources.project.job().units.GetDistanceUnits());
}

std::optional<Failure> ProjectSurfaces::LoadSurfaceFile(const QString &path)
{
    QStringList stored;
    if (const auto failure = m_module->store().nv_nvb_read_names(path, stored))
        return failure;
    const int theirs = lengthUnitInNvb(path), ours = lengthUnit();
    if (theirs != 0 && theirs != ours) {
        const auto theirUnits = Units::forLengthUnit(theirs), ourUnits = Units::forLengthUnit(ours);
        if (theirUnits && ourUnits)
            return Failure{
                CLoadStr(text::SurfaceFileInOtherUnit)
                    .arg(QFileInfo(path).fileName(), theirUnits->getLinearLongDesc(), ourUnits->getLinearLongDesc())};
    }
    removeSets([&](const SurfacesQM &set) { return set.file == path; });
    for (const ProjectLayer &layer : m_sources.project.settings().layers)
        if (layer.file == path)
            keepNames(layer, m_module->manager());
    // Else pegs would take the old ground for their design, when that has another name by now.
    QStringList ofDesign = namesIn(m_sources.project.settings().surfaces.ofDesign);
    ofDesign.removeIf([this](const QString &name) { return m_module->manager().nv_mgr_find(name); });
    for (const QString &name : ofDesign)
        m_module->nvAddXMLSurface(name);
    QStringList known;
    const FileState present = stateOf(path);
    const auto failure = m_module->nvReadNvb(path, known);
    for (const QString &name : ofDesign)
        m_module->manager().remove(name);
    m_sets.push_back({QFileInfo(path).fileName(), SurfaceQM::SurfaceFile, path, present});
    for (const QString &name : known) {
        m_sets.back().surfaces.push_back(std::make_unique<SurfaceQM>(m_sources, name, SurfaceQM::SurfaceFile));
        if (const int display = m_displays.value(name)) {
            m_sets.back().surfaces.back()->setDisplay(display);
            build(*m_sets.back().surfaces.back(), false);
        }
    }
    emit fileRead();
    return failure;
}

void ProjectSurfaces::removeSets(const std::function<bool(const SurfacesQM &)> &areGone)
{
    std::erase_if(m_sets, [&](const SurfacesQM &set) {
        if (!areGone(set))
            return false;
        for (const auto &each : set.surfaces)
            m_displays[each->name()] = each->display();
        return true;
    });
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

void ProjectSurfaces::readReplacedFiles()
{
    if (m_host->isWorking)
        return;
    QStringList replaced;
    for (SurfacesQM &set : m_sets) {
        if (const FileState now = stateOf(set.file); now.size() >= 0 && std::exchange(set.read, now) != now)
            replaced << set.file;
    }
    for (const QString &file : replaced) {
        const auto failure = AddSurfaceSet(file);
        m_host->tell(CLoadStr(text::SurfacesTitle),
            failure ? CLoadStr(text::SurfaceFileStays).arg(QFileInfo(file).fileName(), failure->text)
                    : CLoadStr(text::SurfaceFileReadAgain).arg(QFileInfo(file).fileName()));
    }
}

void ProjectSurfaces::RemoveSurfaceSet(const QString &path)
{
    if (path.isEmpty())
        return;
    const QString file = path; // the caller's may be the set's own
    const Work work(*this);
    removeSets([&](const SurfacesQM &set) { return set.file == file; });
    forgetFile(file);
    m_sources.project.SaveProjectIni();
}

std::optional<Failure> ProjectSurfaces::write(const QString &name, const QString &path, const QString &newName)
{
    if (const auto failure = name == ofPoints().name() ? settleFormerGround() : std::nullopt)
        return failure;
    const Work work(*this);
    if (SurfaceQM *written = surface(name))
        written->namePoints();
    if (nv_surface *stored = m_module->store().nv_surface_find(name)) {
        stored->length_unit = lengthUnit();
        if (name == ofPoints().name())
            stored->height_reference = heightReference(m_sources.project);
    }
    if (const auto failure = m_module->nvWriteNVBfile(name, path, newName))
        return failure;
    if (const QString remark = remarkOn(name); !remark.isEmpty())
        m_host->cad_alert(remark);
    const bool isOpen = std::ranges::find(m_sets, path, &SurfacesQM::file) != m_sets.end();
    return isOpen ? LoadSurfaceFile(path) : std::nullopt;
}

QStringList ProjectSurfaces::pointsLostFrom(const QString &path, const QString &name)
{
    const Work work(*this);
    SurfaceQM *written = surface(name);
    const auto inFile = pointNamesInNvb(path);
    if (!written || !inFile)
        return {};
    written->namePoints();
    const nv_surface *stored = m_module->store().nv_surface_find(name);
    const QSet<QString> kept = stored ? QSet(stored->point_names.begin(), stored->point_names.end()) : QSet<QString>();
    QStringList lost;
    for (const QString &point : *inFile)
        if (!kept.contains(point) && m_sources.project.points().PointExists(point))
            lost << point;
    sortNames(lost);
    return lost;
}

QString ProjectSurfaces::infoText(const QString &name)
{
    const Work work(*this);
    const SurfaceQM *asked = surface(name);
    const QString info = asked ? asked->GetInfoText() : QString();
    const QString remark = remarkOn(name);
    return remark.isEmpty() ? info : info + u'\n' + remark;
}

/// What was measured before a pit was dug stands in it like pillars, whatever the present ground is used for.
std::optional<Failure> ProjectSurfaces::settleFormerGround()
{
    int &kept = m_sources.project.settings().surfaces.keptGround;
    if (!ofPoints().isBuilt() || m_settled == std::pair(state(), kept))
        return std::nullopt;
    FormerParts former;
    {
        const Work work(*this);
        former = ofPoints().formerParts(kept, m_module->store().keepGoing());
        if (m_host->isCancelled)
            return Failure();
        if (!former.isEmpty()
            && !m_host->askToDo(CLoadStr(text::SurfacesTitle),
                CLoadStr(text::SurfaceFormerGround).arg(namedParts(former)),
                {text::AnswerLeaveOut, text::AnswerKeep})) {
            former = {};
            kept = int(secondOf(QDateTime::currentDateTime().toString(Qt::ISODate)) / secondsOfHour);
            m_sources.project.SaveProjectIni();
        }
        m_settled = {state(), kept};
    }
    leaveOutLines(former.lines);
    return takeOutOfGround(m_sources.project, former.points);
}

void ProjectSurfaces::leaveOutLines(const std::vector<std::array<QString, 2>> &pieces)
{
    if (pieces.empty())
        return;
    QString &kept = m_sources.project.settings().surfaces.formerLines;
    const CSvPnts &points = m_sources.project.points();
    FormerLines lines(kept, points);
    for (const auto &[from, to] : pieces)
        lines.add(from, to);
    kept = lines.text(points);
    m_sources.project.SaveProjectIni();
    markStale();
}

QString ProjectSurfaces::remarkOnFormerGround()
{
    catchUp();
    if (!ofPoints().isBuilt() || m_inDoubt.first == state())
        return ofPoints().isBuilt() ? m_inDoubt.second : QString();
    const double interval = m_module->store().settings().contourInterval;
    const QStringList names = ofPoints().pointsOffLaterGround(interval, m_module->store().keepGoing());
    if (m_host->isCancelled)
        return {};
    m_inDoubt = {state(),
        names.isEmpty() ? QString()
                        : CLoadStr(text::SurfaceFormerInDoubt)
                              .arg(m_sources.project.job().units.FormatDistance(interval),
                                  namedPoints(names, mostListed), ofPoints().name())};
    return m_inDoubt.second;
}
