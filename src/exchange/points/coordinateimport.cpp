#include "exchange/points/coordinateimport.h"

#include "datamodel/points/pointorigin.h"
#include "exchange/pointcells.h"
#include "exchange/points/movesbeside.h"
#include "exchange/points/revisedlist.h"
#include "foundation/pointnames.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/notes/listednote.h"
#include "job/notes/replaynote.h"
#include "job/points/pointroom.h"
#include "job/points/pointstore.h"
#include "job/replay/designednotes.h"
#include "job/replay/rawreplay.h"
#include "text_job.h"
#include "text_job_ui.h"

#include <QScopedValueRollback>

#include <future>
#include <vector>

namespace {

constexpr std::size_t mostProblems = 1000;
constexpr std::size_t rowsShown = 5;
constexpr double otherMark = 1, otherDesign = 5; // metres away from the one that has the name

/// Names by their hash. This is for a forecast; the store compares the names themselves.
class SeenNames {
public:
    /// False for one that was there before.
    bool add(const QString &name)
    {
        if (++m_count * 2 > m_slots.size())
            grow();
        return enter(std::max<std::size_t>(qHash(name), 1));
    }

private:
    bool enter(std::size_t hash)
    {
        std::size_t slot = hash & (m_slots.size() - 1);
        while (m_slots[slot] && m_slots[slot] != hash)
            slot = (slot + 1) & (m_slots.size() - 1);
        return std::exchange(m_slots[slot], hash) == 0;
    }
    void grow()
    {
        const std::vector<std::size_t> before
            = std::exchange(m_slots, std::vector<std::size_t>(std::max<std::size_t>(m_slots.size() * 4, 1024)));
        for (const std::size_t hash : before) {
            if (hash)
                enter(hash);
        }
    }

    std::vector<std::size_t> m_slots;
    std::size_t m_count = 0;
};

/// Reads the next lines of a file while those before them are being used.
class LinesAhead {
public:
    LinesAhead(CoordinateFile &file, const CoordinateLayout &layout) : m_file(file)
    {
        m_file.begin(layout);
        readOn();
    }
    ~LinesAhead() { m_coming.wait(); }
    LinesAhead(const LinesAhead &) = delete;
    LinesAhead &operator=(const LinesAhead &) = delete;

    /// Null after the last one.
    CoordinateLine *next()
    {
        if (m_at == m_lines.lines.size()) {
            m_lines = m_coming.get();
            m_at = 0;
            readOn();
        }
        return m_lines.lines.empty() ? nullptr : &m_lines.lines[m_at++];
    }
    /// True once in a while: time to tell how far the work is.
    bool isGroupDone() const { return m_at == m_lines.lines.size(); }
    int progress() const { return m_lines.progress; }

private:
    struct Group {
        std::vector<CoordinateLine> lines;
        int progress = 0;
    };
    void readOn()
    {
        m_coming = std::async(std::launch::async, [&file = m_file] {
            Group group;
            group.lines.reserve(groupSize);
            for (CoordinateLine line; group.lines.size() < groupSize && file.next(line);)
                group.lines.push_back(std::move(line));
            group.progress = file.progress();
            return group;
        });
    }

    static constexpr std::size_t groupSize = 10000;
    CoordinateFile &m_file;
    Group m_lines;
    std::size_t m_at = 0;
    std::future<Group> m_coming;
};

/// What a list leaves out, it says nothing against: the codes of the points that it moves, and their elevations where
/// it is one from a map.
void keepUntold(const CgPointQM *before, CoordinateLine &line)
{
    if (!before)
        return;
    if (!line.hasCode)
        line.point.code = before->getCode();
    if (!isDefined(line.point.z))
        line.point.z = before->getElevation();
}

/// A GNSS position would bring the point back to the file's place.
void takeMerged(const Pnt &merged, CoordinateLine &line)
{
    static_cast<PntXYZ &>(line.point) = merged;
    line.point.code = merged.code;
    line.position = {};
}

bool isOfTheField(const CgPointQM &point) { return PointOrigin::isOfTheField(point.getRole()); }

/// Empty where the text fits into so many bytes, in which most letters of the world take two or three.
QString tooLong(const QString &text, qsizetype room)
{
    if (text.size() * 3 <= room || text.toUtf8().size() <= room)
        return {};
    qsizetype fitting = std::min(text.size(), room);
    while (text.left(fitting).toUtf8().size() > room)
        --fitting;
    return CLoadStr(text::PointTextTooLong).arg(text.left(40)).arg(fitting);
}

} // namespace

