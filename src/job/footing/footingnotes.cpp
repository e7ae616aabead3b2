#include "job/footing/footingnotes.h"

#include "datamodel/xml/enumerations.h"
#include "job/footing/consequences.h"
#include "job/orientate.h"

#include <algorithm>
#include <limits>

void FootingNotes::beginPass()
{
    const Points points = m_points;
    const qint64 lineAfter = m_lineAfter, expected = m_expected;
    const QSet<QString> replacedPoints = m_replacedPoints;
    *this = FootingNotes();
    keep(points, lineAfter);
    expect(expected);
    m_named.reserve(expected);
    m_replacedPoints = replacedPoints;
}

void FootingNotes::begin(qint64 line, bool isInserted)
{
    m_line = line;
    m_isInserted = isInserted;
    m_leg = 0;
    m_footing.begin();
    if (line == m_lineAfter)
        m_before = m_named;
}

void FootingNotes::use(std::initializer_list<Kind> kinds)
{
    if (!isKept())
        return;
    for (const Kind kind : kinds)
        m_footing.use(m_inForce[kind]);
}

void FootingNotes::usePoint(const QString &name)
{
    if (isKept())
        m_footing.use(m_named.use(name));
}

void FootingNotes::useDirectionTo(const QString &name)
{
    if (isKept())
        m_footing.use(usePlanOf(name));
}

/// Far from those of records and points.
static Footing::Value ownValue(std::size_t number, int which = 0)
{
    return std::numeric_limits<Footing::Value>::min() + Footing::valueAt(qint64(number), which);
}

FootingNotes::Value FootingNotes::usePlanOf(const QString &name)
{
    const Value point = m_named.use(name);
    if (point == 0)
        return 0;
    const auto [plan, isNew] = m_plans.try_emplace(point, ownValue(m_plans.size()));
    if (isNew)
        m_footing.add(plan->second, point);
    return plan->second;
}

FootingNotes::Value FootingNotes::planOf(Value point) const
{
    const auto plan = m_plans.find(point);
    return plan == m_plans.end() ? 0 : plan->second;
}

void FootingNotes::give(Kind kind)
{
    if (!isKept())
        return;
    m_inForce[kind] = here(kind == TargetHeight || kind == Curvature); // the second of its record
    m_footing.give(m_inForce[kind]);
    if (kind == ScaleFactor)
        m_scaleFactors.push_back(m_inForce[kind]);
}

void FootingNotes::giveSetup(const QString &station, const QString &backsight)
{
    give(Setup);
    if (const Value raised = std::exchange(m_raised, 0); raised != 0 && raised == m_named.find(station)) {
        m_footing.add(raised, m_inForce[InstrumentHeight]);
        if (isMean(raised))
            m_footing.add(raised, m_inForce[TargetHeight]);
    }
    if (std::exchange(m_awaitsLocalStation, false)) {
        for (const Kind kind : {ScaleFactor, Curvature, InstrumentHeight, TargetHeight})
            m_footing.add(m_named.use(station), m_inForce[kind]);
    }
    if (!isKept())
        m_setups.clear();
    m_setups.push_back({m_named.use(station), m_named.use(backsight), station, m_line});
}

void FootingNotes::useForAzimuth(const QString &name)
{
    if (!isKept())
        return;
    m_fixedAzimuths.insert(here());
    m_footing.add(here(), usePlanOf(name));
    m_footing.add(m_inForce[Setup], here());
}

void FootingNotes::giveToNextPoint()
{
    if (!isKept())
        return;
    m_forNext.push_back(here());
    m_footing.give(m_forNext.back());
}

void FootingNotes::giveToPoint(const QString &name)
{
    if (!isKept())
        return;
    m_forNamed[name].push_back(here());
    m_footing.give(here());
}

void FootingNotes::giveLeg(const QString &end, bool isMean)
{
    if (!isKept())
        return;
    m_leg = here(1); // beside the place of its point
    m_isMeanLeg = isMean;
    if (const auto before = m_legs.find(m_named.find(end)); isMean && before != m_legs.end())
        m_footing.use(before->second);
    m_footing.give(m_leg);
    m_footing.begin();
    m_footing.use(m_leg);
}

