// The volumes that the surveyor asks of the project's surfaces, and their reports.
#include "survey/surfaces/surfaceswork.h"

#include "exchange/backgrounds/drawndesign.h"
#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/raw/projectfiles.h"
#include "project/cogohistory.h"
#include "project/projectcoding.h"
#include "surface/engine/boundary.h"
#include "surface/engine/predicates.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/heap.h"
#include "survey/surfaces/volumeground.h"
#include "text_surface.h"

#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

namespace {

/// As fine as the map can draw: the chords of a half circle leave out a twenty-thousandth of its area.
constexpr int boundaryPieces = 96;

/// Of the file that the surface comes from.
QString fileTime(const std::vector<SurfacesQM> &sets, const SurfaceQM &surface)
{
    const auto found = std::ranges::find_if(sets, [&](const SurfacesQM &set) {
        return std::ranges::any_of(set.surfaces, [&](const auto &each) { return each.get() == &surface; });
    });
    return found == sets.end()
        ? QString()
        : QLocale::system().toString(QFileInfo(found->file).lastModified(), QLocale::ShortFormat);
}

/// Null where it is about the same as the one that is shown.
const Volumes *notablyOther(
    const std::variant<Volumes, Failure> &other, const Volumes &shown, double notable, const JobState &job)
{
    const auto *volumes = std::get_if<Volumes>(&other);
    return volumes && cutAndFill(*volumes, job) != cutAndFill(shown, job)
            && std::abs(volumes->positive - shown.positive) + std::abs(volumes->negative - shown.negative)
                > notable * (shown.positive - shown.negative)
        ? volumes
        : nullptr;
}

} // namespace

std::vector<PntXYZ> ProjectSurfaces::ringOf(const Path &corners) const
{
    const auto present = withPresentPoints(corners, m_sources.project.points());
    return present ? figureVertices(m_sources, *present, boundaryPieces) : std::vector<PntXYZ>();
}

void ProjectSurfaces::setBoundary(VolumeQuestion &question, const Path &corners) const
{
    question.boundary = corners;
    question.hasGroundCorners = false;
}

QString ProjectSurfaces::topOfVolume() const
{
    const QStringList built = names();
    for (const QString &name : {m_lastVolume.top, ofPoints().name()})
        if (built.contains(name))
            return name;
    return selected();
}

void ProjectSurfaces::keepLastVolume()
{
    QString &kept = m_sources.project.settings().surfaces.lastVolume;
    if (const QString now = m_lastVolume.text(); std::exchange(kept, now) != now)
        m_sources.project.SaveProjectIni();
}

HeightKinds ProjectSurfaces::heightKinds(const VolumeQuestion &question) const
{
    HeightKinds kinds;
    for (const QString &name : {question.top, question.second}) {
        const SurfaceQM *used = surface(name);
        const HeightKinds ofSurface = used ? used->heightKinds() : HeightKinds();
        kinds.ellipsoidal += ofSurface.ellipsoidal;
        kinds.elevations += ofSurface.elevations;
    }
    return kinds;
}

ProjectSurfaces::Doubts ProjectSurfaces::doubtsOf(const VolumeQuestion &question) const
{
    const JobState &job = m_sources.project.job();
    Doubts found{.faults = heightKinds(question).remarks(job)};
    QStringList &faults = found.faults;
    const QString &present = ofPoints().name();
    if (question.boundary && (question.top == present || question.second == present)
        && (question.isToFoot || question.boundary->isClosed()) && ofPoints().isOutgrown(*question.boundary))
        found.perhaps << CLoadStr(text::VolumeLaterEdge);
    for (const SurfaceQM *saved : {savedSurface(question.top), savedSurface(question.second)}) {
        if (!saved)
            continue;
        const SurfaceQM::CommonPoints common = ofPoints().pointsAlsoIn(*saved);
        if (common.recoded > 0)
            faults << CLoadStr(text::VolumeRecoded).arg(common.recoded).arg(saved->name());
        if (const QString other = remarkOnHeights(saved->name(), common); !other.isEmpty())
            faults << other;
        if (!common.measuredAgain.isEmpty())
            found.perhaps << CLoadStr(text::VolumeMeasuredAgain)
                                 .arg(saved->name(), job.units.FormatDistance(common.mostAgain),
                                     namedPoints(common.measuredAgain));
        if (common.changed == 0)
            continue;
        const QString inHeight = job.units.FormatDistance(common.mostInHeight);
        faults << (common.mostInPlan > 0
                ? CLoadStr(text::VolumePlacesDiffer)
                      .arg(common.changed)
                      .arg(saved->name(), job.units.FormatDistance(common.mostInPlan), inHeight)
                : CLoadStr(text::VolumeHeightsDiffer).arg(common.changed).arg(saved->name(), inHeight));
    }
    return found;
}

