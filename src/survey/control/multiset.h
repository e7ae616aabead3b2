#pragma once

#include "job/orientate.h"
#include "job/points/pointevent.h"

#include <QStringList>

#include <deque>
#include <vector>

class RawWriter;

/// One sight of a set.
struct structMultiSetObsRec {
    Shot shot; // on face 1; its reading may lie beyond 0 or 360, next to the target's first one
    bool isFaceTwo = false;
    bool isActive = true;
};

struct SetMean {
    Shot mean;
    Shot deviation; // of one observation, divided by their number
};

/// A target and all sights to it.
struct structMultiSetListRec {
    QString name;
    bool isBacksight = false;
    bool isStored = false; // a foresight's point, or the backsight's reciprocal elevation
    std::vector<structMultiSetObsRec> observations = {};

    bool mayMeasure() const { return isBacksight || !isStored; }
    int countOnFace(bool isFaceTwo) const;
    void AddObservation(const Shot &shot);
    /// Of the active observations.
    SetMean ReduceTarget() const;
    /// Where to turn for the next sight: the first active one, on the face that has fewer.
    std::optional<Shot> nextSight() const;
};

/// The targets of one measurement in sets; the backsight is the first.
struct MultiSet {
    COrientate orientation;
    bool isInForce = false; // that set-up; it comes into force with the first point
    std::deque<structMultiSetListRec> targets;

    void NewList(const COrientate &setup);
    /// Null when the name is in the list already.
    structMultiSetListRec *AddTarget(const QString &name);
    bool hasTarget(const QString &name) const;
    void pointRenamed(const QString &oldName, const QString &newName);
    /// The sights of a point that was taken back or deleted wait for another one.
    void followPoints(const std::vector<PointEvent> &events);
    /// Foresights without a point.
    QStringList unstoredTargets() const;
    /// The set-up with the backsight's mean.
    COrientate meanOrientation() const;
    /// The set-up and the rounds; the point's own record follows them.
    void WriteRawRecords(
        RawWriter &records, const structMultiSetListRec &target, const Pnt &point, double targetHeight) const;
};

Shot ToOtherFace(Shot shot);
/// As the instrument showed it.
Shot ToRawReading(const structMultiSetObsRec &observation);