void FootingNotes::beginAdjustment()
{
    m_adjustment = here();
    m_adjustments.push_back(m_adjustment);
    m_isAdjusting = m_isFollowed = false;
}

void FootingNotes::useForAdjustment(const QString &closingPoint)
{
    m_footing.add(m_adjustment, m_named.use(closingPoint));
}

std::optional<double> FootingNotes::turnOf(Value setup) const
{
    const auto turn = m_turns.find(setup);
    return turn == m_turns.end() ? std::nullopt : std::optional(turn->second);
}

void FootingNotes::useForPoint(const QString &name, const QString &base, BaseUse use, bool movesAlong)
{
    if (!isKept())
        return;
    Value on = use == InPlan ? usePlanOf(base) : m_named.use(base);
    if (movesAlong && on != 0) {
        const auto [before, isNew] = m_beforeMoves.try_emplace(on, ownValue(m_beforeMoves.size(), 1));
        if (isNew)
            m_footing.add(before->second, on);
        on = before->second;
    }
    m_forNamed[name].push_back(on);
}

std::vector<FootingNotes::Value> FootingNotes::beforeMoves(Value point) const
{
    std::vector<Value> found;
    for (const Value on : {point, planOf(point)}) {
        if (const auto before = m_beforeMoves.find(on); before != m_beforeMoves.end())
            found.push_back(before->second);
    }
    return found;
}

void FootingNotes::notePlace(const QString &name, const PntXYZ &place)
{
    if (isKept() && !name.isEmpty())
        m_places[m_named.use(name)] = place;
}

void FootingNotes::givePoint(const QString &name, const PntXYZ &place, Beginning beginning)
{
    const Value before = m_named.find(name);
    if (!isKept()) {
        if (before != 0 && beginning != SamePoint && beginning != AdjustedPoint)
            m_named.begin(name, here());
        return;
    }
    if (name.isEmpty())
        return;
    const bool isToldAgain = m_tellsAgain && beginning == SamePoint, wasComputed = isToldAgain && isComputed(before),
               wasAdjusted = isToldAgain && m_adjusted.contains(before);
    useFound(name);
    if (beginning == MovedPoint) {
        m_footing.use(before);
        m_moved.insert(here());
    }
    useAdjustment(before, beginning);
    const auto [keeping, measured] = std::exchange(m_keptElevation, {});
    const bool keepsElevation = keeping == name && measured != 0,
               restsOnSomething = m_footing.hasUsed() || keepsElevation;
    if (keepsElevation)
        m_keptElevations.emplace_back(here(), measured);
    const auto known = m_places.find(before);
    const bool isKnown = beginning == OtherPoint && known != m_places.end();
    const bool isElsewhere = beginning == OtherPoint || beginning == MovedPoint;
    if (isElsewhere && known == m_places.end() && (planOf(before) != 0 || m_marked.contains(before))
        && !m_replacedPoints.contains(name)) {
        m_replacedPoints.insert(name);
        m_lacksPlaces = true;
    }
    // One that was only rounded is still the same.
    if (isKnown && !restsOnSomething && isAtPlace(known->second, place))
        beginning = SamePoint;
    const Value plan = isKnown && isAtPlaceInPlan(known->second, place) ? planOf(before) : 0;
    m_footing.give(here());
    if (std::exchange(m_movedWithSite, QString()) == name && beginning == MovedPoint)
        m_adjusted.insert(here());
    if (beginning == AdjustedPoint && before != 0) {
        m_footing.addLast(before, here());
    } else if (beginning == SamePoint && before != 0) {
        m_footing.add(before, here());
    } else if (restsOnSomething || before != 0 || m_points == All || plan != 0 || m_replacedPoints.contains(name)) {
        m_named.begin(name, here());
        passOn(before,
            {.point = here(),
                .isOther = beginning == OtherPoint,
                .hasMoved = known == m_places.end() || !isAtPlaceInPlan(known->second, place)});
        if (plan != 0) { // it was lifted, and is the backsight that it was
            m_plans[here()] = plan;
            m_footing.add(plan, here());
        }
        return notePresent(here(), place);
    } else {
        m_named.beginPlain(name);
        return notePresent(0, place);
    }
    notePresent(before, place);
    if (wasComputed)
        m_computed.insert(before);
    if (wasAdjusted)
        m_adjusted.insert(before);
}