std::optional<Failure> CoordinateImport::open(const QString &path)
{
    m_isFirst = m_points.GetCount() == 0;
    m_former = readFormerPoints(m_points);
    return m_file.open(path);
}

CoordinateLayout CoordinateImport::likelyLayout() const
{
    CoordinateLayout layout = m_file.likelyLayout();
    layout.isNorthingFirst = m_job.units.coordinateOrder == 1;
    return layout;
}

/// Spreadsheets and maps often have two decimals. A list of one or none may mean just what it says.
void CoordinateImport::noteRounding(const CoordinateLayout &layout)
{
    constexpr int enough = 500;
    constexpr double noise = 1e-4, ofThousandths = 0.0005, ofHundredths = 0.005;
    struct Column {
        bool hasHundredths = false, hasThousandths = false;
        void add(double value)
        {
            const auto hasMore = [value](double perUnit) {
                return isDefined(value) && std::abs(value * perUnit - std::round(value * perUnit)) > noise;
            };
            hasHundredths |= hasMore(10);
            hasThousandths |= hasMore(100);
        }
        double rounding() const { return hasHundredths && !hasThousandths ? ofHundredths : ofThousandths; }
    } plan, heights;
    CoordinateLayout asWritten = layout;
    asWritten.lengthFactor = 1;
    m_file.begin(asWritten);
    CoordinateLine line;
    for (int i = 0; i < enough && m_file.next(line); ++i) {
        plan.add(line.point.x);
        plan.add(line.point.y);
        heights.add(line.point.z);
    }
    m_roundingInPlan = plan.rounding() * layout.lengthFactor;
    m_roundingOfHeights = heights.rounding() * layout.lengthFactor;
}

bool CoordinateImport::isSamePlace(const PntXYZ &one, const PntXYZ &other, int roundings) const
{
    constexpr double noise = 1e-7;
    const auto agree = [roundings](double a, double b, double rounding) {
        return std::abs(a - b) <= roundings * rounding + noise || !(isDefined(a) || isDefined(b));
    };
    return isAtPlace(one, other)
        || (agree(one.x, other.x, m_roundingInPlan) && agree(one.y, other.y, m_roundingInPlan)
            && agree(one.z, other.z, m_roundingOfHeights));
}

/// A list that comes back from the office has rounded the place, and moves nothing. One with levelled heights leaves
/// measured points where they are in plan.
void CoordinateImport::keepPlace(const CgPointQM &before, CoordinateLine &line) const
{
    const Pnt known = before.NewPnt();
    Pnt &point = line.point;
    if (isSamePlace(known, point))
        static_cast<PntXYZ &>(point) = known;
    else if (isOfTheField(before) && isSamePlace({known.x, known.y, 0}, {point.x, point.y, 0}))
        std::tie(point.x, point.y) = std::pair(known.x, known.y);
}

/// What was measured there may bear such a name, too, and is another point.
const CgPointQM *CoordinateImport::findWithOtherZeros(const Pnt &point, bool hasMoved) const
{
    if (m_isFirst || m_points.PointExists(point.name))
        return nullptr;
    const double near = m_job.units.ConvertDistance(1, unit::Metre, unit::Display);
    for (const QString &other : withOtherZeros(point.name)) {
        const CgPointQM *known = m_points.FindPoint(other);
        if (known
            && (isSamePlace({known->getEasting(), known->getNorthing(), 0}, {point.x, point.y, 0})
                || (hasMoved && !isOfTheField(*known) && dist(known->NewPnt(), point) < near)))
            return known;
    }
    return nullptr;
}

/// Point 007 comes back from a spreadsheet as 7, and would lie there twice.
void CoordinateImport::restoreName(CoordinateLine &line, const ImportOptions &options) const
{
    const CgPointQM *known = findWithOtherZeros(line.point, false);
    if (!known && !options.lostZeros.isEmpty()) {
        known = findWithOtherZeros(line.point, true);
        known = known && options.lostZeros.contains(known->getName()) ? known : nullptr;
    }
    if (known)
        line.point.name = known->getName();
}

