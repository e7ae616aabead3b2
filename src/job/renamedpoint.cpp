#include "job/renamedpoint.h"

#include "job/points/pointstore.h"

void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName)
{
    job.orientation.pointRenamed(oldName, newName);
    const auto follow = [&](Pnt &point) {
        if (point.name == oldName)
            point.name = newName;
    };
    TscStat::Traverse &traverse = job.station.traverse;
    for (Pnt *point : {&traverse.occupied, &traverse.backsight, &traverse.previousBacksight, &traverse.travStation,
             &traverse.travForesight, &job.station.referenceA, &job.station.referenceB})
        follow(*point);
    for (TraverseStation &station : job.traverse)
        follow(station.point);
    for (TscStat::LocalizationPoint &pair : job.localizationPoints)
        follow(pair.point);
}

void eachRenamed(
    const std::vector<PointNews> &news, const std::function<void(const QString &oldName, const QString &newName)> &tell)
{
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Renamed)
            tell(point.oldName(), point.name);
    }
}
