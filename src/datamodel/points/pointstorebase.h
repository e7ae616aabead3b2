#pragma once

#include "datamodel/xml/object.h"
#include "foundation/pointnames.h"

#include <optional>

/// What lower layers know of the project's point store: points by their identifier, and the order of names. An
/// identifier is a number from 1 that the store gives to a point for as long as it exists.
class CSvPnts_QMBase : public Object {
public:
    /// None for an identifier that no point has.
    virtual CgPoint *GetPointById(long id);

    const CPntNames &names() const { return m_names; }

private:
    CPntNames m_names;
};

/// The name of a point; nullopt when there is none with this identifier.
std::optional<QString> crds_idToStr(CSvPnts_QMBase &store, long id);
bool crds_pntExists(CSvPnts_QMBase &store, long id);
bool crds_nameInRange(const CSvPnts_QMBase &store, const QString &name, const QString &first, const QString &last);
