#include "survey/control/heightcorrection.h"

#include "coordsys/localtransformation.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "corrections/told.h"
#include "foundation/text.h"
#include "job/notes/basenote.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/recordedpoints.h"
#include "text_job.h"

#include <QSet>

#include <algorithm>
#include <set>

namespace {

using Of = MeasuredHeight::Of;

constexpr int measuredField = 2, trueField = 4; // of AH
constexpr QLatin1String roverAntenna("AH,DC2");

bool isPosition(const QString &line) { return isRecord(line, {"EP", "BP"}); }
bool isMeasured(const QString &line) { return isRecord(line, {"GS", "GK"}); }
/// They stand between a position and its point.
bool isBetween(const QString &line) { return isRecord(line, {"BL", "CV", "GO"}); }
bool isCheck(const QString &line) { return line.startsWith(u"--Checked,"); }
bool isShot(const QString &line) { return isRecord(line, {"SS", "TR", "SK", "EP", "SP"}); }

/// Above a shot: it was sighted where no pole stands, as an eave or the top of a mast.
bool isAboveSightAlone(const QString &line)
{
    return line.startsWith(u"--VS,") || (isRecord(line, "OF") && line.endsWith(u"--Vert Angle Offset"));
}

/// The same readings to the same point. A sight to a benchmark has neither its name nor the circle.
bool isSameSight(const QString &one, const QString &other)
{
    constexpr int last = 5; // of a shot; that of a free station does not name it
    const auto lastOf = [](const QString &sight) { return isRecord(sight, {"RS", "RE"}) ? last - 1 : last; };
    const int fields = isRecord(one, "RE") || isRecord(other, "RE") ? 2 : 4;
    for (int field = 0; field < fields; ++field) {
        if (fieldOf(one, lastOf(one) - field) != fieldOf(other, lastOf(other) - field))
            return false;
    }
    return true;
}

/// Of the point or the pair that it gives, or of the known point that was checked by it.
qsizetype recordOfPosition(const QStringList &lines, qsizetype position)
{
    const auto isBefore = [](const QString &line) { return isBetween(line) || (isRemark(line) && !isCheck(line)); };
    do {
        ++position;
    } while (position < lines.size() && isBefore(lines[position]));
    return position;
}

QLatin1String codeOfHeights(Of of) { return of == MeasuredHeight::Antenna ? roverAntenna : QLatin1String("LS,"); }
bool isHeights(const QString &line, Of of) { return line.startsWith(codeOfHeights(of)); }

int fieldOfHeight(Of of)
{
    return of == MeasuredHeight::Instrument ? instrumentField
        : of == MeasuredHeight::Antenna     ? measuredField
                                            : targetField;
}

QString withNumber(const QString &record, int field, double value)
{
    QStringList fields = record.split(u',');
    const QString number = QString::number(value, 'f', 4);
    const bool isShort = number.endsWith(u'0') && fields[field].size() - fields[field].indexOf(u'.') <= 4;
    fields[field] = fields[field].left(2) + (isShort ? number.chopped(1) : number);
    return fields.join(u',');
}

/// The antenna's true height follows the measured one.
QString withHeight(const QString &record, const HeightCorrection &correction)
{
    const int field = fieldOfHeight(correction.of);
    if (record.count(u',') < field)
        return record;
    const QString right = withNumber(record, field, correction.height);
    return correction.of == MeasuredHeight::Antenna && record.count(u',') >= trueField ? withNumber(right, trueField,
               fieldOf(record, trueField).toDouble() + correction.height - fieldOf(record, field).toDouble())
                                                                                       : right;
}

/// What the pairs of the local transformation were given, by easting: one may be taken long after its point was
/// measured. Their heights do not count, as another geoid may have been chosen in between.
class PlacesOfPairs {
public:
    explicit PlacesOfPairs(const QStringList &lines)
    {
        for (const QString &line : lines) {
            const PntXYZ place = isRecord(line, "RP") ? recordedPlace(line) : PntXYZ();
            if (crds_xyDefined(place))
                m_places.emplace(place.x, place.y);
        }
    }
    /// The record was written under this transformation, and pairs have the place before it.
    bool has(const LocalTransformation &fit, const QString &measured) const
    {
        constexpr double same = 0.001;
        const auto place = m_places.empty() ? std::nullopt : TransformPointBack(fit, recordedPlace(measured));
        return place
            && std::any_of(m_places.lower_bound(place->x - same), m_places.upper_bound(place->x + same),
                [&](const auto &pair) { return std::abs(pair.second - place->y) < same; });
    }

private:
    std::multimap<double, double> m_places;
};

/// The records of heights one after the other, each in force until the next one.
class HeightsInForce {
public:
    using Uses = std::function<bool(qsizetype line)>;
    HeightsInForce(const QStringList &lines, const HeightCorrection &correction, const Uses &uses)
        : m_lines(lines),
          m_correction(correction),
          m_uses(uses)
    {
    }
    Correction correct();

private:
    void begin(qsizetype line);
    void use(qsizetype line);

