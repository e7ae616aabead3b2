#include "survey/control/heightcorrection.h"

#include "foundation/text.h"
#include "foundation/undefined.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/replaynote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "survey/control/editheights.h"
#include "survey/control/editrepeats.h"
#include "survey/control/lastingnames.h"
#include "survey/control/recordline.h"
#include "survey/control/storedresults.h"
#include "survey/control/toldplaces.h"
#include "text_control.h"
#include "text_setup.h"
#include "units/surveyutility.h"

#include <QSet>

#include <algorithm>

namespace {

using Of = MeasuredHeight::Of;

constexpr int instrumentField = 1, targetField = 2; // of LS
constexpr int measuredField = 2, trueField = 4; // of AH

QLatin1String codeOfHeights(Of of) { return QLatin1String(of == MeasuredHeight::Antenna ? "AH,DC2" : "LS,"); }
bool isHeights(const QString &line, Of of) { return line.startsWith(codeOfHeights(of)); }

int fieldOfHeight(Of of)
{
    return of == MeasuredHeight::Instrument ? instrumentField
        : of == MeasuredHeight::Antenna     ? measuredField
                                            : targetField;
}

/// Whether the record's meaning depends on the heights in force.
bool usesHeights(const QStringList &lines, qsizetype line, Of of)
{
    return of == MeasuredHeight::Antenna ? usesAntenna(lines, line) : usesPole(lines, line);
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

/// The records of heights one after the other, each in force until the next one.
class HeightsInForce {
public:
    HeightsInForce(const QStringList &lines, const HeightCorrection &correction)
        : m_lines(lines),
          m_correction(correction),
          m_change{.before = lines, .after = lines}
    {
    }
    RecordChange correct();

private:
    void begin(qsizetype line);
    void use(qsizetype line);
    void settleEnd();

    const QStringList &m_lines;
    const HeightCorrection &m_correction;
    RecordChange m_change;
    QString m_before; // as it was in force there
    QString m_now; // as it is with the changes so far
    bool m_isLastWrong = false;
};

RecordChange HeightsInForce::correct()
{
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        if (isHeights(m_lines[line], m_correction.of))
            begin(line);
        else if (usesHeights(m_lines, line, m_correction.of))
            use(line);
    }
    settleEnd();
    return std::move(m_change);
}

/// A record that was only used wrongly is corrected itself. One that waits for the next shot has the height of an
/// instrument that still stands there.
void HeightsInForce::begin(qsizetype line)
{
    m_before = m_now = m_lines[line];
    bool isWrong = m_correction.of == MeasuredHeight::Instrument && m_isLastWrong;
    for (qsizetype next = line + 1; next < m_lines.size() && !isHeights(m_lines[next], m_correction.of); ++next) {
        if (!usesHeights(m_lines, next, m_correction.of))
            continue;
        if (!m_correction.includes(next))
            return;
        isWrong = true;
    }
    if (isWrong)
        m_change.after[line] = m_now = withHeight(m_before, m_correction);
}

void HeightsInForce::use(qsizetype line)
{
    m_isLastWrong = m_correction.includes(line);
    const QString wanted = m_isLastWrong ? withHeight(m_before, m_correction) : m_before;
    if (m_before.isEmpty() || wanted == m_now)
        return;
    m_change.inserted.emplace_back(aboveNotes(m_lines, line), wanted);
    m_now = wanted;
}

/// The pole that stands now has the height that was set last. An instrument still has the one that was wrong.
void HeightsInForce::settleEnd()
{
    const bool isStanding = m_correction.of == MeasuredHeight::Instrument && m_isLastWrong;
    if (!isStanding && m_now != m_before)
        m_change.inserted.emplace_back(m_lines.size(), m_before);
}

double recordedHeight(const QStringList &lines, qsizetype line, Of of)
{
    bool isNumber = false;
    const double height = fieldOf(recordAbove(lines, line, codeOfHeights(of)), fieldOfHeight(of)).toDouble(&isNumber);
    return isNumber ? fromStored(height) : undefined;
}

bool isShot(const QString &line) { return isRecord(line, {"SS", "TR", "SK", "EP", "SP"}); }

} // namespace

bool HeightCorrection::includes(qsizetype line) const { return std::ranges::binary_search(lines, line); }

/// Another height is inserted there, and what follows it has shared the one before.
SharedHeight sharingHeight(const QStringList &lines, qsizetype line, MeasuredHeight::Of of)
{
    const QString heights = recordAbove(lines, line, codeOfHeights(of));
    const HeightCorrection other{.of = of, .height = fieldOf(heights, fieldOfHeight(of)).toDouble() + 1};
    const RawEdit edit{RawEdit::InsertHeights, line, withHeight(heights, other)};
    const WithRepeats after = withRepeats(lines, edit);
    SharedHeight shared{.lines = {}, .alike = after.alike};
    QString before = heights, now = edit.text;
    for (; line < lines.size(); ++line) {
        if (isHeights(lines[line], of)) {
            before = lines[line];
            now = after.lines[line];
        } else if (usesHeights(lines, line, of) && before != now) {
            shared.lines.push_back(line);
        }
    }
    return shared;
}