void FootingNotes::followKeptElevations()
{
    for (const auto &[point, measured] : m_keptElevations) {
        m_footing.add(point, measured);
        m_sightedBenchmarks.insert(point);
    }
}

void FootingNotes::liftPoint(const QString &name, const PntXYZ &place)
{
    const Value before = m_named.find(name);
    if (before == 0 && m_points != All) // nothing rests on it, and it rests on nothing
        return;
    if (!isKept())
        return m_named.begin(name, here());
    const bool wasComputed = isComputed(before), isSighted = !m_forNext.empty();
    useFound(name);
    if (std::exchange(m_isGivenSince, false) || m_footing.hasUsed())
        m_sunk.insert(here());
    if (m_footing.hasUsed()) { // else it was typed
        m_benchmarks[here()] = here(1);
        if (isSighted)
            m_sightedBenchmarks.insert(here(1));
        m_footing.give(here(1));
        m_footing.add(here(), here(1));
    }
    const Value plan = usePlanOf(name);
    m_footing.add(here(), plan);
    m_footing.add(plan, here());
    m_plans[here()] = plan;
    m_beforeLift[here()] = before;
    m_named.begin(name, here());
    passOn(before, {.point = here()});
    notePresent(here(), place);
    m_elevations[here()] = Design;
    m_levelled.insert(here());
    if (wasComputed)
        m_computed.insert(here());
}

/// 0 for one that has its elevation from its own record.
FootingNotes::Value FootingNotes::levelledFrom(Value point) const
{
    if (const auto benchmark = m_levelledFrom.find(point); benchmark != m_levelledFrom.end())
        return benchmark->second;
    const auto next = std::ranges::upper_bound(m_setups, Footing::lineOf(point), {}, &Standing::line);
    return isComputed(point) && next != m_setups.begin() ? std::prev(next)->station : 0;
}

/// The benchmark has its own elevation from there.
bool FootingNotes::closesLevel(Value station, Value benchmark) const
{
    for (std::size_t marks = 0; benchmark != station && benchmark != 0 && marks <= 2 * m_levelledFrom.size(); ++marks)
        benchmark = levelledFrom(benchmark);
    return benchmark == station;
}

void FootingNotes::adjustElevation(const QString &name, const PntXYZ &place)
{
    if (!isKept())
        return;
    const Value point = m_named.use(name);
    const bool wasComputed = isComputed(point), isSighted = !m_forNext.empty();
    const std::vector<Value> benchmarks = m_forNamed.value(name);
    const Value benchmark = benchmarks.empty() ? 0 : benchmarks.front();
    useFound(name);
    if (closesLevel(point, benchmark)) // which still rests on the one that it began from
        m_footing.use(m_benchmarks[point]);
    else
        m_levelledFrom[point] = benchmark;
    m_footing.give(here());
    m_footing.addLast(point, here());
    m_benchmarks[point] = here();
    if (isSighted)
        m_sightedBenchmarks.insert(here());
    m_places[here()] = {undefined, undefined, place.z}; // which stays whatever happens to the benchmark
    notePresent(point, place);
    m_levelled.insert(point);
    if (wasComputed)
        m_computed.insert(point);
}

void FootingNotes::passOn(Value before, const Successor &now)
{
    m_successors.erase(now.point); // a step taken back may have brought it
    if (before == 0 || now.point == 0 || before == now.point)
        return;
    m_successors[before] = now;
    // Where steps were taken back, those that it had replaced itself come behind these.
    if (const auto replaced = m_replaced.find(now.point); replaced != m_replaced.end()) {
        Value step = before;
        for (const Value former : formerOf(before)) {
            if (former == now.point) {
                m_replaced[step] = replaced->second;
                break;
            }
            step = former;
        }
    }
    m_replaced[now.point] = before;
}

FootingNotes::ElevationOf FootingNotes::elevationOf(Value point) const
{
    const auto elevation = m_elevations.find(point);
    return elevation == m_elevations.end() ? Itself : elevation->second;
}

std::vector<FootingNotes::Value> FootingNotes::beforeLifts(Value point, bool isSinceItSank) const
{
    std::vector<Value> before;
    for (auto lift = m_beforeLift.find(point); lift != m_beforeLift.end(); lift = m_beforeLift.find(lift->second)) {
        if (isSinceItSank && m_sunk.contains(lift->first))
            break;
        before.push_back(lift->second);
    }
    return before;
}

