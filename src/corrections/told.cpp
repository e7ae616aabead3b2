#include "corrections/told.h"

#include "corrections/recordline.h"
#include "corrections/setuprecord.h"
#include "corrections/sitefitrecords.h"
#include "job/notes/checknote.h"
#include "job/notes/recordwords.h"
#include "units/unitcodes.h"

#include <cmath>
#include <limits>

namespace {

constexpr double anyNumber = std::numeric_limits<double>::infinity();
constexpr double ofHeight = 1e-6, ofPlace = 0.0016, ofBenchmark = 0.005, ofFreeStation = 0.02, ofAngle = 2.0 / 3600;
constexpr int heightField = 4; // of AH and EP
constexpr int heightOfRoundField = 6; // of RB and RF
constexpr int scaleField = 3, curvatureField = 4; // of MO
constexpr int stationField = 1, backsightField = 2, azimuthField = 3,
              backsightCircleField = 4; // of BK, the azimuth also of OB

std::vector<Told> toldPlace(const std::optional<PntXYZ> &before, const std::optional<PntXYZ> &now, double rounding)
{
    if (!before || !now)
        return {};
    return {{.field = northField, .before = before->y, .now = now->y, .rounding = rounding},
        {.field = eastField, .before = before->x, .now = now->x, .rounding = rounding},
        {.field = elevationField, .before = before->z, .now = now->z, .rounding = rounding}};
}

/// The job as it is, and the right one.
struct Both {
    const JobSoFar &job, &right;
    std::vector<Told> told = {};

