#include "corrections/benchmarksights.h"

#include "corrections/editedrecords.h"
#include "corrections/presentsite.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "corrections/setuprecord.h"
#include "foundation/geometry/cogocalc.h"
#include "job/footing/consequences.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/markreading.h"
#include "job/replay/rawreplay.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int distanceField = 4; // of RE

/// Above this one; -1 for none.
qsizetype lineAbove(const QStringList &lines, qsizetype line, const char *kind)
{
    while (--line >= 0 && !isRecord(lines[line], kind)) {
    }
    return line;
}

/// The record behind a sight, which raises its station.
qsizetype raisedBy(const QStringList &lines, qsizetype sight)
{
    do
        ++sight;
    while (sight < lines.size() && isRemark(lines[sight]));
    return sight;
}

/// By which the record has raised its station; -1 for none.
qsizetype sightAbove(const QStringList &lines, qsizetype station)
{
    do
        --station;
    while (station >= 0 && isRemark(lines[station]));
    return station >= 0 && isRecord(lines[station], "RE") ? station : -1;
}

/// Without a note the record only tells again where its point lies.
bool isGivenAnew(const QStringList &lines, qsizetype line)
{
    while (--line >= 0 && isRemark(lines[line])) {
        const auto note = ReplayNote::read(lines[line].toUtf8());
        if (note
            && (note->kind == ReplayNote::Replace || note->kind == ReplayNote::Move
                || note->kind == ReplayNote::Elevation || note->kind == ReplayNote::Benchmark))
            return true;
    }
    return false;
}

/// The shot or the sight to a benchmark above that line by which the point has its elevation; -1 for another one.
qsizetype levelOf(const QStringList &lines, qsizetype line, const QString &point, const RenamedPoints &names)
{
    while (--line >= 0) {
        const QString &record = lines[line];
        const bool isShot = isRecord(record, {"SS", "TR", "SK"});
        if ((!isShot && !isRecord(record, {"AP", "SP", "GS", "GK"}))
            || names.nameSince(line, fieldOf(record, isShot ? 2 : 1).trimmed()) != point)
            continue;
        const qsizetype sight = isShot ? line : sightAbove(lines, line);
        if (sight >= 0 || isGivenAnew(lines, line))
            return sight;
    }
    return -1;
}

/// The record only tells where the point lies: a later file has begun, or it has got another name.
bool isToldAgain(const QStringList &lines, qsizetype line, const QString &point, const RenamedPoints &names)
{
    if (!isRecord(lines[line], "SP") || isGivenAnew(lines, line))
        return false;
    while (--line >= 0) {
        const QString &record = lines[line];
        if (record.startsWith(u"--") && isFormerFileNote(record.toUtf8()))
            return !isJoinedFileNote(record.toUtf8());
        if (const auto rename = renameIn(record); rename && names.nameSince(line, rename->name) == point)
            return true;
        if (isRecord(record, {"AP", "SP", "DP"}) && names.nameSince(line, fieldOf(record, 1)) == point)
            return false;
    }
    return false;
}

/// By which the station has its elevation above that line: the last one, and those before that it only confirmed.
std::vector<qsizetype> sightsRaising(const QStringList &lines, qsizetype end, const QString &station,
    const RenamedPoints &names, const CSurveyUtility &units)
{
    std::vector<qsizetype> found;
    double elevation = undefined;
    for (qsizetype line = end - 1; line >= 0; --line) {
        if (!isRecord(lines[line], {"AP", "SP", "DP"}) || names.nameSince(line, fieldOf(lines[line], 1)) != station)
            continue;
        const qsizetype sight = sightAbove(lines, line);
        if (sight < 0 && isToldAgain(lines, line, station, names))
            continue;
        const double former = numberIn(lines[line], elevationField);
        if (found.empty())
            elevation = former;
        if (sight < 0 || !(std::abs(former - elevation) < smallestHeightError(units)))
            break;
        found.push_back(sight);
    }
    return found;
}

