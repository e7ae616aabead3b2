// Days with line work, staking and undone steps. Everything that depends on the points must be the same in the open
// project, after reopening and after recomputing. Undoing the last point must restore what there was before it.
#include "document/landxml.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "drawing/ndcmodel.h"
#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/pointentry.h"
#include "job/points/pointstore.h"
#include "job/reduction.h"
#include "project/perproject.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "survey/cogo/boundary/linepartition.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/drawsteps.h"
#include "survey/control/multiset.h"
#include "survey/roads/projectroads.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/surfaces/projectsurfaces.h"
#include "truthday.h"

#include <QFile>
#include <QRegularExpression>

#include <gtest/gtest.h>

namespace {

const QString surface = QStringLiteral("Points");

struct SiteDay : TruthDay {
    using TruthDay::TruthDay;

    /// Returns the name of a random point of the project, or an empty text if there is none.
    QString anyStored()
    {
        QStringList names;
        for (const CgPoint *point : project.points().collection()->points())
            names << point->getName();
        names.sort();
        return names.isEmpty() ? QString() : names[pick(int(names.size()))];
    }
    Pnt pointAt(const QString &name = {})
    {
        Pnt point(1000 + pick(400) / 4.0, 2000 + pick(400) / 4.0, 50 + pick(40) / 4.0);
        point.name = name;
        return point;
    }

    bool hasAllTools = false; // also uses parcels, drawing and a feature library

