#include "project/baserecords.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "corrections/adjustment.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/savedsurfaces.h"
#include "job/jobstate.h"
#include "job/notes/reprocessednote.h"
#include "job/raw/rawfields.h"
#include "job/replay/rawreplay.h"
#include "project/basischange.h"
#include "project/projectsession.h"
#include "text_gnss_base.h"
#include "text_job.h"
#include "text_project_records.h"
#include "units/unitcodes.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

constexpr double adjustedMetres = 0.01; // a point that was levelled, for instance, keeps what it got by that
constexpr double sameMetres = 0.0015; // records have four decimals, and heights of antennas three
constexpr double sameMarkMetres = 0.01; // receivers round what they tell

/// The project's way between the earth and its coordinates, with this transformation of the site.
class Positions {
public:
    Positions(CQuillmarkDoc &project, const LocalTransformation &fit, const std::optional<QString> &geoid = {})
        : m_converter(project.recordedPositions()),
          m_units(project.job().units)
    {
        JobState state = project.job();
        state.station.localization = fit;
        state.geoid = geoid.value_or(state.geoid);
        m_converter->follow(state);
    }
    std::optional<PntXYZ> find(const GeodeticPosition &position)
    {
        return m_converter->toProject(position.latitude, position.longitude, position.height);
    }
    PntXYZ placeOf(const GeodeticPosition &position) { return find(position).value_or(PntXYZ()); }
    PntXYZ placeOf(const GnssPosition &position)
    {
        return placeOf(GeodeticPosition{PositionConverted, position.latitude, position.longitude,
            m_units.ConvertDistance(position.height, unit::Display, unit::Metre), {}});
    }
    GeodeticPosition positionOf(const PntXYZ &place) { return m_converter->toWgs84(place); }

private:
    std::unique_ptr<PositionConverter> m_converter;
    CSurveyUtility m_units;
};

