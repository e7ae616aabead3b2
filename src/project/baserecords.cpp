#include "project/baserecords.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "project/basischange.h"
#include "project/projectsession.h"
#include "units/unitcodes.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double sameMetres = 0.0015; // records have four decimals, and heights of antennas three

/// What the records say of bases, without computing any point.
std::optional<Failure> readSites(const CTDSRaw &raw, BaseSites &bases)
{
    ReplayResult replayed;
    auto failure = raw.Replay(ReplayMode::RestoreState, replayed);
    bases = std::move(replayed.bases);
    return failure;
}

BaseRecords::Base baseOf(const BaseSites &bases, int number)
{
    const BaseSites::Said base = bases.now(number);
    return {base.mark, base.antennaHeight, base.measuredHeight, base.pointNow, base.isAverage, base.isOnGrid,
        base.isOwnAverage, bases.reference(number)};
}

/// The same site coordinates for the same ground, after all that they rest on has moved by this much. Moving only the
/// origin would turn the site by a little.
std::optional<Failure> carry(LocalTransformation &fit, PositionConverter &grid, const GeodeticPosition &about,
    const PntXYZ &by, double unitsPerMetre)
{
    const double reach = 1000 * unitsPerMetre;
    const PntXYZ middle = grid.toProject(about.latitude, about.longitude, about.height).value_or(PntXYZ());
    std::vector<structPntPairs> corners;
    for (const auto &[east, north] : {std::pair(-reach, -reach), {reach, -reach}, {reach, reach}, {-reach, reach}}) {
        const PntXYZ before{middle.x + east, middle.y + north, middle.z};
        const GeodeticPosition there = shifted(grid.toWgs84(before), by);
        const PntXYZ now = grid.toProject(there.latitude, there.longitude, there.height).value_or(PntXYZ());
        structPntPairs corner = newPair(QString::number(corners.size()));
        static_cast<PntXYZ &>(corner.point) = TransformPoint(fit, before);
        corner.sourceEast = now.x;
        corner.sourceNorth = now.y;
        corner.sourceElevation = now.z;
        corners.push_back(corner);
    }
    LocalSolution solution;
    if (auto failure = SolvePairs(corners, {}, solution))
        return failure;
    fit = solution.parameters;
    return std::nullopt;
}

} // namespace

std::optional<Failure> BaseRecords::bases(std::vector<Base> &found) const
{
    BaseSites bases;
    auto failure = readSites(m_project.rawFile(), bases);
    for (const int number : bases.setups())
        found.push_back(baseOf(bases, number));
    return failure;
}

std::optional<Failure> BaseRecords::findOn(const QString &point, std::optional<Base> &found) const
{
    std::vector<Base> all;
    auto failure = bases(all);
    const auto last = std::find_if(all.rbegin(), all.rend(), [&](const Base &base) { return base.point == point; });
    found = last == all.rend() ? std::nullopt : std::optional(*last);
    return failure;
}

/// The antenna is where it was, so it is the mark under an average that lies elsewhere.
BaseWord BaseRecords::withHeight(const Base &base, double measuredHeight, double antennaHeight)
{
    BaseWord word{.mark = base.mark,
        .antennaHeight = antennaHeight,
        .measuredHeight = measuredHeight,
        .point = base.point,
        .isAverage = base.isAverage,
        .isOnGrid = base.isOnGrid,
        .how = BaseNote::SameBase,
        .of = base.reference};
    if (base.isOwnAverage)
        word.mark.height += base.antennaHeight - antennaHeight;
    return word;
}

std::optional<Failure> BaseRecords::readCorrection(
    qint64 line, const QString &text, std::optional<BaseWord> &word) const
{
    const QByteArray record = text.toUtf8();
    const RawFields fields(record);
    int device = 0;
    const bool isHeight = fields.is("AH") && fields.number(1, "DC", device) && device == 1;
    if (!isHeight && !fields.is("BP"))
        return std::nullopt;
    BaseSites bases;
    if (auto failure = readSites(m_project.rawFile(), bases))
        return failure;
    int number = 0; // a height stands before its BP
    while (number <= bases.last() && bases[number].line < line)
        ++number;
    if (number > bases.last() || (!isHeight && bases[number].line != line))
        return std::nullopt;
    const BaseSites::Said &said = bases[number];
    const Base now = baseOf(bases, number);
    // What the surveyor left as it was may have been corrected since.
    const auto take = [&fields](int field, const char(&key)[3], double before, double toMetres, double &value) {
        double typed = undefined;
        if (fields.number(field, key, typed) && std::abs(typed * toMetres - before) > 1e-10)
            value = typed * toMetres;
    };
    const double toMetres = m_project.job().units.ConvertDistance(1, unit::Display, unit::Metre);
    double measured = now.measuredHeight, antenna = now.antennaHeight;
    if (isHeight) {
        take(2, "MA", said.measuredHeight, toMetres, measured);
        antenna += measured - now.measuredHeight; // unless it was typed, too
        take(4, "RA", said.antennaHeight, toMetres, antenna);
    }
    word = withHeight(now, measured, antenna);
    if (isHeight)
        return std::nullopt;
    QString point;
    if (fields.text(1, "PN", point))
        word->point = point.trimmed() == u"0" ? QString() : m_project.points().nameInRecords(point.trimmed());
    take(2, "LA", said.mark.latitude, 1, word->mark.latitude);
    take(3, "LN", said.mark.longitude, 1, word->mark.longitude);
    take(4, "HT", said.mark.height, toMetres, word->mark.height);
    word->isAverage = now.isAverage && metresBetween(word->mark, now.mark) < sameMetres;
    return std::nullopt;
}