/// The sights by which the point has its elevation above that line, from station to station.
std::vector<qsizetype> sightsBehind(const QStringList &lines, qsizetype line, const QString &levelled,
    const RecordsAhead &ahead, const RenamedPoints &names, const CSurveyUtility &units)
{
    std::vector<qsizetype> found;
    QStringList points{levelled};
    for (qsizetype next = 0; next < points.size(); ++next) {
        const QString point = points[next];
        const qsizetype level = point.isEmpty() ? -1 : levelOf(lines, line, point, names);
        if (level < 0)
            continue;
        const bool isSight = isRecord(lines[level], "RE");
        for (const qsizetype former :
            isSight ? sightsRaising(lines, raisedBy(lines, level) + 1, point, names, units) : std::vector{level}) {
            if (isSight)
                found.push_back(former);
            const QString origin = names.nameSince(
                former, isSight ? ahead.benchmarkBehind(former) : fieldOf(lines[former], 1).trimmed());
            if (!points.contains(origin))
                points << origin;
        }
    }
    return found;
}

/// Those by which the benchmark of this one has its elevation.
std::vector<qsizetype> sightsBehind(const QStringList &lines, qsizetype sight, const RecordsAhead &ahead,
    const RenamedPoints &names, const CSurveyUtility &units)
{
    return sightsBehind(lines, sight, ahead.benchmarkBehind(sight), ahead, names, units);
}

/// Of the station, or of the instrument where it has not been set up anew since: its height may have been mistyped.
double elevationBy(const QStringList &lines, qsizetype sight, bool ofInstrument)
{
    return numberIn(lines.value(raisedBy(lines, sight)), elevationField)
        + (ofInstrument ? numberIn(lines.value(lineAbove(lines, sight, "LS")), instrumentField) : 0);
}

double raisedTo(const QStringList &lines, qsizetype sight)
{
    return numberIn(lines[raisedBy(lines, sight)], elevationField);
}

/// By its name, or by where it stands.
bool isSameMark(const PresentSite &site, qsizetype one, qsizetype other, const RecordsAhead &ahead,
    const RenamedPoints &names, const CSurveyUtility &units)
{
    const auto nameOf = [&](qsizetype sight) { return names.nameSince(sight, ahead.benchmarkBehind(sight)); };
    if (const QString name = nameOf(one); !name.isEmpty() && nameOf(other) == name)
        return true;
    const auto place = markOf(site, one, units), otherPlace = place ? markOf(site, other, units) : std::nullopt;
    return otherPlace
        && std::hypot(otherPlace->x - place->x, otherPlace->y - place->y)
        < units.ConvertDistance(0.1, unit::Metre, unit::Display);
}

/// The station has an elevation again that sights above that line had given it: the check in between was wrong itself,
/// and what it told of their marks on other stations.
void addMarksFittingAgain(ContradictedMarks &found, const PresentSite &site, qsizetype end, const QString &station,
    double elevation, const RecordsAhead &ahead, const RenamedPoints &names, const CSurveyUtility &units)
{
    const QStringList &lines = site.lines();
    const auto isSight = [&](qsizetype line, bool isFromStation) {
        return isRecord(lines[line], "RE")
            && (names.nameSince(line, fieldOf(lines[line], 1)) == station) == isFromStation;
    };
    for (qsizetype right = end - 1; right >= 0; --right) {
        if (!isSight(right, true) || !(std::abs(raisedTo(lines, right) - elevation) < smallestHeightError(units)))
            continue;
        for (qsizetype line = 0; line < lines.size(); ++line) {
            if (isSight(line, false) && isSameMark(site, right, line, ahead, names, units))
                found.marks.emplace_back(
                    line, numberIn(lines[right], benchmarkField) - numberIn(lines[line], benchmarkField));
        }
    }
}

} // namespace

std::optional<PntXYZ> markOf(const PresentSite &site, qsizetype sight, const CSurveyUtility &units)
{
    const QStringList &lines = site.lines();
    constexpr int stationField = 1, backsightField = 2, azimuthField = 3, readingField = 4, zenithField = 3;
    const QString begin = QString::fromLatin1(markReading);
    qsizetype line = sight - 1;
    while (line >= 0 && isRemark(lines[line]) && !lines[line].startsWith(begin))
        --line;
    if (line < 0 || !lines[line].startsWith(begin))
        return std::nullopt;
    const auto angleIn
        = [&units](const QString &record, int field) { return recordedAngle(numberIn(record, field), units); };
    const QString &reading = lines[line];
    line = lineAbove(lines, line, "BK");
    const QString setup = lines.value(line), station = lines.value(lineAbove(lines, line, "OC"));
    if (fieldOf(setup, backsightField) == u"0" || fieldOf(station, 1) != fieldOf(setup, stationField))
        return std::nullopt;
    const double azimuth = angleIn(setup, azimuthField) + angleIn(reading, 1) - angleIn(setup, readingField),
                 distance
        = numberIn(lines[sight], distanceField) * std::sin(qDegreesToRadians(angleIn(lines[sight], zenithField)));
    const PntXYZ mark = site.placeNow(sight, traversed(recordedPlace(station), azimuth, std::abs(distance)));
    return isDefined(mark.x) && isDefined(mark.y) && distance != 0 ? std::optional(mark) : std::nullopt;
}