    const QStringList &m_lines;
    const HeightCorrection &m_correction;
    const Uses m_uses;
    Correction m_change;
    QString m_before; // as it was in force there
    QString m_now; // as it is with the changes so far
};

Correction HeightsInForce::correct()
{
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        if (isHeights(m_lines[line], m_correction.of))
            begin(line);
        else if (m_uses(line))
            use(line);
    }
    if (m_now != m_before) // the pole that stands now has the height that was set last
        m_change.inserted.emplace_back(m_lines.size(), m_before);
    return std::move(m_change);
}

/// A record that was only used wrongly is corrected itself. The others stay, though they seem to tell it again.
void HeightsInForce::begin(qsizetype line)
{
    m_before = m_now = m_lines[line];
    bool isWrong = false, isRight = false;
    for (qsizetype next = line + 1; next < m_lines.size() && !isHeights(m_lines[next], m_correction.of); ++next) {
        if (m_uses(next))
            (m_correction.includes(next) ? isWrong : isRight) = true;
    }
    if (isWrong && isRight)
        m_change.settled.insert(line);
    else if (isWrong)
        m_now = withHeight(m_before, m_correction);
    m_change.given.emplace(line, m_now);
}

void HeightsInForce::use(qsizetype line)
{
    const QString wanted = m_correction.includes(line) ? withHeight(m_before, m_correction) : m_before;
    if (m_before.isEmpty() || wanted == m_now)
        return;
    m_change.inserted.emplace_back(aboveNotes(m_lines, line), wanted);
    m_now = wanted;
}

/// A correction has put the record there.
bool isInserted(const QStringList &lines, qsizetype line)
{
    return line > 0 && recordWords::isAboveInserted(lines[line - 1].toUtf8());
}

/// Before it was corrected the first time: only by chance it may be like another one since. Undefined for one that a
/// correction has put there.
double firstTarget(const QStringList &lines, qsizetype line)
{
    QString record = lines[line];
    while (line > 0 && recordWords::beginsComment(lines[line - 1].toUtf8(), recordWords::editedWas))
        record = lines[--line].sliced(2 + recordWords::editedWas.size());
    return isInserted(lines, line) ? undefined : numberIn(record, targetField);
}

} // namespace

bool HeightCorrection::includes(qsizetype line) const { return std::ranges::binary_search(lines, line); }

void HeightCorrection::add(const std::vector<qsizetype> &more)
{
    lines.insert(lines.end(), more.begin(), more.end());
    std::ranges::sort(lines);
}

// ---- Who gave them