/// Lines that name no place but a GNSS position get the place from there. False: that was not possible.
bool CoordinateImport::convert(CoordinateLine &line, bool isZeroMissing) const
{
    if (isZeroMissing && line.point.z == 0)
        line.point.z = undefined;
    if (crds_xyDefined(line.point) || !line.hasPosition() || !m_positions)
        return true;
    const double metres = m_job.units.ConvertDistance(line.position.height, unit::Display, unit::Metre);
    const auto place = m_positions->toProject(line.position.latitude, line.position.longitude, metres);
    if (place)
        static_cast<PntXYZ &>(line.point) = *place;
    return place.has_value();
}

/// A revised list has new heights, and has moved some of the points.
void CoordinateImport::noteReadings(const CoordinateLine &line, ImportPlan &plan) const
{
    const Pnt known = m_points.FindPoint(line.point.name)->NewPnt();
    const auto liesAt = [&](double east, double north, double factor) {
        constexpr double noise = 1e-7;
        const double rounding = m_roundingInPlan * factor + noise;
        return std::abs(known.x - east * factor) <= rounding && std::abs(known.y - north * factor) <= rounding;
    };
    if (crds_xyDefined(known) && crds_xyDefined(line.point)) {
        plan.sumOfMoves += std::hypot(known.x - line.point.x, known.y - line.point.y);
        plan.sumIfExchanged += std::hypot(known.x - line.point.y, known.y - line.point.x);
    }
    if (liesAt(line.point.x, line.point.y, 1)) {
        ++plan.unmoved;
        return;
    }
    constexpr std::size_t enough = 500;
    if (plan.elsewhere.size() < enough)
        plan.elsewhere.emplace_back(line.point.x, line.point.y, 0);
    for (ImportPlan::Reading &reading : plan.otherReadings)
        reading.points += reading.isExchanged ? liesAt(line.point.y, line.point.x, reading.factor)
                                              : liesAt(line.point.x, line.point.y, reading.factor);
}

/// Points that are numbered anew lie at the places of others, whichever coordinate comes first.
void CoordinateImport::notePlacesOfOthers(ImportPlan &plan) const
{
    const qint64 asked = qint64(plan.elsewhere.size());
    const auto isOnlyExchanged = [](const auto &reading) { return reading.isExchanged && reading.factor == 1; };
    const auto better = plan.betterReading();
    const bool isOtherOrder = better && isOnlyExchanged(*better);
    if (asked < 2 || ((plan.unmoved > 0 || better) && !isOtherOrder))
        return;
    constexpr double noise = 1e-7;
    const double near = 2 * m_roundingInPlan + noise;
    PointCells<qint64> asRead(near), exchanged(near);
    for (qint64 i = 0; i < asked; ++i) {
        const PntXYZ &place = plan.elsewhere[std::size_t(i)];
        asRead.add(place, i);
        exchanged.add({place.y, place.x, 0}, i);
    }
    QSet<qint64> there, thereExchanged;
    for (const CgPoint *point : m_points.collection()->points()) {
        const PntXYZ place{point->getEasting(), point->getNorthing(), 0};
        asRead.eachNear(place, [&there](qint64 i, double) { there << i; });
        exchanged.eachNear(place, [&thereExchanged](qint64 i, double) { thereExchanged << i; });
    }
    plan.isNumberedAnew = isOtherOrder && there.size() == asked;
    const auto reading = std::ranges::find_if(plan.otherReadings, isOnlyExchanged);
    if (!isOtherOrder && reading != plan.otherReadings.end() && 2 * thereExchanged.size() > asked
        && there.size() < thereExchanged.size())
        reading->points = thereExchanged.size();
}

std::optional<ImportPlan::Reading> ImportPlan::betterReading() const
{
    const auto best = std::ranges::max_element(otherReadings, {}, &Reading::points);
    return best != otherReadings.end() && best->points > unmoved ? std::optional(*best) : std::nullopt;
}

bool ImportPlan::isNearerExchanged() const
{
    constexpr double byFar = 10;
    return existing > 1 && byFar * sumIfExchanged < sumOfMoves;
}