std::vector<FootingNotes::Value> FootingNotes::knownBeforeBenchmarks(const std::vector<Value> &changed) const
{
    std::unordered_set<Value> benchmarks;
    for (const auto &[station, benchmark] : m_benchmarks)
        benchmarks.insert(benchmark);
    if (benchmarks.empty())
        return {};
    const Footing::Fates all = m_footing.fatesAfter(changed),
                         others = m_footing.fatesAfter(changed, [&benchmarks](Value value) {
                             return benchmarks.contains(value) ? Footing::Untouched : Footing::Follows;
                         });
    qint64 first = std::numeric_limits<qint64>::max();
    for (const Value benchmark : benchmarks)
        first = all.reach(benchmark) ? std::min(first, Footing::lineOf(benchmark)) : first;
    std::vector<Value> known;
    std::ranges::copy_if(m_adjustments, std::back_inserter(known), [&](Value adjustment) {
        return Footing::lineOf(adjustment) < first && all.reach(adjustment) && !others.reach(adjustment);
    });
    const auto wasAdjusted = [&](Value point) {
        const auto last = m_adjusted.contains(point) ? m_footing.last().find(point) : m_footing.last().end();
        return last != m_footing.last().end() && Footing::lineOf(last->second) < first;
    };
    for (const auto &[point, place] : m_places)
        if (Footing::lineOf(point) < first && (hasOwnPlace(point) || wasAdjusted(point))
            && !m_benchmarks.contains(point) && all.reach(point) && !others.reach(point))
            known.push_back(point);
    for (const auto &[point, plan] : m_plans)
        if (all.reach(plan) && !others.reach(plan))
            known.push_back(plan);
    return known;
}

std::vector<FootingNotes::Value> FootingNotes::beforeSiteMoves(const std::vector<Value> &benchmarks) const
{
    std::vector<Value> before;
    for (const auto &[station, benchmark] : m_benchmarks) {
        const std::vector<Value> former = formerOf(station);
        if (former.empty() || std::ranges::find(benchmarks, benchmark) == benchmarks.end())
            continue;
        const auto isMoved = [this](Value point) { return m_siteMoves.contains(point); };
        std::copy(former.begin(), std::ranges::find_if_not(former, isMoved), std::back_inserter(before));
    }
    return before;
}

std::vector<FootingNotes::Value> FootingNotes::heldByBenchmarks(
    const std::vector<Value> &lifted, const std::unordered_set<Value> &kept) const
{
    std::unordered_map<Value, Value> held = m_benchmarks;
    std::erase_if(held, [this](const auto &raised) { // until it was adjusted
        const auto last = m_footing.last().find(raised.first);
        return last != m_footing.last().end() && last->second != raised.second;
    });
    const auto judge = [&](Value value) {
        return held.contains(value) || kept.contains(value) ? Footing::Untouched : Footing::Follows;
    };
    bool isAnyLifted = !held.empty();
    while (isAnyLifted) { // the benchmark, too
        const Footing::Fates fates = m_footing.fatesAfter(lifted, judge);
        isAnyLifted = std::erase_if(held, [&fates](const auto &raised) { return fates.reach(raised.second); }) > 0;
    }
    std::vector<Value> stations;
    for (const auto &[station, benchmark] : held)
        stations.push_back(station);
    return stations;
}

std::vector<FootingNotes::Value> FootingNotes::formerOf(Value point) const
{
    std::vector<Value> former;
    std::unordered_set<Value> known{point}; // a step that was taken back leads round
    for (auto before = m_replaced.find(point); before != m_replaced.end() && known.insert(before->second).second;
         before = m_replaced.find(before->second))
        former.push_back(before->second);
    return former;
}

bool FootingNotes::lieApart(Value one, Value other) const
{
    const auto here = m_places.find(one), there = m_places.find(other);
    return here != m_places.end() && there != m_places.end() && !isAtPlace(here->second, there->second);
}

