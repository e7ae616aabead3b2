#pragma once

#include "survey/localization/pointcells.h"
#include "survey/localization/pointmove.h"

#include <QHash>
#include <QSet>
#include <QStringList>
#include <QVarLengthArray>

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <vector>

class CSvPnts;
struct ReplayNote;

/// The steps by which each point was moved, as the records tell them. Points that were moved together have gone the
/// same way, also those that were typed or imported anew since.
class MovedWays {
public:
    /// That tell where points are about to be moved.
    struct Marks {
        QStringList ofPlan = {}, onSite = {};
    };
    explicit MovedWays(CSvPnts &points) : MovedWays(points, Marks(), {}, false) { }
    /// Where the surveyor left all those out before that he has chosen now, he may mean them alone.
    MovedWays(CSvPnts &points, const Marks &marks, const QStringList &chosen, bool mayBeAlone);

    /// Also before another point got its name.
    bool hasEverMoved(const QString &point) const { return m_ways.contains(point); }
    /// One of those that were chosen, by hand and not with a list.
    bool wasTyped(const QString &point) const;
    /// Since it was given.
    bool hasMoved(const QString &point) const { return m_ways.value(point).now != 0; }
    /// A list has brought some of these since they were moved, and they have gone along.
    bool haveGoneAlong(const QStringList &points) const
    {
        return std::ranges::any_of(points, [this](const QString &point) { return m_goneAlong.contains(point); });
    }
    /// So many times as long as then are its distances to others that came along.
    double scaleOf(const QString &point) const { return m_steps[m_ways.value(point).now].whole.scale; }
    /// Of these, the ones that have gone where this step would take them from their first places.
    using Move = std::function<PntXYZ(const PntXYZ &place)>;
    QStringList thatWent(const QStringList &names, const Move &move) const;
    /// By these points, each with its name, the latest first.
    std::vector<std::pair<QString, SiteMove>> stepsOf(const QStringList &names) const;

    /// Other places of the marks when others were moved from those of the plan onto those on the site, the latest
    /// first. They may have been revised, corrected, renamed or measured by somebody else since.
    std::vector<QHash<QString, PntXYZ>> formerMarks() const;

    /// Some places where they are and where they are to lie.
    struct Places {
        std::vector<PntXYZ> before, after;
    };
    struct Further {
        FurtherWays ways = {}; ///< each point goes as the one that had its name, else as most of them
        QStringList points = {}; ///< that have gone these
        bool isLikely = false; ///< else more have stayed
    };
    /// Whether others were brought the same way from the same places.
    bool leadTo(const Places &places) const;
    /// Those that have been moved on since take new points of these names along.
    Further furtherWays(const Places &laid, const QStringList &names) const;
    /// That lie there still, or have until others got their names.
    QStringList pointsAt(const Places &places, bool orFormer) const;
    /// Others lie beside this point, since the same step has brought them there that is to move it now.
    QStringList alreadyMoved(const QString &point, const Places &places) const;

private:
    using Way = std::size_t; // 0: not moved
    struct Step {
        Way before = 0;
        SiteMove move = {}, whole = {}; // alone, and with those before
        ComputedNote marks = {}; // that told where, and stayed
    };
    struct Ways {
        Way now = 0;
        QVarLengthArray<Way, 1> former = {}; // until another point got the name
        Way sinceFormer = 0; // the first step
    };
    /// Where a way has led that began with some places.
    struct End {
        Way first = 0; // that has led there; 0 where the way began elsewhere
        Way lastLeft = 0; // of the first: the last step by which some have gone on from there
        SiteMove since = {};
        ComputedNote marks = {}; // since then
        std::vector<PntXYZ> places = {};
    };

    void begin(const QString &name);
    void readDeletion(QByteArrayView record);
    void read(const ReplayNote &note);
    void readMarks(QByteArrayView record);
    void readChosen(QByteArrayView record);
    Way stepFrom(Way way, const QString &text);
    ComputedNote marksOfNext() const;
    std::vector<Way> partsTo(const Places &places) const;
    std::vector<End> endsFrom(const Places &laid) const;
    Way endOf(const Ways &ways, const std::vector<End> &ends) const;
    PointCells<Way> endsInPlan(const std::vector<End> &ends) const;
    bool hasStep(Way way, const Places &places) const;
    QStringList pointsOf(Way way) const;
    bool wasWithoutChosen(Way way) const { return m_mayBeAlone && m_toCome == 0 && way >= m_allCame; }

    CSvPnts &m_points;
    std::vector<Step> m_steps{1};
    std::map<std::pair<Way, QString>, Way> m_next;
    QHash<QString, Ways> m_ways;
    QString m_moving; // by the next record
    QSet<QString> m_goneAlong;
    QStringList m_ofPlan;
    QHash<QString, PntXYZ> m_onSite;
    QHash<QString, PntXYZ> m_inPlan; // of the plan's marks, those that were chosen
    QByteArray m_bases; // of the last computed point
    QByteArray m_computed; // the note on the next point
    std::vector<QHash<QString, PntXYZ>> m_markPlaces; // the latest last
    struct Chosen {
        bool hasCome = false, isTyped = false;
    };
    QHash<QByteArray, Chosen> m_chosen; // as records name them
    bool m_mayBeAlone, m_isList = false;
    qsizetype m_toCome = 0;
    Way m_allCame = 0; // the first step since
};