ContradictedMarks contradictedBy(const PresentSite &site, qsizetype newSight, const CSurveyUtility &units)
{
    const QStringList &lines = site.lines();
    const double sameDistance = units.ConvertDistance(0.03, unit::Metre, unit::Display),
                 sameMark = units.ConvertDistance(0.1, unit::Metre, unit::Display),
                 newElevation = numberIn(lines[newSight], benchmarkField),
                 newDistance = numberIn(lines[newSight], distanceField);
    const RenamedPoints names(lines);
    const RecordsAhead ahead(lines);
    const QString station = fieldOf(lines[newSight], 1).trimmed();
    const auto mark = markOf(site, newSight, units);
    const auto isMarkNow = [&](qsizetype sight, bool isFromStation) {
        if (isFromStation && std::abs(numberIn(lines[sight], distanceField) - newDistance) < sameDistance)
            return true;
        const auto other = mark ? markOf(site, sight, units) : std::nullopt;
        return other && std::hypot(other->x - mark->x, other->y - mark->y) < sameMark;
    };
    // A mark that was levelled from another one cannot tell that one's elevation.
    const auto isBehindNew = [&](qsizetype sight) {
        return std::ranges::any_of(sightsBehind(lines, newSight, ahead, names, units),
            [&](qsizetype former) { return isSameMark(site, sight, former, ahead, names, units); });
    };
    // Where the site was raised since, the mark may have gone along, or have its elevation still.
    const auto errorOf = [&](qsizetype sight) {
        const double error = newElevation - numberIn(lines[sight], benchmarkField), rise = site.riseSince(sight);
        const bool isRight
            = rise != 0 && (std::abs(error) < smallestHeightError(units) || std::abs(error + rise) < recordedPrecision);
        return isRight ? 0 : error;
    };
    const double rounding = site.hasMoved() ? 0.0016 : recordedPrecision;
    ContradictedMarks found;
    double told = undefined; // for the same mark, by its last sight; others may know it by another name
    const std::vector<qsizetype> raising = sightsRaising(lines, newSight, station, names, units);
    for (qsizetype line = lines.size() - 1; line >= 0; --line) {
        const QString &record = lines[line];
        if (line == newSight || !isRecord(record, "RE"))
            continue;
        const bool isFromStation = names.nameSince(line, fieldOf(record, 1)) == station;
        const bool hasRaised = std::ranges::find(raising, line) != raising.end();
        if (isFromStation)
            found.fromStation.insert(line);
        const double elevation = numberIn(record, benchmarkField);
        const bool isToldAgain = !isDefined(told) || std::abs(elevation - told) < rounding;
        if ((isToldAgain || hasRaised) && isMarkNow(line, isFromStation)) {
            told = isDefined(told) ? told : elevation;
            found.marks.emplace_back(line, errorOf(line));
        } else if (hasRaised) {
            const bool isSameSetup = lineAbove(lines, newSight, "BK") < line;
            const double change = elevationBy(lines, newSight, isSameSetup) - elevationBy(lines, line, isSameSetup);
            if (std::abs(change) > smallestHeightError(units) && !isBehindNew(line))
                found.marks.emplace_back(line, change);
        }
    }
    const double elevation = raisedTo(lines, newSight);
    if (!raising.empty() && std::abs(raisedTo(lines, raising.front()) - elevation) > smallestHeightError(units))
        addMarksFittingAgain(found, site, raising.back(), station, elevation, ahead, names, units);
    return found;
}

ContradictedMarks contradictedBy(
    const PresentSite &site, qsizetype station, const QString &right, const CSurveyUtility &units)
{
    const QStringList &lines = site.lines();
    const QString &recorded = site.recorded()[station];
    ContradictedMarks found;
    const double error = numberIn(right, elevationField) - numberIn(recorded, elevationField);
    const bool isMovedOnly = isRemark(lines[station]);
    if (!isRecord(recorded, "AP") || !(std::abs(error) > smallestHeightError(units))
        || (!isMovedOnly && sightAbove(lines, station) < 0))
        return found;
    const RenamedPoints names(lines);
    const QString name = names.nameSince(station, fieldOf(recorded, 1));
    const std::vector<qsizetype> raising = sightsRaising(lines, station + 1, name, names, units);
    for (const qsizetype sight : raising) {
        found.fromStation.insert(sight);
        found.marks.emplace_back(sight, raisedTo(lines, raising.front()) + error - raisedTo(lines, sight));
    }
    return found;
}