QStringList ProjectSurfaces::remarksOf(const VolumeQuestion &question) const
{
    const Doubts found = doubtsOf(question);
    const bool isFromPlan = question.second.isEmpty() && !question.isToFoot && heightKinds(question).ellipsoidal > 0;
    return found.faults.isEmpty() && isFromPlan ? QStringList(CLoadStr(text::VolumeIsEllipsoidal)) + found.perhaps
                                                : found.faults + found.perhaps;
}

bool ProjectSurfaces::canUseInsideAlone(const VolumeQuestion &question) const
{
    const SurfaceQM &ofPoints = this->ofPoints();
    return question.boundary && !question.isToFoot
        && (question.top == ofPoints.name() || question.second == ofPoints.name())
        && ofPoints.hasCorners(*question.boundary);
}

QDateTime ProjectSurfaces::timeOf(const QString &name) const
{
    const CgPointQM *point = m_sources.project.points().FindPoint(name);
    return point ? QDateTime::fromString(point->getTimeStamp(), Qt::ISODate) : QDateTime();
}

/// What lies as low as the ground may have been measured before the heap came, but not long after its foot: there it
/// was carried away.
std::vector<Pnt> ProjectSurfaces::groundBefore(const Path &foot, std::vector<Pnt> low) const
{
    QDateTime last;
    for (const PathVertex &corner : foot.vertices)
        if (const QDateTime time = timeOf(corner.point.name); time.isValid())
            last = last.isValid() ? std::max(last, time) : time;
    std::erase_if(low, [&](const Pnt &point) { return last.isValid() && timeOf(point.name) > last.addSecs(oneHour); });
    return low;
}

/// A heap that has grown over last month's has other tops now. One that was measured earlier as a whole is itself.
std::vector<Pnt> ProjectSurfaces::measuredBefore(const Path &foot, const std::vector<Pnt> &points) const
{
    constexpr qint64 dayOfWork = 12 * 3600; // seconds
    QDateTime ofFoot;
    for (const PathVertex &corner : foot.vertices)
        if (const QDateTime time = timeOf(corner.point.name); time.isValid())
            ofFoot = ofFoot.isValid() ? std::min(ofFoot, time) : time; // it may have taken two days
    if (!ofFoot.isValid())
        return {};
    QDateTime since = ofFoot.addSecs(-dayOfWork);
    if (const QDateTime file = beginningOfFile(m_sources.project.rawFile()); file.isValid() && file <= ofFoot)
        since = std::max(since, file);
    std::vector<Pnt> older;
    std::ranges::copy_if(points, std::back_inserter(older), [&](const Pnt &point) {
        const QDateTime time = timeOf(point.name);
        return time.isValid() && time < since;
    });
    return older.size() == points.size() ? std::vector<Pnt>() : older;
}