    NDCModel model;
    ProjectCoding coding{project, model, surveyor};
    PerProject<ProjectSurfaces> surfaces{
        project, [this] { return std::make_unique<ProjectSurfaces>(project, coding, model, surveyor); }};
    PerProject<ProjectRoads> roads{project, [this] { return std::make_unique<ProjectRoads>(project, model); }};
};

// ---- Descriptions of the project, for comparison

enum Part {
    Points = 1,
    Lines = 2,
    StakingList = 4,
    Stakes = 8,
    Surface = 16,
    NextPoint = 32,
    Roads = 64,
    Attributes = 128,
    All = 255
};

QStringList describePoints(SiteDay &day, bool hasList, bool hasAttributes)
{
    QStringList texts;
    for (const CgPoint *point : day.project.points().collection()->points()) {
        const int role = point->getRole();
        const bool isRecorded
            = hasList || role == EnumSurveyRoleType::storedDuringStakeOut || role == EnumSurveyRoleType::controlPoint;
        const auto attributes = hasAttributes ? day.coding.attributes().FindRecord(point->getName()) : std::nullopt;
        texts
            << (attributes
                       ? QStringLiteral("feature %1 %2 of ").arg(attributes->feature).arg(attributes->values.join(u' '))
                       : QString())
                + QStringLiteral("%1: E %2 N %3 Z %4 code %5 note %6 surface %7 role %8 place %9 kind %10 zone %11")
                      .arg(point->getName())
                      .arg(point->getEasting(), 0, 'f', 4)
                      .arg(point->getNorthing(), 0, 'f', 4)
                      .arg(point->getElevation(), 0, 'f', 4)
                      .arg(point->getCode(), point->getNote())
                      .arg(point->getDTMAttribute() == EnumDTMAttributeType::determinebyfeature
                              ? 0
                              : point->getDTMAttribute())
                      .arg(isRecorded ? role : 0)
                      .arg(hasList ? point->GetStakeOrder() : 0)
                      .arg(point->getPntSurv())
                      .arg(point->getZoneNumber());
    }
    texts.sort();
    return texts;
}

QStringList describeLines(SiteDay &day)
{
    QStringList texts;
    for (const auto &figure : day.coding.figures().figures()) {
        QString text = day.coding.figures().GetFigureLabel(figure.get()) + (figure->status ? " finished" : "");
        for (const PathVertex &vertex : figure->vertices) {
            const auto point = day.project.points().pointRecord(vertex.point.name);
            EXPECT_TRUE(point && point->IsNear(vertex.point, 1e-6)) << qPrintable(text + vertex.point.name);
            text += QStringLiteral(" %1/%2").arg(vertex.point.name).arg(vertex.kind);
        }
        texts << text;
    }
    texts.sort();
    return texts;
}

QString describeStakes(SiteDay &day)
{
    const QString path = day.folder.filePath("stakes.csv");
    EXPECT_FALSE(WriteStakeReport(day.project.points(), StakeReportType::Points, day.project.job().units, path));
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QString describeSurface(SiteDay &day)
{
    QString text = "surface";
    for (int i = 0; i < 16; ++i)
        text += QStringLiteral(" %1").arg(
            day.surfaces->elevationAt(surface, 1013 + 23 * (i % 4), 2013 + 23 * (i / 4)), 0, 'f', 2);
    return text;
}

/// Describes the roads. Those that run through points must follow them.
QString describeRoads(SiteDay &day)
{
    QStringList texts;
    for (const char *name : {"Lines", "Curve", "Chain"}) {
        const AlignmentQM &road = *day.roads->find(name);
        QString text = QStringLiteral("road %1 lacks <%2>, %3 long:")
                           .arg(name, missingPointOf(road))
                           .arg(road.geometry().length(), 0, 'f', 2);
        for (int i = 0; i <= 4; ++i) {
            const PntXYZ place = road.geometry().PointAtDistance(road.geometry().length() * i / 4).value_or(PntXYZ());
            text += QStringLiteral(" %1 %2").arg(place.x, 0, 'f', 2).arg(place.y, 0, 'f', 2);
        }
        texts << text;
    }
    return texts.join(u'\n');
}

QString describeNextPoint(SiteDay &day)
{
    const TopoState &topo = day.coding.topo();
    return QStringLiteral("next %1 %2 %3 %4")
        .arg(topo.pointId(), topo.code(), topo.figureText())
        .arg(topo.selectionMode());
}

QString describe(SiteDay &day, int parts)
{
    QStringList texts = describePoints(day, parts & StakingList, parts & Attributes);
    if (parts & Lines)
        texts += describeLines(day);
    if (parts & Stakes)
        texts += describeStakes(day);
    if (parts & Surface)
        texts += describeSurface(day);
    if (parts & Roads)
        texts += describeRoads(day);
    if (parts & NextPoint)
        texts += describeNextPoint(day);
    return texts.join(u'\n');
}

/// Describes the project. Numbers that differ from those in `before` only by rounding in the last digit are taken from
/// there, because records are rounded, too.
std::string describeIgnoringRounding(const QString &before, SiteDay &day, int parts)
{
    const QString now = describe(day, parts);
    static const QRegularExpression decimal(QStringLiteral("-?\\d+\\.(\\d+)"));
    QString rounded;
    qsizetype end = 0;
    for (auto one = decimal.globalMatch(now), other = decimal.globalMatch(before); one.hasNext() && other.hasNext();) {
        const QRegularExpressionMatch number = one.next(), former = other.next();
        const double digit = std::pow(10, -double(number.capturedLength(1)));
        const bool isSame = std::abs(number.captured().toDouble() - former.captured().toDouble()) < 1.5 * digit;
        rounded += now.sliced(end, number.capturedStart() - end) + (isSame ? former : number).captured();
        end = number.capturedEnd();
    }
    return (rounded + now.sliced(end)).toStdString();
}

// ---- What the surveyor stores, one point at a time

/// Returns the name for the next measured point: mostly a new one, at times that of a stored point.
QString nameToMeasure(SiteDay &day)
{
    const QString again = day.pick(4) ? QString() : day.anyStored();
    return again.isEmpty() ? day.coding.topo().pointId() : again;
}

void measure(SiteDay &day)
{
    Pnt point = day.pointAt(nameToMeasure(day));
    point.code = day.coding.topo().code();
    if (day.hasAllTools && day.pick(2))
        day.coding.attributes().SetSelectedFeature({day.pick(3) - 1, {QString::number(day.pick(100))}});
    EXPECT_FALSE(
        day.coding.store({.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround), .replace = true}));
}

const QString stationName = QStringLiteral("900");

/// Sets up the instrument on a point of its own. The sights have round numbers, so that records hold them exactly.
void setUp(SiteDay &day)
{
    Pnt station(950, 1950, 50);
    station.name = stationName;
    ASSERT_FALSE(day.project.points().AddOrReplacePoint({.record = station, .origin = PointOrigin::imported()}));
    COrientate &setup = day.project.job().orientation;
    setup.SetOccupiedPoint(stationName);
    setup.backsightAzimuth = 0;
    setup.backsightShot = {0, 90, 0, 0};
    setup.instrumentHeight = 1.5;
    setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    day.project.rawFile().WriteSetupCheck();
}

/// Returns a random reading. It has no shot if no instrument is set up.
Reading sight(SiteDay &day)
{
    JobState &job = day.project.job();
    const Shot shot{day.pick(5400) / 60.0, 85 + day.pick(600) / 60.0, 20 + day.pick(400) / 4.0, 0};
    const auto place = job.orientation.GetOccupiedPoint()
        ? reduceObservation(shot, job.orientation, ReductionRules{job.units, 1, false})
        : std::nullopt;
    return place ? Reading{.place = *place, .shot = shot} : Reading();
}

void shoot(SiteDay &day)
{
    const Reading reading = sight(day);
    if (!reading.shot)
        return measure(day);
    Pnt point(reading.place);
    point.name = nameToMeasure(day);
    if (point.name == stationName)
        return;
    point.code = day.coding.topo().GetDescription();
    const auto writeRecords = [&](RawWriter &records, const Pnt &stored) {
        records.WriteSideshot(*day.project.job().orientation.GetOccupiedPoint(), stored, *reading.shot);
    };
    EXPECT_FALSE(day.coding.store(
        {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround), .replace = true}, writeRecords));
}