/// The same site coordinates for the same ground, after all that they rest on has moved by this much. Moving only the
/// origin would turn the site by a little.
std::optional<Failure> carry(
    LocalTransformation &fit, Positions &grid, const GeodeticPosition &about, const PntXYZ &by, double unitsPerMetre)
{
    const double reach = 1000 * unitsPerMetre;
    const PntXYZ middle = grid.placeOf(about);
    std::vector<structPntPairs> corners;
    for (const auto &[east, north] : {std::pair(-reach, -reach), {reach, -reach}, {reach, reach}, {-reach, reach}}) {
        const PntXYZ before{middle.x + east, middle.y + north, middle.z};
        const PntXYZ now = grid.placeOf(shifted(grid.positionOf(before), by));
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

/// A control point under the base stays what it is; others read its coordinates here.
void writeWithPoint(CQuillmarkDoc &project, RawRecords &records, const BaseWord &word)
{
    BaseRecords::write(records, word);
    if (const auto point = project.points().pointRecord(word.point)) {
        records.WriteNote({ReplayNote::Keep, point->name});
        records.WriteGnssPoint(*point);
    }
}

/// A transformation has put some bases on their known points. They stand on them by the next one, too. Not those that
/// are settled: a mark has one place for all set-ups on it.
std::vector<BaseWord> wordsOnPoints(CQuillmarkDoc &project, const BaseSites &bases, std::vector<int> settled,
    const std::function<GeodeticPosition(const PntXYZ &place)> &toEarth)
{
    const double same = project.job().units.ConvertDistance(2 * sameMetres, unit::Metre, unit::Display);
    std::vector<BaseWord> words;
    for (const int number : bases.setups()) {
        const BaseSites::Said base = bases.now(number);
        const auto point = project.points().pointRecord(base.point);
        const GeodeticPosition mark
            = point && base.placeByFit && point->IsNear(*base.placeByFit, same) ? toEarth(*point) : GeodeticPosition();
        if (mark.result == PositionFailed || metresBetween(mark, base.mark) < sameMetres
            || std::ranges::any_of(settled, [&](int other) { return bases.isSameMark(number, other); }))
            continue;
        settled.push_back(number);
        words.push_back({.mark = mark,
            .antennaHeight = base.antennaHeight,
            .measuredHeight = base.measuredHeight,
            .point = base.point,
            .isOnGrid = base.isOnGrid,
            .how = BaseNote::SameBase,
            .of = bases.reference(number)});
    }
    return words;
}

/// The step that a word on a base becomes.
class BaseStep {
public:
    explicit BaseStep(CQuillmarkDoc &project)
        : effect(),
          records(project.rawFile().records()),
          m_project(project),
          m_toShown(project.job().units.ConvertDistance(1, unit::Metre, unit::Display)),
          m_pairs(project.job().localizationPoints),
          m_fit(project.job().station.localization)
    {
    }

    [[nodiscard]] std::optional<Failure> make(const BaseWord &word) { return make(std::vector{word}); }
    /// Several are said when the project had this geoid until now.
    [[nodiscard]] std::optional<Failure> make(
        const std::vector<BaseWord> &words, const std::optional<QString> &geoidBefore = {});
    /// What was computed from points that move, and stays; and the point on which the base was said to stand.
    [[nodiscard]] std::optional<Failure> findLeftBehind(const BaseWord &word);

    BaseEffect effect;
    RawRecords records;
    bool changesProject = false; // besides what its records say of the base

private:
    bool leavesPoint(const BaseWord &word) const;
    PntXYZ shiftOf(const BaseTie &base) const
    {
        return difference(m_after.bases.shiftOf(base), m_before.bases.shiftOf(base));
    }
    bool fitsSite(int base) const;
    void carryPairs();
    [[nodiscard]] std::optional<Failure> carryFit(const GeodeticPosition &about);
    [[nodiscard]] std::optional<Failure> keepOthersOnPoints(PositionConverter &converter);
    void movePoints(const std::optional<QString> &geoidBefore);
    struct Way {
        PntXYZ was, is;
        bool isOfFormerFit = false;
    };
    Way wayOf(const PntXYZ &point, const GnssPosition &before, const GnssPosition &now, const Way &byFit);

    CQuillmarkDoc &m_project;
    const double m_toShown; // from metres
    std::vector<structPntPairs> m_pairs;
    LocalTransformation m_fit;
    ReplayResult m_before, m_after;
    std::optional<PntXYZ> m_shiftOfPairs; // of all that are used
    QStringList m_moved;
    std::vector<std::pair<LocalTransformation, Positions>> m_formerFits;
    bool m_isInFit = false; // see BaseWord
};

/// One of the pairs was measured from a base that fits this one.
bool BaseStep::fitsSite(int base) const
{
    if (IsIdentity(m_fit) || m_before.basesOfPairs.isEmpty())
        return true;
    return std::ranges::any_of(m_pairs, [&](const structPntPairs &pair) {
        const auto of = m_before.basesOfPairs.constFind(pair.point.name);
        return pair.usage != PairNotUsed && of != m_before.basesOfPairs.cend() && m_after.bases.fit(of->said, base);
    });
}

/// They go where their bases go.
void BaseStep::carryPairs()
{
    Positions grid(m_project, {});
    for (structPntPairs &pair : m_pairs) {
        const auto base = m_before.basesOfPairs.constFind(pair.point.name);
        const PntXYZ shift = base == m_before.basesOfPairs.cend() ? PntXYZ{0, 0, 0} : shiftOf(*base);
        if (pair.usage != PairNotUsed) {
            m_shiftOfPairs = m_shiftOfPairs.value_or(shift);
            effect.needsNewFit |= !(lengthOf(difference(*m_shiftOfPairs, shift)) < sameMetres);
        }
        if (lengthOf(shift) < sameMetres)
            continue;
        const PntXYZ now = grid.placeOf(shifted(grid.positionOf(sourceOf(pair)), shift));
        pair.sourceEast = now.x;
        pair.sourceNorth = now.y;
        pair.sourceElevation = isDefined(pair.sourceElevation) ? now.z : undefined;
        records.WriteReferencePoint(pair);
        changesProject = true;
    }
    effect.needsNewFit = effect.needsNewFit && !IsIdentity(m_fit);
}

std::optional<Failure> BaseStep::carryFit(const GeodeticPosition &about)
{
    effect.carriesFit
        = !effect.needsNewFit && !IsIdentity(m_fit) && m_shiftOfPairs && lengthOf(*m_shiftOfPairs) >= sameMetres;
    if (!effect.carriesFit)
        return std::nullopt;
    Positions grid(m_project, {});
    if (auto failure = carry(m_fit, grid, about, *m_shiftOfPairs, m_toShown))
        return failure;
    records.WriteTransform2D(m_fit);
    records.WriteVerticalAdjust(m_fit, m_project.job().geoid);
    return std::nullopt;
}

/// Other bases were put on their points by the transformation as it was.
std::optional<Failure> BaseStep::keepOthersOnPoints(PositionConverter &converter)
{
    const BaseSites &bases = m_before.bases;
    std::vector<int> settled;
    for (const int number : bases.setups()) {
        if (lengthOf(shiftOf({number})) >= sameMetres)
            settled.push_back(number);
    }
    Positions now(m_project, m_fit);
    const auto words = wordsOnPoints(
        m_project, bases, std::move(settled), [&now](const PntXYZ &place) { return now.positionOf(place); });
    if (words.empty())
        return std::nullopt;
    for (const BaseWord &word : words)
        writeWithPoint(m_project, records, word);
    m_after = ReplayResult();
    return m_project.rawFile().Replay(ReplayMode::ReprocessPositions, m_after, &converter, &records);
}

/// A site's fit that was kept without applying it has moved nothing that was there before. Such a point lies where the
/// fit of the time when its base was set up has it, or where none does.
BaseStep::Way BaseStep::wayOf(
    const PntXYZ &point, const GnssPosition &before, const GnssPosition &now, const Way &byFit)
{
    const auto liesOn
        = [&](const Way &way) { return lengthOf(difference(point, way.was)) < adjustedMetres * m_toShown; };
    if (liesOn(byFit) || before.base.said < 0)
        return byFit;
    for (const LocalTransformation &fit : {m_before.bases[before.base.said].fit, LocalTransformation()}) {
        auto former = std::ranges::find(m_formerFits, fit, [](const auto &each) { return each.first; });
        if (former == m_formerFits.end())
            former = m_formerFits.emplace(former, fit, Positions(m_project, fit));
        const Way way{former->second.placeOf(before), former->second.placeOf(now), true};
        if (liesOn(way))
            return way;
    }
    return byFit;
}

/// What lay where the transformation had it, lies there again. Another geoid moves only by less than anybody sees what
/// was measured from a base that has followed it; about the rest the surveyor is asked elsewhere.
void BaseStep::movePoints(const std::optional<QString> &geoidBefore)
{
    const double smallestMove = geoidBefore ? recordedPrecision : sameMetres;
    Positions before(m_project, m_project.job().station.localization, geoidBefore), now(m_project, m_fit);
    for (auto position = m_after.positions.cbegin(); position != m_after.positions.cend(); ++position) {
        auto point = m_project.points().pointRecord(position.key());
        if (!point)
            continue;
        const GnssPosition old = m_before.positions.value(position.key());
        Way way{before.placeOf(old), now.placeOf(*position)};
        if (!geoidBefore)
            way = wayOf(*point, old, *position, way);
        const auto &[was, is, isOfFormerFit] = way;
        const double move = lengthOf(difference(is, was)) / m_toShown;
        const bool isAskedAbout
            = geoidBefore && (move > adjustedMetres || lengthOf(shiftOf(position->base)) < sameMetres);
        if (!(move >= smallestMove) || isAskedAbout || (m_isInFit && !isOfFormerFit))
            continue;
        const auto liesAt
            = [&](const PntXYZ &place) { return lengthOf(difference(*point, place)) < adjustedMetres * m_toShown; };
        const bool wasThere = liesAt(was);
        if (!wasThere && liesAt(is)) // an elevation that no geoid has made, for instance
            continue;
        if (!wasThere || (!isOfFormerFit && !fitsSite(position->base.said))) {
            effect.left << point->name;
            continue;
        }
        const PntXYZ shift = difference(is, was);
        point->x += shift.x;
        point->y += shift.y;
        point->z += shift.z;
        records.WriteAddPoint(*point);
        m_moved << point->name;
        effect.largestMove = std::max(effect.largestMove, move);
    }
    effect.movedPoints = int(m_moved.size());
}

std::optional<Failure> BaseStep::make(const std::vector<BaseWord> &words, const std::optional<QString> &geoidBefore)
{
    const CTDSRaw &raw = m_project.rawFile();
    m_isInFit = words.back().isInFit;
    RawRecords asIfSaid = raw.records();
    RawRecords &said = m_isInFit ? asIfSaid : records;
    for (const BaseWord &word : words)
        writeWithPoint(m_project, said, word);
    const auto converter = m_project.recordedPositions();
    converter->follow(m_project.job());
    if (auto failure = raw.Replay(ReplayMode::ReprocessPositions, m_before, converter.get()))
        return failure;
    if (auto failure = raw.Replay(ReplayMode::ReprocessPositions, m_after, converter.get(), &said))
        return failure;
    if (!m_isInFit)
        carryPairs();
    if (auto failure = carryFit(words.back().mark))
        return failure;
    if (auto failure = effect.carriesFit ? keepOthersOnPoints(*converter) : std::nullopt)
        return failure;
    effect.fitsSite = fitsSite(m_after.bases.last());
    const BaseTie ofMark = m_before.positions.value(words.back().point).base;
    effect.wasMeasuredFromIt = !ofMark.isMark && lengthOf(shiftOf(ofMark)) >= sameMetres;
    if (effect.needsNewFit)
        return std::nullopt;
    movePoints(geoidBefore);
    changesProject |= !effect.isNothing();
    if (changesProject) // stakes without a point follow this note
        records.WriteComment(QString::fromLatin1(reprocessedNote.sliced(2)));
    return std::nullopt;
}

/// Its known point lay there until now, and would be as wrong for whoever sets up on it next.
bool BaseStep::leavesPoint(const BaseWord &word) const
{
    const auto point = m_project.points().pointRecord(word.point);
    const auto before = m_before.bases.lastOf(word.of);
    if (m_isInFit || !point || !before || m_after.positions.contains(word.point))
        return false;
    const auto liesOn = [&](const GeodeticPosition &mark, const LocalTransformation &fit) {
        return lengthOf(difference(*point, Positions(m_project, fit).placeOf(mark))) < adjustedMetres * m_toShown;
    };
    return liesOn(m_before.bases.now(*before).mark, m_project.job().station.localization) && !liesOn(word.mark, m_fit);
}

std::optional<Failure> BaseStep::findLeftBehind(const BaseWord &word)
{
    if (m_moved.isEmpty())
        return std::nullopt;
    Consequences along;
    const auto positions = m_project.recordedPositions();
    if (auto failure = findConsequences(m_project.rawFile(), records, positions.get(), along))
        return failure;
    for (const QString &name : along.held + along.behind) {
        if (!effect.left.contains(name))
            effect.left << name;
    }
    if (leavesPoint(word) && !effect.left.contains(word.point))
        effect.left << word.point;
    effect.savedSurfaces = savedSurfacesWith(m_project.rawFile(), m_moved);
    return std::nullopt;
}

} // namespace

QString BaseEffect::text(const CSurveyUtility &units) const
{
    QStringList parts;
    if (carriesFit)
        parts << CLoadStr(text::BaseCarriesFit);
    if (needsNewFit)
        parts << CLoadStr(text::BaseNeedsNewFit);
    if (movedPoints > 0)
        parts << CLoadStr(text::BaseMovesPoints)
                     .arg(movedPoints)
                     .arg(units.FormatDistance(largestMove, false, unit::Metre));
    if (!left.isEmpty())
        parts << CLoadStr(text::BaseLeavesPoints).arg(shortList(left));
    if (!savedSurfaces.isEmpty())
        parts << remarkOnSavedSurfaces(savedSurfaces);
    return parts.join(QStringLiteral("\n\n"));
}

static BaseRecords::Base baseOf(const BaseSites &bases, int number)
{
    const BaseSites::Said base = bases.now(number);
    return {base.mark, base.antennaHeight, base.measuredHeight, base.point, base.isAverage, base.isOwnAverage,
        bases.reference(number), base.fit, bases.siteOf(number)};
}

std::optional<Failure> BaseRecords::bases(std::vector<Base> &found) const
{
    ReplayResult replayed;
    auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed);
    for (const int number : replayed.bases.setups())
        found.push_back(baseOf(replayed.bases, number));
    return failure;
}

