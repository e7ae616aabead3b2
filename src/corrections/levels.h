#pragma once

#include "foundation/undefined.h"

#include <QHash>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// Which elevation gave which, where benchmarks carry them from station to station.
///
/// A station that is levelled anew has lain there all the time, and takes along those that were levelled from its pegs.
/// Only what its own elevation came from stays: a level that closes would else be fed with its misclosure again and
/// again. So does what would move by more than the station, as it has stayed before.
///
/// Elevations are kept as they were before the site was raised, so that those of different days compare.
class Levels {
public:
    struct Place {
        QString name = {}; ///< empty for a benchmark that is no point
        double elevation = undefined;
    };
    /// The same levels as these, but for corrections and new ones.
    void follow(const Levels &former) { m_former = &former; }
    void beginPass();
    void rename(const QString &oldName, const QString &newName);
    void occupy(const Place &station) { begin(station); }
    void observe(const QString &point, const Place &station, double rise);
    /// Otherwise than by a level.
    void give(const QString &point);
    /// Others need not be raised.
    bool isKnown(const QString &point) const { return m_names.contains(point) || m_observed.contains(point); }
    /// With the site. Whatever was levelled there stays so.
    void raise(const QString &point, double by);
    /// The last time that it was raised is undone.
    void putBack(const QString &point);
    /// It has lain there all the time.
    void adjust(const QString &point, double elevation);
    /// The next station to be levelled. The elevation told for the benchmark shows whether it has gone along.
    void sight(const Place &station, const Place &benchmark, double told);
    /// The benchmark's elevation for that. Nothing where no level has a part in it.
    std::optional<double> sighted() const;
    bool isSighted() const { return m_station >= 0; }
    /// From now on it is another station: what was levelled from there before stays.
    void level(double elevation, bool isFromNowOn);
    /// The next pass finds other elevations.
    bool isAnew() const;

private:
    struct Source {
        int station = -1;
        double rise = 0;
    };
    struct Given {
        int station = -1;
        int from = -1; // a station
        int parent = -1; // the one that gave that its elevation
        double elevation = 0;
        double told = undefined; // of the station that it came from
    };
    struct Station {
        int last = -1;
        bool isLevelled = false;
        std::vector<int> given = {}; // its elevations
        std::vector<int> taken = {}; // from there, by others
    };
    int begin(const Place &place);
    Source sourceOf(const Place &point);
    int parentOfNext(int from) const;
    const Given &at(int given) const;
    void add(Given given);
    void settle();
    void settleLike(const std::vector<Given> &former);
    void takeAlong(int number, const std::function<bool(const Given &other)> &isFollowing);
    bool isTold(const Given &given, int parent) const;
    bool isLevelled(int station) const;

    QHash<QString, int> m_names; // of stations
    QHash<QString, Source> m_observed;
    struct Raised {
        double all = 0, last = 0;
    };
    QHash<QString, Raised> m_raised; // with the site, since they are known
    std::vector<Station> m_stations, m_stationsBefore; // in the last pass
    std::vector<Given> m_given, m_before;
    bool m_isOther = false; // this pass has found other levels than the last one
    int m_station = -1; // the next one
    Source m_benchmark;
    double m_stationRaised = 0, m_benchmarkRaised = 0;
    double m_told = undefined;
    const Levels *m_former = nullptr;
};