void CoordinateImport::notePosition(const CoordinateLine &line, ImportPlan &plan) const
{
    constexpr std::size_t enough = 99;
    if (!m_positions || !line.hasPosition() || !crds_xyDefined(line.point) || plan.metresBeside.size() == enough)
        return;
    const double height = isDefined(line.position.height) ? line.position.height : 0;
    const auto place = m_positions->toProject(line.position.latitude, line.position.longitude,
        m_job.units.ConvertDistance(height, unit::Display, unit::Metre));
    if (place)
        plan.metresBeside.push_back(m_job.units.ConvertDistance(dist(*place, line.point), unit::Display, unit::Metre));
}

double ImportPlan::metresOff() const
{
    constexpr double otherFit = 0.5; // what is computed anew for a site differs by less
    if (metresBeside.empty())
        return 0;
    std::vector<double> sorted = metresBeside;
    const auto middle = sorted.begin() + qsizetype(sorted.size() / 2);
    std::ranges::nth_element(sorted, middle);
    return *middle > otherFit ? *middle : 0;
}

/// A file of designs may well give a new point the number that a measured one has by now.
void CoordinateImport::noteMove(const Pnt &point, const PntXYZ &told, bool isRepeated, ImportPlan &plan) const
{
    const CgPointQM &before = *m_points.FindPoint(point.name);
    if (isSamePlace(before.NewPnt(), point))
        return;
    const bool isOnlyLifted = isSamePlace({before.getEasting(), before.getNorthing(), 0}, {point.x, point.y, 0});
    if (!isOfTheField(before) && (isOnlyLifted || !hasAttributes(before.getName())))
        plan.moved.insert(before.getName(), told);
    else if (!isRepeated || !plan.measured.contains(before.getName()))
        plan.measured << before.getName();
    if (isOfTheField(before))
        plan.measuredPlaces.insert(before.getName(), {point.x, point.y, isOnlyLifted ? point.z : undefined});
}

/// Exactly where the point lay that has given up the name.
bool CoordinateImport::isBack(const Pnt &point) const
{
    const auto former = m_former.constFind(point.name);
    return former != m_former.cend() && former->reason != FormerPoint::TakenBack
        && isSamePlace(former->place, {point.x, point.y, isDefined(point.z) ? point.z : former->place.z});
}

SiteEdits::Outcome CoordinateImport::findPutBack(const ImportPlan &plan, const ImportOptions &options)
{
    SiteEdits::List list{.places = plan.moved,
        .codes = plan.newCodes,
        .isSamePlace = [this](const PntXYZ &one, const PntXYZ &other) { return isSamePlace(one, other); },
        .having = [&](const QSet<QString> &names) { return findUnmoved(names, options.layout); },
        .near = m_job.units.ConvertDistance(10, unit::Metre, unit::Display)};
    if (options.isZeroMissing) {
        for (PntXYZ &place : list.places)
            place.z = place.z == 0 ? undefined : place.z;
    }
    for (const QString &name : plan.measured)
        list.codes.remove(name);
    // Attributes are asked about by themselves.
    list.codes.removeIf(
        [&](const auto &code) { return !plan.moved.contains(code.key()) && hasAttributes(code.key()); });
    SiteEdits::Outcome found = SiteEdits(m_points, list).compare();
    if (!found.moves.isEmpty())
        findAdded(plan, options, found);
    if (plan.broughtBack.size() < plan.points) // whoever deleted them all wants them anew
        found.points << plan.broughtBack;
    return found;
}

void CoordinateImport::eachGood(
    const ImportOptions &options, const std::function<void(CoordinateLine &, const CgPointQM *)> &take)
{
    LinesAhead lines(m_file, options.layout);
    while (CoordinateLine *line = lines.next()) {
        restoreName(*line, options);
        const CgPointQM *known = m_points.FindPoint(line->point.name);
        if (problemOf(*line, known, options).isEmpty() && convert(*line, options.isZeroMissing))
            take(*line, known);
    }
}