/// Measures a point in several sets. The set-up is recorded again with each target.
void shootInSets(SiteDay &day)
{
    JobState &job = day.project.job();
    if (!job.orientation.IsComplete(true))
        return measure(day);
    MultiSet sets;
    sets.NewList(job.orientation);
    sets.targets.front().AddObservation(job.orientation.backsightShot);
    Pnt point;
    point.name = nameToMeasure(day);
    if (point.name == stationName)
        return;
    structMultiSetListRec &target = *sets.AddTarget(point.name);
    const Shot shot{day.pick(5400) / 60.0, 85 + day.pick(600) / 60.0, 20 + day.pick(400) / 4.0, 0};
    target.AddObservation(shot);
    target.AddObservation(ToOtherFace(shot));
    const Shot mean = target.ReduceTarget().mean;
    static_cast<PntXYZ &>(point) = *reduceObservation(mean, job.orientation, ReductionRules{job.units, 1, false});
    point.code = day.coding.topo().GetDescription();
    const auto writeRecords = [&](RawWriter &records, const Pnt &stored) {
        sets.WriteRawRecords(records, target, stored, 0);
        records.WriteSideshot(*job.orientation.GetOccupiedPoint(), stored, mean);
    };
    EXPECT_FALSE(day.coding.store(
        {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround), .replace = true}, writeRecords));
}

/// Corrects an instrument height in the raw data file, as the editor of that file does.
void correctInstrumentHeight(SiteDay &day, const char *wrong, const char *right)
{
    QFile file(day.project.rawFile().fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QStringList lines = QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    lines.replaceInStrings(wrong, right);
    ASSERT_FALSE(day.project.rawFile().BackupFile(lines));
    ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll));
}

void type(SiteDay &day)
{
    Pnt point = day.pointAt(day.pick(3) ? day.coding.topo().pointId() : day.anyStored());
    point.code = day.pick(2) ? "TREE" : "KERB, OLD";
    const int role = day.pick(2) ? EnumSurveyRoleType::toStakeOut : EnumSurveyRoleType::userEnteredPoint;
    if (!point.name.isEmpty())
        EXPECT_FALSE(day.project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::designed(role), .replace = true}));
}

void editTexts(SiteDay &day)
{
    auto point = day.project.points().pointRecord(day.anyStored());
    if (!point)
        return;
    const int number = day.pick(100);
    point->note = QString::number(number);
    EXPECT_FALSE(day.project.points().AddOrReplacePoint({.record = *point,
        .origin = PointOrigin::designed(),
        .replace = true,
        .chosen = PointAttributes{.surveyKind = number % 4, .zone = number % 3}}));
}