std::variant<Volumes, Failure> ProjectSurfaces::volumeOnFoot(
    const Path &corners, const std::vector<PntXYZ> &foot, QStringList &remarks)
{
    // A line of a drawing mostly has the elevation 0.
    if (std::ranges::any_of(corners.vertices, [](const PathVertex &corner) { return corner.point.name.isEmpty(); })
        || !std::ranges::all_of(foot, [](const PntXYZ &corner) { return isDefined(corner.z); }))
        return Failure{CLoadStr(text::VolumeFootNeedsPoints)};
    if (crossesItself(foot))
        return Failure{CLoadStr(text::VolumeBoundaryCrosses)};

    const SurfaceQM &ofPoints = this->ofPoints();
    const std::vector<Pnt> points = ofPoints.pointsOnHeap(foot);
    if (points.empty())
        return Failure{CLoadStr(text::VolumeFootIsEmpty)};
    // Triangles of any size: a limit for the site's edge would take the middle out of the ground below a heap.
    const auto make = [&ofPoints](Ground ground) {
        nv_surface surface = std::move(ground).toSurface(ofPoints.name());
        nv_tin_build(surface, {});
        return surface;
    };
    const PassingSurface ground(*m_module, make(groundBelow(foot)));
    const auto volumeOf = [&](const OtherGround &otherwise) {
        nv_surface counted = make(ofPoints.groundWithin(foot, otherwise));
        layOver(counted, otherwise.triangles);
        const PassingSurface heap(*m_module, std::move(counted));
        return volumesInside(*m_module, heap.name(), ground.name(), undefined, foot);
    };

    if (const QStringList takenOut = ofPoints.takenOutOfHeap(foot); !takenOut.isEmpty())
        remarks << CLoadStr(text::VolumeMarkedOut).arg(namedPoints(takenOut, mostListed));
    if (const QStringList codedOut = ofPoints.codedOutOfHeap(foot); !codedOut.isEmpty())
        remarks << CLoadStr(text::VolumeCodedOut).arg(namedPoints(codedOut, mostListed));
    const QStringList changed = ofPoints.formerParts(m_sources.project.settings().surfaces.keptGround).points;
    QSet<QString> former(changed.begin(), changed.end());
    for (const Pnt &point : measuredBefore(corners, points))
        former << point.name;
    std::vector<Pnt> older, ofHeap;
    std::ranges::partition_copy(points, std::back_inserter(older), std::back_inserter(ofHeap),
        [&former](const Pnt &point) { return former.contains(point.name); });
    const bool wasThere = !older.empty();
    std::ranges::copy(groundBefore(corners, pointsBelowHeap(foot, ofHeap)), std::back_inserter(older));
    QStringList names;
    OtherGround withoutOlder;
    for (const Pnt &point : older) {
        names << point.name;
        withoutOlder.said.insert(point.name, false);
    }
    const bool isLeftOut = !older.empty()
        && m_host->askToDo(CLoadStr(text::VolumeTitle),
            CLoadStr(wasThere ? text::VolumeOlderHeap : text::VolumeOlderGround).arg(namedPoints(names, mostListed)),
            {text::AnswerLeaveOut, text::AnswerKeep});
    const OtherGround counted = isLeftOut ? withoutOlder : OtherGround();
    const auto result = volumeOf(counted);
    if (isLeftOut) {
        m_leftOutOfVolume = names;
        remarks << CLoadStr(text::VolumeOlderLeftOut).arg(namedPoints(names, mostListed));
    }
    const auto *shown = std::get_if<Volumes>(&result);
    const auto otherwise = older.empty() ? result : volumeOf(isLeftOut ? OtherGround() : withoutOlder);
    const auto *other = std::get_if<Volumes>(&otherwise);
    if (!older.empty() && other) { // shows a wrong answer
        const QString volume = cutAndFill(*other, m_sources.project.job());
        remarks << (isLeftOut ? CLoadStr(text::VolumeWithOlder).arg(volume)
                              : CLoadStr(text::VolumeWithoutOlder).arg(volume, namedPoints(names, mostListed)));
    }
    OtherGround later = ofPoints.laterGround(foot, nullptr, m_module->store().keepGoing());
    later.said.insert(counted.said);
    const auto ofLater = volumeOf(later);
    if (shown && other && !remarkOnOther(text::VolumeLaterOnly, ofLater, *other, later, foot).isEmpty())
        remarks << remarkOnOther(text::VolumeLaterOnly, ofLater, *shown, later, foot);
    return result;
}