void FootingNotes::useFound(const QString &name)
{
    for (const Value on : m_forNext)
        m_footing.use(on);
    m_forNext.clear();
    m_elevation = m_coming.isEmpty() ? Itself : m_coming.take(name);
    m_isHeld = m_held.remove(name);
    for (const Value on : m_forNamed.isEmpty() ? std::vector<Value>() : m_forNamed.take(name))
        m_footing.use(on);
}

/// All that an adjustment moves rests on each of its legs and on the points that it closes on.
void FootingNotes::useAdjustment(Value point, Beginning beginning)
{
    m_isAdjusting = m_isAdjusting && beginning == AdjustedPoint;
    if (m_isAdjusting && m_isFollowed)
        m_adjusted.insert(point);
    else if (beginning == SamePoint || beginning == AdjustedPoint)
        m_adjusted.erase(point);
    if (!m_isAdjusting)
        return;
    m_footing.use(m_adjustment);
    if (const auto leg = m_legs.find(point); leg != m_legs.end())
        m_footing.add(m_adjustment, leg->second);
    if (const auto benchmark = m_benchmarks.find(point); benchmark != m_benchmarks.end())
        m_footing.add(m_adjustment, benchmark->second);
}

void FootingNotes::notePresent(Value point, const PntXYZ &place)
{
    if (const auto before = m_places.find(point); before == m_places.end() || !isAtElevation(before->second, place))
        m_levelled.erase(point);
    if (point != 0 && crds_xyDefined(place))
        m_places[point] = place;
    m_computed.erase(point);
    m_elevations.erase(point);
    if (const ElevationOf whose = std::exchange(m_elevation, Itself); whose != Itself && point != 0)
        m_elevations[point] = whose;
    if (m_leg != 0)
        m_legs[point] = m_leg;
    if (std::exchange(m_isMeanLeg, false))
        m_means.insert(point);
    const bool isFreeStation = std::exchange(m_awaitsHeights, false);
    if (isFreeStation)
        m_adjusted.insert(point);
    if (isFreeStation || (m_leg != 0 && isMean(point)))
        m_raised = point;
    m_leg = 0;
}

void FootingNotes::markAsComputed(const QString &name)
{
    if (const Value point = m_named.find(name); point != 0 && !m_isHeld)
        m_computed.insert(point);
}

void FootingNotes::removePoint(const QString &name)
{
    if (const Value point = m_named.find(name); point != 0)
        m_lastNames[point] = name;
    m_named.remove(name);
}

void FootingNotes::markAsMeasured(const QString &name)
{
    if (const Value point = m_named.find(name); point != 0)
        m_measured.push_back(point);
}

std::vector<FootingNotes::Value> FootingNotes::formerMeasured() const
{
    std::vector<Value> present(m_named.present().begin(), m_named.present().end()), former = m_measured;
    std::ranges::sort(present);
    std::erase_if(former, [&](Value point) { return std::ranges::binary_search(present, point); });
    return former;
}

/// Where the record that has its place is held, so is the lifted point: it is not behind itself.
Footing::Fate FootingNotes::fateOf(Value point, const Footing::Fates &fates) const
{
    const Footing::Fate fate = fates.of(point);
    if (fate != Footing::Behind)
        return fate;
    const auto isHeld = [&fates](Value before) { return fates.of(before) == Footing::Held; };
    const auto benchmark = m_benchmarks.find(point);
    const bool isRaised = benchmark != m_benchmarks.end() && isHeld(benchmark->second);
    return isRaised || std::ranges::any_of(beforeLifts(point), isHeld) ? Footing::Held : fate;
}

QStringList FootingNotes::names(const Footing::Fates &fates, std::initializer_list<Footing::Fate> which) const
{
    std::vector<std::pair<Value, QString>> found;
    for (const auto &[name, point] : m_named.present().asKeyValueRange()) {
        if (std::ranges::find(which, fateOf(point, fates)) != which.end())
            found.emplace_back(point, name);
    }
    std::ranges::sort(found);
    QStringList names;
    for (const auto &[point, name] : found)
        names << name;
    return names;
}

Footing FootingNotes::withLifted(const std::function<bool(Value)> &isPresent) const
{
    std::unordered_set<Value> present;
    for (const auto &[point, plan] : m_plans) {
        if (isPresent(point))
            present.insert(plan);
    }
    Footing footing = m_footing;
    for (const auto &[point, plan] : m_plans) {
        if (!isPresent(point) && present.contains(plan))
            footing.add(point, plan);
    }
    return footing;
}