std::optional<GeodeticPosition> BaseRecords::markAfter(const Base &base, const PntXYZ &before, const PntXYZ &now) const
{
    for (const LocalTransformation &fit : {m_project.job().station.localization, base.fit, LocalTransformation()}) {
        Positions positions(m_project, fit);
        if (metresBetween(positions.positionOf(before), base.mark) <= sameMarkMetres)
            return positions.positionOf(now);
    }
    return std::nullopt;
}

bool BaseRecords::mayHaveStoodOn(const QStringList &points) const
{
    bool isPossible = false;
    const auto search = [&](qint64, QByteArrayView record, bool) {
        QString name;
        if (isPossible || !record.startsWith("BP,"))
            return;
        const bool isNamed = RawFields(record).text(1, "PN", name) && !name.trimmed().isEmpty() && name != u"0";
        isPossible = !isNamed || points.contains(m_project.points().nameInRecords(name.trimmed()));
    };
    return m_project.rawFile().readRecords(search).has_value() || isPossible;
}

std::optional<Failure> BaseRecords::find(const BaseReference &said, std::optional<Base> &found) const
{
    ReplayResult replayed;
    auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed);
    if (const auto number = replayed.bases.lastOf(said))
        found = baseOf(replayed.bases, *number);
    return failure;
}