/// What each switch and setting makes of the volume, where that is another number.
QStringList ProjectSurfaces::otherVolumes(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
    const GroundCounted &counted, const Volumes &shown) const
{
    const SurfaceQM &top = *surface(question.top), *second = surface(question.second);
    const JobState &job = m_sources.project.job();
    QStringList lines;
    int settings = 0;
    const auto compare = [&](int wording, const GroundCounted &otherwise) {
        ++settings;
        const auto result = VolumeGround(*m_module, top, second, boundary, otherwise).volumes(question.elevation);
        const auto *other = std::get_if<Volumes>(&result);
        if (other && cutAndFill(*other, job) != cutAndFill(shown, job))
            lines << CLoadStr(wording).arg(cutAndFill(*other, job));
        return other ? other->area : 0;
    };
    const auto changed = [&counted](auto GroundCounted::*way, auto value) {
        GroundCounted other = counted;
        other.*way = value;
        return other;
    };
    const auto set = [&](auto SurfaceSettings::*setting, auto value) {
        GroundCounted other = counted;
        other.settings.*setting = value;
        return other;
    };
    if (canUseInsideAlone(question))
        compare(counted.isInsideAlone ? text::VolumeWithOutside : text::VolumeWithoutOutside,
            changed(&GroundCounted::isInsideAlone, !counted.isInsideAlone));
    const auto hasEdge = [&](const SurfaceQM *used) { return used && used->hasEdgeOn(*question.boundary); };
    if (counted.hasCornersOff || (question.boundary && !counted.isInsideAlone && (hasEdge(&top) || hasEdge(second)))) {
        GroundCounted other = counted;
        other.isInsideAlone = other.hasLinesOnBoundary = false;
        compare(counted.typedCorners.empty() ? text::VolumeWithoutLines : text::VolumeWithoutCorners, other);
    }
    if (counted.settings.maximumSide > 0)
        compare(text::VolumeWithLongTriangles, set(&SurfaceSettings::maximumSide, 0.0));
    if (isDefined(counted.settings.minimumElevation))
        compare(text::VolumeWithLowPoints, set(&SurfaceSettings::minimumElevation, undefined));
    if (settings > 1 && !lines.isEmpty())
        compare(text::VolumeWithoutAll, {.settings = {.minimumElevation = undefined, .maximumSide = 0}});
    if (const SurfaceQM &latest = latestOf(top, second); latest.source() != SurfaceQM::LandXml) {
        const double measured
            = compare(text::VolumeWithoutBridges, changed(&GroundCounted::withoutBridges, latest.name()));
        lines << remarkOnBridges(shown.area - measured, job);
    }
    lines.removeAll(QString());
    return lines;
}

SurfaceQM::Unsure ProjectSurfaces::unsureOf(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const VolumeGround &ground) const
{
    const QString &present = ofPoints().name();
    const nv_surface *counted
        = question.top == present || question.second == present ? ground.surface(question.second == present) : nullptr;
    return counted ? ofPoints().unsureWithin(boundary, *counted, m_module->store().keepGoing()) : SurfaceQM::Unsure();
}

/// From which volume on it is told.
double ProjectSurfaces::leastUnsure(
    const VolumeQuestion &question, const SurfaceQM::Unsure &unsure, const Volumes &shown) const
{
    constexpr double part = 0.05, height = 0.008; // of what was moved, and metres in the mean: no ground is quite even
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    // Above a level plane lies more than that.
    const double moved
        = question.second.isEmpty() ? unsure.moved : std::min(unsure.moved, shown.positive - shown.negative);
    return std::max(part * moved, height * metre * std::min(unsure.area, shown.area));
}

/// `laterOnly` is what the report says of the later ground alone.
QString ProjectSurfaces::remarkIfUnsure(const VolumeQuestion &question, const SurfaceQM::Unsure &unsure,
    const Volumes &shown, const QString &laterOnly) const
{
    const JobState &job = m_sources.project.job();
    const double least = leastUnsure(question, unsure, shown), most = std::max(unsure.volume, unsure.withLeftOut);
    if (unsure.withLeftOut > least) // then the rest may come of that
        return remarkOnUnsure(text::VolumeUnsureLeftOut, most, namedPoints(unsure.leftOut), job);
    if (most <= least)
        return {};
    return laterOnly.isEmpty() ? remarkOnUnsure(text::VolumeUnsure, most, namedParts(unsure.older), job)
                               : remarkOnUnsure(text::VolumeUnsureOther, most, {}, job);
}

/// So of a file: it may have been saved with former ground in it.
QString ProjectSurfaces::remarkIfWasUnsure(const SurfaceQM &saved, const VolumeQuestion &question,
    const std::vector<PntXYZ> &boundary, const nv_surface &counted, const Volumes &shown) const
{
    const SurfaceQM::Unsure unsure = saved.unsureWithin(boundary, counted, m_module->store().keepGoing());
    return unsure.volume > leastUnsure(question, unsure, shown)
        ? remarkOnUnsure(text::VolumeUnsureFile, unsure.volume, namedParts(unsure.older), m_sources.project.job())
        : QString();
}