RecordedHeights::RecordedHeights(const QStringList &lines)
    : m_lines(lines),
      m_renamed(lines),
      m_made(std::size_t(lines.size()))
{
    JobSoFar job;
    const RecordsAhead ahead(lines);
    const PlacesOfPairs pairs(lines);
    Made now; // by the records so far
    QHash<QString, qint32> givers; // of each height the last one
    const auto giverOf = [&givers](const QString &height, qsizetype line, bool isToldAgain) {
        qint32 &giver = givers[height];
        return isToldAgain ? giver : giver = qint32(line);
    };
    qsizetype position = -1, setup = -1, backsight = -1;
    QHash<QString, qsizetype> positions; // by the names of their points
    bool isSameBacksight = false; // as in the set-up before
    bool isByAzimuth = false; // the set-up: no height rests on its prism
    qsizetype sight = -1; // the last one, or shot
    bool isOfBase = false; // the next position: a new file tells that of its mark like a rover's
    double prism = undefined;
    bool isWithoutPole = false; // the next shot
    QString antenna; // that was set last; behind a corrected point it comes back
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if (job.isMeanLeg()) { // its heights are those of the station before
            job.read(record);
            continue;
        }
        const Heights &heights = job.heights();
        if (record.startsWith(u"--Heard,")) {
            isOfBase = readHeardBase(record.toUtf8()).value_or(BaseTie()).isMark;
        } else if (isRecord(record, "LS")) {
            const auto told = toldIn(job, job, record, record, ahead.heightsFor(line));
            const bool isSameInstrument = !told.empty()
                && std::abs(numberIn(record, instrumentField) - told.front().before) < told.front().rounding;
            now.instrument = isSameInstrument ? now.instrument : qint32(line);
            const QString target = fieldOf(record, targetField);
            const double otherwise
                = std::abs(firstTarget(lines, line) - firstTarget(lines, givers.value(target, qint32(line))));
            const bool isSameTarget = told.size() > 1 && !(otherwise > 0);
            now.target = giverOf(target, line, isSameTarget);
        } else if (job.sharesHeights(record)) {
            now.instrument = qint32(line);
        } else if (record.startsWith(roverAntenna)) {
            const bool isOfCorrection = isInserted(lines, line), isBack = isOfCorrection && record == antenna;
            antenna = isOfCorrection ? antenna : record;
            const bool isAgain
                = !job.awaitsAntennaOfDay() && (isBack || record == heights.antenna || record == heights.usedAntenna);
            now.antenna = giverOf(record, line, isAgain);
        } else if (isRecord(record, "BK")) {
            isSameBacksight = job.setup().mid(1, 2) == record.split(u',').mid(1, 2);
            isByAzimuth = fieldOf(record, 2).trimmed() == u"0" && !job.isNoted(ReplayNote::BacksightZero, {});
            setup = line;
        } else if (isRecord(record, "BR") && numberIn(record, 5) > 0 && setup >= 0) {
            now.backsight = isByAzimuth                      ? -1
                : isSameBacksight && prism == heights.target ? now.backsight
                                                             : qint32(setup);
            prism = heights.target;
            m_made[line].backsight = m_made[setup].backsight = now.backsight;
            if (!job.isBacksightAgain(record))
                backsight = setup;
            else if (backsight >= 0)
                m_toldAgain.insert({{setup, backsight}, {line, backsight}});
        } else if (isMeasured(record) && position >= 0) { // a step taken back tells the height that it had
            const QString name = fieldOf(record, 1).trimmed();
            if (pairs.has(job.state().station.localization, record))
                m_ofPairs.insert(position);
            const auto measured = positions.constFind(name);
            const bool isOfFormerFile = job.isFirstInFile(name) && measured != positions.cend();
            if (isOfFormerFile || job.isNoted(ReplayNote::Keep, name) || job.isNoted(ReplayNote::TakeBack, name))
                m_made[position].antenna = -1;
            else
                positions.insert(name, position);
            if (isOfFormerFile)
                m_toldAgain.emplace(position, *measured);
            position = -1;
        } else if (isRecord(record, "AP") && pairs.has(job.state().station.localization, record)) {
            const auto measured = positions.constFind(fieldOf(record, 1).trimmed());
            if (measured != positions.cend()) // it got another coordinate system before it gave the pair
                m_ofPairs.insert(*measured);
        } else if (const auto note = renameIn(record); note && positions.contains(note->name)) {
            positions.insert(inRecord(note->text).trimmed(), positions.take(note->name));
        } else if (isRecord(record, "DP")) { // whoever gets its name in a later file was measured there
            positions.remove(fieldOf(record, 1).trimmed());
        }
        job.read(record);
        isWithoutPole = isWithoutPole || isAboveSightAlone(record);
        Made &made = m_made[line];
        const bool isSetup = isRecord(record, {"BK", "BR"});
        if (isSetup || isRecord(record, {"SS", "TR", "SK", "RE", "RS"})
            || (isRecord(record, "SP") && job.isFoundBySight())) {
            made.instrument = now.instrument;
            made.target = (isSetup && isByAzimuth) || std::exchange(isWithoutPole, false) ? -1 : now.target;
            if (!isRecord(record, "BK"))
                joinSights(std::exchange(sight, line), setup, line);
        } else if (isRecord(record, "EP") && isCheck(lines.value(recordOfPosition(lines, line)))) {
            position = -1; // it gives no point, and goes along with the heights that stand above
        } else if (isRecord(record, "EP") && !std::exchange(isOfBase, false)) {
            made.antenna = now.antenna;
            position = line;
        }
    }
}

/// Once the backsight of an azimuth is stored, its shot is told again by a set-up with that point. A station in a frame
/// of its own has its elevation from the same sight, too.
void RecordedHeights::joinSights(qsizetype sight, qsizetype setup, qsizetype again)
{
    const auto isBoth = [&](const char *first, const char *second) {
        return isRecord(m_lines[sight], first) && isRecord(m_lines[again], second);
    };
    if (sight < 0 || !(isBoth("SS", "BR") || isBoth("BR", "RE")) || m_made[sight].target < 0
        || m_made[sight].target != m_made[again].target || !isSameSight(m_lines[sight], m_lines[again]))
        return;
    qint32 &first = m_made[sight].sight;
    first = first < 0 ? qint32(sight) : first;
    m_made[again].sight = first;
    m_sights[first].insert({sight, setup, again});
}

std::set<qsizetype> RecordedHeights::tellingSight(qsizetype line) const
{
    const auto sight = m_sights.find(m_made[line].sight);
    return sight == m_sights.end() ? std::set{line} : sight->second;
}

