#include "datamodel/points/pointstorebase.h"

#include "datamodel/points/points.h"

CgPoint *CSvPnts_QMBase::GetPointById(long) { return nullptr; }

std::optional<QString> crds_idToStr(CSvPnts_QMBase &store, long id)
{
    const CgPoint *point = store.GetPointById(id);
    return point ? std::optional(point->getName()) : std::nullopt;
}

bool crds_pntExists(CSvPnts_QMBase &store, long id) { return store.GetPointById(id) != nullptr; }

bool crds_nameInRange(const CSvPnts_QMBase &store, const QString &name, const QString &first, const QString &last)
{
    return store.names().IsNameInRange(name, first, last);
}
