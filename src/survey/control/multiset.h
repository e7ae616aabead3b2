#pragma once

#include "job/orientate.h"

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
    int sightsInSetup = 0; // to the backsight; without any, the surveyor has not accepted the set-up yet
    std::deque<structMultiSetListRec> targets;

    void NewList(const COrientate &setup);
    /// It is in force, and has the backsight's sights until now.
    void rest(const COrientate &setup);
    bool isSetUp() const { return sightsInSetup > 0; }
    /// Null when the name is in the list already.
    structMultiSetListRec *AddTarget(const QString &name);
    bool hasTarget(const QString &name) const;
    /// The backsight was seen on both faces, or once more after the targets.
    bool hasRound() const;
    void pointRenamed(const QString &oldName, const QString &newName);
    /// The surveyor leaves out other sights. What rests on them can be stored again, and is not until then.
    void useSight(structMultiSetListRec &target, std::size_t sight, bool isUsed);
    /// The point was taken back or deleted: its sights wait for another one.
    void pointLost(const QString &name);
    /// Foresights without a point; and the backsight, when it was observed and no point rests on it.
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