/// Where the triangles are sure, ground that only seems to have changed would make another volume. What the surveyor
/// has kept tells of a change by itself.
bool ProjectSurfaces::isBorneOut(
    const std::variant<Volumes, Failure> &other, const Volumes &shown, const SurfaceQM::Unsure &unsure) const
{
    constexpr double sure = 0.03; // part of what was moved
    constexpr double most = 5; // times what is unsure: a change may go on behind its first triangles
    const auto *volumes = std::get_if<Volumes>(&other);
    return volumes
        && (unsure.hasUnknown || std::max(unsure.volume, unsure.withLeftOut) > sure * unsure.moved
            || std::abs(volumes->positive - shown.positive) + std::abs(volumes->negative - shown.negative)
                < most * unsure.volume
            || (m_sources.project.settings().surfaces.keptGround > 0
                && !ofPoints().formerParts(0, m_module->store().keepGoing()).isEmpty()));
}

QStringList ProjectSurfaces::volumesOfOtherPoints(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
    const GroundCounted &counted, const Volumes &shown, const SurfaceQM::Unsure &unsure) const
{
    // A file was mostly right when it was saved, and ground that is only measured more closely makes less than this.
    constexpr double notableOfFile = 0.05;
    const JobState &job = m_sources.project.job();
    const KeepGoing keepGoing = m_module->store().keepGoing();
    const SurfaceQM &ofPoints = this->ofPoints();
    const auto volumesOf = [&](const GroundCounted &otherwise) {
        return VolumeGround(*m_module, *surface(question.top), surface(question.second), boundary, otherwise)
            .volumes(question.elevation);
    };
    const SurfaceQM *top = savedSurface(question.top), *second = savedSurface(question.second);
    const bool hasPoints = question.top == ofPoints.name() || question.second == ofPoints.name();
    QStringList lines;
    GroundCounted otherwise = counted;
    OtherGround later = hasPoints ? ofPoints.laterGround(boundary, top ? top : second, keepGoing) : OtherGround();
    std::variant<Volumes, Failure> ofLater = shown;
    bool hasFile = false; // in that
    if (!later.isEmpty()) {
        otherwise.otherwise = later;
        ofLater = volumesOf(otherwise);
    }
    for (const auto &[saved, other] : {std::pair(top, second), {second, top}}) {
        const OtherGround ofFile = saved ? saved->laterGroundBeside(other, keepGoing) : OtherGround();
        if (ofFile.isEmpty())
            continue;
        otherwise.ofFile = ofFile;
        otherwise.otherFile = saved->name();
        const auto withFile = volumesOf(otherwise);
        const auto *before = std::get_if<Volumes>(&ofLater);
        if (!hasPoints)
            lines << remarkOnOther(text::VolumeLaterOnly, withFile, shown, ofFile, boundary, notableOfFile);
        else if (before && notablyOther(withFile, *before, notableOfFile, job)) {
            ofLater = withFile;
            later.said.insert(ofFile.said);
            hasFile = true;
        }
    }
    if (!hasPoints) {
        lines.removeAll(QString());
        return lines;
    }
    const QString laterOnly = hasFile || isBorneOut(ofLater, shown, unsure)
        ? remarkOnOther(text::VolumeLaterOnly, ofLater, shown, later, boundary)
        : QString();
    lines << remarkIfUnsure(question, unsure, shown, laterOnly) << laterOnly;
    OtherGround withAll;
    for (const QString &name : ofPoints.leftOutAlone())
        withAll.said.insert(name, true);
    if (!withAll.isEmpty()) {
        otherwise = counted;
        otherwise.otherwise = withAll;
        lines << remarkOnOther(text::VolumeWithLeftOut, volumesOf(otherwise), shown, withAll, boundary);
    }
    lines.removeAll(QString());
    return lines;
}

QString ProjectSurfaces::volumeWithPassedOver(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
    const GroundCounted &counted, const Volumes &shown) const
{
    constexpr double notable = 0.05; // ground that is only measured more closely makes less
    constexpr std::size_t fewest = 3; // of an edge or a bottom
    const std::vector<Pnt> points = pointsNear(boundary, ofPoints().passedOver(), 0);
    if (points.size() < fewest || (question.top != ofPoints().name() && question.second != ofPoints().name()))
        return {};
    // Corners of walls and inverts of drains don't meet the ground anywhere.
    if (const auto [on, off] = ofPoints().countOnAndOffGround(points); on == 0 && 2 * off >= points.size())
        return {};
    GroundCounted otherwise = counted;
    for (const Pnt &point : points)
        otherwise.otherwise.said.insert(point.name, true);
    const VolumeGround ground(*m_module, *surface(question.top), surface(question.second), boundary, otherwise);
    const auto result = ground.volumes(question.elevation);
    const JobState &job = m_sources.project.job();
    const Volumes *volumes = notablyOther(result, shown, notable, job);
    if (!volumes)
        return {};
    QStringList codes;
    for (const Pnt &point : points)
        codes << point.code;
    return CLoadStr(text::VolumeWithPassedOver)
        .arg(cutAndFill(*volumes, job), countedCodes(codes, m_sources.coding.codes()));
}

