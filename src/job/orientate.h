#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/instrumentkind.h"

#include <QString>

#include <optional>

/// Looks points up by their exact name: in the open project, or in a replay.
class PointSource {
public:
    virtual ~PointSource() = default;
    virtual std::optional<Pnt> pointRecord(const QString &name) const = 0;
    /// Returns the name of the point that a record means. Names in older projects may contain commas, which records
    /// cannot.
    virtual QString nameInRecords(const QString &recorded) const { return recorded; }
};

/// Returns whether both are the same place. Differences of up to 0.0005 are ignored, because lists round to three
/// decimals.
bool isAtPlace(const PntXYZ &one, const PntXYZ &other);

/// The orientation of the instrument: its station, its backsight, and which parts of the set-up are known. Points are
/// remembered by name and looked up when needed, so a deleted point is gone, and a corrected one takes the set-up
/// along. This is a value: another thread works on a copy of its own.
class COrientate {
public:
    explicit COrientate(const PointSource *points = nullptr) : m_points(points) { }
    void setPoints(const PointSource *points) { m_points = points; }

    /// Forgets the points and that anything is known. Angles and heights keep their values.
    void Clear();
    /// Returns whether station, azimuth and instrument height are known. With `withObservation`, the backsight reading
    /// must be known as well, and the azimuth is updated from the two points.
    bool IsComplete(bool withObservation);
    void ComputeBacksightAzimuth();

    void SetOccupiedPoint(const QString &name) { m_occupied = name; }
    void SetBacksightPoint(const QString &name) { m_backsight = name; }
    std::optional<Pnt> GetOccupiedPoint() const { return find(m_occupied); }
    std::optional<Pnt> GetBacksightPoint() const { return find(m_backsight); }
    const QString &backsightName() const { return m_backsight; }
    bool usesPoint(const QString &name) const { return !name.isEmpty() && (name == m_occupied || name == m_backsight); }
    /// Returns whether the set-up is no longer valid after `before`, one of its points, has got another place: the
    /// station has moved, or the direction to the backsight has changed.
    bool isInvalidatedByMoveFrom(const Pnt &before) const;
    /// Returns whether the point is the station of a total station. Ignores case unless another point has that name.
    bool IsOccupiedPoint(const QString &name, InstrumentKind instrument) const;
    bool IsBacksightPoint(const QString &name, InstrumentKind instrument) const;

    /// Updates the set-up after a point was renamed.
    void pointRenamed(const QString &oldName, const QString &newName);
    /// Clears the orientation if it used the point, and returns whether it did.
    bool pointDeleted(const QString &name);

    double backsightAzimuth = 0; // from north, whatever the project's direction type
    Shot backsightShot; // its circle reading corresponds to backsightAzimuth
    double instrumentHeight = 0; // project unit
    bool azimuthSet = false;
    bool observationSet = false;
    bool heightSet = false;

private:
    std::optional<Pnt> find(const QString &name) const;
    bool isNameOf(const QString &used, const QString &name) const;

    const PointSource *m_points; // borrowed: the project outlives its set-ups
    QString m_occupied; // empty: not set
    QString m_backsight;
};