static qsizetype setupAbove(const QStringList &lines, qsizetype line)
{
    while (line >= 0 && !isRecord(lines[line], "BK"))
        --line;
    return line;
}

/// This set-up and those before it on the same station, the nearest first.
static std::vector<qsizetype> setupsUpTo(const QStringList &lines, qsizetype setup)
{
    std::vector<qsizetype> setups;
    for (qsizetype line = setup; line >= 0 && fieldOf(lines[line], 1) == fieldOf(lines[setup], 1);
         line = setupAbove(lines, line - 1))
        setups.push_back(line);
    return setups;
}

/// All that was measured while the instrument stood there, which may have been recorded again and again.
static std::vector<qsizetype> measuredFrom(const QStringList &lines, qsizetype setup)
{
    const std::vector<qsizetype> setups = setupsUpTo(lines, setup);
    std::vector<qsizetype> measured = sharingHeight(lines, setup, MeasuredHeight::Instrument).lines;
    for (std::size_t same = 0, other = setups.size(); other - same > 1;) {
        const std::size_t middle = same + (other - same) / 2;
        auto earlier = sharingHeight(lines, setups[middle], MeasuredHeight::Instrument).lines;
        const bool isSame = std::ranges::binary_search(earlier, setup);
        (isSame ? same : other) = middle;
        if (isSame)
            measured = std::move(earlier);
    }
    return measured;
}

/// The sight to the prism by which the set-up was oriented; -1 where no distance was measured.
static qsizetype sightOfBacksight(const QStringList &lines, qsizetype setup)
{
    qsizetype sight = setup + 1;
    while (sight < lines.size() && (isRemark(lines[sight]) || isRecord(lines[sight], "LS")))
        ++sight;
    const bool isMeasured
        = sight < lines.size() && isRecord(lines[sight], "BR") && fieldOf(lines[sight], 5).toDouble() > 0;
    return isMeasured ? sight : -1;
}

/// The nearest record above that is no remark.
static qsizetype recordBefore(const QStringList &lines, qsizetype line)
{
    do
        --line;
    while (line >= 0 && isRemark(lines[line]));
    return line;
}

/// The record that gave the station of this set-up its coordinates; -1 when it was measured.
static qsizetype givenStation(const QStringList &lines, qsizetype setup)
{
    qsizetype given = setup;
    while (given >= 0 && !(isRecord(lines[given], "SP") && fieldOf(lines[given], 1) == fieldOf(lines[setup], 1)))
        --given;
    return given;
}

/// The sights to known points from which a station was found; empty for another point.
static std::vector<qsizetype> sightsOf(const QStringList &lines, qsizetype given)
{
    std::vector<qsizetype> sights;
    for (qsizetype line = recordBefore(lines, given); line >= 0 && isRecord(lines[line], {"RS", "LS"});
         line = recordBefore(lines, line)) {
        if (isRecord(lines[line], "RS"))
            sights.insert(sights.begin(), line);
    }
    return sights;
}

/// The instrument was oriented by one of the sights that had given its station.
static bool isSameSight(const QString &ofStation, const QString &ofBacksight)
{
    return isRecord(ofBacksight, "BR") && fieldOf(ofStation, 1) == fieldOf(ofBacksight, 2)
        && std::ranges::all_of(std::initializer_list<int>{2, 3, 4},
            [&](int field) { return fieldOf(ofStation, field) == fieldOf(ofBacksight, field + 1); });
}

/// With the repetitions of that set-up.
static HeightCorrection heightOfBacksight(const QStringList &lines, qsizetype setup)
{
    HeightCorrection backsight{MeasuredHeight::Backsight, undefined};
    const auto heightOf = [&lines](qsizetype line) {
        return recordedHeight(lines, sightOfBacksight(lines, line), MeasuredHeight::Backsight);
    };
    backsight.height = heightOf(setup);
    const auto isSame = [&](qsizetype line) {
        return lines[line].section(u',', 1, 2) == lines[setup].section(u',', 1, 2)
            && heightOf(line) == backsight.height;
    };
    qsizetype first = setup;
    for (qsizetype line = setup; line >= 0 && isSame(line); line = setupAbove(lines, line - 1))
        first = line;
    for (qsizetype line = first; isDefined(backsight.height) && line < lines.size(); ++line) {
        if (isRecord(lines[line], "BK") && !isSame(line))
            break;
        if (isRecord(lines[line], {"BK", "BR"}))
            backsight.lines.push_back(line);
    }
    const qsizetype given = backsight.lines.empty() ? -1 : givenStation(lines, first);
    for (const qsizetype sight : given < 0 ? std::vector<qsizetype>() : sightsOf(lines, given)) {
        if (isSameSight(lines[sight], lines[sightOfBacksight(lines, first)])
            && recordedHeight(lines, sight, MeasuredHeight::Backsight) == backsight.height)
            backsight.lines.insert(backsight.lines.begin(), sight);
    }
    return backsight;
}