QString ProjectSurfaces::volumeWithoutBuildings(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary,
    const VolumeGround &ground, const Volumes &shown) const
{
    constexpr double notable = 0.05, leastPart = 0.005; // of the area
    const JobState &job = m_sources.project.job();
    const SurfaceQM &latest = latestOf(*surface(question.top), surface(question.second));
    if (latest.source() == SurfaceQM::LandXml)
        return {};
    const auto isSaved = [&](const QString &point) { // of the edge of a layer
        return std::ranges::any_of(std::array{question.top, question.second}, [&](const QString &name) {
            const nv_surface *saved = savedSurface(name) ? m_module->store().nv_surface_find(name) : nullptr;
            return saved && saved->point_names.contains(point);
        });
    };
    Volumes inside, rest = shown;
    QStringList corners;
    for (const Path &line : latest.linesGoneRound(boundary, leastPart * shown.area, isSaved, m_drawnNow)) {
        const auto result = ground.volumes(question.elevation, ringOf(line));
        const auto *volumes = std::get_if<Volumes>(&result);
        if (!volumes)
            continue;
        inside.area += volumes->area;
        rest.positive -= volumes->positive;
        rest.negative -= volumes->negative;
        for (std::size_t i = 0; i < line.pointCount(); ++i)
            corners << line.vertices[i].point.name;
    }
    return notablyOther(rest, shown, notable, job) ? remarkOnGoneRound(inside, corners, rest, job) : QString();
}

QString ProjectSurfaces::remarkOnOther(int wording, const std::variant<Volumes, Failure> &other, const Volumes &shown,
    const OtherGround &points, const std::vector<PntXYZ> &boundary, double notable) const
{
    const JobState &job = m_sources.project.job();
    const Volumes *volumes = notablyOther(other, shown, notable, job);
    if (!volumes)
        return {};
    std::vector<Pnt> places;
    for (const QString &name : points.said.keys(points.isWithoutAny() ? false : true))
        places.push_back(*m_sources.project.points().pointRecord(name));
    QStringList names;
    const double beside = job.units.ConvertDistance(1, unit::Metre, unit::Display);
    for (const Pnt &point : pointsNear(boundary, std::move(places), beside))
        names << point.name;
    sortNames(names);
    return CLoadStr(wording).arg(cutAndFill(*volumes, job), namedParts({names, points.formerLines}));
}

/// Where the project counts with another scale factor than that of the place; else empty.
QString ProjectSurfaces::volumeOnGround(
    const SurfaceQM &top, const std::vector<PntXYZ> &boundary, const Volumes &volumes) const
{
    const auto stats = boundary.empty() ? m_module->nvGetStats(top.name()) : std::nullopt;
    const std::vector<PntXYZ> extent = stats ? std::vector{stats->low, stats->high} : boundary;
    PntXYZ middle{0, 0, undefined};
    for (const PntXYZ &corner : extent) {
        middle.x += corner.x / double(extent.size());
        middle.y += corner.y / double(extent.size());
    }
    const double here = m_otherScaleAt(middle);
    if (!isDefined(here))
        return {};
    JobState &job = m_sources.project.job();
    const double projects = job.scale.cogoCalc_getScaleFactor(), part = projects * projects / (here * here);
    const Volumes onGround{volumes.positive * part, volumes.negative * part, volumes.area * part};
    return CLoadStr(text::VolumeOnGround).arg(here, 0, 'f', 6).arg(projects, 0, 'f', 6).arg(cutAndFill(onGround, job));
}

/// Ground that was saved before a pit was dug mostly reaches beyond the pit, but a heap may have grown beyond what was
/// saved of it.
bool ProjectSurfaces::isLaterThan(const SurfaceQM &surface, const SurfaceQM &saved) const
{
    if (saved.source() != SurfaceQM::SurfaceFile || surface.source() == SurfaceQM::LandXml)
        return false;
    SurfaceStore &store = m_module->store();
    return surface.source() == SurfaceQM::PointDatabase
        || store.nv_surface_find(surface.name())->saved_on > store.nv_surface_find(saved.name())->saved_on;
}

