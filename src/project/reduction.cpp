#include "project/reduction.h"

#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "corrections/setuprecord.h"
#include "job/jobstate.h"
#include "job/notes/recordwords.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/settings/unitchoice.h"

#include <set>

/// With these values, and the units that it names.
static QString withReduction(const QString &record, const JobState &job, const UnitChoice &right)
{
    RawRecords records(job, {});
    records.WriteUnits(right.directionType, right.distanceUnit, right.angleUnit, right.scaleFactor, right.correction);
    const QStringList values = QString::fromUtf8(records.lines()).split(u',');
    QStringList fields = record.split(u',');
    for (const int field : {3, 4}) {
        if (field < fields.size())
            fields[field] = values[field];
    }
    return fields.join(u',');
}

std::optional<Failure> correctReduction(
    CQuillmarkDoc &project, const UnitChoice &right, const std::function<bool(const Consequences &found)> &isWanted)
{
    const CTDSRaw &raw = project.rawFile();
    std::optional<Progress::Part> work(std::in_place, raw.progress());
    RawFiles files;
    if (auto failure = files.read(raw))
        return failure;
    qsizetype last = files.lines.size() - 1;
    while (last > 0 && !isRecord(files.lines[last], "MO"))
        --last;
    const auto positions = project.recordedPositions();
    const QString record = withReduction(files.lines.value(last), project.job(), right);
    const Corrected corrected
        = correct(raw, files.lines, correctionOf(raw, files.lines, last, record, positions.get()), positions.get());
    Consequences found = findConsequences(raw, corrected.change(), positions.get());
    found.ofResults = found.movedPoints == 0 && tellOfMeasuredAside(raw);
    work.reset();
    if (!isWanted(found))
        return std::nullopt;
    QString backup;
    if (auto failure = editMarked(project, [&](CTDSRaw &edited) {
            return files.write(edited, corrected, recordWords::heightsOfCorrection, found.standsOnThese, backup);
        }))
        return failure;
    const QString nextName = project.nextPointId().GetNextPointIdString();
    auto failure = project.Replay(ReplayMode::RecomputeAll);
    project.nextPointId().SetNextPointIdText(nextName);
    return failure;
}

namespace {

/// The scale factor in force, and what it may have been taken from.
struct TakenScale {
    double before = 1; ///< the one until then
    std::vector<COrientate> setups = {}; ///< since then
    std::set<double> fits = {}; ///< the scales of all fits that the site has ever had
};

TakenScale findTakenScale(const CTDSRaw &raw, const QStringList &lines)
{
    RawReplay replay = raw.newReplay(ReplayMode::RestoreState);
    replay.beginPass();
    Progress::Part reading(raw.progress());
    TakenScale taken;
    constexpr int scaleField = 6; // of HA
    const QString editedFit = editedComment(QStringLiteral("HA,"));
    double scale = 1;
    for (const QString &line : lines) {
        reading.step(std::size_t(&line - lines.data()), std::size_t(lines.size()));
        replay.read(line.toUtf8());
        const JobState &state = replay.state();
        const double now = state.scale.cogoCalc_getScaleFactor();
        if (isRecord(line, "MO") && now != scale) {
            taken.before = std::exchange(scale, now);
            taken.setups.clear();
        } else if (isRecord(line, "BR")) {
            taken.setups.push_back(state.orientation);
        }
        taken.fits.insert(state.station.localization.scale);
        if (line.startsWith(editedFit)) // it went along with a pair that was corrected
            taken.fits.insert(numberIn(line.sliced(editedFit.size() - 3), scaleField));
    }
    return taken;
}

} // namespace

double scaleByPresentFit(CQuillmarkDoc &project, const std::function<double(const PntXYZ &place)> &scaleAt)
{
    RawFiles files;
    if (files.read(project.rawFile()))
        return undefined;
    TakenScale taken = findTakenScale(project.rawFile(), files.lines);
    for (COrientate &setup : taken.setups)
        setup.setPoints(&project.points());
    std::erase_if(taken.setups, [](const COrientate &setup) { return !setup.GetOccupiedPoint(); });
    JobState job = project.job();
    const double present = job.scale.cogoCalc_getScaleFactor(),
                 here = taken.setups.empty() ? undefined : scaleAt(*taken.setups.front().GetOccupiedPoint());
    const auto isFrom = [&](double fit) { // rounded to six decimals
        return std::abs(here * fit / job.station.localization.scale / present - 1) < 2e-6;
    };
    if (!isOtherScale(here, present) || std::ranges::none_of(taken.fits, isFrom))
        return undefined;
    job.scale.cogoCalc_setScaleFactor(taken.before);
    const bool isProved = std::ranges::any_of(taken.setups, [&](const COrientate &orientation) {
        SetupRecord setup{.orientation = orientation};
        ComputeOrientationResult(setup, job);
        return ::scaleEvidence(setup, here, job) == ScaleEvidence::FitsProject;
    });
    return isProved ? taken.before : std::round(here * 1e6) / 1e6;
}
