#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QStringList>

class CSvPnts;

/// A point that has given up its name.
struct FormerPoint {
    PntXYZ place;
    bool isRenamed = false; ///< else it was deleted
};

/// The names that renamed points have had, by their present ones.
class NamesBefore {
public:
    void rename(const QString &from, const QString &to);
    void remove(const QString &name) { m_names.remove(name); }
    /// The point has a name again that it had before.
    bool isBack(const QString &name) const { return m_names.value(name).count(name) > 1; }

private:
    QHash<QString, QStringList> m_names;
};

/// By the names that they had, as the raw data file in use tells: of each name the last one. For whoever gets a point
/// of that name on a later day. It reads the whole file.
QHash<QString, FormerPoint> readFormerPoints(CSvPnts &points, NamesBefore *names = nullptr);