std::optional<Failure> BaseRecords::findSaid(const GeodeticPosition &place, std::optional<Base> &found) const
{
    ReplayResult replayed;
    auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed);
    for (int number = replayed.bases.last(); number >= 0 && !found; --number) {
        if (metresBetween(replayed.bases[number].mark, place) < sameMetres)
            found = baseOf(replayed.bases, number);
    }
    return failure;
}

/// That set-up alone stood on the point that it names by now. A mark has one place for all bases on it.
std::optional<Failure> BaseRecords::moveToPoint(BaseWord &word, const BaseSites &bases) const
{
    const auto point = m_project.points().pointRecord(word.point);
    if (!point)
        return Failure{CLoadStr(text::PointUnknown).arg(word.point)};
    word.how = BaseNote::OtherMark;
    word.isAverage = false;
    word.isOnGrid = true;
    word.mark = Positions(m_project, m_project.job().station.localization).positionOf(*point);
    if (word.mark.result == PositionFailed)
        return Failure{CLoadStr(text::BasePointNotConverted).arg(word.point)};
    for (const int other : bases.setups()) {
        const BaseSites::Said there = bases.now(other);
        if (there.point != word.point)
            continue;
        word.mark = there.mark;
        word.isAverage = there.isAverage;
        word.isOnGrid = there.isOnGrid;
    }
    return std::nullopt;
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
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return failure;
    const BaseSites &bases = replayed.bases;
    int number = 0; // a height stands before its BP
    while (number <= bases.last() && bases[number].line < line)
        ++number;
    if (number > bases.last() || (!isHeight && bases[number].line != line))
        return std::nullopt;
    const BaseSites::Said &said = bases[number], now = bases.now(number);
    BaseWord corrected{.mark = now.mark,
        .antennaHeight = now.antennaHeight,
        .measuredHeight = now.measuredHeight,
        .point = now.point,
        .isAverage = now.isAverage,
        .isOnGrid = now.isOnGrid,
        .how = BaseNote::SameBase,
        .of = bases.reference(number)};
    // What the surveyor left as it was may have been corrected since.
    const auto take = [&fields](int field, const char(&key)[3], double before, double toMetres, double &value) {
        double typed = undefined;
        if (fields.number(field, key, typed) && std::abs(typed * toMetres - before) > 1e-10)
            value = typed * toMetres;
    };
    QString point;
    if (!isHeight && fields.text(1, "PN", point) && m_project.points().nameInRecords(point.trimmed()) != now.point
        && !point.trimmed().isEmpty() && point.trimmed() != u"0") {
        corrected.point = m_project.points().nameInRecords(point.trimmed());
        auto failure = moveToPoint(corrected, bases);
        word = corrected;
        return failure;
    }
    const double toMetres = m_project.job().units.ConvertDistance(1, unit::Display, unit::Metre);
    if (isHeight) {
        take(2, "MA", said.measuredHeight, toMetres, corrected.measuredHeight);
        take(4, "RA", said.antennaHeight, toMetres, corrected.antennaHeight);
        if (now.isOwnAverage)
            corrected.mark.height += now.antennaHeight - corrected.antennaHeight;
    } else {
        take(2, "LA", said.mark.latitude, 1, corrected.mark.latitude);
        take(3, "LN", said.mark.longitude, 1, corrected.mark.longitude);
        take(4, "HT", said.mark.height, toMetres, corrected.mark.height);
    }
    word = corrected;
    return std::nullopt;
}