void markControl(SiteDay &day)
{
    const QString name = day.anyStored();
    const int role = day.pick(3) ? EnumSurveyRoleType::controlPoint : EnumSurveyRoleType::userEnteredPoint;
    if (!name.isEmpty())
        EXPECT_FALSE(day.project.points().EditPoint(name, [role](CgPointQM &point) { point.setRole(role); }));
}

void stake(SiteDay &day)
{
    const auto design = day.project.points().pointRecord(day.anyStored());
    if (!design)
        return;
    Reading reading = day.pick(2) ? sight(day) : Reading();
    if (!reading.shot)
        reading.place = day.pointAt();
    Pnt staked(reading.place);
    staked.name = QString::number(1000 + day.pick(5));
    const Guide guide(StakeTarget::ofPoint(*design));
    RawRecords records = day.records();
    writeStake(records, day.project.job(), RecordStakeResult(staked, guide, {}, day.project.job().units), reading);
    EXPECT_FALSE(day.project.points().AddOrReplacePoint(
        {.record = staked, .origin = PointOrigin::staked(design->name), .replace = true}, records));
}

void storeOne(SiteDay &day)
{
    constexpr void (*ways[])(SiteDay &) = {measure, measure, shoot, shoot, shootInSets, type, editTexts, stake};
    ways[day.pick(std::size(ways))](day);
}

void closeLine(SiteDay &day)
{
    const figure_rec *figure = day.coding.figures().activeFigure();
    if (figure && figure->vertices.size() > 2 && !figure->isClosed() && day.coding.figures().CloseFigure(*figure))
        day.coding.topo().SetSelectionMode(NoLineCommand);
}

/// Rounds a position as records do.
void roundOff(PntXYZ &place)
{
    for (double *value : {&place.x, &place.y, &place.z})
        *value = std::round(*value * 1e4) / 1e4;
}

bool divide(SiteDay &day, const figure_rec &line)
{
    const FigureVertex from = CFigures::GetSegmentStart(line.at(std::size_t(day.pick(int(line.vertices.size()) - 1))));
    const int kind = from ? CFigures::GetSegmentType(from) : -1;
    const auto side = kind >= Straight && kind <= LongArc ? sideAt(line, from.index) : std::nullopt; // as the bar does
    auto places = side ? partitionPoints(*side, PartitionBy::Parts, 2 + day.pick(3), 1) : std::nullopt;
    if (places)
        std::ranges::for_each(*places, roundOff);
    QStringList stored;
    return places && !places->empty() && !StorePartition(day.project, day.coding, from, *places, stored);
}

/// Draws a line over new points: from one stored corner to another, like the side of a parcel, or parallel to `line`,
/// like an offset.
bool drawBeside(SiteDay &day, const figure_rec &line)
{
    Path path;
    if (day.pick(2)) {
        path.vertices.push_back({line.vertices.front().point});
        for (int i = 0; i <= day.pick(3); ++i)
            path.vertices.push_back({Pnt(PntXYZ(day.pointAt()))});
        path.vertices.push_back({line.vertices.back().point});
    } else {
        path = withoutNames(line);
        for (PathVertex &vertex : path.vertices) {
            vertex.point.x += 0.4;
            roundOff(vertex.point);
            vertex.kind = Straight;
        }
    }
    QStringList stored;
    EXPECT_FALSE(storeLines(day.project, day.coding, {path}, {.isFinished = true}, stored));
    return !stored.isEmpty();
}

/// Stores the outline of a parcel. Some of its corners may be stored points, and the last corner repeats the first.
bool drawParcel(SiteDay &day)
{
    Path ring;
    for (int i = 0; i < 4; ++i) {
        const auto stored = i == 0 || day.pick(3) ? std::nullopt : day.project.points().pointRecord(day.anyStored());
        const bool isThere = !stored || std::ranges::any_of(ring.vertices, [&](const PathVertex &corner) {
            return corner.point.name == stored->name;
        });
        ring.vertices.push_back({isThere ? Pnt(PntXYZ(day.pointAt())) : *stored});
    }
    ring.vertices.push_back(ring.vertices.front());
    QStringList stored;
    EXPECT_FALSE(storeLines(day.project, day.coding, {ring}, {.isFinished = true, .reusesPoints = true}, stored));
    return !stored.isEmpty();
}

