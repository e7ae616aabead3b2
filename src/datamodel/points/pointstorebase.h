#pragma once

#include "datamodel/xml/object.h"
#include "foundation/pointnames.h"

#include <optional>

/// The part of the project's point store that lower layers use: points by their identifiers, and the order of names. An
/// identifier is a number from 1 that a point keeps as long as it exists.
class CSvPnts_QMBase : public Object {
public:
    /// Returns nullptr if no point has this identifier.
    virtual CgPoint *GetPointById(long id);

    const CPntNames &names() const { return m_names; }

private:
    CPntNames m_names;
};

/// Returns the name of a point, or nullopt if no point has this identifier.
std::optional<QString> crds_idToStr(CSvPnts_QMBase &store, long id);
bool crds_pntExists(CSvPnts_QMBase &store, long id);
bool crds_nameInRange(const CSvPnts_QMBase &store, const QString &name, const QString &first, const QString &last);
