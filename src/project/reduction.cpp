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