bool RecordedHeights::uses(qsizetype line, Of of) const
{
    return (of == MeasuredHeight::Antenna ? m_made[line].antenna : m_made[line].target) >= 0;
}

std::vector<qsizetype> RecordedHeights::with(qint32 Made::*which, qint32 giver) const
{
    std::vector<qsizetype> lines;
    for (std::size_t line = 0; line < m_made.size() && giver >= 0; ++line) {
        if (m_made[line].*which == giver)
            lines.push_back(qsizetype(line));
    }
    return lines;
}

static qsizetype setupAbove(const QStringList &lines, qsizetype line)
{
    while (line >= 0 && !isRecord(lines[line], "BK"))
        --line;
    return line;
}

double RecordedHeights::heightAt(qsizetype line, Of of) const
{
    return numberIn(recordAbove(m_lines, line, codeOfHeights(of)), fieldOfHeight(of));
}

std::vector<qsizetype> RecordedHeights::sharing(qsizetype line, Of of) const
{
    const auto which = of == MeasuredHeight::Antenna ? &Made::antenna : &Made::target;
    const qint32 giver = m_made[line].*which;
    const auto isSetBetween = [&](qsizetype other) {
        const qint32 another = m_made[other].*which;
        return of == MeasuredHeight::Target && isShot(m_lines[other]) && another >= 0 && another != giver
            && !isInserted(m_lines, another);
    };
    std::vector<qsizetype> lines;
    for (qsizetype other = line; giver >= 0 && other < m_lines.size() && !isSetBetween(other); ++other) {
        const auto first = m_toldAgain.find(other);
        if (m_made[other].*which == giver && (first == m_toldAgain.end() || first->second >= line))
            lines.push_back(other);
    }
    return lines;
}

std::vector<qsizetype> RecordedHeights::sharing(const HeightCorrection &height) const
{
    std::set<qsizetype> shared;
    for (const qsizetype line : height.lines) {
        if (shared.contains(line))
            continue;
        const std::vector<qsizetype> with = sharing(line, height.of);
        shared.insert(with.begin(), with.end());
    }
    return {shared.begin(), shared.end()};
}

std::vector<qsizetype> RecordedHeights::sharingAgain(const HeightCorrection &height) const
{
    if (height.of != MeasuredHeight::Target)
        return {};
    std::set<qint32> givers;
    for (const qsizetype line : height.lines)
        givers.insert(m_made[line].target);
    std::vector<qsizetype> lines;
    const qsizetype start = height.lines.front();
    for (qsizetype line = start; line < m_lines.size(); ++line) {
        const auto first = m_toldAgain.find(line);
        if (givers.contains(m_made[line].target) && !height.includes(line)
            && (first == m_toldAgain.end() || first->second >= start))
            lines.push_back(line);
    }
    return lines;
}

std::vector<qsizetype> RecordedHeights::pointsBefore(const HeightCorrection &height) const
{
    if (height.of != MeasuredHeight::Target)
        return {};
    std::vector<qsizetype> lines = othersWithHeight(height);
    std::erase_if(lines, [&](qsizetype line) { return line > height.lines.front() || isOnControl(line); });
    return lines;
}

std::vector<qsizetype> RecordedHeights::backsightsWith(const HeightCorrection &height) const
{
    if (height.of != MeasuredHeight::Target || !othersWithHeight(height).empty())
        return {};
    std::set<qint32> givers;
    for (const qsizetype line : height.lines)
        givers.insert(m_made[line].target);
    std::vector<qsizetype> lines;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        const Made &made = m_made[line];
        if (made.backsight >= 0 && made.target >= 0 && givers.contains(made.target) && !height.includes(line))
            lines.push_back(line);
    }
    return lines;
}

HeightCorrection RecordedHeights::at(qsizetype line, Of of) const
{
    HeightCorrection height = inForceAt(line, of);
    height.seen = line;
    return height;
}

HeightCorrection RecordedHeights::inForceAt(qsizetype line, Of of) const
{
    if (of == MeasuredHeight::Target || of == MeasuredHeight::Antenna) {
        if (!uses(line, of))
            return {of, undefined};
        const std::set<qsizetype> lines = tellingSight(line);
        return {of, heightAt(line, of), {lines.begin(), lines.end()}};
    }
    if (m_made[line].instrument < 0)
        line = setupAbove(m_lines, line);
    if (line < 0)
        return {of, undefined};
    return of == MeasuredHeight::Backsight
        ? ofBacksight(setupAbove(m_lines, line))
        : HeightCorrection{of, heightAt(line, of), with(&Made::instrument, m_made[line].instrument)};
}