ContradictedMarks contradictedBy(
    const PresentSite &site, const std::map<qsizetype, QString> &right, const CSurveyUtility &units)
{
    const QStringList &lines = site.lines();
    const auto changeOf = [&site](qsizetype line, const QString &record) {
        return numberIn(record, elevationField) - numberIn(site.recorded()[line], elevationField);
    };
    ContradictedMarks found;
    std::map<qsizetype, QString> points = right;
    std::erase_if(points, [&](const auto &each) {
        const auto &[line, record] = each;
        return !isRecord(record, "SP") || !isRecord(lines[line], "SP")
            || !(std::abs(changeOf(line, record)) > smallestHeightError(units));
    });
    if (points.empty())
        return found;
    const RenamedPoints names(lines);
    const RecordsAhead ahead(lines);
    QHash<QString, qsizetype> marks;
    for (const auto &[line, record] : points)
        marks.insert(names.nameSince(line, fieldOf(record, 1)), line);
    for (qsizetype sight = 0; sight < lines.size(); ++sight) {
        if (!isRecord(lines[sight], "RE"))
            continue;
        const auto mark = marks.constFind(names.nameSince(sight, ahead.benchmarkBehind(sight)));
        if (mark == marks.cend()
            || !(std::abs(numberIn(lines[sight], benchmarkField) - numberIn(lines[*mark], elevationField))
                < recordedPrecision))
            continue;
        const QString station = names.nameSince(sight, fieldOf(lines[sight], 1));
        const std::vector<qsizetype> raising = sightsRaising(lines, lines.size(), station, names, units);
        if (std::ranges::find(raising, sight) != raising.end())
            addMarksFittingAgain(found, site, raising.back(), station,
                raisedTo(lines, sight) + changeOf(*mark, points[*mark]), ahead, names, units);
    }
    return found;
}

DoubtfulStations doubtfulBehind(const RecordChange &change, const CSurveyUtility &units)
{
    QStringList recorded = change.before; // with what is to come
    qsizetype newSight = -1;
    for (qsizetype line = 0; line < recorded.size(); ++line) {
        if (!recorded[line].isEmpty())
            continue;
        recorded[line] = change.after[line];
        if (isRecord(recorded[line], "RE"))
            newSight = line;
    }
    if (newSight < 0)
        return {};
    const PresentSite site(recorded);
    const QStringList &lines = site.lines();
    const RenamedPoints names(lines);
    const RecordsAhead ahead(lines);
    const auto stationOf = [&](qsizetype sight) { return names.nameSince(sight, fieldOf(lines[sight], 1)); };
    const QString station = stationOf(newSight);
    DoubtfulStations found;
    QSet<QString> marks;
    for (const qsizetype sight : sightsBehind(lines, newSight, station, ahead, names, units)) {
        const bool isHere = stationOf(sight) == station;
        if (!isHere)
            found.names << stationOf(sight);
        if (!sightsBehind(lines, sight, ahead, names, units).empty())
            continue;
        marks.insert(ahead.benchmarkBehind(sight) + u',' + fieldOf(lines[sight], benchmarkField));
        if (isHere || marks.size() > 1)
            return {};
    }
    for (const qsizetype sight : sightsBehind(lines, newSight, ahead, names, units))
        found.names.removeAll(stationOf(sight));
    found.names.removeDuplicates();
    if (found.names.isEmpty())
        return {};
    const std::vector<qsizetype> raising = sightsRaising(lines, newSight, station, names, units);
    const qsizetype setup = lineAbove(lines, newSight, "OC");
    const bool isSameSetup = !raising.empty() && setup < raising.front();
    const double former = raising.empty() ? numberIn(lines.value(setup), elevationField)
                                          : elevationBy(lines, raising.front(), isSameSetup);
    found.error = std::abs(elevationBy(lines, newSight, isSameSetup) - former);
    return found.error > smallestHeightError(units) * double(2 + found.names.size()) ? found : DoubtfulStations();
}