/// The one that was measured last. A design only where there is no other.
const SurfaceQM &ProjectSurfaces::latestOf(const SurfaceQM &top, const SurfaceQM *second) const
{
    const bool isSecondLater = second && second->source() != SurfaceQM::LandXml && !isLaterThan(top, *second);
    return isSecondLater ? *second : top;
}

/// Of one of its surfaces, as it was counted.
QStringList ProjectSurfaces::remarksOnSurface(const SurfaceQM &used, const VolumeQuestion &question,
    const std::vector<PntXYZ> &boundary, const std::shared_ptr<const Triangulation> &counted) const
{
    QStringList remarks = question.isToFoot ? used.groundRemarks() // its triangles are not in use
                                            : used.contentRemarks(boundary, counted);
    if (used.source() == SurfaceQM::SurfaceFile) {
        const nv_surface *saved = m_module->store().nv_surface_find(used.name());
        const bool hasDay = saved && saved->saved_on.isValid();
        remarks.prepend(hasDay
                ? CLoadStr(text::SurfaceSavedOn).arg(QLocale::system().toString(saved->saved_on, QLocale::ShortFormat))
                : CLoadStr(text::SurfaceFileOf).arg(fileTime(m_sets, used)));
        if (const auto [lines, most] = ofPoints().linesOff(used); !lines.isEmpty())
            remarks << CLoadStr(text::VolumeLinesOff)
                           .arg(m_sources.project.job().units.FormatDistance(most), namedParts(lines));
    }
    if (question.boundary && !question.isToFoot && !question.usesInsideAlone && used.hasEdgeOn(*question.boundary))
        remarks << CLoadStr(text::VolumeBoundaryIsEdge);
    const SurfaceQM *other = surface(used.name() == question.top ? question.second : question.top);
    const bool wasSaved = other && other->source() == SurfaceQM::SurfaceFile;
    if (const int kept = wasSaved ? used.pointsAlsoIn(*other).kept : 0)
        remarks.prepend(CLoadStr(text::VolumePointsKept).arg(kept).arg(other->name()));
    return remarks;
}

std::vector<PntXYZ> ProjectSurfaces::boundaryOf(const VolumeQuestion &question) const
{
    std::vector<PntXYZ> ring = question.boundary ? ringOf(*question.boundary) : std::vector<PntXYZ>();
    if (ring.size() > 1 && isSamePlace(ring.front(), ring.back())) // a closed line
        ring.pop_back();
    return ring;
}

GroundCounted ProjectSurfaces::countedFor(const VolumeQuestion &question, const std::vector<PntXYZ> &boundary) const
{
    std::vector<Pnt> corners = question.boundary ? ofPoints().typedCorners(*question.boundary) : std::vector<Pnt>();
    const bool areOff = ofPoints().countOnAndOffGround(corners).second > 0;
    return {.isInsideAlone = question.usesInsideAlone && canUseInsideAlone(question) && !crossesItself(boundary),
        .settings = m_module->store().settings(),
        .typedCorners = std::move(corners),
        .hasCornersOff = areOff};
}

/// The corners of a plan have the height of what will be built there. Where that makes another volume, the surveyor
/// says whether the ground is as high, once for each boundary.
std::optional<Failure> ProjectSurfaces::settleCorners(const VolumeQuestion &question)
{
    const std::vector<PntXYZ> boundary = boundaryOf(question);
    if (question.isToFoot || question.hasGroundCorners || boundary.size() < 3 || !names().contains(question.top)
        || (!question.second.isEmpty() && !names().contains(question.second)))
        return std::nullopt;
    QStringList corners;
    {
        const Work work(*this);
        const GroundCounted kept = countedFor(question, boundary);
        if (!kept.hasCornersOff)
            return std::nullopt;
        GroundCounted leftOut = kept;
        leftOut.isInsideAlone = leftOut.hasLinesOnBoundary = false;
        const auto volumeOf = [&](const GroundCounted &counted) {
            const auto result
                = VolumeGround(*m_module, *surface(question.top), surface(question.second), boundary, counted)
                      .volumes(question.elevation);
            const auto *volumes = std::get_if<Volumes>(&result);
            return volumes ? cutAndFill(*volumes, m_sources.project.job()) : QString();
        };
        const QString with = volumeOf(kept), without = volumeOf(leftOut);
        if (m_host->isCancelled)
            return Failure();
        if (with.isEmpty() || without.isEmpty() || with == without)
            return std::nullopt;
        for (const Pnt &corner : kept.typedCorners)
            corners << corner.name;
        m_lastVolume.hasGroundCorners = !m_host->askToDo(CLoadStr(text::VolumeTitle),
            CLoadStr(text::VolumeTypedCorners).arg(namedPoints(corners), without, with),
            {text::AnswerLeaveOut, text::AnswerKeep});
    }
    return m_lastVolume.hasGroundCorners ? std::nullopt : takeOutOfGround(m_sources.project, corners);
}