void FootingNotes::removeBased(QStringList &points) const
{
    if (points.isEmpty())
        return;
    Footing::Fates present;
    for (const Value point : m_named.present())
        present.at(point) = Footing::Follows;
    std::vector<Value> without;
    for (const QString &name : points)
        without.push_back(m_named.find(name));
    withLifted([&present](Value point) { return present.reach(point); }).removeBased(without, present);
    const std::unordered_set<Value> left(without.begin(), without.end());
    points.removeIf([&](const QString &name) { return !left.contains(m_named.find(name)); });
}

std::vector<ComputedNote> FootingNotes::bases() const
{
    std::unordered_map<Value, QString> points, backsights; // by their places in plan
    std::vector<Value> all = m_scaleFactors;
    for (const auto &[name, point] : m_named.present().asKeyValueRange()) {
        points.emplace(point, name);
        all.push_back(point);
        if (const Value plan = planOf(point); plan != 0 && backsights.emplace(plan, name).second)
            all.push_back(plan);
    }
    const auto nearest = withLifted([&points](Value point) { return points.contains(point); }).nearestBases(all);
    std::vector<ComputedNote> notes;
    for (const auto &[point, bases] : nearest) {
        const auto name = points.find(point);
        if (name == points.end() || bases.empty())
            continue;
        ComputedNote note{.point = name->second,
            .bases = {},
            .borrowsElevation = elevationOf(point) == Another,
            .isOffGround = elevationOf(point) == OffGround};
        const auto addInPlan = [&](Value base) {
            if (std::ranges::binary_search(m_scaleFactors, base))
                note.countsLengths = true;
            else
                note.backsights << (points.contains(base) ? points[base] : backsights[base]);
        };
        for (const Value base : bases) {
            if (points.contains(base))
                note.bases << points[base];
            else if (base != planOf(point))
                addInPlan(base);
            else // with an elevation of its own, it rests on the others only in plan
                std::ranges::for_each(nearest.at(base), addInPlan);
        }
        note.backsights.removeAll(note.point);
        note.bases.sort();
        if (!note.bases.isEmpty() || !note.backsights.isEmpty())
            notes.push_back(note);
    }
    std::ranges::sort(notes, {}, &ComputedNote::point);
    return notes;
}

static bool isLastOfStake(QByteArrayView record) { return record.startsWith("SK,") || record.startsWith("GK,"); }

static bool isOfStake(QByteArrayView record)
{
    constexpr QByteArrayView beginnings[]
        = {"CF,", "OE,", "SL,", "SR,", "DE,", "SD,", "--Line:", "--LP,N ", "--SZ,N ", "--DR,--"};
    return std::ranges::any_of(beginnings, [&](QByteArrayView beginning) { return record.startsWith(beginning); });
}

void FootingNotes::gatherForStake(QByteArrayView record)
{
    QByteArray &records = m_nextStake.records;
    if (record.startsWith("JB,"))
        m_job = record.toByteArray() + '\n';
    else if (record.startsWith("MO,"))
        m_units = record.toByteArray() + '\n';
    else if (const QByteArrayView earlier = recordOfEarlierStake(record); !earlier.isEmpty())
        records.append(earlier).append('\n');
    else if (isOfStake(record))
        records = (records.isEmpty() ? m_job + m_units : records) + record.toByteArray() + '\n';
    else if (isLastOfStake(record) && !records.isEmpty())
        records.append(record).append('\n');
}

void FootingNotes::beginStake(const QString &design)
{
    if (!isKept())
        return;
    m_nextStake.design = m_named.use(design);
}

