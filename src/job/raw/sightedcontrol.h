#pragma once

#include "job/orientate.h"

#include <QByteArrayView>

class RawWriter;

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
    /// The set-up in force rests on this one, where the file does not hold the sights.
    void restOn(const Pnt &known) { m_ofSetup.push_back({known, known}); }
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

/// Comment records that tell on which known points the set-up above them rests, and where these lay when its station
/// was found: "--Control,PN20,N 2000.0000,E 1000.0000,EL100.0000".
void writeControl(RawWriter &records, const StationControl &control);
/// Nothing for another record.
std::optional<Pnt> readControl(QByteArrayView record);