/// Draws from the end of a line to a new point, as the drawing bar does.
bool drawOn(SiteDay &day, const figure_rec &line)
{
    const auto start = day.project.points().pointRecord(line.vertices.back().point.name);
    if (!start)
        return false;
    const double distance = 5 + day.pick(40) / 4.0; // along an axis, so that records hold the place exactly
    DrawStep step{
        .start = *start, .end = day.pick(2) ? Pnt(start->x + distance, start->y) : Pnt(start->x, start->y + distance)};
    step.end.z = start->z;
    step.end.name = day.coding.topo().pointId();
    if (day.project.points().PointExists(step.end.name))
        return false;
    DrawSteps bar(day.project.points(), day.coding.figures(), day.coding.topo(), day.project.job());
    bar.setFigure(day.pick(3) ? line.id : 0);
    EXPECT_FALSE(bar.store(step));
    return true;
}

/// Changes the code of all points of a line, as in the list of points. Returns false if nothing was recorded.
bool recode(SiteDay &day, const figure_rec &line)
{
    QStringList names;
    for (const PathVertex &vertex : line.vertices)
        names << vertex.point.name;
    names.removeDuplicates();
    const qint64 records = day.project.rawFile().size();
    EXPECT_FALSE(changeCodes(day.project.points(), names, QStringList{"KERB", "WALL", "TREE"}[day.pick(3)]));
    return day.project.rawFile().size() != records;
}

/// Uses a random line tool. Returns false if there was nothing to do.
bool useLineTool(SiteDay &day)
{
    const auto &figures = day.coding.figures().figures();
    if (figures.empty())
        return false;
    const figure_rec &line = *figures[std::size_t(day.pick(int(figures.size())))];
    if (day.hasAllTools && day.pick(2)) {
        const int tool = day.pick(3);
        return tool == 0 ? drawParcel(day) : tool == 1 ? drawOn(day, line) : recode(day, line);
    }
    return line.vertices.size() > 1 && (day.pick(2) ? divide(day, line) : drawBeside(day, line));
}
void lineTool(SiteDay &day) { useLineTool(day); }

void expectEachStepBack(SiteDay &day)
{
    constexpr int parts = All & ~Attributes; // attributes only return when the last step is undone
    std::vector<QString> states;
    for (int i = 0; i <= day.pick(9); ++i) {
        const QString before = describe(day, parts);
        const qint64 records = day.project.rawFile().size();
        if (day.pick(2))
            useLineTool(day);
        else
            storeOne(day);
        if (day.project.rawFile().size() != records)
            states.push_back(before);
    }
    for (; !states.empty() && !testing::Test::HasFailure(); states.pop_back()) {
        const QString after = describe(day, parts);
        day.project.points().UndoLastPoint();
        EXPECT_EQ(describeIgnoringRounding(states.back(), day, parts), states.back().toStdString())
            << "after " << qPrintable(after);
    }
}

/// Returns the pairs of neighbouring points in all lines, whichever way the lines run.
QStringList neighbours(SiteDay &day)
{
    QStringList pairs;
    for (const auto &figure : day.coding.figures().figures()) {
        for (FigureVertex vertex = figure->first(); vertex.next(); vertex = vertex.next())
            pairs << std::min(vertex->point.name, vertex.next()->point.name) + u'-'
                    + std::max(vertex->point.name, vertex.next()->point.name);
    }
    pairs.sort();
    return pairs;
}