std::optional<Failure> BaseRecords::readPairs(ReplayResult &replayed) const
{
    const auto converter = m_project.recordedPositions();
    return m_project.rawFile().Replay(ReplayMode::ReprocessPositions, replayed, converter.get());
}

std::optional<double> BaseRecords::correctionSince(const GeodeticPosition &heard) const
{
    ReplayResult replayed;
    if (m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return 0; // whoever writes next tells of it
    const int said = replayed.bases.isEmpty() ? BaseTie::ofOthers : replayed.bases.heard(heard);
    return said < 0 ? std::nullopt : std::optional(lengthOf(replayed.bases.shiftOf({said})));
}

std::optional<Failure> BaseRecords::findFit(const GeodeticPosition &heard, bool &fitsSite) const
{
    ReplayResult replayed;
    auto failure = readPairs(replayed);
    const int base = replayed.bases.isEmpty() ? BaseTie::ofOthers : replayed.bases.heard(heard);
    fitsSite = replayed.basesOfPairs.isEmpty() || std::ranges::any_of(replayed.basesOfPairs, [&](const BaseTie &pair) {
        return replayed.bases.fit(pair.said, base);
    });
    return failure;
}

std::optional<Failure> BaseRecords::findForeignPairs(QStringList &names) const
{
    ReplayResult replayed;
    if (auto failure = readPairs(replayed))
        return failure;
    const std::vector<int> setups = replayed.bases.setups(); // the last word may correct an earlier one
    const int last = setups.empty() ? BaseTie::ofOthers : setups.back();
    for (const structPntPairs &pair : m_project.job().localizationPoints) {
        const BaseTie base = replayed.basesOfPairs.value(pair.point.name);
        // Its mark is one point of the site.
        if (!replayed.bases.fit(base.said, last) || (base.isMark && replayed.bases.isSameMark(base.said, last)))
            names << pair.point.name;
    }
    return std::nullopt;
}

void BaseRecords::write(RawWriter &records, const BaseWord &word)
{
    const auto shown = [&](double metres) { return records.fromMetres(metres); };
    writeBaseNote(records, {word.how, word.isAverage, word.of, word.isOnGrid});
    records.WriteAntenna(shown(word.antennaHeight), shown(word.measuredHeight), false, word.antenna);
    Pnt point;
    point.name = word.point;
    records.WriteBasePosition(point, word.mark.latitude, word.mark.longitude, shown(word.mark.height));
}

std::optional<Failure> BaseRecords::preview(const BaseWord &word, BaseEffect &effect) const
{
    BaseStep step(m_project);
    if (auto failure = step.make(word))
        return failure;
    if (auto failure = step.findLeftBehind(word))
        return failure;
    effect = step.effect;
    return std::nullopt;
}

std::optional<Failure> BaseRecords::record(const BaseWord &word)
{
    BaseStep step(m_project);
    if (auto failure = step.make(word))
        return failure;
    if (step.changesProject)
        return m_project.Adjust(step.records);
    auto failure = m_project.rawFile().Append(step.records);
    return failure ? failure : m_project.changeBasis({}); // whoever works with the base is to hear of it
}

std::optional<Failure> BaseRecords::followGeoid(const QString &before)
{
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed))
        return failure;
    const LocalTransformation &fit = m_project.job().station.localization;
    Positions former(m_project, fit, before), present(m_project, fit);
    std::vector<BaseWord> words;
    for (const int number : replayed.bases.setups()) {
        const BaseSites::Said base = replayed.bases.now(number);
        const auto place = base.isOnGrid ? former.find(base.mark) : std::nullopt;
        const GeodeticPosition mark = place ? present.positionOf(*place) : GeodeticPosition();
        if (mark.result == PositionFailed)
            continue;
        words.push_back({.mark = mark,
            .antennaHeight = base.antennaHeight,
            .measuredHeight = base.measuredHeight,
            .point = base.point,
            .isOnGrid = true,
            .how = BaseNote::SameBase,
            .of = replayed.bases.reference(number)});
    }
    if (words.empty())
        return std::nullopt;
    BaseStep step(m_project);
    if (auto failure = step.make(words, before))
        return failure;
    return m_project.Adjust(step.records);
}

std::optional<Failure> BaseRecords::reprocess(
    PositionConverter &present, ReplayResult &reprocessed, RawRecords &words) const
{
    const CTDSRaw &raw = m_project.rawFile();
    ReplayResult before;
    if (auto failure = raw.Replay(ReplayMode::ReprocessPositions, before, &present))
        return failure;
    const BaseSites &bases = before.bases;
    std::vector<int> settled; // bases; a mark has one place for all set-ups on it
    for (const structPntPairs &pair : m_project.job().localizationPoints) {
        if (pair.usage != PairNotUsed)
            settled.push_back(before.basesOfPairs.value(pair.point.name).said);
    }
    const auto toEarth = [&present](const PntXYZ &place) { return present.toWgs84(place); };
    for (const BaseWord &word : wordsOnPoints(m_project, bases, std::move(settled), toEarth))
        writeWithPoint(m_project, words, word);
    if (words.isEmpty()) {
        reprocessed = std::move(before);
        return std::nullopt;
    }
    return raw.Replay(ReplayMode::ReprocessPositions, reprocessed, &present, &words);
}