void CoordinateImport::findAdded(const ImportPlan &plan, const ImportOptions &options, SiteEdits::Outcome &edits)
{
    MovesBeside beside(m_job.units.ConvertDistance(1, unit::Metre, unit::Display));
    QHash<MovesBeside::Move, QString> known; // that have moved so
    for (const auto &[name, move] : edits.moves.asKeyValueRange())
        known.insert(&move, name);
    std::vector<Pnt> added;
    const QSet<QString> deleted(plan.broughtBack.begin(), plan.broughtBack.end());
    eachGood(options, [&](const CoordinateLine &line, const CgPointQM *known) {
        if (!known && !deleted.contains(line.point.name))
            added.push_back(line.point);
        if (!known || isOfTheField(*known))
            return;
        const auto found = edits.moves.constFind(known->getName());
        beside.add(line.point, found == edits.moves.cend() ? nullptr : &*found);
    });
    const std::vector<MovesBeside::Move> moves = beside.movesOf(added);
    for (std::size_t i = 0; i < added.size(); ++i) {
        if (!moves[i])
            continue;
        edits.added.insert(added[i].name, *moves[i]);
        edits.marks.insert(added[i].name, edits.marks.value(known.value(moves[i])));
        edits.points << added[i].name;
    }
    sortNames(edits.points);
}

/// Points that lie so far from these places. None where the office has laid all of them elsewhere.
QStringList CoordinateImport::farFrom(const QHash<QString, PntXYZ> &places, double metres) const
{
    const auto inProject
        = [this](double length) { return m_job.units.ConvertDistance(length, unit::Metre, unit::Display); };
    const double far = inProject(metres), alike = inProject(0.05);
    QStringList names;
    std::vector<PntXYZ> moves;
    for (const auto &[name, place] : places.asKeyValueRange()) {
        const CgPointQM &here = *m_points.FindPoint(name);
        const PntXYZ move(place.x - here.getEasting(), place.y - here.getNorthing(), 0);
        if (!(std::hypot(move.x, move.y) >= far))
            continue;
        names << name;
        moves.push_back(move);
    }
    const auto isAsFirst = [&](const PntXYZ &each) { return dist(each, moves.front()) < alike; };
    return moves.size() > 1 && std::ranges::all_of(moves, isAsFirst) ? QStringList() : names;
}

/// A list that has got more points may reach the names of the next one's, while its own lie about where they lay.
QStringList CoordinateImport::findOfOtherLists(const ImportPlan &plan, const QHash<QString, int> &lists) const
{
    struct Part {
        QHash<QString, PntXYZ> moved = {};
        qsizetype count = 0;
    };
    QHash<int, Part> parts;
    for (const auto &[name, list] : lists.asKeyValueRange()) {
        Part &part = parts[list];
        ++part.count;
        if (plan.moved.contains(name))
            part.moved.insert(name, plan.moved[name]);
    }
    QStringList others;
    bool isAnyThere = false;
    for (const Part &part : std::as_const(parts)) {
        const bool isOther = farFrom(part.moved, otherMark).size() == part.count;
        isAnyThere |= !isOther;
        if (isOther && !farFrom(part.moved, otherDesign).isEmpty())
            others << part.moved.keys();
    }
    return isAnyThere ? others : QStringList();
}

QHash<QString, QString> CoordinateImport::findInTheWay(const ImportPlan &plan, const ImportOptions &options)
{
    QStringList inTheWay = farFrom(plan.measuredPlaces, otherMark);
    std::optional<RevisedList> earlier;
    if (!farFrom(plan.moved, otherDesign).isEmpty())
        earlier.emplace(m_points);
    if (inTheWay.isEmpty() && !earlier)
        return {};
    QSet<QString> taken;
    eachGood(options, [&](const CoordinateLine &line, const CgPointQM *known) {
        taken << line.point.name;
        if (known && earlier)
            earlier->take(*known, false);
    });
    if (earlier)
        inTheWay << findOfOtherLists(plan, earlier->earlierLists());
    sortNames(inTheWay);
    const QHash<QString, QString> returning = findGivenWay(inTheWay, plan, taken);
    QHash<QString, QString> names;
    for (const QString &name : std::as_const(inTheWay)) {
        if (const QString back = returning.value(name); !back.isEmpty() && !names.contains(back)) {
            names.insert(back, name);
            names.insert(name, back);
            continue;
        }
        QString next = name;
        while (taken.contains(next) || m_points.PointExists(next))
            if (!CPntNames().IncrementName(next))
                return {};
        taken << next;
        names.insert(name, next);
    }
    return names;
}