/// With the repetitions of that set-up.
HeightCorrection RecordedHeights::ofBacksight(qsizetype setup) const
{
    HeightCorrection backsight{MeasuredHeight::Backsight, undefined};
    if (setup < 0 || m_made[setup].backsight < 0)
        return backsight;
    backsight.lines = with(&Made::backsight, m_made[setup].backsight);
    const qsizetype sight
        = *std::ranges::find_if(backsight.lines, [this](qsizetype line) { return isRecord(m_lines[line], "BR"); });
    backsight.height = heightAt(sight, backsight.of);
    std::set<qsizetype> lines(backsight.lines.begin(), backsight.lines.end());
    for (const qsizetype line : backsight.lines)
        lines.merge(tellingSight(line));
    for (const qsizetype ofStation : sightsOfStation(backsight.lines.front())) {
        if (isSameSight(m_lines[ofStation], m_lines[sight]) && heightAt(ofStation, backsight.of) == backsight.height)
            lines.insert(ofStation);
    }
    backsight.lines.assign(lines.begin(), lines.end());
    return backsight;
}

/// By which a free station was found.
std::vector<qsizetype> RecordedHeights::sightsOfStation(qsizetype setup) const
{
    std::vector<qsizetype> sights = with(&Made::instrument, m_made[setup].instrument);
    std::erase_if(sights, [&](qsizetype line) { return line > setup || !isRecord(m_lines[line], "RS"); });
    return sights;
}

qsizetype RecordedHeights::setupOf(const HeightCorrection &height) const
{
    return setupOf(height.seen >= 0 ? height.seen : height.lines.front());
}

qsizetype RecordedHeights::setupOf(qsizetype sight) const
{
    if (!isRecord(m_lines[sight], "RS"))
        return sight;
    for (const qsizetype line : with(&Made::instrument, m_made[sight].instrument)) {
        if (line > sight && isRecord(m_lines[line], "BK"))
            return line;
    }
    return -1;
}

bool RecordedHeights::isOnControl(qsizetype line) const
{
    return isRecord(m_lines[line], "EP")
        ? m_ofPairs.contains(line) || isRecord(m_lines.value(recordOfPosition(m_lines, line)), {"CT", "RP"})
        : isRecord(m_lines[line], {"RS", "RE"});
}

std::vector<qsizetype> RecordedHeights::othersOfFreeStation(const HeightCorrection &height) const
{
    std::set<qint32> givers, chosen, found, setUp; // behind the first one those of instruments
    for (const qsizetype line : height.lines)
        givers.insert(m_made[line].target);
    const auto isWithPole
        = [&](qsizetype line) { return m_made[line].instrument >= 0 && givers.contains(m_made[line].target); };
    qint32 station = -1;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        const qint32 instrument = m_made[line].instrument;
        if (isRecord(m_lines[line], "BK"))
            setUp.insert(station = instrument);
        if (height.includes(line))
            chosen.insert(isRecord(m_lines[line], "RS") ? instrument : station);
        if (isWithPole(line) && isOnControl(line))
            found.insert(instrument);
    }
    std::vector<qsizetype> others;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        const qint32 instrument = m_made[line].instrument;
        if (isWithPole(line) && !height.includes(line) && chosen.contains(instrument) && found.contains(instrument)
            && setUp.contains(instrument))
            others.push_back(line);
    }
    return others;
}

std::vector<qsizetype> RecordedHeights::othersOfSiteFit(const HeightCorrection &height) const
{
    std::set<qint32> givers;
    for (const qsizetype line : height.lines)
        givers.insert(m_made[line].antenna);
    std::vector<qsizetype> others;
    bool isOfPairs = false;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        if (!isRecord(m_lines[line], "EP") || !givers.contains(m_made[line].antenna) || height.includes(line))
            continue;
        others.push_back(line);
        isOfPairs = isOfPairs || isOnControl(line);
    }
    return isOfPairs ? others : std::vector<qsizetype>();
}

QString RecordedHeights::recordedPointOf(qsizetype line) const
{
    line = isRecord(m_lines[line], "EP") ? recordOfPosition(m_lines, line) : line;
    const bool isSecond = line < m_lines.size() && isRecord(m_lines[line], {"BK", "BR", "RB", "SS", "TR", "SK"});
    return line < m_lines.size() ? fieldOf(m_lines[line], isSecond ? 2 : 1).trimmed() : QString();
}

/// By the records above its shot: the design point, or the station on a line.
static QString markedBy(const QStringList &lines, const RenamedPoints &renamed, qsizetype stake)
{
    QString station;
    for (qsizetype line = stake - 1;
         line >= 0 && (isRemark(lines[line]) || isRecord(lines[line], {"CF", "OE", "DE", "SD", "SL", "SR"})); --line) {
        if (const QString name = isRecord(lines[line], "DE") ? fieldOf(lines[line], 1).trimmed() : QString();
            !name.isEmpty())
            return renamed.nameSince(line, name);
        if (lines[line].section(u',', 1, 1).startsWith(u"ST"))
            station = fieldOf(lines[line], 1);
    }
    return station;
}

