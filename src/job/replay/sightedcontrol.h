#pragma once

#include "job/orientate.h"

#include <QByteArrayView>
#include <QHash>

class RawWriter;

/// A comment record: the set-up above it rests on this known point, and holds while it lies there:
/// "--Control,PN20,N 2000.0000,E 1000.0000,EL100.0000". One that lies elsewhere by now has "Moved" behind it, and one
/// that only gave the azimuth has "Azimuth".
struct ControlNote {
    Pnt known;
    bool isMoved = false;
    bool isOfAzimuth = false;

    /// Nothing for another record.
    static std::optional<ControlNote> read(QByteArrayView record);
};
void writeControl(RawWriter &records, const StationControl &control, bool isMoved = false);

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
    /// The set-up in force rests on this one, where no sights tell it.
    void restOn(const ControlNote &note)
    {
        m_ofSetup.push_back({note.known, note.isMoved ? PntXYZ() : PntXYZ(note.known), note.isOfAzimuth});
    }
    void rename(const QString &oldName, const QString &newName);
    /// True when the set-up in force had to wait for it to come back to its place.
    bool remove(const QString &name);
    /// Those of the set-up in force, where they lay when its station was found.
    StationControl ofSetup() const;

private:
    struct Known {
        Pnt then;
        PntXYZ now;
        bool isOfAzimuth = false;
    };
    void follow(const Pnt &point);

    std::vector<Pnt> m_toldAgain; // since the last sight: other codes for all tell the whole job again
    QHash<QString, Pnt> m_mayBeSighted; // those before it
    StationControl m_sighted; // for the next point
    QString m_station; // the last free one, until the instrument is set up
    std::vector<Known> m_ofStation, m_ofSetup;
};
