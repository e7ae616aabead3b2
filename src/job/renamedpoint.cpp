#include "job/renamedpoint.h"

#include "job/points/pointstore.h"

static void follow(Pnt &point, const QString &oldName, const QString &newName)
{
    if (point.name == oldName)
        point.name = newName;
}

void followRenamedPoint(
    TscStat::Traverse &traverse, std::vector<TraverseStation> &stations, const QString &oldName, const QString &newName)
{
    for (Pnt *point : {&traverse.occupied, &traverse.backsight, &traverse.previousBacksight, &traverse.travStation,
             &traverse.travForesight})
        follow(*point, oldName, newName);
    for (TraverseStation &station : stations)
        follow(station.point, oldName, newName);
}

void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName)
{
    job.orientation.pointRenamed(oldName, newName);
    followRenamedPoint(job.station.traverse, job.traverse, oldName, newName);
    for (Pnt *point : {&job.station.referenceA, &job.station.referenceB})
        follow(*point, oldName, newName);
    for (structPntPairs &pair : job.localizationPoints)
        follow(pair.point, oldName, newName);
}

void eachRenamed(const std::vector<PointEvent> &events,
    const std::function<void(const QString &oldName, const QString &newName)> &tell)
{
    for (const PointEvent &point : events) {
        if (point.kind == PointEvent::Renamed)
            tell(point.oldName(), point.name);
    }
}