/// Those that the file has under these names gave way to the ones that are in the way now, and get their names back.
QHash<QString, QString> CoordinateImport::findGivenWay(
    const QStringList &inTheWay, const ImportPlan &plan, const QSet<QString> &listed) const
{
    const double near = m_job.units.ConvertDistance(1, unit::Metre, unit::Display);
    PointCells<QString> cells(near);
    for (const QString &name : inTheWay) {
        const PntXYZ place = plan.moved.value(name, plan.measuredPlaces.value(name));
        const auto former = m_former.constFind(name);
        const bool isRenamed = former != m_former.cend() && former->reason == FormerPoint::Renamed
            && std::hypot(former->place.x - place.x, former->place.y - place.y) < near;
        cells.add(isRenamed ? former->place : place, name);
    }
    QHash<QString, QString> returning;
    for (const CgPoint *each : m_points.collection()->points()) {
        const auto *point = static_cast<const CgPointQM *>(each);
        if (!mayBeOfDesign(point->getRole()) || listed.contains(point->getName()))
            continue;
        cells.eachNear(point->NewPnt(), [&](const QString &name, double away) {
            if (away <= 2 * m_roundingInPlan)
                returning.insert(name, point->getName());
        });
    }
    return returning;
}

Renumbering CoordinateImport::findRenumbered(const ImportPlan &plan, const ImportOptions &options)
{
    const bool isPlain
        = options.kept.isEmpty() && options.merged.isEmpty() && options.added.isEmpty() && plan.repeated == 0;
    const bool hasNew = plan.points > plan.existing; // which may lie where others were
    const auto isSame = [this](const PntXYZ &one, const PntXYZ &other) { return isSamePlace(one, other); };
    const double metre = m_job.units.ConvertDistance(1, unit::Metre, unit::Display);
    RenumberedPoints moved(m_points, metre, isSame);
    for (const auto &[name, place] : plan.moved.asKeyValueRange())
        if (auto point = isPlain && !hasNew ? m_points.pointRecord(name) : std::nullopt) {
            static_cast<PntXYZ &>(*point) = place;
            moved.take(*point, false);
        }
    if (!isPlain || plan.moved.isEmpty() || !(hasNew || moved.isAnyThere())) // as in most lists
        return {};
    RenumberedPoints all(m_points, metre, isSame);
    eachGood(options, [&](CoordinateLine &line, const CgPointQM *known) {
        keepUntold(known, line);
        all.take(line.point, line.hasCode);
    });
    return all.compare();
}

QStringList CoordinateImport::findUnmoved(const QSet<QString> &names, const CoordinateLayout &layout)
{
    QStringList found;
    LinesAhead lines(m_file, layout);
    while (CoordinateLine *line = lines.next()) {
        const CgPointQM *point = names.contains(line->point.name) ? m_points.FindPoint(line->point.name) : nullptr;
        if (point && line->problem.isEmpty() && convert(*line)
            && isSamePlace({point->getEasting(), point->getNorthing(), 0}, {line->point.x, line->point.y, 0}))
            found << line->point.name;
    }
    return found;
}

QString CoordinateImport::problemOf(const CoordinateLine &line, bool isExisting, const ImportOptions &options) const
{
    if (!line.problem.isEmpty())
        return line.problem;
    const Pnt &point = line.point;
    if (isExisting)
        return options.replaces ? QString() : CLoadStr(text::CoordinateLineNameTaken).arg(point.name);
    if (const auto failure = m_points.CheckPointName(point.name))
        return failure->text;
    for (const auto &[text, room] :
        {std::pair(&point.name, pointroom::name), {&point.code, pointroom::code}, {&point.note, pointroom::note}})
        if (const QString problem = tooLong(*text, room); !problem.isEmpty())
            return problem;
    return {};
}

