#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QStringList>

class CSvPnts;

/// A point that has given up its name.
struct FormerPoint {
    enum Reason { Deleted, Renamed, TakenBack }; ///< the last one as if it had never been there

    PntXYZ place;
    Reason reason = Deleted;
    int role = 0; ///< of one that was deleted from the staking list
};

/// The names that renamed points have had, by their present ones.
class NamesBefore {
public:
    void rename(const QString &from, const QString &to);
    void remove(const QString &name) { m_names.remove(name); }
    /// The point has a name again that it had before.
    bool isBack(const QString &name) const { return m_names.value(name).count(name) > 1; }
    /// Another point that had this name has one of its former names.
    bool areExchanged(const QString &name) const;

private:
    QHash<QString, QStringList> m_names;
};

/// By the names that they had, as the raw data files tell: of each name the last one, and one that was taken back only
/// where there was no other. For whoever gets a point of that name on a later day. It reads the whole files.
QHash<QString, FormerPoint> readFormerPoints(CSvPnts &points, NamesBefore *names = nullptr);
