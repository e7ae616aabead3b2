#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QString>

#include <optional>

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

/// One orientation of the instrument: where it stands, what it was oriented to, and how much of that is known.
/// Points are remembered by name and looked up when asked for: a deleted one is gone, and one that was corrected takes
/// the set-up along. The record is a value: another thread works on a copy of its own.
class COrientate {
public:
    explicit COrientate(const PointSource *points = nullptr) : m_points(points) { }
    void setPoints(const PointSource *points) { m_points = points; }

    /// Forgets the points and what was established; the numbers stay.
    void Clear();
    /// Station, azimuth and instrument height are known, and the backsight reading when asked for. Brings the azimuth
    /// up to date when both points are set.
    bool IsComplete(bool withObservation, const CSurveyUtility &units);
    void ComputeBacksightAzimuth(const CSurveyUtility &units);

    void SetOccupiedPoint(const QString &name) { m_occupied = name; }
    void SetBacksightPoint(const QString &name) { m_backsight = name; }
    std::optional<Pnt> GetOccupiedPoint() const { return find(m_occupied); }
    std::optional<Pnt> GetBacksightPoint() const { return find(m_backsight); }
    const QString &backsightName() const { return m_backsight; }
    bool usesPoint(const QString &name) const { return !name.isEmpty() && (name == m_occupied || name == m_backsight); }
    /// The point was here before. Another mark has its name by now, and the instrument looks elsewhere from it.
    bool isInvalidatedByMoveFrom(const Pnt &before) const;
    /// Names are compared without regard to case. Only total stations stand on a point.
    bool IsOccupiedPoint(const QString &name, InstrumentKind instrument) const;
    bool IsBacksightPoint(const QString &name, InstrumentKind instrument) const;

    /// Changes the direction type of the units. The backsight azimuth follows, so the instrument looks where it did.
    void SetDirectionType(CSurveyUtility &units, int directionType);

    /// A renamed point stays the station it was.
    void pointRenamed(const QString &oldName, const QString &newName);
    /// True when the orientation rested on the point; it is cleared then.
    bool pointDeleted(const QString &name);

    double backsightAzimuth = 0; // degrees, in the project's direction type
    Shot backsightShot; // its circle reading belongs to the azimuth
    double instrumentHeight = 0; // project unit
    bool azimuthSet = false;
    bool observationSet = false;
    bool heightSet = false;

private:
    std::optional<Pnt> find(const QString &name) const;

    const PointSource *m_points; // borrowed: the project outlives its set-ups
    QString m_occupied; // empty: not set
    QString m_backsight;
};