std::vector<FootingNotes::Stake> FootingNotes::stakesAmong(const NamedPoints &named, bool afterMoves) const
{
    std::vector<Stake> stakes = m_stakes;
    if (stakes.empty() || m_successors.empty())
        return stakes;
    std::unordered_set<Value> wanted, present; // a large job has few stakes
    for (const Stake &stake : stakes) {
        std::vector<Value> points = stake.ofLine;
        points.insert(points.end(), {stake.peg, stake.station, stake.design});
        for (Value point : points) {
            for (auto next = m_successors.find(point); wanted.insert(point).second && next != m_successors.end();
                 next = m_successors.find(point))
                point = next->second.point;
        }
    }
    for (const Value point : named.present()) {
        if (wanted.contains(point))
            present.insert(point);
    }
    const auto follow = [&](Value &point, bool isStake) {
        while (!present.contains(point)) {
            const auto next = m_successors.find(point);
            if (next == m_successors.end() || (isStake ? next->second.isOther : next->second.hasMoved && !afterMoves))
                break;
            point = next->second.point;
        }
    };
    for (Stake &stake : stakes) {
        Value &turning = stake.peg != 0 ? stake.peg : stake.station;
        const Value set = turning;
        follow(turning, true);
        followSite(stake.moved, set, turning);
        follow(stake.design, false);
        for (Value &point : stake.ofLine)
            follow(point, false);
    }
    std::unordered_set<Value> pegs; // one that was set anew under its name marks what it was set for last
    const auto isReplaced = [&pegs](const Stake &stake) { return stake.peg != 0 && !pegs.insert(stake.peg).second; };
    std::ranges::reverse(stakes);
    std::erase_if(stakes, isReplaced);
    std::ranges::reverse(stakes);
    return stakes;
}

void FootingNotes::followSite(std::optional<SiteMove> &moved, Value first, Value last) const
{
    for (Value point = first;; point = m_successors.at(point).point) {
        if (const auto moves = m_siteMoves.find(point); moves != m_siteMoves.end() && moves->second.all)
            moved = moved.value_or(SiteMove()).followedBy(*moves->second.all);
        if (point == last)
            return;
    }
}

std::vector<StakedNote> FootingNotes::stakedPoints() const
{
    if (m_stakes.empty())
        return {};
    QHash<Value, QString> names;
    for (const auto &[name, point] : m_named.present().asKeyValueRange())
        names.insert(point, name);
    const auto nameOf = [&](Value point) { // it may have been deleted, to be typed anew
        const auto last = m_lastNames.find(point);
        return names.value(point, last == m_lastNames.end() ? QString() : last->second);
    };
    const auto isNamed = [&](Value point) { return !nameOf(point).isEmpty(); };
    std::vector<StakedNote> staked;
    for (const Stake &stake : stakesAmong(m_named, true)) {
        if (stake.peg != 0 && !names.contains(stake.peg))
            continue;
        staked.push_back({.stake = names.value(stake.peg),
            .design = nameOf(stake.design),
            .records = stake.records,
            .moved = stake.moved});
        if (std::ranges::all_of(stake.ofLine, isNamed))
            std::ranges::transform(stake.ofLine, std::back_inserter(staked.back().linePoints), nameOf);
    }
    return staked;
}

void FootingNotes::useForStake(const QString &ofLine)
{
    if (!isKept())
        return;
    m_nextStake.ofLine.push_back(m_named.use(ofLine));
    m_marked.insert(m_nextStake.ofLine.back());
}

/// By its point, or by all records but the last one, which tells its place.
static QByteArray keyOf(FootingNotes::Value peg, const QByteArray &records)
{
    return peg == 0 ? records.first(records.lastIndexOf('\n', -2) + 1) : QByteArray::number(peg);
}

void FootingNotes::giveEarlierStake(const QString &name, const std::optional<SiteMove> &movedBefore)
{
    m_nextStake.moved = movedBefore;
    if (m_knownStakes.contains(keyOf(m_named.use(name), m_nextStake.records)))
        m_nextStake = {};
    giveStake(name);
}

void FootingNotes::giveStake(const QString &name)
{
    Stake stake = std::exchange(m_nextStake, {});
    if (stake.records.isEmpty() && stake.ofLine.empty())
        return;
    stake.peg = m_named.use(name);
    const bool isOnGround = stake.records.contains("\n--SZ,N ") && !stake.records.contains("\n--LP,N ");
    stake.hasRecipe = isOnGround || stake.records.contains("\n--DR,--");
    stake.line = m_line;
    m_knownStakes.insert(keyOf(stake.peg, stake.records));
    m_stakes.push_back(std::move(stake));
}