std::variant<QString, Failure> ProjectSurfaces::volumeReport(const VolumeQuestion &question)
{
    const QString &ofPoints = this->ofPoints().name();
    if (!question.isToFoot && (question.top == ofPoints || question.second == ofPoints)) // a foot has its own question
        if (const auto failure = settleFormerGround())
            return *failure;
    if (const auto failure = settleCorners(question))
        return *failure;
    const Work work(*this);
    m_leftOutOfVolume.clear();
    const std::vector<PntXYZ> boundary = boundaryOf(question);
    if (question.boundary && boundary.size() < 3) {
        const bool hasAll = withPresentPoints(*question.boundary, m_sources.project.points()).has_value();
        return Failure{CLoadStr(hasAll ? text::VolumeNeedsBoundary : text::VolumeCornerGone)};
    }
    if (!names().contains(question.top) || (!question.second.isEmpty() && !names().contains(question.second)))
        return Failure{CLoadStr(text::SurfaceNotSwitchedOn)};
    const SurfaceQM &top = *surface(question.top), *second = surface(question.second);
    const GroundCounted counted = countedFor(question, boundary);
    const VolumeGround ground(*m_module, top, second, boundary, counted);
    QStringList otherwise;
    const auto result = question.isToFoot ? volumeOnFoot(*question.boundary, boundary, otherwise)
                                          : ground.volumes(question.elevation);
    if (const auto failure = std::get_if<Failure>(&result)) {
        if (failure->text.isEmpty() || question.isToFoot) // cancelled, or said in full
            return *failure;
        QStringList reasons{failure->text};
        for (const bool isSecond : {false, true})
            if (const auto triangles = ground.triangulation(isSecond))
                reasons << remarkOnLongTriangles(*triangles, boundary, m_sources.project.job());
        reasons.removeAll(QString());
        return Failure{CLoadStr(text::VolumeNotComputed).arg(question.top, reasons.join(u'\n'))};
    }
    const Volumes &volumes = std::get<Volumes>(result);
    if (!question.isToFoot) {
        otherwise = volumesOfOtherPoints(question, boundary, counted, volumes, unsureOf(question, boundary, ground))
            + otherVolumes(question, boundary, counted, volumes);
        QString other = volumeWithPassedOver(question, boundary, counted, volumes);
        if (other.isEmpty()) // else that may lie inside such a line
            other = volumeWithoutBuildings(question, boundary, ground, volumes);
        if (!other.isEmpty())
            otherwise.prepend(other);
    }
    QStringList lines
        = remarksOf(question) + volumeLines(question, boundary, volumes, m_sources.project.job()) + otherwise;
    if (const QString onGround = volumeOnGround(top, boundary, volumes); !onGround.isEmpty())
        lines << onGround;
    for (const SurfaceQM *used : {&top, second}) {
        const auto counts = ground.triangulation(used == second);
        QStringList remarks = used ? remarksOnSurface(*used, question, boundary, counts) : QStringList();
        const bool isDesign = used && used->source() == SurfaceQM::LandXml;
        if (second && boundary.empty() && counts && (isDesign || isLaterThan(*used, used == second ? top : *second)))
            remarks << remarkOnRest(*counts, !isDesign, volumes, m_sources.project.job());
        if (used && used->source() == SurfaceQM::SurfaceFile && !question.isToFoot)
            remarks << remarkIfWasUnsure(*used, question, boundary, *ground.surface(used == second), volumes);
        remarks.removeAll(QString());
        if (!remarks.isEmpty())
            lines << QString() << used->name() << remarks;
    }
    if (m_host->isCancelled) // a report that lacks something would look whole
        return Failure();
    const QString report = lines.join(u'\n');
    if (const auto failure = AppendCogoHistory(m_sources.project.place(), CLoadStr(text::VolumeTitle) + u'\n' + report))
        m_host->cad_alert(failure->text);
    return report;
}
