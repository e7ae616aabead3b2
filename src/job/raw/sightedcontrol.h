#pragma once

#include "job/orientate.h"

/// The known points that free stations were found from, as a replay reads them.
class SightedControl {
public:
    /// The record only tells a stored point again, as those of a free station do before its sights.
    void tellAgain(const Pnt &point);
    void sight(const QString &name, bool hasDistance);
    /// A point is stored: the station, if there were sights.
    void store(const Pnt &point);
    /// The instrument stands there, perhaps as before. Then it rests on the same points, unless one has moved: the
    /// surveyor knew that.
    void setUp(const QString &station, bool isAsBefore);
    void rename(const QString &oldName, const QString &newName);
    void remove(const QString &name);
    /// Those of the set-up in force, where they lay when its station was found.
    StationControl ofSetup() const;

private:
    struct Known {
        Pnt then;
        PntXYZ now;
    };
    void follow(const Pnt &point);

    std::vector<Pnt> m_toldAgain;
    StationControl m_sighted; // for the next point
    QString m_station; // the last free one, until the instrument is set up
    std::vector<Known> m_ofStation, m_ofSetup;
};