HeightCorrection heightAt(const QStringList &lines, qsizetype line, MeasuredHeight::Of of)
{
    if (of == MeasuredHeight::Target || of == MeasuredHeight::Antenna)
        return {of, recordedHeight(lines, line, of), {line}};
    const qsizetype setup = setupAbove(lines, line);
    if (setup < 0)
        return {of, undefined};
    const LastingNames names(lines);
    return of == MeasuredHeight::Backsight
        ? heightOfBacksight(names.lines(), setup)
        : HeightCorrection{of, recordedHeight(lines, setup, of), measuredFrom(names.lines(), setup)};
}

qsizetype setupOf(const QStringList &lines, qsizetype sight)
{
    if (!isRecord(lines[sight], "RS"))
        return sight;
    QString station;
    for (qsizetype line = sight; line < lines.size(); ++line) {
        if (station.isEmpty() && isRecord(lines[line], "SP"))
            station = fieldOf(lines[line], 1);
        else if (isRecord(lines[line], "BK"))
            return fieldOf(lines[line], 1) == station ? line : -1;
    }
    return -1;
}

std::vector<HeightCorrection> heightsOfStation(const QStringList &lines, qsizetype setup)
{
    const LastingNames names(lines);
    const qsizetype given = givenStation(names.lines(), setup);
    const HeightCorrection backsight = heightAt(lines, setup, MeasuredHeight::Backsight);
    std::vector<HeightCorrection> heights;
    for (const qsizetype sight : given < 0 ? std::vector<qsizetype>() : sightsOf(names.lines(), given)) {
        const bool hasDistance = fieldOf(lines[sight], 4).toDouble() > 0;
        if (hasDistance && !backsight.includes(sight))
            heights.push_back(heightAt(lines, sight, MeasuredHeight::Target));
    }
    return heights;
}

std::optional<HeightCorrection> heightOfRecord(const QStringList &lines, qsizetype line)
{
    const auto found = [&lines](qsizetype at, Of of) {
        const HeightCorrection height = heightAt(lines, at, of);
        return height.lines.empty() || !isDefined(height.height) ? std::nullopt : std::optional(height);
    };
    qsizetype above = line;
    while (above > 0 && lines[above].startsWith(u"--") && !ReplayNote::isNote(lines[above].toUtf8()))
        --above;
    if (isRecord(lines[above], {"BK", "BR"})) { // or their report
        const auto backsight = found(above, MeasuredHeight::Backsight);
        return backsight ? backsight : found(above, MeasuredHeight::Instrument);
    }
    const bool isPlain = isRemark(lines[line]) || isRecord(lines[line], {"LS", "AH", "OC", "OF"});
    const RawEdit edit = editOfHeights(lines, line);
    if (edit.line < line && isRecord(lines[edit.line], {"BK", "BR"}))
        return heightOfRecord(lines, edit.line);
    if (edit.kind == RawEdit::InsertHeights && isHeights(edit.text, MeasuredHeight::Antenna))
        return found(edit.line, MeasuredHeight::Antenna);
    const Of of = isHeights(lines[line], MeasuredHeight::Antenna) ? MeasuredHeight::Antenna : MeasuredHeight::Target;
    qsizetype user = edit.line;
    while (user < lines.size() && !usesHeights(lines, user, of) && (isPlain || isRemark(lines[user])))
        ++user;
    if (user == lines.size() || !usesHeights(lines, user, of))
        return std::nullopt;
    if (const qsizetype setup = isRecord(lines[user], "RS") ? setupOf(lines, user) : -1; setup >= 0) {
        const auto backsight = found(setup, MeasuredHeight::Backsight);
        if (backsight && backsight->includes(user))
            return backsight;
    }
    return found(user, isRecord(lines[user], "BK") ? MeasuredHeight::Instrument : of);
}

std::optional<FormerSetup> formerSetupOf(const QStringList &lines, const HeightCorrection &height)
{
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
        present << points.origin(point);
    return std::ranges::count_if(measured, [&lines](qsizetype line) { return isShot(lines[line]); })
        - std::ranges::count_if(given, [&](auto point) { return !present.contains(points.origin(point)); });
}