QString RecordedHeights::pointOf(qsizetype line) const
{
    if (isRecord(m_lines[line], "RE"))
        return m_renamed.nameSince(line, RecordsAhead(m_lines).benchmarkBehind(line));
    const QString recorded = recordedPointOf(line);
    return recorded.isEmpty() && isRecord(m_lines[line], {"SK", "EP"})
        ? CLoadStr(text::ConsequenceStakeOf).arg(markedBy(m_lines, m_renamed, line))
        : m_renamed.nameSince(line, recorded);
}

std::vector<qsizetype> RecordedHeights::unlistedBeside(const HeightCorrection &height, const PointSource &points) const
{
    if (std::ranges::count_if(height.lines, [this](qsizetype line) { return isShot(m_lines[line]); }) < 2)
        return {};
    std::set<qint32> givers;
    const auto which = height.of == MeasuredHeight::Antenna ? &Made::antenna : &Made::target;
    for (const qsizetype line : height.lines)
        givers.insert(m_made[line].*which);
    const auto isListed
        = [&](const QString &name) { return points.pointRecord(points.nameInRecords(name)).has_value(); };
    std::vector<qsizetype> unlisted, sinceListed;
    bool isBehindChosen = false;
    const auto take = [&] { unlisted.insert(unlisted.end(), sinceListed.begin(), sinceListed.end()); };
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        if (!isShot(m_lines[line]) || !givers.contains(m_made[line].*which))
            continue;
        const bool isChosen = height.includes(line);
        if (!isChosen && !isListed(recordedPointOf(line)) && !isListed(pointOf(line))) {
            sinceListed.push_back(line);
            continue;
        }
        if (isBehindChosen || isChosen)
            take();
        sinceListed.clear();
        isBehindChosen = isChosen;
    }
    if (isBehindChosen)
        take();
    return unlisted;
}

std::vector<HeightCorrection> RecordedHeights::ofStation(qsizetype setup) const
{
    const HeightCorrection backsight = at(setup, MeasuredHeight::Backsight);
    std::vector<HeightCorrection> heights;
    for (const qsizetype sight : sightsOfStation(setup)) {
        if (numberIn(m_lines[sight], 4) > 0 && !backsight.includes(sight))
            heights.push_back(at(sight, MeasuredHeight::Target));
    }
    return heights;
}

std::optional<HeightCorrection> RecordedHeights::ofRecord(qsizetype line) const
{
    const QStringList &lines = m_lines;
    const auto found = [this](qsizetype line, Of of) {
        const HeightCorrection height = at(line, of);
        return height.lines.empty() || !isDefined(height.height) ? std::nullopt : std::optional(height);
    };
    qsizetype above = line;
    while (above > 0 && lines[above].startsWith(u"--") && !ReplayNote::isNote(lines[above].toUtf8()))
        --above;
    if (isRecord(lines[above], {"BK", "BR"})) { // or their report
        const auto backsight = found(above, MeasuredHeight::Backsight);
        return backsight ? backsight : found(above, MeasuredHeight::Instrument);
    }
    const bool isPlain
        = isRemark(lines[line]) || isRecord(lines[line], {"LS", "OC", "OF"}) || lines[line].startsWith(roverAntenna);
    const RawEdit edit = editAt(line);
    if (edit.line < line && isRecord(lines[edit.line], {"BK", "BR"}))
        return ofRecord(edit.line);
    if (edit.kind == RawEdit::InsertHeights && isHeights(edit.text, MeasuredHeight::Antenna))
        return found(edit.line, MeasuredHeight::Antenna);
    const Of of = isHeights(lines[line], MeasuredHeight::Antenna) ? MeasuredHeight::Antenna : MeasuredHeight::Target;
    const auto isUser
        = [&](qsizetype at) { return uses(at, of) || (of == MeasuredHeight::Target && isRecord(lines[at], "BK")); };
    qsizetype user = edit.line;
    while (user < lines.size() && !isUser(user) && (isPlain || isRemark(lines[user])))
        ++user;
    if (user == lines.size() || !isUser(user))
        return std::nullopt;
    if (const qsizetype setup = isRecord(lines[user], "RS") ? setupOf(user) : -1; setup >= 0) {
        const auto backsight = found(setup, MeasuredHeight::Backsight);
        if (backsight && backsight->includes(user))
            return backsight;
    }
    return found(user, isRecord(lines[user], "BK") ? MeasuredHeight::Instrument : of);
}