    void number(int field, double before, double now, double rounding)
    {
        told.push_back({.field = field, .before = before, .now = now, .rounding = rounding});
    }
    void angle(int field, double before, double now)
    {
        told.push_back({.kind = Told::Angle, .field = field, .before = before, .now = now, .rounding = ofAngle});
    }
    void text(int field, const QString &before, const QString &now)
    {
        told.push_back({.kind = Told::Text, .field = field, .textBefore = before, .textNow = now});
    }
    void place(const std::optional<PntXYZ> &before, const std::optional<PntXYZ> &now, double rounding,
        int last = elevationField)
    {
        std::ranges::copy_if(toldPlace(before, now, rounding), std::back_inserter(told),
            [last](const Told &each) { return each.field <= last; });
    }
};

void tellHeights(Both &both, const QString &record, const HeightsFor &next)
{
    const Heights &was = both.job.heights(), &is = both.right.heights();
    const bool isBesideStation = !both.job.occupied().isEmpty(); // heights of its set-up stand above it, too
    if (both.job.isMeanLeg() || !(isBesideStation || both.job.keepsHeights(record, next)))
        return;
    both.number(instrumentField, was.instrument, is.instrument, ofHeight);
    const double height = numberIn(record, targetField);
    const auto isAgain = [&](double Heights::*which) { return std::abs(height - was.*which) < ofHeight; };
    if (both.job.isSameTarget())
        return both.number(targetField, was.lastPole, is.lastPole, ofHeight);
    if (isAgain(&Heights::target) && both.job.isPutByHand() && !next.isUnused) // a correction above was to end there
        return;
    if (isAgain(&Heights::backsight) && both.job.isBacksightAgain(next.sight)) // whatever was measured since
        return both.number(targetField, was.backsight, is.backsight, ofHeight);
    for (const auto which : {&Heights::target, &Heights::pole, &Heights::formerPole}) {
        if (isAgain(which) && (which != &Heights::formerPole || next.kind == HeightsFor::Points))
            return both.number(targetField, was.*which, is.*which, ofHeight);
    }
}

/// The comment that begins so, whatever it said.
void tellRemark(Both &both, const QString &comment, const QString &label, const QString &before, const QString &now)
{
    const QString begin = QStringLiteral("--") + label;
    if (before != now && comment.startsWith(begin))
        both.text(0, comment, begin + now);
}

/// One that is no point, by a later file. Its place tells which it was.
void tellStakeAgain(Both &both, const QString &stake)
{
    const Pnt told(numberIn(stake, eastField), numberIn(stake, northField), numberIn(stake, elevationField));
    const std::vector<PntXYZ> &before = both.job.stakes(), &now = both.right.stakes();
    for (std::size_t last = std::min(before.size(), now.size()); last-- > 0;) {
        if (told.IsNear(before[last], ofPlace))
            return both.place(before[last], now[last], ofPlace);
    }
}

double factorOf(const JobSoFar &job) { return job.state().scale.cogoCalc_getScaleFactor(); }

/// The next correction of the scale factor finds the plan laid with this one.
void tellSiteMove(Both &both, const QString &comment)
{
    auto note = ReplayNote::read(comment.toUtf8());
    const auto move = note && note->kind == ReplayNote::Remember ? SiteMove::fromText(note->text) : std::nullopt;
    const auto right = move ? move->withFactor(factorOf(both.right), factorOf(both.job)) : std::nullopt;
    if (!right || right->scale == move->scale)
        return;
    note->text = right->text();
    both.text(0, comment, note->line());
}

void tellComment(Both &both, const QString &comment)
{
    if (comment.startsWith(u"--QM:Remember,"))
        return tellSiteMove(both, comment);
    if (comment.startsWith(u"--Staked:GK,"))
        return tellStakeAgain(both, comment);
    if (comment.startsWith(u"--Control,PN")) {
        const QString name = fieldOf(comment, 1);
        return both.place(both.job.place(name), both.right.place(name), ofPlace);
    }
    if (const auto note = ReplayNote::read(comment.toUtf8()); note && note->kind == ReplayNote::InHeight) {
        if (both.job.followsInHeight(note->name) && !both.right.followsInHeight(note->name))
            both.text(0, comment, ReplayNote{note->kind, note->name, QStringLiteral("Given")}.line());
        return;
    }
    const std::vector<QByteArray> &traverse = both.job.formerTraverse(), &right = both.right.formerTraverse();
    const auto leg = traverse.size() == right.size() ? std::ranges::find(traverse, comment.toUtf8()) : traverse.end();
    if (leg != traverse.end())
        return both.text(0, comment, QString::fromUtf8(right[std::size_t(leg - traverse.begin())]));
    const QString precision = recordWords::resectionPrecision;
    if (both.job.hasSights() && comment.sliced(2).startsWith(precision)) {
        const auto textOf = [&precision](const JobSoFar &job) {
            const auto station = job.freeStation();
            return station ? station->precisionInWords(job.state().units).sliced(precision.size()) : QString();
        };
        return tellRemark(both, comment, precision, textOf(both.job), textOf(both.right));
    }
    const auto &before = both.job.fit(), &now = both.right.fit();
    for (std::size_t value = 0; value < std::min(before.size(), now.size()); ++value)
        tellRemark(both, comment, before[value].first + u' ', before[value].second, now[value].second);
}

std::optional<PntXYZ> freeStation(const JobSoFar &job)
{
    const auto station = job.freeStation();
    return station ? std::optional<PntXYZ>(station->GetStationPoint()) : std::nullopt;
}

/// One that lies elsewhere was put there by hand, though a single coordinate may be the same by chance. Where its
/// sights gave no station, as while two of them name the same point, it was found from others.
void tellFreeStation(Both &both, const QString &record)
{
    const auto before = freeStation(both.job);
    if (!before)
        both.place(PntXYZ{numberIn(record, eastField), numberIn(record, northField), numberIn(record, elevationField)},
            freeStation(both.right), ofFreeStation);
    else if (std::hypot(numberIn(record, eastField) - before->x, numberIn(record, northField) - before->y)
        < ofFreeStation)
        both.place(before, freeStation(both.right), ofFreeStation);
}

/// With the rounding of a site's fit that goes along with its base, a point that stays would move by less than this.
constexpr double smallestMoveMetres = 0.0015;

MoveByBase moveByBase(const JobSoFar &right, const QString &record, const PntXYZ &was, const PntXYZ &is)
{
    const CSurveyUtility &units = right.state().units;
    const auto isWithin = [&units](double length, double metres) {
        return length <= units.ConvertDistance(metres, unit::Metre, unit::Display);
    };
    const double move = std::hypot(is.x - was.x, is.y - was.y, is.z - was.z);
    if (right.hasSettledFit() || isWithin(move, smallestMoveMetres))
        return {};
    const double away = std::hypot(numberIn(record, eastField) - was.x, numberIn(record, northField) - was.y);
    return {move, isWithin(away, asMeasuredMetres)};
}

void tellMeasured(Both &both, const QString &record, const std::optional<PntXYZ> &was, const std::optional<PntXYZ> &is)
{
    const MoveByBase move = was && is ? moveByBase(both.right, record, *was, *is) : MoveByBase();
    if (!both.job.movesBasesAlone() || (move.length > 0 && move.isToldThere))
        both.place(was, is, anyNumber);
}

/// Where a known point was measured, but not stored.
void tellCheck(Both &both, const QString &comment, const QString &right)
{
    constexpr int circleField = elevationField + 1;
    const auto check = CheckNote::read(comment.toUtf8());
    if (check && check->isShot)
        both.place(both.job.placeOfShot(comment, circleField), both.right.placeOfShot(right, circleField), anyNumber);
    else if (check)
        tellMeasured(both, comment, both.job.measured(), both.right.measured());
}

/// A point that was moved with others goes on from where it lay. Where these were laid onto points that lie elsewhere
/// in plan, nobody knows which of them was meant.
bool tellMoved(Both &both, const QString &point)
{
    const auto was = both.job.moving(point), is = both.right.moving(point);
    const auto before = both.job.place(point), now = both.right.place(point);
    const auto move = is ? is->move.withFactor(factorOf(both.right), factorOf(both.job)) : std::nullopt;
    if (!was || !move || !before || !now)
        return false;
    for (const auto &[base, place] : was->onto.asKeyValueRange()) {
        const PntXYZ right = is->onto.value(base);
        if (!(std::hypot(right.x - place.x, right.y - place.y) < 2 * recordedPrecision))
            return false;
    }
    both.place(was->move.placeAfter(*before), move->placeAfter(*now), ofPlace);
    return true;
}

bool isToldAgain(const JobSoFar &job, const QString &point)
{
    return job.isNoted(ReplayNote::Keep, point) || job.isNoted(ReplayNote::TakeBack, point)
        || job.isOfFormerFile(point);
}

void tellPoint(Both &both, const QString &record)
{
    const auto &[job, right, told] = both;
    const QString name = fieldOf(record, 1);
    const auto isNoted = [&](ReplayNote::Kind kind) { return job.isNoted(kind, name); };
    if (job.isOvertaken(name)) // what was measured from there goes on from the place of before
        return both.place(job.placeBefore(name), right.placeBefore(name), ofPlace);
    if (isToldAgain(job, name))
        return both.place(job.place(name), right.place(name), ofPlace);
    if (isRecord(record, "AP") && tellMoved(both, name))
        return;
    const auto adjusted = [&](const JobSoFar &by) { // by a site fit
        auto place = by.measured(name);
        if (place && isNoted(ReplayNote::InPlan))
            place->z = by.place(name).value_or(*place).z;
        return place;
    };
    const bool isElevation = isNoted(ReplayNote::Elevation) || isNoted(ReplayNote::Benchmark);
    if (isElevation)
        both.place(job.place(name), right.place(name), ofPlace, eastField);
    if (job.keepsElevation(name))
        both.number(
            elevationField, job.place(name).value_or(PntXYZ()).z, right.place(name).value_or(PntXYZ()).z, ofPlace);
    if (isRecord(record, "SP") && job.hasSights())
        tellFreeStation(both, record);
    else if (isRecord(record, {"GS", "GK"}))
        tellMeasured(both, record, job.measured(), right.measured());
    else if (isRecord(record, "AP") && isDefined(job.benchmark()))
        both.number(elevationField, job.benchmark(), right.benchmark(), ofBenchmark);
    else if (isRecord(record, "AP") && !isElevation && !job.isGivenSince(name) && !isNoted(ReplayNote::Replace)
        && !isNoted(ReplayNote::Move))
        tellMeasured(both, record, adjusted(job), adjusted(right));
}

/// Under another name it lies where that point does.
void tellStation(Both &both, const QString &record, const QString &named)
{
    const QString before = fieldOf(record, 1), now = fieldOf(named, 1);
    const auto place = both.right.place(now), later = both.job.laterPlace(before);
    const PntXYZ told = recordedPlace(record);
    if (before == now && later && Pnt(*later).IsNear(told, ofPlace) && !both.job.isRecordedAt(before, told))
        return both.place(later, both.right.laterPlace(now), ofPlace);
    if (before == now)
        return both.place(both.job.place(before), place, ofPlace);
    if (!place)
        return both.text(0, record, {}); // nothing but this record would put it there
    both.place(told, place, ofPlace);
}

/// A sight is recorded as it was read, the set-up on face 1.
double circleOf(const JobSoFar &job, const QString &sight)
{
    constexpr int zenithField = 4;
    const double reading = job.setup().size() > backsightCircleField
        ? job.angleIn(job.setup().join(u','), backsightCircleField)
        : undefined;
    return normang(job.angleIn(sight, zenithField) > 180 ? reading + 180 : reading);
}

/// That of a free station is one of its sights.
void tellBacksightShot(Both &both, const QString &record)
{
    constexpr int zenithField = 4, distanceField = 5;
    both.angle(azimuthField, circleOf(both.job, record), circleOf(both.right, record));
    const std::optional<Shot> &before = both.job.sightToBacksight(), &now = both.right.sightToBacksight();
    if (!before || !now)
        return;
    const auto asRead = [isTurned = both.job.angleIn(record, zenithField) > 180](
                            const Shot &shot) { return isTurned ? 360 - shot.zenith : shot.zenith; };
    both.angle(zenithField, asRead(*before), asRead(*now));
    if (isDefined(before->slope + now->slope))
        both.number(distanceField, before->slope, now->slope, ofPlace);
}

void tellSetup(Both &both, const QString &record, const QString &named, const HeightsFor &next)
{
    if (isRecord(record, "BR"))
        return tellBacksightShot(both, record);
    const auto azimuth = [](const JobSoFar &job, const QString &setup) {
        return job.azimuth(fieldOf(setup, stationField), fieldOf(setup, backsightField));
    };
    both.angle(azimuthField, azimuth(both.job, record), azimuth(both.right, named));
    if (both.job.hasStayed({}, next))
        both.angle(backsightCircleField, circleOf(both.job, {}), circleOf(both.right, {}));
}

/// A corner that was taped square to a wall turns with that.
void tellTurnedShot(Both &both, const QString &record)
{
    const QString start = fieldOf(record, 1), &from = both.job.arrivesFrom();
    const double direction = both.job.angleIn(record, azimuthField),
                 turn = both.right.azimuth(start, from) - both.job.azimuth(start, from);
    if (isDefined(turn))
        both.angle(azimuthField, direction, direction + turn);
}

/// Its reading is that of the leg before. Nothing of the sight back stands in it but the elevation of its end.
void tellMeanLeg(Both &both, const QString &record)
{
    constexpr int readingField = 3, zenithField = 4, distanceField = 5;
    const Shot shot{0, both.job.angleIn(record, zenithField), numberIn(record, distanceField)};
    const ReducedSight was = both.job.meanLeg(record), is = both.right.meanLeg(record),
                       told = reduceSight(shot, reductionRules(both.job.state()));
    const ReducedSight right{
        told.horizontal + is.horizontal - was.horizontal, told.vertical + is.vertical - was.vertical};
    if (!isDefined(right.horizontal + right.vertical))
        return;
    const Shot now = shotReducedTo(right, shot, reductionRules(both.right.state()));
    both.angle(zenithField, shot.zenith, now.zenith);
    both.number(distanceField, shot.slope, now.slope, ofPlace);
    const auto reading = [](const JobSoFar &job) { return job.state().station.traverse.travShot.horizontal; };
    both.angle(readingField, reading(both.job), reading(both.right));
}

void tellBenchmark(Both &both, const QString &point)
{
    both.number(benchmarkField, both.job.elevationOfBenchmark(point), both.right.elevationOfBenchmark(point), ofPlace);
}

double antennaHeight(const JobSoFar &job) { return numberIn(job.heights().antenna, heightField); }

/// It counts from the antenna down. A new raw data file tells those again that its points have.
void tellPosition(Both &both, const HeightsFor &next)
{
    const QString point = fieldOf(next.setup, 1);
    const auto was = both.job.position(point), is = both.right.position(point);
    if (point.isEmpty() || !both.job.isOfFormerFile(point) || !was || !is)
        return both.number(heightField, -antennaHeight(both.job), -antennaHeight(both.right), anyNumber);
    both.told.push_back({.kind = Told::Degrees,
        .field = northField,
        .before = was->latitude,
        .now = is->latitude,
        .rounding = anyNumber});
    both.told.push_back({.kind = Told::Degrees,
        .field = eastField,
        .before = was->longitude,
        .now = is->longitude,
        .rounding = anyNumber});
    both.number(heightField, was->height, is->height, anyNumber);
}

void tellAntenna(Both &both, const QString &record)
{
    if (both.job.awaitsAntennaOfDay())
        return;
    for (const auto antenna : {&Heights::antenna, &Heights::usedAntenna}) {
        if (record == both.job.heights().*antenna)
            return both.text(0, record, both.right.heights().*antenna);
    }
}

} // namespace