/// Checks that an edit between a step and its undo stays.
void expectEditOutlivesStepBack(SiteDay &day)
{
    CFigures &figures = day.coding.figures();
    QStringList before = neighbours(day);
    const QString named = day.anyStored();
    QSet<QString> wasThere;
    for (const CgPoint *point : day.project.points().collection()->points())
        wasThere.insert(point->getName());
    if (!useLineTool(day))
        return;
    const figure_rec &line = *figures.figures()[std::size_t(day.pick(int(figures.GetFigureCount())))];
    // A line with new points is skipped: it loses them when the step is undone.
    if (!std::ranges::all_of(line.vertices, [&](const auto &each) { return wasThere.contains(each.point.name); }))
        return;
    const FigureVertex vertex = line.at(std::size_t(day.pick(int(line.vertices.size()))));
    const int edit = day.pick(day.hasAllTools ? 6 : 5);
    if (edit == 0) {
        if (isArcKind(line.vertices.back().kind)) // an arc without an end cannot be reversed
            return;
        figures.ReverseFigure(line);
    } else if (edit == 1) {
        figures.MakeFigureSpline(line);
    } else if (edit == 2) {
        figures.MakeFigureStraight(line);
    } else if (edit == 3) {
        ASSERT_FALSE(day.project.points().RenamePoint(named, "renamed"));
        day.project.points().UndoLastPoint();
        ASSERT_FALSE(day.project.points().RenamePoint("renamed", named));
    } else if (edit == 5) { // two stored points are joined
        const auto other = day.project.points().pointRecord(day.anyStored());
        const auto from = day.project.points().pointRecord(named);
        if (!other || !from || other->name == named || !wasThere.contains(other->name))
            return;
        std::vector<std::unique_ptr<figure_rec>> joined;
        joined.push_back(CFigures::AllocFigure());
        CFigures::NewVertex(*joined.front(), *from, Straight);
        CFigures::NewVertex(*joined.front(), *other, Straight);
        ASSERT_FALSE(figures.StoreWithPoints({}, std::move(joined)));
        before << std::min(named, other->name) + u'-' + std::max(named, other->name);
        before.sort();
    } else if (const FigureVertex next = vertex.next(); next && !isArcKind(vertex->kind) && !isArcKind(next->kind)) {
        const QString pair
            = std::min(vertex->point.name, next->point.name) + u'-' + std::max(vertex->point.name, next->point.name);
        if (!before.contains(pair)) // the segment was made by the step itself
            return;
        before.removeOne(pair);
        figures.RemoveSegment(vertex);
    }
    if (edit != 3)
        day.project.points().UndoLastPoint();
    EXPECT_EQ(neighbours(day).join(u' ').toStdString(), before.join(u' ').toStdString()) << "edit " << edit;
}

void expectOneStepBack(SiteDay &day)
{
    const QString before = describe(day, All);
    const qsizetype sides = neighbours(day).size();
    const qint64 records = day.project.rawFile().size();
    storeOne(day);
    if (day.project.rawFile().size() == records) // nothing was stored
        return;
    // At times the line is closed, too, which undoing its last corner must reverse. This is left out if some line has
    // only one point left, because that line disappears when another one ends.
    const auto isRest = [](const auto &line) { return line->vertices.size() == 1; };
    if (day.pick(4) == 0 && neighbours(day).size() > sides
        && std::ranges::none_of(day.coding.figures().figures(), isRest))
        closeLine(day);
    day.project.points().UndoLastPoint();
    EXPECT_EQ(describeIgnoringRounding(before, day, All), before.toStdString());
}

/// Checks that undoing a new point removes it, whatever was recorded since.
void expectOutlivedStepBack(SiteDay &day)
{
    constexpr int parts = All & ~NextPoint & ~StakingList;
    const QString before = describe(day, parts);
    const int count = day.project.points().GetCount();
    storeOne(day);
    const bool isNew = day.project.points().GetCount() > count;
    correctInstrumentHeight(day, ",HI1.500,", ",HI1.700,");
    if (isNew)
        day.project.points().UndoLastPoint();
    correctInstrumentHeight(day, ",HI1.700,", ",HI1.500,");
    if (isNew)
        EXPECT_EQ(describeIgnoringRounding(before, day, parts), before.toStdString());
}

// ---- Other actions