/// The shot of a stake is told again as a point, for programs that do not take it for one. Its heights are those of
/// the shot.
static qsizetype shotOfStake(const QStringList &lines, qsizetype line)
{
    const auto isBeside = [&lines](qsizetype at) { return isRemark(lines[at]) || isRecord(lines[at], "LS"); };
    qsizetype told = line;
    while (told + 1 < lines.size() && isRemark(lines[told]))
        ++told;
    qsizetype shot = told - 1;
    while (shot > 0 && isBeside(shot))
        --shot;
    const bool isTold = shot >= 0 && isRecord(lines[told], "SP") && isRecord(lines[shot], "SK")
        && fieldOf(lines[shot], 2).trimmed() == fieldOf(lines[told], 1).trimmed();
    return isTold ? std::min(line, shot) : line;
}

RawEdit RecordedHeights::editAt(qsizetype line) const
{
    const QStringList &lines = m_lines;
    if (isRecord(lines[line], {"LS", "AH"})) // also of a base, which nothing below was measured with
        return {RawEdit::Replace, line, lines[line]};
    if (isRemark(lines[line]) || isRecord(lines[line], "MO")) {
        qsizetype last = lines.size() - 1; // heights behind it have no bearing on anything
        while (last >= 0 && !uses(last, MeasuredHeight::Target) && !uses(last, MeasuredHeight::Antenna))
            --last;
        line = last < 0 ? line : std::min(line, last);
    }
    line = shotOfStake(lines, line);
    qsizetype position = line;
    while (position + 1 < lines.size() && (isRemark(lines[position]) || lines[position].startsWith(roverAntenna)))
        ++position;
    if (isMeasured(lines[position]) || isBetween(lines[position]))
        while (position >= 0 && !isPosition(lines[position]))
            --position;
    if (const auto first = m_toldAgain.find(position); first != m_toldAgain.end())
        position = first->second;
    if (position < 0 || !isPosition(lines[position])) {
        const QString heights = recordAbove(lines, line, QLatin1String("LS"));
        return {RawEdit::InsertHeights, line, heights.isEmpty() ? QStringLiteral("LS,HI0.000,HR0.000") : heights};
    }
    // A base, and a file without the antenna's height, have the height of the position itself.
    const QString antenna = recordAbove(lines, position, roverAntenna);
    return antenna.isEmpty() || isRecord(lines[position], "BP") ? RawEdit{RawEdit::Replace, position, lines[position]}
                                                                : RawEdit{RawEdit::InsertHeights, position, antenna};
}

static bool isNotedAsSame(const QStringList &lines, qsizetype setup)
{
    const QString note = ReplayNote{ReplayNote::SameSetup}.line();
    while (--setup >= 0 && (isRemark(lines[setup]) || isRecord(lines[setup], {"LS", "OC"})))
        if (lines[setup] == note)
            return true;
    return false;
}

std::optional<FormerSetup> RecordedHeights::formerSetupOf(const HeightCorrection &height) const
{
    const QStringList &lines = m_lines;
    const qsizetype first = height.lines.empty() ? -1 : height.lines.front();
    if (first < 0 || !isRecord(lines[first], "BK") || setupAbove(lines, first - 1) >= 0 || !isNotedAsSame(lines, first))
        return std::nullopt;
    FormerSetup former;
    for (qsizetype line = 0; line < first && former.file.isEmpty(); ++line)
        former.file = readFormerFile(lines[line]).value_or(QString());
    const bool isStanding = height.includes(setupAbove(lines, lines.size() - 1))
        && !lines.sliced(first).contains(ReplayNote{ReplayNote::EndSetup}.line());
    former.isOver = !isStanding && countMeasured(lines, height.lines) == 0;
    return former;
}

qsizetype countMeasured(const QStringList &lines, const std::vector<qsizetype> &measured)
{
    RecordedPoints points;
    std::vector<RecordedPoints::Value> given; // by them
    bool isAwaited = false; // the point that a position gives comes with a later record
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QByteArray record = lines[line].toUtf8();
        const auto told = points.read(RawFields(record), record);
        const bool isMeasured = isShot(lines[line]) && std::ranges::binary_search(measured, line);
        if (told && (isMeasured || isAwaited))
            given.push_back(points.use(told->name));
        isAwaited = !told && (isAwaited || (isMeasured && isRecord(lines[line], "EP")));
    }
    QSet<RecordedPoints::Value> present;
    for (const RecordedPoints::Value point : points.named().present())
        present << points.originOfElevation(point);
    return std::ranges::count_if(measured, [&lines](qsizetype line) { return isShot(lines[line]); })
        - std::ranges::count_if(given, [&](auto point) { return !present.contains(points.originOfElevation(point)); });
}

/// Not one that was told again.
bool RecordedHeights::isSight(qsizetype line) const
{
    if (!isRecord(m_lines[line], "BR") || m_toldAgain.contains(line))
        return isRecord(m_lines[line], {"RS", "RE"});
    return std::ranges::none_of(
        sightsOfStation(line), [&](qsizetype ofStation) { return isSameSight(m_lines[ofStation], m_lines[line]); });
}

