#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/notes/computednote.h"
#include "job/notes/sitemove.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <functional>
#include <map>

class CSvPnts;
class PointSource;
class RawFields;
class RawWriter;
struct ReplayNote;

/// The point comes to rest on the marks onto which others were moved before, unless they lie elsewhere by now, or are
/// `along` themselves.
void writeMarks(RawWriter &records, const QString &point, ComputedNote marks, const PointSource &points,
    const QSet<QString> &along = {});

/// What has been done here to points of a list since it came. The next one may know nothing of that, and still have
/// something new. So three are compared, place and elevation each by itself: the last list, the project, and the new
/// list. It reads the whole raw data files.
class SiteEdits {
public:
    struct List {
        QHash<QString, PntXYZ> places = {}; ///< new ones of points of the project; some without an elevation
        QHash<QString, QString> codes = {}; ///< new ones
        std::function<bool(const PntXYZ &, const PntXYZ &)> isSamePlace = {};
        std::function<QStringList(const QSet<QString> &)> having = {}; ///< those that it has where they are now
        double near = 0; ///< a plan of its own coordinates comes from farther away
    };
    SiteEdits(CSvPnts &points, const List &list);

    struct Outcome {
        QStringList points = {}; ///< that the list has as they were before, or without what was done here
        /// Those of them for which it has something new as well, with both. The others stay as they are.
        QHash<QString, Pnt> merged = {};
        QStringList earlier = {}; ///< those that stay at what the last list has changed, and this one has as before
        /// By which the list's places of some have come to where they lie now, or are to lie. A plan from far
        /// away that is all new is laid onto the site by the surveyor.
        QHash<QString, SiteMove> moves = {};
        QHash<QString, SiteMove> added = {}; ///< new points that lie beside those, and are to go along
        QHash<QString, ComputedNote> marks = {}; ///< of both, those onto which that leads
    };
    Outcome compare() const;

private:
    enum Half { InPlan, InHeight };
    using Way = std::size_t; // of all moves since the last list; 0: none
    struct Step {
        Way before = 0;
        SiteMove whole = {};
        ComputedNote marks = {}; // that told where, and stayed
    };
    struct Known {
        PntXYZ listed = {}; // by the last list, or as it was typed first
        bool isListed = false, isFormerCode = false;
        bool isFormer[2] = {}; // the new list has this half as it was told before,
        bool isOfList[2] = {}; // by a list
    };
    /// Points that were moved together, or by the same typed difference.
    struct Edit {
        Way way = 0;
        qint64 east = 0, north = 0, up = 0; // thousandths beside it
        auto operator<=>(const Edit &) const = default;
        bool isMove() const { return way != 0 && east == 0 && north == 0 && up == 0; }
    };
    /// Whether the list knows of an edit, by the number of its points. Of those that are new in it, only their new
    /// places tell.
    struct Told {
        int without = 0, with = 0;
        int likelyWithout = 0, likelyWith = 0;
    };
    struct Compared {
        PntXYZ list, now, listed, merged;
        PntXYZ along = {}; // the list's place, moved as the point was; undefined where only one of both has moved it
        Edit edit = {};
    };

    void read(const ReplayNote &note);
    Step nextStep(Way before, const QString &text) const;
    void readPoint(const QString &name, const RawFields &fields, QByteArrayView record);
    Compared compareHalf(const QString &name, Half half) const;
    bool isFromFar(const QString &name) const;
    bool isPivot(const QString &name) const;
    bool isOfEarlierList(const QString &name) const;
    using Edits = std::map<Edit, Told>;
    Edits findEdits(Half half) const;
    bool goAlong(const Edit &edit, Half half) const;
    PntXYZ mergedHalf(const QString &name, Half half) const;
    PntXYZ mergedPlace(const QString &name) const;
    void addPivots(Outcome &outcome) const;

    CSvPnts &m_points;
    const List m_list;
    QHash<QString, Known> m_known;
    QHash<QString, Way> m_ways;
    QHash<Way, Step> m_steps;
    QByteArray m_computed; // the note on the next point
    QHash<QString, PntXYZ> m_merged; // by the next record
    Edits m_edits[2];
    bool m_isList = false;
};
