#include "document/points/referredpoints.h"

#include "document/lxdocqm.h"
#include "document/points/ownnames.h"

#include <map>

namespace {

const QString mark = QStringLiteral("Survey points that the roads run through");

/// The names of the points, each with whether a chain curves there.
using ReferredNames = std::map<QString, bool>;

void addNames(const CoordGeomType &element, ReferredNames &names)
{
    for (const PointType *point : element.childList<PointType>())
        if (point->hasValue_PntRef())
            names.emplace(point->getPntRef(), false);
    const auto chain = dynamic_cast<const Chain *>(&element);
    for (std::size_t i = 0; chain && !chain->isBoundToDesignPoints() && i < chain->pointRefs().size(); ++i)
        names[chain->pointRefs()[i]] |= chain->isCurvePoint(i);
}

ReferredNames referredNames(const LXDocQM &design)
{
    ReferredNames names;
    for (const AlignmentQM *road : allRoads(design)) {
        if (const Start *start = road->getStart(); start && start->hasValue_PntRef())
            names.emplace(start->getPntRef(), false);
        for (const CoordGeom *line : road->coordGeom())
            for (const CoordGeomType *element : line->GeomList())
                addNames(*element, names);
    }
    return names;
}

std::vector<CgPoints *> markedSets(const LXDocQM &file)
{
    std::vector<CgPoints *> sets;
    for (CgPoints *set : file.cgPoints().childList<CgPoints>())
        if (set->getDesc() == mark)
            sets.push_back(set);
    return sets;
}

} // namespace

std::unique_ptr<CgPoints> copyOfReferredPoints(const LXDocQM &design)
{
    const CgPoints *project = design.cgPoints().activeSet();
    if (!project)
        return nullptr;
    auto copies = std::make_unique<CgPoints>();
    for (const auto &[name, isOnCurve] : referredNames(design)) {
        const CgPoint *point = project->points().find(QByteArrayView(name.toUtf8()));
        if (!point)
            continue;
        std::unique_ptr<CgPoint> copy = copies->copyOf(*point);
        copy->setPointGeometry(isOnCurve ? EnumPointGeometryType::curve : EnumPointGeometryType::point);
        copies->points().append(std::move(copy));
    }
    if (copies->points().isEmpty())
        return nullptr;
    copies->setName(project->getName());
    copies->setDesc(mark);
    return copies;
}

void dropReferredPoints(LXDocQM &file)
{
    for (const CgPoints *set : markedSets(file))
        file.cgPoints().takeChild(set);
}

QHash<QString, QString> renameReferredPoints(LXDocQM &file, const LXDocQM &design)
{
    QHash<QString, QString> newNames;
    for (CgPoints *set : markedSets(file))
        for (CgPoint *point : set->points()) {
            const auto isTaken = [&](const QString &name) {
                return isElsewhere(file.FindDesignPoint(name), *point)
                    || isElsewhere(design.FindDesignPoint(name), *point);
            };
            const QString name = point->getName();
            QString free = name;
            for (int i = 2; isTaken(free); ++i)
                free = QStringLiteral("%1_%2").arg(name).arg(i);
            if (free == name)
                continue;
            set->points().rename(point, free);
            newNames.insert(name, free);
        }
    return newNames;
}

void keepReferredPoints(LXDocQM &file)
{
    for (CgPoints *set : markedSets(file))
        set->resetValue_Desc();
}