void chooseLine(SiteDay &day)
{
    TopoState &topo = day.coding.topo();
    constexpr int modes[] = {NoLineCommand, DrawLine, DrawLine, DrawSpline, DrawArcThrough};
    const auto &figures = day.coding.figures().figures();
    if (day.pick(3) == 0 && !figures.empty())
        topo.ContinueFigure(figures[std::size_t(day.pick(int(figures.size())))].get());
    topo.SetDescription(QStringList{"KERB", "WALL", "TREE", ""}[day.pick(4)]);
    const int mode = modes[day.pick(std::size(modes))];
    if (mode != DrawArcThrough || topo.canDrawArc())
        topo.SetSelectionMode(mode);
}

void editLine(SiteDay &day)
{
    CFigures &figures = day.coding.figures();
    if (figures.figures().empty())
        return;
    const figure_rec &figure = *figures.figures()[std::size_t(day.pick(int(figures.figures().size())))];
    if (day.pick(2))
        figures.ReverseFigure(figure);
    else if (figure.vertices.size() > 1)
        figures.RemoveSegment(figure.at(std::size_t(day.pick(int(figure.vertices.size()) - 1))));
}

void undo(SiteDay &day)
{
    for (int i = 0; i <= day.pick(3); ++i)
        day.project.points().UndoLastPoint();
}

void deleteSome(SiteDay &day)
{
    QStringList names;
    for (int i = 0; i <= day.pick(3); ++i)
        names << day.anyStored();
    names.removeDuplicates();
    names.removeAll(QString());
    EXPECT_FALSE(day.project.points().DeletePoints(names));
}

void rename(SiteDay &day)
{
    const QString from = day.anyStored(), to = QString::number(500 + day.pick(9));
    if (!from.isEmpty() && !day.project.points().PointExists(to))
        EXPECT_FALSE(day.project.points().RenamePoint(from, to));
}

void arrangeList(SiteDay &day)
{
    StakingListQM &list = day.coding.stakingList();
    const QString name = day.anyStored();
    switch (day.pick(4)) {
    case 0:
        return list.RemovePoint(name);
    case 1:
        return list.MoveItem(name, true);
    case 2:
        return list.OrderByName();
    default:
        list.AddByName(name);
    }
}

void move(SiteDay &day)
{
    const QString name = day.anyStored();
    if (!name.isEmpty())
        EXPECT_EQ(day.project.points().TransformSelected({name},
                      [](const PntXYZ &place) {
                          return PntXYZ{place.x + 3, place.y - 4, place.z};
                      }),
            1);
}

void expectListInOrder(SiteDay &day)
{
    long last = 0;
    for (const CgPointQM *point : day.coding.stakingList().entries()) {
        EXPECT_GT(point->GetStakeOrder(), last) << qPrintable(point->getName()) << " shares its place";
        last = point->GetStakeOrder();
    }
}

void openSurface(SiteDay &day) { day.surfaces->setDisplay(surface, SurfaceQM::AllDisplays); }

void layRoads(SiteDay &day)
{
    for (int i = 1; i <= 5; ++i)
        ASSERT_FALSE(day.project.points().AddOrReplacePoint(
            {.record = day.pointAt(QString::number(i)), .origin = PointOrigin::typed()}));
    QFile file(day.folder.filePath("roads.xml"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units><Alignments>
<Alignment name="Lines" staStart="0"><CoordGeom><Line><Start pntRef="1"/><End pntRef="2"/></Line>
<Line><Start pntRef="2"/><End pntRef="3"/></Line></CoordGeom></Alignment>
<Alignment name="Curve" staStart="0"><Start pntRef="4"/><CoordGeom><Line><Start pntRef="4"/><End>2100 1000</End></Line>
<Curve rot="cw"><Start>2100 1000</Start><Center>2100 1050</Center><End>2150 1050</End></Curve></CoordGeom></Alignment>
<Alignment name="Chain" staStart="0"><CoordGeom><Chain>2 4 5</Chain></CoordGeom></Alignment></Alignments></LandXML>)");
    file.close();
    ASSERT_FALSE(LandXML().Load(file.fileName(), day.project.design()));
    ASSERT_FALSE(day.project.design().SaveDesign());
    emit day.project.designChanged();
}

void reopen(SiteDay &day)
{
    ASSERT_TRUE(day.project.OnOpenDocument(day.place));
    openSurface(day);
}

void recompute(SiteDay &day) { ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll)); }