void FootingNotes::placeStakes(const QHash<qint64, Pnt> &places)
{
    const auto number = [](double value) { return QByteArray::number(toStored(value), 'f', 4); };
    for (Stake &stake : m_stakes) {
        const auto place = places.constFind(stake.line);
        if (stake.peg != 0 || stake.records.isEmpty() || place == places.cend())
            continue;
        stake.records.truncate(stake.records.lastIndexOf('\n', -2) + 1);
        stake.records += "GK,PN,N " + number(place->y) + ",E " + number(place->x) + ",EL" + number(place->z) + ",--\n";
    }
}

void FootingNotes::giveCheck(const Check &check, const PntXYZ &place)
{
    if (!isKept())
        return;
    std::erase_if(m_checks, [&check](const Check &before) { return before.point == check.point; });
    m_checks.push_back(check);
    m_checks.back().measured = here();
    m_named.use(check.point);
    m_footing.give(here());
    if (crds_xyDefined(place))
        m_places[here()] = place;
    m_computed.insert(here());
}

std::vector<FootingNotes::Check> FootingNotes::checks() const
{
    std::vector<Check> present = m_checks;
    std::erase_if(present, [this](const Check &check) { return m_named.find(check.point) == 0; });
    return present;
}

/// A point is turned together with the site, and may be turned back.
void FootingNotes::noteSiteMove(const ReplayNote &note)
{
    const Value point = m_named.find(note.name);
    const auto moves = m_siteMoves.find(point);
    if (note.kind == ReplayNote::Restore && moves != m_siteMoves.end())
        moves->second.all = moves->second.beforeLast;
    const auto move = note.kind == ReplayNote::Remember ? SiteMove::fromText(note.text) : std::nullopt;
    if (move && move->lengths != SiteMove::None && isKept())
        m_forNamed[note.name].push_back(m_inForce[ScaleFactor]);
    if (move && crds_xyDefined(move->from))
        m_movedWithSite = note.name;
    if (note.kind != ReplayNote::Remember || point == 0)
        return;
    if (m_before)
        m_movedLast.emplace_back(note.name, point);
    SiteMoves &known = m_siteMoves[point];
    known.beforeLast = known.all;
    if (move)
        known.all = known.all.value_or(SiteMove()).followedBy(*move);
}

std::vector<FootingNotes::Value> FootingNotes::pivots() const
{
    std::vector<Value> pivots;
    for (const auto &[name, point] : m_movedLast)
        if (m_named.find(name) == point) // else another place has the name
            pivots.push_back(point);
    return pivots;
}

/// Stakes keep to the mark that they were set by, although its name stands for another one now.
void FootingNotes::partMarks(Value now, const ReplayNote &note)
{
    for (auto &[point, name] : m_lastNames)
        name = point != now && name == note.name ? note.text : name;
    if (const auto replaced = m_replaced.find(now); replaced != m_replaced.end()) {
        m_lastNames[replaced->second] = note.text;
        m_successors.erase(replaced->second);
    }
}

void FootingNotes::readNote(const ReplayNote &note)
{
    const Value point = note.kind == ReplayNote::TakeBack ? m_named.find(note.name) : 0;
    if (point != 0)
        std::erase_if(m_stakes, [point](const Stake &stake) { return stake.peg == point; });
    const Value before = m_named.find(note.name);
    m_named.read(note);
    noteSiteMove(note);
    m_isGivenSince = note.isGivenSince();
    if (m_isGivenSince) {
        m_forNext.clear();
        m_forNamed.remove(note.name);
    }
    if (note.kind == ReplayNote::Rename && before != 0)
        m_lastNames[before] = note.text;
    if (note.kind == ReplayNote::OtherMark)
        partMarks(before, note);
    for (Check &check : m_checks) {
        if (note.kind == ReplayNote::Rename && check.point == note.name)
            check.point = note.text;
    }
    if (note.kind == ReplayNote::TakeBack || note.kind == ReplayNote::Restore)
        passOn(before, {.point = m_named.find(note.name)});
    // The surveyor has put a stake elsewhere, and it is still the stake.
    if (note.kind != ReplayNote::Traits
        || PointTraits::fromText(note.text).role != EnumSurveyRoleType::storedDuringStakeOut)
        return;
    const auto replaced = m_replaced.find(before);
    const auto stake = replaced == m_replaced.end() ? m_successors.end() : m_successors.find(replaced->second);
    if (stake != m_successors.end() && stake->second.point == before)
        stake->second.isOther = false;
}
