#include "survey/control/cornersights.h"

#include "corrections/recordline.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "survey/methods/linemethods.h"
#include "survey/methods/lineshots.h"
#include "text_methods.h"

namespace {

constexpr int circleField = 2, zenithField = 3, slopeField = 4;

Shot shotIn(const QString &comment, const CSurveyUtility &units)
{
    return {recordedAngle(numberIn(comment, circleField), units), recordedAngle(numberIn(comment, zenithField), units),
        numberIn(comment, slopeField), 0};
}

/// Seen from the station, with the circle's zero as north.
LineShots::Slot slotOf(const Shot &shot) { return {shot, 0, onFaceOne(shot).horizontal}; }

/// What the comments tell of how the point was found.
struct Found {
    int method = 0; // its note
    LineShots shots;
    std::vector<qsizetype> sights; // their comments
    std::optional<PntXYZ> third; // a known point, in the project's coordinates
};

/// The method whose note this is; 0 for another comment.
int methodIn(const QString &comment)
{
    static const QHash<QString, int> methods = [] {
        QHash<QString, int> notes;
        for (const int note : {text::LineAngleNote, text::LineDistNote, text::LineIntersectNote, text::LinePerpNote})
            notes.insert(QStringLiteral("--") + CLoadStr(note), note);
        return notes;
    }();
    return methods.value(comment);
}

Found readComments(const QStringList &lines, qsizetype sight, const CSurveyUtility &units)
{
    Found found;
    qsizetype line = sight - 1;
    for (; line >= 0 && (isRemark(lines[line]) || isRecord(lines[line], "LS")) && found.method == 0; --line)
        found.method = methodIn(lines[line]);
    found.shots.station = {0, 0, 0};
    for (++line; found.method != 0 && line < sight; ++line) {
        const QString &comment = lines[line];
        if (comment.startsWith(u"--HI") && found.sights.size() < found.shots.all.size()) {
            found.shots.all[found.sights.size()] = slotOf(shotIn(comment, units));
            found.sights.push_back(line);
        } else if (comment.startsWith(u"--SP,")) {
            found.third = PntXYZ{numberIn(comment, eastField), numberIn(comment, northField), 0};
        }
        for (std::size_t i = 0; const int words : {text::LineAlongNote, text::LineAcrossNote, text::LineVerticalNote}) {
            const QString told = CLoadStr(words).section(u"%1"_qs, 0, 0);
            if (comment.mid(2).startsWith(told))
                found.shots.offsets[i] = comment.mid(2 + told.size()).toDouble();
            ++i;
        }
    }
    return found;
}

std::optional<PntXYZ> solve(const Found &found, const std::optional<PntXYZ> &third, const ReductionRules &rules)
{
    const LineShots &shots = found.shots;
    const auto place = [&](int slot) { return shots.placeOf(slot, rules); };
    const MeasuredLine line{place(0), place(1)};
    const auto &[right, behind, up] = shots.offsets;
    switch (found.method) {
    case text::LineAngleNote:
        return whereSightMeets(line, shots.station, shots.all[2].azimuth);
    case text::LineDistNote:
        return offsetFromLine(line, shots.station, {right, behind, up}, rules.scale);
    case text::LineIntersectNote:
        return cornerOf(line, {place(2), place(3)});
    default:
        return footOnLine(line, third ? *third : place(2));
    }
}

} // namespace

bool CornerSights::beginAt(const QString &comment) { return comment.startsWith(u"--") && methodIn(comment) != 0; }

std::map<qsizetype, QString> CornerSights::lengthened(double by, const JobState &job) const
{
    const ReductionRules rules{job.units};
    const double near = job.units.ConvertDistance(0.1, unit::Metre, unit::Display);
    Found found = readComments(lines, sight, job.units);
    if (found.sights.size() < 2)
        return {};
    LineShots corner{.all = {slotOf(shotIn(lines[sight], job.units))}, .station = {0, 0, 0}};
    const PntXYZ recorded = corner.placeOf(0, rules);
    std::optional<PntXYZ> third;
    if (found.third) { // square to the line, on the side that is as far from the station
        if (station < 0)
            return {};
        const auto placeIn = [this](qsizetype line) {
            return PntXYZ{numberIn(lines[line], eastField), numberIn(lines[line], northField), 0};
        };
        qsizetype point = sight + 1;
        while (point < lines.size() - 1 && isRemark(lines[point]))
            ++point;
        const double azimuth = azm(found.shots.placeOf(0, rules), found.shots.placeOf(1, rules)),
                     away = dist(placeIn(point), *found.third), fromStation = dist(placeIn(station), *found.third);
        for (const double turn : {90, -90}) {
            const PntXYZ place = traversed(recorded, azimuth + turn, away);
            if (std::abs(dist(found.shots.station, place) - fromStation) < near)
                third = place;
        }
        if (!third)
            return {};
    }
    const auto before = solve(found, third, rules);
    if (!before || !(dist(*before, recorded) < near)) // edited since
        return {};
    std::map<qsizetype, QString> right;
    for (std::size_t slot = 0; slot < found.sights.size(); ++slot) {
        double &slope = found.shots.all[slot].shot->slope;
        if (!isDefined(slope))
            continue;
        slope += by;
        QStringList fields = lines[found.sights[slot]].split(u',');
        fields[slopeField] = QStringLiteral("SD") + QString::number(slope, 'f', 4);
        right.emplace(found.sights[slot], fields.join(u','));
    }
    const auto now = solve(found, third, rules);
    if (!now)
        return {};
    const PntXYZ place{
        recorded.x + now->x - before->x, recorded.y + now->y - before->y, recorded.z + now->z - before->z};
    const Shot hit = shotReducedTo({dist(found.shots.station, place), place.z}, {}, rules);
    const RawRecords records(job, {});
    constexpr int decimals = 3; // of seconds
    QStringList fields = lines[sight].split(u',');
    fields[circleField] = QStringLiteral("AR") + records.FormatAngle(azm(found.shots.station, place), decimals);
    fields[zenithField] = QStringLiteral("ZE") + records.FormatAngle(hit.zenith, decimals);
    fields[slopeField] = QStringLiteral("SD") + QString::number(hit.slope, 'f', 4);
    right.emplace(sight, fields.join(u','));
    return right;
}
