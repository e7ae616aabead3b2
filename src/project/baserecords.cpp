#include "project/baserecords.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/footingnotes.h"
#include "job/footing/savedsurfaces.h"
#include "job/jobstate.h"
#include "job/notes/reprocessednote.h"
#include "job/raw/rawfields.h"
#include "job/raw/recordedunits.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "project/basischange.h"
#include "project/projectsession.h"
#include "text_gnss_base.h"
#include "text_job.h"
#include "text_project_records.h"
#include "units/unitcodes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

namespace {

constexpr double adjustedMetres = 0.01; // a point that was levelled, for instance, keeps what it got by that
constexpr double sameMetres = 0.0015; // records have four decimals, and heights of antennas three
constexpr double sameMarkMetres = 0.01; // receivers round what they tell

GeodeticPosition onEarth(const GnssPosition &position, const CSurveyUtility &units)
{
    return {PositionConverted, position.latitude, position.longitude,
        units.ConvertDistance(position.height, unit::Display, unit::Metre), {}};
}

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
    PntXYZ placeOf(const GnssPosition &position, const PntXYZ &shift = {0, 0, 0})
    {
        return placeOf(shifted(onEarth(position, m_units), shift));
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

/// It has stood there all the time.
BaseWord wordAt(const GeodeticPosition &mark, const BaseSites &bases, int number)
{
    const BaseSites::Said base = bases.now(number);
    return {.mark = mark,
        .antennaHeight = base.antennaHeight,
        .measuredHeight = base.measuredHeight,
        .point = base.pointNow,
        .isOnGrid = base.isOnGrid,
        .how = BaseNote::SameBase,
        .of = bases.reference(number)};
}

/// A transformation has put some bases on their known points, or only the coordinate system of then. They stand on them
/// by the next one, too. Not those that are settled: a mark has one place for all set-ups on it. The point of an
/// averaged base goes along with the others.
std::vector<BaseWord> wordsOnPoints(CQuillmarkDoc &project, const BaseSites &bases, std::vector<int> settled,
    const std::function<GeodeticPosition(const PntXYZ &place)> &toEarth, bool isFitted, MarksBeforeFit &marks)
{
    const double same = project.job().units.ConvertDistance(2 * sameMetres, unit::Metre, unit::Display);
    std::vector<BaseWord> words;
    for (const int number : bases.setups()) {
        const BaseSites::Said base = bases.now(number);
        const auto point = project.points().pointRecord(base.pointNow);
        const GeodeticPosition mark
            = point && !base.isAverage && base.placeByFit && point->IsNear(*base.placeByFit, same) ? toEarth(*point)
                                                                                                   : GeodeticPosition();
        const bool isBeforeFit = isFitted && IsIdentity(base.fit);
        // Without its fit, a site with coordinates of its own lies nowhere on the grid.
        const bool isLost
            = isFitted == IsIdentity(base.fit) && metresBetween(mark, base.mark) > BaseRecords::farthestOnGrid;
        if (mark.result == PositionFailed || metresBetween(mark, base.mark) < sameMetres || isLost
            || std::ranges::any_of(settled, [&](int other) { return bases.isSameMark(number, other); }))
            continue;
        if (isBeforeFit && !marks.points.contains(point->name))
            marks.points << point->name;
        if (isBeforeFit && !marks.areOfSite)
            continue;
        settled.push_back(number);
        words.push_back(wordAt(mark, bases, number));
    }
    return words;
}

/// Bases on points that a rover has measured, and the places of these by what is known of their own bases.
std::map<int, GeodeticPosition> onMeasuredPoints(const ReplayResult &replayed, const CSurveyUtility &units)
{
    std::map<int, GeodeticPosition> found;
    for (const int number : replayed.bases.setups()) {
        const BaseSites::Said base = replayed.bases.now(number);
        const auto point = replayed.positions.constFind(base.pointNow);
        if (point != replayed.positions.cend() && !point->base.isMark && !base.isAverage)
            found[number] = onEarth(*point, units);
    }
    return found;
}

/// All raw data files, with the bases counted on from one to the next. Most of their lines are shots, which tell
/// nothing of bases.
[[nodiscard]] std::optional<Failure> readBases(const CTDSRaw &raw, RawFiles &files, PositionConverter *positions,
    ReplayResult &replayed, std::optional<ShotsAlone> &alone)
{
    if (auto failure = files.read(raw))
        return failure;
    alone.emplace(files.lines, raw.progress());
    Progress::Part reading(raw.progress(), 0.2);
    RawReplay replay = raw.newReplay(ReplayMode::ReprocessPositions, positions);
    replay.setEndOfFileInUse(files.end());
    replay.beginPass();
    for (qsizetype line = 0; line < files.lines.size(); ++line) {
        reading.step(std::size_t(line), std::size_t(files.lines.size()));
        replay.read(alone->contains(line) ? QByteArray() : files.lines[line].toUtf8());
    }
    replayed = replay.finish();
    return std::nullopt;
}

/// Of the file in use, or of the whole project. The shots, nearly all of a large file, tell nothing of bases.
[[nodiscard]] std::optional<Failure> readSites(const CTDSRaw &raw, BaseSites &bases, LinesInUse *ofProject = nullptr)
{
    RawReplay replay = raw.newReplay(ReplayMode::RestoreState);
    replay.beginPass();
    const auto read = [&replay](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            replay.passOver(record);
        else
            replay.read(record.startsWith("SS,") ? QByteArrayView() : record);
    };
    auto failure = ofProject ? readProject(raw, read, ofProject) : raw.readRecords(read);
    bases = replay.finish().bases;
    return failure;
}

/// The step that a word on a base becomes.
class BaseStep {
public:
    explicit BaseStep(CQuillmarkDoc &project)
        : m_project(project),
          m_converter(project.recordedPositions()),
          m_toShown(project.job().units.ConvertDistance(1, unit::Metre, unit::Display)),
          m_fit(project.job().station.localization)
    {
    }

    [[nodiscard]] std::optional<Failure> read();
    /// Without its effect it is made sooner. That tells whether the total station's set-up has to end.
    [[nodiscard]] std::optional<Failure> make(BaseWord word, bool findsEffect = true);
    /// The project had this one until now. The words are about bases as they were read.
    [[nodiscard]] std::optional<Failure> followGeoid(const std::vector<BaseWord> &words, const QString &geoid);
    [[nodiscard]] std::optional<Failure> write();

    const BaseSites &bases() const { return m_before.bases; }
    BaseEffect effect;

private:
    int firstIn(std::size_t file) const { return m_files.firstBaseIn(file, m_before.bases); }
    BaseReference referenceIn(std::size_t file, int said) const;
    void say(const BaseWord &word);
    bool givesPoint(std::size_t file, const QString &point) const;
    BaseWord ofOther(int said, BaseWord word) const;
    std::optional<BaseWord> wordIn(std::size_t file, const BaseWord &word) const;
    bool leavesPoint(const BaseWord &word, int before) const;
    bool restsOnMoved(const QString &point) const;
    PntXYZ shiftOf(const BaseTie &base) const { return difference(m_now.shiftOf(base), m_before.bases.shiftOf(base)); }
    bool movesAny() const;
    bool fitsSite(int base) const;
    void giveAnew(const RawRecords &before, const RawRecords &now);
    void giveFormer(const structPntPairs &pair, const PntXYZ &move);
    void carryPairs();
    [[nodiscard]] std::optional<Failure> carryFit(const GeodeticPosition &about);
    void keepOthersOnPoints();
    void findEffect();
    void nameOthersOnMark(const BaseWord &word);

    CQuillmarkDoc &m_project;
    const std::unique_ptr<PositionConverter> m_converter;
    const double m_toShown; // from metres
    LocalTransformation m_fit;
    RawFiles m_files;
    std::size_t m_inUse = 0; // of them
    ReplayResult m_before;
    BaseSites m_now;
    Correction m_correction;
    std::optional<Corrected> m_corrected;
    std::optional<PntXYZ> m_shiftOfPairs; // of all that are used
    bool m_endsSetup = false;
};

BaseReference BaseStep::referenceIn(std::size_t file, int said) const
{
    BaseReference reference = m_before.bases.reference(said);
    reference.number -= firstIn(file);
    return reference;
}

/// Each file tells a replay of its own where its bases stand.
void BaseStep::say(const BaseWord &word)
{
    BaseSites::Said said{.mark = word.mark,
        .antennaHeight = word.antennaHeight,
        .measuredHeight = word.measuredHeight,
        .point = word.point,
        .fit = m_fit};
    said.placedFrom = m_before.baseBehind(said, word.isOnGrid, m_project.job());
    m_now.say(said, BaseNote{word.how, word.isAverage, word.of, word.isOnGrid});
    for (std::size_t file = 0; file < m_files.files.size() && !word.isInFit; ++file) {
        const auto there = wordIn(file, word);
        JobState job = m_project.job();
        if (there && file != m_inUse)
            job.units.SetDistanceUnits(m_files.lengthUnitIn(file, job.units.GetDistanceUnits()));
        RawRecords records(job, RawMemory());
        if (there && file == m_inUse && givesPoint(file, word.point))
            writeWithPoint(m_project, records, *there);
        else if (there)
            BaseRecords::write(records, *there);
        m_files.coming[file] += records.lines();
    }
}

/// A former one may not know it, and would give it from now on in place of its measurement.
bool BaseStep::givesPoint(std::size_t file, const QString &point) const
{
    RecordedPoints points;
    const QString name = inRecord(point).trimmed();
    return std::ranges::any_of(m_files.linesOf(file), [&](const QString &line) {
        const QByteArray record = line.toUtf8();
        const auto told = points.read(RawFields(record), record);
        return told && told->name == name;
    });
}

/// That set-up stood on this mark, too. Its height may have been corrected just now.
BaseWord BaseStep::ofOther(int said, BaseWord word) const
{
    const BaseSites::Said base = m_now.now(said);
    word.how = BaseNote::SameBase;
    word.of = m_before.bases.reference(said);
    word.antennaHeight = base.antennaHeight;
    word.measuredHeight = base.measuredHeight;
    return word;
}

/// A new set-up is one of the file in use. Others need a word only for what they know already: that set-up, or others
/// on its mark.
std::optional<BaseWord> BaseStep::wordIn(std::size_t file, const BaseWord &word) const
{
    const BaseSites &bases = m_before.bases;
    const bool isKnown = word.how != BaseNote::Anew && word.of.number >= 0 && word.of.number <= bases.last();
    BaseWord there = word;
    const auto lastIn = [&](bool (BaseSites::*isLike)(int, int) const) {
        int said = file + 1 < m_files.files.size() ? firstIn(file + 1) : bases.last() + 1;
        do {
            --said;
        } while (said >= firstIn(file) && !(bases.*isLike)(said, word.of.number));
        return said;
    };
    if (file == m_inUse && (!isKnown || word.how == BaseNote::SameMark)) {
        const int of = isKnown ? lastIn(&BaseSites::isSameMark) : -1;
        if (isKnown && of < firstIn(file)) // only other files know the mark
            there.how = BaseNote::Anew;
        there.of = isKnown ? referenceIn(file, of) : word.of;
        return there;
    }
    const int setup = isKnown && word.how != BaseNote::SameMark ? lastIn(&BaseSites::isSameSetup) : -1,
              onMark = isKnown && word.how != BaseNote::OtherMark ? lastIn(&BaseSites::isSameMark) : -1;
    if (setup < firstIn(file) && onMark < firstIn(file))
        return std::nullopt;
    there = setup < firstIn(file) ? ofOther(onMark, word) : word;
    there.of = referenceIn(file, setup < firstIn(file) ? onMark : setup);
    return there;
}

bool BaseStep::movesAny() const
{
    for (int said = 0; said <= m_before.bases.last(); ++said) {
        if (lengthOf(shiftOf({said})) >= sameMetres || lengthOf(shiftOf({said, true})) >= sameMetres)
            return true;
    }
    return false;
}

/// One of the pairs was measured from a base that fits this one.
bool BaseStep::fitsSite(int base) const
{
    if (IsIdentity(m_fit) || m_before.basesOfPairs.isEmpty())
        return true;
    return std::ranges::any_of(m_project.job().localizationPoints, [&](const structPntPairs &pair) {
        const auto of = m_before.basesOfPairs.constFind(pair.point.name);
        return pair.usage != PairNotUsed && of != m_before.basesOfPairs.cend() && m_now.fit(of->said, base);
    });
}

/// Wherever these records stand, one behind the other. Where a file has them otherwise, the new ones come last.
void BaseStep::giveAnew(const RawRecords &before, const RawRecords &now)
{
    const QStringList was = recordText(before.lines()).trimmed().split(u'\n'),
                      is = recordText(now.lines()).trimmed().split(u'\n');
    std::vector<qsizetype> found;
    bool isAny = false;
    for (qsizetype line = 0; line < m_files.lines.size(); ++line) {
        const QString &record = m_files.lines[line];
        if (!found.empty() && isRemark(record))
            continue;
        if (record != was[qsizetype(found.size())])
            found.clear();
        if (record == was[qsizetype(found.size())])
            found.push_back(line);
        if (qsizetype(found.size()) < was.size())
            continue;
        for (const QString &record : is)
            m_correction.given[found[std::size_t(&record - is.data())]] = record;
        found.clear();
        isAny = true;
    }
    if (!isAny)
        m_files.coming[m_inUse] += now.lines();
}

/// Under a former geoid it had another height. The fit of then is told again by it, and keeps what it has placed.
void BaseStep::giveFormer(const structPntPairs &pair, const PntXYZ &move)
{
    constexpr double same = 0.0005;
    const QString name = inRecord(pair.point.name).trimmed();
    for (qsizetype line = 0; line < m_files.lines.size(); ++line) {
        const QString &record = m_files.lines[line];
        if (!isRecord(record, "RP") || fieldOf(record, 1).trimmed() != name)
            continue;
        const PntXYZ former{
            numberIn(record, eastField), numberIn(record, northField), numberIn(record, elevationField)};
        if (!(std::hypot(former.x - pair.sourceEast, former.y - pair.sourceNorth) < same)
            || !(std::abs(former.z - pair.sourceElevation) >= same))
            continue;
        structPntPairs carried = pair;
        carried.sourceEast = former.x + move.x;
        carried.sourceNorth = former.y + move.y;
        carried.sourceElevation = former.z + move.z;
        RawRecords now = m_project.rawFile().records();
        now.WriteReferencePoint(carried);
        const QStringList records = recordText(now.lines()).trimmed().split(u'\n');
        m_correction.given[line] = records.last();
    }
}

/// They go where their bases go.
void BaseStep::carryPairs()
{
    Positions grid(m_project, {});
    for (const structPntPairs &pair : m_project.job().localizationPoints) {
        const auto base = m_before.basesOfPairs.constFind(pair.point.name);
        const PntXYZ shift = base == m_before.basesOfPairs.cend() ? PntXYZ{0, 0, 0} : shiftOf(*base);
        if (pair.usage != PairNotUsed) {
            m_shiftOfPairs = m_shiftOfPairs.value_or(shift);
            effect.needsNewFit |= !(lengthOf(difference(*m_shiftOfPairs, shift)) < sameMetres);
        }
        if (lengthOf(shift) < sameMetres)
            continue;
        const PntXYZ place = grid.placeOf(shifted(grid.positionOf(sourceOf(pair)), shift));
        structPntPairs carried = pair;
        carried.sourceEast = place.x;
        carried.sourceNorth = place.y;
        carried.sourceElevation = isDefined(pair.sourceElevation) ? place.z : undefined;
        RawRecords before = m_project.rawFile().records(), now = before;
        before.WriteReferencePoint(pair);
        now.WriteReferencePoint(carried);
        giveAnew(before, now);
        giveFormer(pair, difference(sourceOf(carried), sourceOf(pair)));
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
    RawRecords before = m_project.rawFile().records(), now = before;
    const QString &geoid = m_project.job().geoid;
    before.WriteTransform2D(m_fit);
    before.WriteVerticalAdjust(m_fit, geoid);
    if (auto failure = carry(m_fit, grid, about, *m_shiftOfPairs, m_toShown))
        return failure;
    now.WriteTransform2D(m_fit);
    now.WriteVerticalAdjust(m_fit, geoid);
    giveAnew(before, now);
    return std::nullopt;
}

/// Other bases were put on their points by the transformation as it was.
void BaseStep::keepOthersOnPoints()
{
    const BaseSites &bases = m_before.bases;
    std::vector<int> settled;
    for (const int number : bases.setups()) {
        if (lengthOf(shiftOf({number})) >= sameMetres)
            settled.push_back(number);
    }
    Positions now(m_project, m_fit);
    const auto toEarth = [&now](const PntXYZ &place) { return now.positionOf(place); };
    const bool isFitted = !IsIdentity(m_project.job().station.localization);
    MarksBeforeFit marks;
    for (const BaseWord &word : wordsOnPoints(m_project, bases, std::move(settled), toEarth, isFitted, marks))
        say(word);
}

std::optional<Failure> BaseStep::read()
{
    if (m_converter)
        m_converter->follow(m_project.job());
    if (auto failure = readBases(m_project.rawFile(), m_files, m_converter.get(), m_before, m_correction.alone))
        return failure;
    m_files.coming.resize(m_files.files.size());
    while (m_files.files[m_inUse].begin != m_files.begin)
        ++m_inUse;
    m_now = m_before.bases;
    return std::nullopt;
}

/// What was measured from bases that have followed another geoid moves by less than anybody sees. About the rest the
/// surveyor is asked elsewhere.
std::optional<Failure> BaseStep::followGeoid(const std::vector<BaseWord> &words, const QString &geoid)
{
    for (const BaseWord &word : words)
        say(word);
    carryPairs();
    if (auto failure = carryFit(words.back().mark))
        return failure;
    RawRecords records = m_project.rawFile().records();
    Positions former(m_project, m_project.job().station.localization, geoid), present(m_project, m_fit);
    const auto follow = [&](const QString &name, const GnssPosition &position, bool isPlaced) {
        const auto stored = m_project.points().pointRecord(name);
        const PntXYZ byBase = shiftOf(position.base);
        if (!stored || lengthOf(byBase) < sameMetres)
            return;
        ReprocessedPoint point{*stored, position.isLevelled, isPlaced};
        const PntXYZ was = former.placeOf(position), move = difference(present.placeOf(position, byBase), was);
        const double metres = lengthOf(move) / m_toShown;
        const PntXYZ off = difference(point, was);
        if (!(metres >= recordedPrecision && metres <= adjustedMetres)
            || (isPlaced ? std::abs(off.z) : lengthOf(off)) > adjustedMetres * m_toShown)
            return;
        point.x += isPlaced ? 0 : move.x;
        point.y += isPlaced ? 0 : move.y;
        point.z += point.isLevelled ? 0 : move.z;
        point.write(records);
    };
    for (const auto &[name, position] : m_before.positions.asKeyValueRange())
        follow(name, position, false);
    for (const auto &[name, position] : m_before.positionsInHeight.asKeyValueRange())
        follow(name, position, true);
    records.WriteComment(QString::fromLatin1(reprocessedNote.sliced(2)));
    m_files.coming[m_inUse] += records.lines();
    m_corrected = correct(m_project.rawFile(), m_files.lines, m_correction, m_converter.get());
    return std::nullopt;
}

std::optional<Failure> BaseStep::make(BaseWord word, bool findsEffect)
{
    if (auto failure = read())
        return failure;
    if (word.how != BaseNote::Anew) {
        word.of.number += firstIn(m_inUse);
        auto of = m_before.bases.known(word.of);
        if (!of) { // another raw data file was in use when it was set up, and this one knows at most its mark
            of = m_before.bases.known({word.of.number, word.of.latitude, word.of.longitude});
            word.how = of ? BaseNote::SameMark : BaseNote::Anew;
        }
        word.of = of.value_or(BaseReference());
    }
    say(word);
    // Rovers know the one that runs by its place, and that may be a later one.
    const std::vector<int> setups = m_before.bases.setups();
    const auto isOnMark = [&](int said) { return m_before.bases.isSameMark(said, word.of.number); };
    const auto last = std::find_if(setups.rbegin(), setups.rend(), isOnMark);
    if (word.how == BaseNote::SameBase && last != setups.rend() && !m_before.bases.isSameSetup(*last, word.of.number))
        say(ofOther(*last, word));
    if (!word.isInFit)
        carryPairs();
    if (auto failure = carryFit(word.mark))
        return failure;
    if (effect.carriesFit)
        keepOthersOnPoints();
    effect.fitsSite = fitsSite(m_now.last());
    const BaseTie ofMark = m_before.positions.value(word.point).base;
    effect.wasMeasuredFromIt
        = (!ofMark.isMark && lengthOf(shiftOf(ofMark)) >= sameMetres) || (movesAny() && restsOnMoved(word.point));
    const bool movesPoints = movesAny() && !effect.needsNewFit;
    if (!movesPoints && m_correction.given.empty())
        return std::nullopt;
    if (movesPoints)
        m_correction.bases = {m_before.bases, m_now, word.isInFit ? std::optional(m_fit) : std::nullopt};
    m_corrected = correct(m_project.rawFile(), m_files.lines, m_correction, m_converter.get());
    if (!findsEffect)
        return std::nullopt;
    findEffect();
    if (word.how == BaseNote::OtherMark)
        nameOthersOnMark(word);
    if (const auto before = m_before.bases.lastOf(word.of); effect.movedPoints > 0 && !word.isInFit && before
        && leavesPoint(word, *before) && !effect.left.contains(word.point))
        effect.left << word.point;
    return std::nullopt;
}

/// A total station that stands on such points has measured it.
bool BaseStep::restsOnMoved(const QString &point) const
{
    FootingNotes notes;
    if (point.isEmpty() || readFooting(m_project.rawFile(), notes))
        return false;
    std::vector<Footing::Value> moved;
    for (const auto &[name, position] : m_before.positions.asKeyValueRange()) {
        const Footing::Value measured = name == point ? 0 : notes.named().find(name);
        if (measured != 0 && lengthOf(shiftOf(position.base)) >= sameMetres)
            moved.push_back(measured);
    }
    const Footing::Value mark = notes.named().find(point);
    return mark != 0 && notes.footing().fatesAfter(moved).reach(mark);
}

/// The wrong point may have been given day after day.
void BaseStep::nameOthersOnMark(const BaseWord &word)
{
    const BaseSites &bases = m_before.bases;
    const auto others = std::ranges::count_if(bases.setups(),
        [&](int said) { return bases.isSameMark(said, word.of.number) && !bases.isSameSetup(said, word.of.number); });
    if (others > 0)
        effect.remarks << CLoadStr(text::BaseOthersOnMark).arg(others).arg(word.point);
}

void BaseStep::findEffect()
{
    const Consequences found = findConsequences(m_project.rawFile(), m_corrected->change(), m_converter.get());
    effect.movedPoints = int(found.movedPoints);
    effect.largestMove = m_corrected->largestMove() / m_toShown;
    effect.left = m_corrected->heldMeasured() + found.held + found.behind;
    effect.left.removeDuplicates();
    effect.left.removeIf([this](const QString &name) {
        return !m_project.points().PointExists(m_project.points().nameInRecords(name));
    });
    effect.savedSurfaces = found.savedSurfaces;
    effect.remarks = remarksOn(m_corrected->traverses(), m_project.job().units) + found.inForce();
    m_endsSetup = found.standsOnThese;
}

/// Its known point lay there until now, and would be as wrong for whoever sets up on it next.
bool BaseStep::leavesPoint(const BaseWord &word, int before) const
{
    const auto point = m_project.points().pointRecord(word.point);
    if (!point || m_before.positions.contains(word.point))
        return false;
    const auto liesOn = [&](const GeodeticPosition &mark, const LocalTransformation &fit) {
        return lengthOf(difference(*point, Positions(m_project, fit).placeOf(mark))) < adjustedMetres * m_toShown;
    };
    return liesOn(m_before.bases.now(before).mark, m_project.job().station.localization) && !liesOn(word.mark, m_fit);
}

std::optional<Failure> BaseStep::write()
{
    if (m_corrected)
        return m_project.correct(m_files, *m_corrected, m_endsSetup);
    RawRecords records = m_project.rawFile().records();
    records.putLine(m_files.coming[m_inUse].trimmed());
    auto failure = m_project.rawFile().Append(records);
    return failure ? failure : m_project.changeBasis({}); // whoever works with the base is to hear of it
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
        parts << CLoadStr(text::BaseLeavesPoints).arg(shortList(left, mostToDo));
    parts += remarks;
    if (!savedSurfaces.isEmpty())
        parts << remarkOnSavedSurfaces(savedSurfaces);
    return parts.join(QStringLiteral("\n\n"));
}

static BaseRecords::Base baseOf(const BaseSites &bases, int number)
{
    const BaseSites::Said base = bases.now(number);
    return {base.mark, base.antennaHeight, base.measuredHeight, base.point, base.isAverage, base.isOnGrid,
        base.isOwnAverage, bases.reference(number), base.fit, bases.siteOf(number), base.pointNow};
}

/// Whoever gives a word counts from the first base of the file in use.
static int firstInUse(const BaseSites &bases, const LinesInUse &inUse)
{
    int first = 0;
    while (first <= bases.last() && bases[first].line < inUse.first)
        ++first;
    return first;
}

std::optional<Failure> BaseRecords::bases(std::vector<Base> &found) const
{
    BaseSites bases;
    auto failure = readSites(m_project.rawFile(), bases);
    for (const int number : bases.setups())
        found.push_back(baseOf(bases, number));
    return failure;
}

std::optional<Failure> BaseRecords::basesOfProject(std::vector<Base> &found) const
{
    BaseSites bases;
    LinesInUse inUse;
    auto failure = readSites(m_project.rawFile(), bases, &inUse);
    for (const int number : bases.setups()) {
        found.push_back(baseOf(bases, number));
        found.back().reference.number -= firstInUse(bases, inUse);
    }
    return failure;
}

std::optional<Failure> BaseRecords::basesOn(const QStringList &points, std::vector<Base> &found) const
{
    auto failure = basesOfProject(found);
    std::erase_if(found, [&points](const Base &base) { return !points.contains(base.pointNow); });
    return failure;
}

/// The antenna is where it was, so it is the mark under an average that lies elsewhere.
BaseWord BaseRecords::withHeight(const Base &base, double measuredHeight, double antennaHeight)
{
    BaseWord word{.mark = base.mark,
        .antennaHeight = antennaHeight,
        .measuredHeight = measuredHeight,
        .point = base.pointNow,
        .isAverage = base.isAverage,
        .isOnGrid = base.isOnGrid,
        .how = BaseNote::SameBase,
        .of = base.reference};
    if (base.isOwnAverage)
        word.mark.height += base.antennaHeight - antennaHeight;
    return word;
}

std::optional<GeodeticPosition> BaseRecords::markAfter(const Base &base, const PntXYZ &before, const PntXYZ &now) const
{
    Positions present(m_project, m_project.job().station.localization);
    if (base.isAverage && metresBetween(present.positionOf(now), base.mark) <= sameMetres)
        return base.mark; // its point went along with a new fit
    for (const LocalTransformation &fit : {m_project.job().station.localization, base.fit, LocalTransformation()}) {
        Positions positions(m_project, fit);
        if (metresBetween(positions.positionOf(before), base.mark) <= sameMarkMetres)
            return positions.positionOf(now);
    }
    return std::nullopt;
}

bool BaseRecords::mayHaveStoodOn(const QStringList &points) const
{
    bool isUnnamed = false;
    QStringList stoodOn;
    const auto search = [&](qint64, QByteArrayView record, bool) {
        const auto renamed
            = !stoodOn.isEmpty() && record.startsWith("--QM:Rename,") ? ReplayNote::read(record) : std::nullopt;
        if (renamed && stoodOn.contains(m_project.points().nameInRecords(renamed->name)))
            stoodOn << renamed->text;
        QString name;
        if (!record.startsWith("BP,"))
            return;
        const bool isNamed = RawFields(record).text(1, "PN", name) && !name.trimmed().isEmpty() && name != u"0";
        isUnnamed |= !isNamed;
        if (isNamed && !stoodOn.contains(m_project.points().nameInRecords(name.trimmed())))
            stoodOn << m_project.points().nameInRecords(name.trimmed());
    };
    return readProject(m_project.rawFile(), search).has_value() || isUnnamed
        || std::ranges::any_of(stoodOn, [&points](const QString &name) { return points.contains(name); });
}

std::optional<Failure> BaseRecords::find(const BaseReference &said, std::optional<Base> &found) const
{
    BaseSites bases;
    auto failure = readSites(m_project.rawFile(), bases);
    if (const auto number = bases.lastOf(said))
        found = baseOf(bases, *number);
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
        if (there.pointNow != word.point)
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
    BaseWord corrected = withHeight(now, now.measuredHeight, now.antennaHeight);
    // What the surveyor left as it was may have been corrected since.
    const auto take = [&fields](int field, const char(&key)[3], double before, double toMetres, double &value) {
        double typed = undefined;
        if (fields.number(field, key, typed) && std::abs(typed * toMetres - before) > 1e-10)
            value = typed * toMetres;
    };
    QString point;
    if (!isHeight && fields.text(1, "PN", point) && m_project.points().nameInRecords(point.trimmed()) != said.point
        && m_project.points().nameInRecords(point.trimmed()) != now.pointNow && !point.trimmed().isEmpty()
        && point.trimmed() != u"0") {
        corrected.point = m_project.points().nameInRecords(point.trimmed());
        auto failure = moveToPoint(corrected, bases);
        word = corrected;
        return failure;
    }
    const double toMetres = m_project.job().units.ConvertDistance(1, unit::Display, unit::Metre);
    if (isHeight) {
        take(2, "MA", said.measuredHeight, toMetres, corrected.measuredHeight);
        take(4, "RA", said.antennaHeight, toMetres, corrected.antennaHeight);
        corrected = withHeight(now, corrected.measuredHeight, corrected.antennaHeight);
    } else {
        take(2, "LA", said.mark.latitude, 1, corrected.mark.latitude);
        take(3, "LN", said.mark.longitude, 1, corrected.mark.longitude);
        take(4, "HT", said.mark.height, toMetres, corrected.mark.height);
        corrected.isAverage = now.isAverage && metresBetween(corrected.mark, now.mark) < sameMetres;
    }
    word = corrected;
    return std::nullopt;
}

std::optional<Failure> BaseRecords::readPairs(ReplayResult &replayed) const
{
    const auto converter = m_project.recordedPositions();
    RawFiles files;
    std::optional<ShotsAlone> alone;
    return readBases(m_project.rawFile(), files, converter.get(), replayed, alone);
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
    writeBase(records, {word.how, word.isAverage, word.of, word.isOnGrid},
        {.mark = word.mark,
            .antennaHeight = word.antennaHeight,
            .measuredHeight = word.measuredHeight,
            .point = word.point},
        word.antenna);
}

std::optional<Failure> BaseRecords::preview(const BaseWord &word, BaseEffect &effect) const
{
    BaseStep step(m_project);
    if (auto failure = step.make(word))
        return failure;
    effect = step.effect;
    return std::nullopt;
}

std::optional<Failure> BaseRecords::record(const BaseWord &word)
{
    BaseStep step(m_project);
    auto failure = step.make(word, m_project.job().orientation.GetOccupiedPoint().has_value());
    return failure ? failure : step.write();
}

std::optional<Failure> BaseRecords::followGeoid(const QString &before)
{
    BaseStep step(m_project);
    if (auto failure = step.read())
        return failure;
    const LocalTransformation &fit = m_project.job().station.localization;
    Positions former(m_project, fit, before), present(m_project, fit);
    std::vector<BaseWord> words;
    for (const int number : step.bases().setups()) {
        const BaseSites::Said base = step.bases().now(number);
        const auto place = base.isOnGrid ? former.find(base.mark) : std::nullopt;
        const GeodeticPosition mark = place ? present.positionOf(*place) : GeodeticPosition();
        if (mark.result == PositionFailed)
            continue;
        words.push_back({.mark = mark,
            .antennaHeight = base.antennaHeight,
            .measuredHeight = base.measuredHeight,
            .point = base.pointNow,
            .isOnGrid = true,
            .how = BaseNote::SameBase,
            .of = step.bases().reference(number)});
    }
    if (words.empty())
        return std::nullopt;
    auto failure = step.followGeoid(words, before);
    return failure ? failure : step.write();
}

std::optional<Failure> BaseRecords::reprocess(
    PositionConverter &present, MarksBeforeFit &marks, ReplayResult &reprocessed, RawRecords &words) const
{
    const CTDSRaw &raw = m_project.rawFile();
    ReplayResult before;
    if (auto failure = reprocessFiles(raw, before, &present))
        return failure;
    const BaseSites &bases = before.bases;
    std::vector<int> settled; // bases; a mark has one place for all set-ups on it
    for (const structPntPairs &pair : m_project.job().localizationPoints) {
        if (pair.usage != PairNotUsed)
            settled.push_back(before.basesOfPairs.value(pair.point.name).said);
    }
    std::vector<int> onMeasured;
    for (const auto &[number, place] : onMeasuredPoints(before, m_project.job().units)) {
        if (metresBetween(place, bases.now(number).mark) < sameMarkMetres)
            onMeasured.push_back(number);
    }
    settled.insert(settled.end(), onMeasured.begin(), onMeasured.end());
    const auto toEarth = [&present](const PntXYZ &place) { return present.toWgs84(place); };
    for (const BaseWord &word : wordsOnPoints(m_project, bases, std::move(settled), toEarth, present.isFitted(), marks))
        writeWithPoint(m_project, words, word);
    if (words.isEmpty()) {
        reprocessed = std::move(before);
        return std::nullopt;
    }
    auto failure = reprocessFiles(raw, reprocessed, &present, &words);
    // Where a base follows its point, so does what its rover has measured, and maybe the next base stands on that.
    for (const int number : onMeasured) {
        const GeodeticPosition place = onMeasuredPoints(reprocessed, m_project.job().units)[number];
        if (failure || metresBetween(place, reprocessed.bases.now(number).mark) < sameMetres)
            continue;
        writeWithPoint(m_project, words, wordAt(place, bases, number));
        reprocessed = ReplayResult();
        failure = reprocessFiles(raw, reprocessed, &present, &words);
    }
    return failure;
}
