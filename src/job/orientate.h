#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QStringList>

#include <optional>
#include <vector>

class CSurveyUtility;

/// Where points are looked up by their exact name: the open project, or the points of a replay.
class PointSource {
public:
    virtual ~PointSource() = default;
    virtual std::optional<Pnt> pointRecord(const QString &name) const = 0;
    /// The name of the point that a record means. Names of older projects may hold commas, which records cannot.
    virtual QString nameInRecords(const QString &recorded) const { return recorded; }
};

/// Whether that is the same place: a list of points that comes back with three decimals has moved nothing.
bool isAtPlace(const PntXYZ &one, const PntXYZ &other);

/// The known points that a free station was found from, each where it lay. One that was sighted without a distance has
/// told no height, and has none here.
struct StationControl {
    void add(Pnt known, bool hasDistance);
    static bool isAt(const Pnt &known, const PntXYZ &now);

    std::vector<Pnt> points = {};
    QStringList ofAzimuth = {}; // those that only gave the azimuth of the set-up
};

/// One orientation of the instrument: where it stands, what it was oriented to, and how much of that is known.
/// Points are remembered by name and looked up when asked for, so a deleted one is gone. It holds while they lie where
/// they lay when they were set: a station that was typed over and taken back is the station again. The record is a
/// value: another thread works on a copy of its own.
class COrientate {
public:
    explicit COrientate(const PointSource *points = nullptr) : m_points(points) { }
    void setPoints(const PointSource *points) { m_points = points; }

    /// Forgets the points and what was established; the numbers stay.
    void Clear();
    /// Station, azimuth and instrument height are known, and the backsight reading when asked for; and the set-up
    /// holds. Brings the azimuth up to date when both points are set.
    bool IsComplete(bool withObservation, const CSurveyUtility &units);
    void ComputeBacksightAzimuth(const CSurveyUtility &units);

    void SetOccupiedPoint(const QString &name);
    void SetBacksightPoint(const QString &name) { m_backsight = known(name, m_backsightPlace); }
    std::optional<Pnt> GetOccupiedPoint() const { return find(m_occupied); }
    std::optional<Pnt> GetBacksightPoint() const { return find(m_backsight); }
    /// Its points lie where they lay, as far as that turns or lifts what is measured.
    bool holds() const { return holdsWith({}); }
    /// It holds once these points lie there.
    bool holdsWith(const std::vector<Pnt> &moved) const;
    bool restsOn(const QString &name) const;
    /// The station was found from these, and has to be found anew when one of them lies elsewhere.
    void restOn(const StationControl &control) { m_control = control; }
    /// And on this one, at that place.
    void restAlsoOn(const Pnt &known) { m_control.points.push_back(known); }
    /// They are no control of the station: another azimuth does not rest on them.
    void takeAzimuthFrom(const StationControl &control);
    const StationControl &control() const { return m_control; }
    /// One of those lies elsewhere by now, so the station is as far off as it is; or of those of the azimuth.
    bool hasOldControl(bool ofAzimuth = false) const;
    /// Takes over what the station was found from, where the instrument still stands on it.
    void restOnControlOf(const COrientate &before);
    /// From now on it holds for the places that they have now, or for those that they had.
    void holdForPresentPlaces();
    void holdForStationAt(const PntXYZ &place) { m_occupiedPlace = place; }
    void holdForBacksightAt(const PntXYZ &place) { m_backsightPlace = place; }
    /// Names are compared without regard to case. Only total stations stand on a point.
    bool IsOccupiedPoint(const QString &name, InstrumentKind instrument) const;
    bool IsBacksightPoint(const QString &name, InstrumentKind instrument) const;

    /// Changes the direction type of the units. The backsight azimuth follows, so the instrument looks where it did.
    void SetDirectionType(CSurveyUtility &units, int directionType);

    /// A renamed point stays the station it was.
    void pointRenamed(const QString &oldName, const QString &newName);
    /// True when the orientation rested on the point, or had to wait for it to come back to its place; it is cleared
    /// then.
    bool pointDeleted(const QString &name, const PntXYZ &place);

    double backsightAzimuth = 0; // degrees, in the project's direction type
    Shot backsightShot; // its circle reading belongs to the azimuth
    double instrumentHeight = 0; // project unit
    bool azimuthSet = false;
    bool observationSet = false;
    bool heightSet = false;

private:
    QString known(const QString &name, PntXYZ &place) const;
    std::optional<Pnt> find(const QString &name) const;

    const PointSource *m_points; // borrowed: the project outlives its set-ups
    QString m_occupied; // empty: not set
    QString m_backsight;
    PntXYZ m_occupiedPlace; // where they lay when they were set
    PntXYZ m_backsightPlace;
    StationControl m_control; // of a free station
};