void loseTable(SiteDay &day)
{
    day.project.OnCloseDocument();
    ASSERT_TRUE(QFile::remove(day.place + "/Site.dbf"));
    reopen(day);
}

/// Empties the staking list, which is in no record, and makes the points that were staked out ordinary ones.
void leaveStakingList(SiteDay &day)
{
    day.coding.stakingList().ClearList();
    QStringList staked;
    for (const CgPoint *point : day.project.points().collection()->points()) {
        if (point->getRole() == EnumSurveyRoleType::stakedOut)
            staked << point->getName();
    }
    EXPECT_FALSE(day.project.points().EditPoints(
        staked, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::userEnteredPoint); }));
}

void expectSame(SiteDay &day, void (*step)(SiteDay &), int parts, const char *when)
{
    const QString before = describe(day, parts);
    step(day);
    EXPECT_EQ(describeIgnoringRounding(before, day, parts), before.toStdString()) << when;
}

const struct {
    void (*run)(SiteDay &);
    int weight;
} actions[] = {{storeOne, 12}, {expectOneStepBack, 8}, {expectOutlivedStepBack, 4}, {chooseLine, 5}, {closeLine, 1},
    {editLine, 1}, {undo, 3}, {deleteSome, 2}, {rename, 1}, {arrangeList, 3}, {move, 1}, {markControl, 2},
    {lineTool, 3}, {expectEachStepBack, 3}, {expectEditOutlivesStepBack, 4}};

/// Loads a library of two features, each with one attribute.
void takeLibrary(SiteDay &day)
{
    day.hasAllTools = true;
    const QString path = day.folder.filePath("library.fea");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("$F1\nKERB,,1,,,,,\n1,Kind,8,\n$F2\nPOLE,,1,,,,,\n1,Owner,8,\n");
    file.close();
    day.project.settings().featureLibrary = path;
    ASSERT_TRUE(day.project.SaveProjectIni());
    reopen(day);
}

void liveThrough(unsigned seed, int steps, bool hasAllTools)
{
    std::vector<int> weights;
    for (const auto &action : actions)
        weights.push_back(action.weight);
    std::discrete_distribution<std::size_t> anyAction(weights.begin(), weights.end());
    constexpr int inRecords = Points | Lines | Stakes | Surface | Roads;
    SiteDay day(seed);
    ASSERT_TRUE(day.project.CreateProject(day.place));
    for (const char *code : {"KERB", "WALL"})
        ASSERT_FALSE(day.coding.codes().addToList(code));
    openSurface(day);
    if (hasAllTools)
        takeLibrary(day);
    layRoads(day);
    setUp(day);
    std::vector<std::size_t> done;
    for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
        done.push_back(anyAction(day.random));
        actions[done.back()].run(day);
        expectListInOrder(day);
        describeLines(day);
    }
    if (!testing::Test::HasFailure())
        expectSame(day, reopen, inRecords | StakingList, "reopened");
    if (!testing::Test::HasFailure())
        expectSame(day, recompute, inRecords | StakingList, "recomputed");
    leaveStakingList(day);
    if (!testing::Test::HasFailure())
        expectSame(day, loseTable, inRecords, "rebuilt");
    QFile raw(day.project.rawFile().fileName());
    if (testing::Test::HasFailure() && raw.open(QIODevice::ReadOnly))
        ADD_FAILURE() << "day " << seed << ", the last of " << done.size() << " actions was " << done.back() << ":\n"
                      << raw.readAll().constData();
}

void liveThroughDays(bool hasAllTools)
{
    const RandomDays days(40, 50);
    for (int seed = days.first; seed < days.end && !testing::Test::HasFailure(); ++seed)
        liveThrough(unsigned(seed), days.steps, hasAllTools);
}

TEST(OneTruth, HoldsForLinesStakesAndSecondThoughts) { liveThroughDays(false); }

TEST(OneTruth, HoldsForParcelsDrawingCodesAndAttributes) { liveThroughDays(true); }

} // namespace