ImportPlan CoordinateImport::plan(const ImportOptions &options, const Progress &progress)
{
    ImportPlan plan;
    if (const auto failure = reopen()) {
        plan.problems.push_back({0, failure->text});
        return plan;
    }
    noteRounding(options.layout);
    const int own = CSurveyUtility::GetUnitCode(m_job.units.GetDistanceUnits());
    for (const int length : std::initializer_list<int>{own, unit::Metre, unit::Foot, unit::UsFoot})
        for (const bool isExchanged : {true, false})
            plan.otherReadings.push_back({length, isExchanged,
                m_job.units.ConvertDistance(1, length, unit::Display) / options.layout.lengthFactor});
    SeenNames names;
    QSet<QString> replaced; // by a later line
    std::optional<LinesAhead> lines(std::in_place, m_file, options.layout);
    while (CoordinateLine *next = lines->next()) {
        CoordinateLine &line = *next;
        if (lines->isGroupDone() && progress && !progress(lines->progress())) {
            plan.isCancelled = true;
            break;
        }
        restoreName(line, options);
        const bool isRepeated = line.problem.isEmpty() && !names.add(line.point.name);
        const bool isExisting = line.problem.isEmpty() && m_points.PointExists(line.point.name);
        plan.repeated += isRepeated;
        plan.existing += isExisting && !isRepeated;
        if (isExisting)
            noteReadings(line, plan);
        QString problem = problemOf(line, isExisting, options);
        if (problem.isEmpty() && isRepeated && !options.replaces)
            problem = CLoadStr(text::CoordinateLineNameRepeated).arg(line.point.name);
        if (problem.isEmpty())
            notePosition(line, plan);
        if (problem.isEmpty() && !convert(line))
            problem = CLoadStr(text::CoordinateLineNotConverted).arg(line.point.name);
        if (problem.isEmpty()) {
            if (isRepeated)
                replaced.insert(line.point.name);
            if (isExisting) {
                const PntXYZ told = line.point;
                noteCode(line, plan.newCodes);
                noteMove(line.point, told, isRepeated, plan);
            } else if (!isRepeated && isBack(line.point)) {
                plan.broughtBack << line.point.name;
            }
            if (const CgPointQM *known = isExisting ? nullptr : findWithOtherZeros(line.point, true))
                plan.nearlyNamed << known->getName();
            if (crds_xyDefined(line.point))
                plan.area.add(scene::Point{line.point.x, line.point.y, line.point.z});
            plan.heights.add(line.point.z);
            if (plan.points++ < qint64(rowsShown))
                plan.firstPoints.push_back(line.point);
            continue;
        }
        ++plan.refused;
        if (plan.problems.size() < mostProblems)
            plan.problems.push_back({line.number, problem});
    }
    lines.reset();
    notePlacesOfOthers(plan);
    plan.nearlyNamed.removeIf([&names](const QString &name) { return !names.add(name); }); // the file has them, too
    if (!replaced.isEmpty() && !plan.isCancelled)
        plan.ambiguous = findAmbiguous(replaced, options.layout);
    return plan;
}

QStringList CoordinateImport::findAmbiguous(const QSet<QString> &repeated, const CoordinateLayout &layout)
{
    QHash<QString, PntXYZ> places;
    QStringList found;
    LinesAhead lines(m_file, layout);
    while (CoordinateLine *line = lines.next()) {
        const QString &name = line->point.name;
        if (!line->problem.isEmpty() || !repeated.contains(name) || !convert(*line))
            continue;
        const auto before = places.constFind(name);
        if (before == places.cend())
            places.insert(name, line->point);
        else if (!isAtPlace(*before, line->point) && !found.contains(name))
            found << name;
    }
    return found;
}

/// The last line of a name holds.
void CoordinateImport::noteCode(CoordinateLine &line, QHash<QString, QString> &newCodes) const
{
    const CgPointQM *before = m_points.FindPoint(line.point.name);
    keepUntold(before, line);
    if (before->getCode() == line.point.code)
        newCodes.remove(before->getName());
    else
        newCodes.insert(before->getName(), line.point.code);
}

PointToStore CoordinateImport::pointOf(const CoordinateLine &line, const ImportOptions &options) const
{
    PointToStore point{
        .record = line.point, .origin = PointOrigin::imported(options.role), .replace = options.replaces};
    if (line.hasPosition())
        point.position = line.position;
    const CgPointQM *before = options.replaces ? m_points.FindPoint(line.point.name) : nullptr;
    if (!before)
        return point;
    const bool isSame = isAtPlace(before->NewPnt(), line.point),
               isLevelled = isOfTheField(*before) && isAtPlaceInPlan(before->NewPnt(), line.point);
    // A point of the staking list stays one, or it would be passed over. Where it has moved, it is staked again.
    int role = options.role;
    if (before->GetStakeOrder() > 0)
        role = isSame ? int(EnumSurveyRoleType::null) : int(EnumSurveyRoleType::toStakeOut);
    // A list that comes back from the office, maybe with levelled heights, makes no typed point of a measured one, and
    // no ground of a stake or of a computed point.
    if (isLevelled && options.role == EnumSurveyRoleType::userEnteredPoint)
        role = EnumSurveyRoleType::null;
    if (isSame || isLevelled)
        point.chosen = PointAttributes{.role = role};
    else
        point.origin = PointOrigin::imported(role);
    return point;
}