/// The backsight of a free station is one of the points that it was found from. Once that is left out, the first of the
/// others takes its place.
static void tellBacksightName(Both &both, const QString &record)
{
    const auto &before = both.job.sightsOfStation(), &now = both.right.sightsOfStation();
    const std::vector<std::size_t> sights = both.job.sightsToBacksight(record);
    if (sights.empty() || now.empty())
        return;
    const ResectionObs &sight = before[sights.front()];
    if (before.size() == now.size())
        return both.text(backsightField, sight.point.name, now[sights.front()].point.name);
    if (!both.right.sightsToBacksight(record).empty())
        return;
    both.text(backsightField, sight.point.name, now.front().point.name);
    both.angle(backsightCircleField, onFaceOne(sight.shot).horizontal, onFaceOne(now.front().shot).horizontal);
}

std::vector<Told> namesIn(const JobSoFar &job, const JobSoFar &right, const QString &record, const HeightsFor &next)
{
    Both both{job, right};
    const auto ofSetup
        = [&](int field) { both.text(field, job.setup().value(field).mid(2), right.setup().value(field).mid(2)); };
    const bool isStart = isRecord(record, {"OC", "BK"});
    if (isStart ? job.hasStayed({}, next) : isRecord(record, {"BR", "RB", "SS", "TR", "SK", "RF", "RE"}))
        ofSetup(stationField);
    else if (isRecord(record, "BK") && !job.occupied().isEmpty())
        both.text(stationField, job.occupied(), right.occupied());
    if (isRecord(record, {"BR", "RB"}) || (isRecord(record, "BK") && job.hasStayed({}, next)))
        ofSetup(backsightField);
    if (isRecord(record, "BK"))
        tellBacksightName(both, record);
    return std::move(both.told);
}

