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

void oneAfterOther(const QHash<QString, QString> &names, const std::function<QString(const QString &)> &asideOf,
    const Renaming &rename)
{
    QHash<QString, QString> takers;
    for (const auto &[before, now] : names.asKeyValueRange())
        takers.insert(now, before);
    const auto fill = [&](QString free) {
        while (takers.contains(free)) {
            const QString taker = takers.take(free);
            rename(taker, free);
            free = taker;
        }
    };
    for (const QString &name : takers.keys())
        if (!names.contains(name))
            fill(name);
    while (!takers.isEmpty()) { // the others go round
        const QString first = takers.cbegin().key(), aside = asideOf(first);
        rename(first, aside);
        takers.insert(names[first], aside);
        fill(first);
    }
}

void eachRenamed(const std::vector<PointNews> &news, const Renaming &tell)
{
    QHash<QString, QString> names;
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Renamed)
            names.insert(point.oldName(), point.name);
    }
    oneAfterOther(
        names, [](const QString &name) { return name + u','; }, tell); // which no point's name has
}