void CoordinateImport::writeRecords(const CoordinateLine &line, RawRecords &records) const
{
    if (line.hasPosition()) {
        records.WritePosition(line.position);
        records.WriteGnssPoint(line.point);
    } else {
        records.WriteStorePoint(line.point);
    }
}

std::optional<Failure> CoordinateImport::run(
    const ImportOptions &options, Result &result, qint64 upToLine, const Progress &progress)
{
    // One stamp for all of them.
    const bool hasStamp = m_job.timeStamp;
    const QScopedValueRollback stamp(m_job.timeStamp, false);
    bool hasHeader = false;
    if (const auto failure = reopen())
        return failure;
    noteRounding(options.layout);
    std::optional<RevisedList> earlier;
    if (!m_isFirst)
        earlier.emplace(m_points);
    std::optional<LinesAhead> lines(std::in_place, m_file, options.layout);
    const auto next = [&](RawRecords &records) -> std::optional<PointToStore> {
        while (CoordinateLine *read = lines->next()) {
            CoordinateLine &line = *read;
            if (lines->isGroupDone() && progress && !progress(lines->progress())) {
                result.isCancelled = true;
                return std::nullopt;
            }
            if (upToLine && line.number >= upToLine)
                return std::nullopt;
            restoreName(line, options);
            const CgPointQM *before = m_points.FindPoint(line.point.name);
            if (before && earlier)
                earlier->take(*before, false);
            const bool isExisting = before != nullptr;
            if (!problemOf(line, isExisting, options).isEmpty() || !convert(line, options.isZeroMissing))
                continue;
            if (options.kept.contains(before ? before->getName() : line.point.name))
                continue;
            const bool hasElevation = isDefined(line.point.z);
            keepUntold(before, line);
            if (before)
                keepPlace(*before, line);
            const auto merged = before ? options.merged.constFind(before->getName()) : options.merged.cend();
            const PntXYZ listed = line.point;
            if (merged != options.merged.cend())
                takeMerged(*merged, line);
            const auto move = before ? options.added.cend() : options.added.constFind(line.point.name);
            if (move != options.added.cend())
                line.position = {};
            if (before && earlier)
                earlier->take(*before, !isAtPlace(before->NewPnt(), line.point));
            // What older records tell of a replaced point would come back when it is computed again.
            if (options.writesRecords || isExisting) {
                if (!std::exchange(hasHeader, true)) {
                    records.WriteLine(QStringLiteral("Import Coordinate File: ") + m_file.path());
                    if (hasStamp)
                        records.WriteJob(false);
                }
                if (merged != options.merged.cend()) {
                    records.putLine(ListedNote{inRecord(merged->name), listed}.line());
                    writeMarks(records, merged->name, options.marks.value(merged->name), m_points);
                }
                writeRecords(line, records);
            }
            if (move != options.added.cend()) {
                static_cast<PntXYZ &>(line.point) = move->placeAfter(line.point);
                if (options.writesRecords) {
                    writeMarks(records, line.point.name, options.marks.value(line.point.name), m_points);
                    records.WriteNote({ReplayNote::Remember, line.point.name, move->text()});
                    records.WriteAddPoint(line.point);
                }
            }
            PointToStore point = pointOf(line, options);
            point.keepsElevation = before && !hasElevation;
            result.lastName = point.record.name;
            ++result.stored;
            return point;
        }
        const auto isSame = [this](const PntXYZ &one, const PntXYZ &other, int roundings) {
            return isSamePlace(one, other, roundings);
        };
        for (const DesignNote &note : earlier ? earlier->compare(m_job.units, isSame) : std::vector<DesignNote>()) {
            records.WriteComment(note.comment());
            result.isRevision = true;
        }
        // Storing needs the memory.
        earlier.reset();
        lines.reset();
        m_file.close();
        return std::nullopt;
    };
    const auto failure = m_points.StorePoints(next, m_file.likelyPoints());
    if (failure)
        result.stored = 0;
    return failure;
}