MoveByBase moveByBase(const JobSoFar &job, const JobSoFar &right, const QString &record)
{
    const bool isGiven = !isToldAgain(job, fieldOf(record, 1));
    const auto was = job.measured(), is = right.measured();
    return isGiven && was && is ? moveByBase(right, record, *was, *is) : MoveByBase();
}

std::vector<Told> placeAgain(const std::optional<PntXYZ> &before, const std::optional<PntXYZ> &now)
{
    return toldPlace(before, now, ofPlace);
}

std::vector<Told> toldIn(
    const JobSoFar &job, const JobSoFar &right, const QString &record, const QString &named, const HeightsFor &next)
{
    Both both{job, right};
    if (record.startsWith(u"--Checked,"))
        tellCheck(both, record, named);
    else if (record.startsWith(u"--"))
        tellComment(both, record);
    else if (isRecord(record, "LS"))
        tellHeights(both, record, next);
    else if (isRecord(record, {"SP", "GS", "GK", "AP"}))
        tellPoint(both, record);
    else if (isRecord(record, "OC"))
        tellStation(both, record, named);
    else if (isRecord(record, {"BK", "BR"}))
        tellSetup(both, record, named, next);
    else if (isRecord(record, "TR") && job.isMeanLeg())
        tellMeanLeg(both, record);
    else if (isRecord(record, "OB") && !job.arrivesFrom().isEmpty())
        tellTurnedShot(both, record);
    else if (isRecord(record, {"RB", "RF"}))
        both.number(heightOfRoundField, job.heights().target, right.heights().target, ofHeight);
    else if (isRecord(record, "RE"))
        tellBenchmark(both, next.benchmark);
    else if (isRecord(record, "EP"))
        tellPosition(both, next);
    else if (record.startsWith(u"AH,DC2"))
        tellAntenna(both, record);
    else if (isRecord(record, "RP")) {
        const auto [before, now] = pairAgain(job, right, record);
        both.place(before, now, ofPlace);
    } else if (isRecord(record, {"HA", "VA"}))
        both.text(0, record, siteFitAgain(job, right, record));
    else if (isRecord(record, "MO")) {
        both.number(scaleField, job.state().scale.cogoCalc_getScaleFactor(),
            right.state().scale.cogoCalc_getScaleFactor(), ofHeight);
        both.number(curvatureField, job.state().curvature, right.state().curvature, ofHeight);
    }
    return std::move(both.told);
}