bool includesLatest(const QStringList &lines, const HeightCorrection &correction)
{
    for (qsizetype line = lines.size() - 1; line >= 0; --line) {
        if (usesHeights(lines, line, correction.of) && isShot(lines[line]))
            return correction.includes(line);
    }
    return false;
}

/// Those by which the station of this set-up got its elevation. Empty for another station, and when somebody only came
/// back to it.
static std::vector<qsizetype> sightsOfFreeStation(const QStringList &lines, qsizetype setup)
{
    const qsizetype given = givenStation(lines, setup);
    if (given < 0 || setupAbove(lines, setup - 1) > given)
        return {};
    const std::vector<qsizetype> sights = sightsOf(lines, given);
    const QString used = u' ' + CLoadStr(text::ResectionForElevation);
    const bool isUsed = !sights.empty()
        && std::any_of(lines.begin() + recordBefore(lines, sights.front()) + 1, lines.begin() + sights.back(),
            [&used](const QString &line) { return line.endsWith(used); });
    return isUsed ? sights : std::vector<qsizetype>();
}

/// The station's record there, and the set-ups that repeat it.
static void lowerStation(QStringList &lines, qsizetype given, double by)
{
    const QString name = fieldOf(lines[given], 1);
    const double elevation = numberIn(lines[given], elevationField);
    if (!isDefined(elevation))
        return;
    for (qsizetype line = given; line < lines.size(); ++line) {
        const bool isStation = (line == given || isRecord(lines[line], "OC")) && fieldOf(lines[line], 1) == name;
        const double told = numberIn(lines[line], elevationField);
        if (isStation && std::abs(told - elevation) < 2 * recordedPrecision) // the table rounds as well
            lines[line] = withNumber(lines[line], elevationField, told - by);
    }
}

/// A free station, and one with a benchmark, got its elevation from the instrument above it. It lies as much lower as
/// that stood higher, and all that was measured from it is where it was.
static void followInstrument(RecordChange &change, const HeightCorrection &correction, double up)
{
    const QStringList &lines = change.before;
    const qsizetype setup = correction.lines.front();
    if (const auto sights = sightsOfFreeStation(lines, setup); !sights.empty()) {
        qsizetype given = sights.back() + 1;
        while (!isRecord(lines[given], "SP"))
            ++given;
        lowerStation(change.after, given, up);
    }
    for (const qsizetype line : correction.lines) {
        qsizetype given = line + 1;
        while (given < lines.size() && isRemark(lines[given]))
            ++given;
        if (isRecord(lines[line], "RE") && given < lines.size() && isRecord(lines[given], "AP")
            && fieldOf(lines[given], 1) == fieldOf(lines[line], 1))
            lowerStation(change.after, given, up);
    }
}

RecordChange withRightHeight(const QStringList &written, const HeightCorrection &correction)
{
    const LastingNames names(written);
    const QStringList &lines = names.lines();
    const bool isInstrument = correction.of == MeasuredHeight::Instrument && !correction.lines.empty();
    HeightCorrection all = correction;
    if (isInstrument) {
        const auto sights = sightsOfFreeStation(lines, correction.lines.front());
        all.lines.insert(all.lines.begin(), sights.begin(), sights.end());
    }
    RecordChange change = HeightsInForce(lines, all).correct();
    if (isInstrument)
        followInstrument(
            change, correction, correction.height - recordedHeight(lines, correction.lines.front(), correction.of));
    QHash<qsizetype, double> raised;
    for (const qsizetype line : correction.lines) {
        if (correction.of == MeasuredHeight::Antenna)
            raised[line] = recordedHeight(lines, line, correction.of) - correction.height;
    }
    change.after = names.asWritten(withPositionsRaised(change.after, raised));
    change.before = written;
    return change;
}

std::optional<Failure> applyHeightCorrection(CTDSRaw &raw, const HeightCorrection &correction, bool endsSetup)
{
    QStringList lines;
    if (auto failure = readRawLines(raw, lines))
        return failure;
    RecordChange change = withRightHeight(lines, correction);
    followResults(raw, change);
    followToldPlaces(raw, change);
    QStringList changed;
    changed.reserve(lines.size() + 2 * qsizetype(change.inserted.size()));
    auto inserted = change.inserted.begin();
    for (qsizetype line = 0; line <= lines.size(); ++line) {
        for (; inserted != change.inserted.end() && inserted->first == line; ++inserted)
            changed << QLatin1String("--") + CLoadStr(text::RawHeightsCorrectedNote) << inserted->second;
        if (line == lines.size())
            break;
        if (change.after[line] != lines[line])
            changed << editedComment(lines[line]);
        changed << change.after[line];
    }
    if (endsSetup)
        changed << ReplayNote{ReplayNote::EndSetup}.line();
    return raw.BackupFile(changed);
}