bool RecordedHeights::includesLatest(const HeightCorrection &correction) const
{
    const double wrong = heightAt(correction.lines.back(), correction.of);
    const auto includesLast = [&](const auto &isMeasured) {
        qsizetype latest = -1; // since the heights above were set
        for (qsizetype line = m_lines.size() - 1; line >= 0; --line) {
            if (latest < 0 && uses(line, correction.of) && isMeasured(line))
                latest = line;
            if (!isHeights(m_lines[line], correction.of))
                continue;
            if (latest >= 0 && numberIn(m_lines[line], fieldOfHeight(correction.of)) == wrong)
                return correction.includes(latest);
            latest = -1;
        }
        return false;
    };
    const auto isPoint = [this](qsizetype line) { return isShot(m_lines[line]); };
    return includesLast(isPoint) || includesLast([&](qsizetype line) { return isPoint(line) || isSight(line); });
}

// ---- Correcting them

Correction RecordedHeights::correctionOf(const HeightCorrection &correction) const
{
    Correction right;
    if (correction.of == MeasuredHeight::Instrument) {
        const qsizetype giver = m_made[correction.lines.front()].instrument;
        if (isHeights(m_lines[giver], correction.of))
            right.given = {{giver, withHeight(m_lines[giver], correction)}};
        else // the first sight of a free station
            right.inserted = {{giver, withHeight(recordAbove(m_lines, giver, QLatin1String("LS")), correction)}};
    } else {
        right
            = HeightsInForce(m_lines, correction, [&](qsizetype line) { return uses(line, correction.of); }).correct();
    }
    std::vector<qsizetype> others = othersWithHeight(correction);
    qsizetype heights = 0, next = 0; // above these, one after the other
    std::erase_if(others, [&](qsizetype line) { // marks were asked about apart
        for (; next < line; ++next)
            heights = isHeights(m_lines[next], correction.of) ? next : heights;
        const bool isMark = isRecord(m_lines[line], {"RS", "RE"});
        if (isMark)
            right.settled.insert(heights);
        return isMark;
    });
    right.isOfThese
        = correction.of == MeasuredHeight::Backsight || (!others.empty() && others.back() > correction.lines.front());
    right.beginsHere = !others.empty();
    right.takesAlike = correction.takesAlike;
    right.takesMarks = correction.takesMarks;
    return right;
}

/// Shots and sights of control that were made with a height from the same record, and had it rightly.
std::vector<qsizetype> RecordedHeights::othersWithHeight(const HeightCorrection &correction) const
{
    if (correction.of == MeasuredHeight::Instrument || correction.of == MeasuredHeight::Backsight)
        return {};
    const auto which = correction.of == MeasuredHeight::Antenna ? &Made::antenna : &Made::target;
    std::set<qint32> givers;
    for (const qsizetype line : correction.lines)
        givers.insert(m_made[line].*which);
    std::vector<qsizetype> others;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        const bool isMeasured = isShot(m_lines[line]) || isRecord(m_lines[line], {"RS", "RE"});
        if (isMeasured && givers.contains(m_made[line].*which) && !correction.includes(line))
            others.push_back(line);
    }
    return others;
}

std::optional<Failure> applyHeightCorrection(
    CTDSRaw &raw, const HeightCorrection &correction, PositionConverter *positions, bool endsSetup)
{
    RawFiles files;
    if (auto failure = files.read(raw))
        return failure;
    const Corrected corrected
        = correct(raw, files.lines, RecordedHeights(files.lines).correctionOf(correction), positions);
    QString backup;
    return files.write(raw, corrected, recordWords::heightsOfCorrection, endsSetup, backup);
}

Correction correctionOfTrueHeights(
    const QStringList &lines, double by, const std::function<double(double measured)> &trueHeight)
{
    constexpr double rounding = 0.001;
    Correction correction;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if (!record.startsWith(roverAntenna) || record.count(u',') < trueField)
            continue;
        const double told = numberIn(record, trueField);
        if (std::abs(trueHeight(numberIn(record, measuredField)) - by - told) < rounding)
            correction.given.emplace(line, withNumber(record, trueField, told + by));
    }
    return correction;
}

QString withTrueHeight(const QString &before, const QString &heights)
{
    const double by = numberIn(heights, measuredField) - numberIn(before, measuredField);
    const bool isMeasuredOnly = isRecord(heights, "AH") && numberIn(heights, trueField) == numberIn(before, trueField);
    return isMeasuredOnly && std::abs(by) > 1e-6 ? withNumber(heights, trueField, numberIn(heights, trueField) + by)
                                                 : heights;
}