void BaseRecords::write(RawWriter &records, const BaseWord &word)
{
    writeBase(records, {word.how, word.isAverage, word.of, word.isOnGrid},
        {.mark = word.mark,
            .antennaHeight = word.antennaHeight,
            .measuredHeight = word.measuredHeight,
            .point = word.point},
        word.antenna);
}

std::optional<Failure> BaseRecords::record(const BaseWord &word)
{
    if (word.how == BaseNote::SameBase)
        return correct({word});
    RawRecords records = m_project.rawFile().records();
    write(records, word);
    return m_project.rawFile().Append(records);
}

/// A transformation of the site that was measured from the base has taken up the error of its place. It goes along, and
/// the site stays.
std::optional<Failure> BaseRecords::correct(const std::vector<BaseWord> &words)
{
    CTDSRaw &raw = m_project.rawFile();
    const JobState &job = m_project.job();
    const auto present = m_project.presentPositions();
    ReplayResult before, after;
    if (auto failure = raw.Replay(ReplayMode::ReprocessPositions, before, present.get()))
        return failure;
    RawRecords records = raw.records();
    for (const BaseWord &word : words)
        write(records, word);
    if (auto failure = raw.Append(records))
        return failure;
    if (auto failure = readSites(raw, after.bases))
        return failure;
    const auto shiftOf
        = [&](const BaseTie &base) { return difference(after.bases.shiftOf(base), before.bases.shiftOf(base)); };
    JobState grid = job;
    grid.station.localization = {};
    const auto positions = m_project.recordedPositions();
    positions->follow(grid);
    BasisChange change{.pairs = job.localizationPoints};
    std::optional<PntXYZ> ofSite; // by which all pairs in use move
    bool isTorn = false, isAnyMoved = false;
    for (structPntPairs &pair : change.pairs) {
        const auto base = before.basesOfPairs.constFind(pair.point.name);
        const PntXYZ shift = base == before.basesOfPairs.cend() ? PntXYZ{0, 0, 0} : shiftOf(*base);
        if (pair.usage != PairNotUsed) {
            ofSite = ofSite.value_or(shift);
            isTorn |= !(lengthOf(difference(*ofSite, shift)) < sameMetres);
        }
        if (lengthOf(shift) < sameMetres)
            continue;
        isAnyMoved = true;
        const GeodeticPosition there = shifted(positions->toWgs84(sourceOf(pair)), shift);
        const PntXYZ place = positions->toProject(there.latitude, there.longitude, there.height).value_or(PntXYZ());
        pair.sourceEast = place.x;
        pair.sourceNorth = place.y;
        pair.sourceElevation = isDefined(pair.sourceElevation) ? place.z : undefined;
    }
    if (ofSite && isAnyMoved && !isTorn && !IsIdentity(job.station.localization)) {
        LocalTransformation fit = job.station.localization;
        const double unitsPerMetre = job.units.ConvertDistance(1, unit::Metre, unit::Display);
        if (auto failure = carry(fit, *positions, words.back().mark, *ofSite, unitsPerMetre))
            return failure;
        change.fit = fit;
    }
    if (!isAnyMoved)
        change.pairs.clear();
    if (auto failure = m_project.changeBasis(change)) // whoever works with the base is to hear of it, too
        return failure;
    auto failure = m_project.Replay(ReplayMode::ReprocessPositions, m_project.presentPositions().get());
    if (isTorn)
        m_project.noteFitHasStayed();
    return failure;
}

std::optional<Failure> BaseRecords::followPoints(const QStringList &names)
{
    const auto present = m_project.presentPositions(), positions = m_project.recordedPositions();
    CSvPnts &points = m_project.points();
    if (!present || points.ellipsoidal().bases().isEmpty())
        return std::nullopt;
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::ReprocessPositions, replayed, present.get()))
        return failure;
    positions->follow(m_project.job());
    std::vector<BaseWord> words;
    for (const int number : replayed.bases.setups()) {
        const Base base = baseOf(replayed.bases, number);
        const auto point = names.contains(base.point) ? points.pointRecord(base.point) : std::nullopt;
        const bool isOfFit = std::ranges::any_of(
            replayed.basesOfPairs, [&](const BaseTie &tie) { return replayed.bases.isSameMark(tie.said, number); });
        if (!point || isOfFit)
            continue;
        BaseWord word = withHeight(base, base.measuredHeight, base.antennaHeight);
        word.mark = positions->toWgs84(*point);
        if (word.mark.result != PositionFailed && metresBetween(word.mark, base.mark) > sameMetres)
            words.push_back(word);
    }
    return words.empty() ? std::nullopt : correct(words);
}

std::optional<Failure> BaseRecords::followGeoid(const QString &before)
{
    JobState then = m_project.job();
    then.geoid = before;
    const auto former = m_project.recordedPositions(), present = m_project.recordedPositions();
    former->follow(then);
    present->follow(m_project.job());
    std::vector<Base> all;
    if (auto failure = bases(all))
        return failure;
    std::vector<BaseWord> words;
    for (const Base &base : all) {
        const auto place = base.isOnGrid ? former->toProject(base.mark.latitude, base.mark.longitude, base.mark.height)
                                         : std::nullopt;
        BaseWord word = withHeight(base, base.measuredHeight, base.antennaHeight);
        word.mark = place ? present->toWgs84(*place) : GeodeticPosition();
        if (place && word.mark.result != PositionFailed)
            words.push_back(word);
    }
    return words.empty() ? std::nullopt : correct(words);
}
