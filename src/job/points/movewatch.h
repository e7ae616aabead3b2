#pragma once

#include "foundation/geometry/transformrecords.h"
#include "job/points/takennames.h"

class COrientate;
class CSvPnts;
class JobQuestions;
class PointOrigin;
struct Consequences;
struct JobState;

/// A point of this name is there, but no longer at this place.
bool liesElsewhere(const CSvPnts &points, const QString &name, const PntXYZ &before);
/// A set-up that has seen a point elsewhere is right itself, although it may rest on the old place: the peg was hit.
bool isSeenFromSetup(const PointOrigin &origin, bool isReceived);
/// What becomes of the set-up in force once these points lie there.
void noteSetup(Consequences &found, const COrientate &setup, const std::vector<Pnt> &places);
/// The control points of those pairs of the local transformation that were given the coordinates of this point, as they
/// are or as they were before the transformation moved it.
QStringList pairsTakenFrom(const JobState &job, const Pnt &point, const LocalTransformation &movedBy = {});

/// Tells after a step what rests on the old places of its points, unless the surveyor was asked before, and ends a
/// set-up on one of those. So no way of storing a point can forget it.
class MoveWatch : public QObject {
    Q_OBJECT

public:
    /// All borrowed; they outlive this object.
    MoveWatch(CSvPnts &points, JobState &job, JobQuestions &questions);

private:
    void note(const std::vector<PointNews> &news);
    bool isBackElsewhere(const PointNews &point);
    void notePairs(const PointNews &corrected);
    void tell();
    /// For the surveyor. Ends a set-up that rests on the old places.
    QString consequencesOf(const std::vector<Pnt> &before);
    /// Without those that are other marks, and only have the names of the former ones.
    void noteDirection(const Pnt &before, const QString &name);
    void askForSameMarks(std::vector<Pnt> &before, const QSet<QString> &inDoubt);
    void endSetup(const std::vector<Pnt> &moved);

    CSvPnts &m_points;
    JobState &m_job;
    JobQuestions &m_questions;
    std::vector<Pnt> m_moved; // by the last step; where they lay before
    QSet<QString> m_names; // theirs: a whole project may be moved at once
    bool m_isOpen = false; // and nobody has told
    QSet<QString> m_inDoubt; // of them, those that may only have got the names of others
    QSet<QString> m_turning; // of them, those that were not only lifted
    QSet<QString> m_rising; // and those that did not only move in plan
    qint64 m_since = 0;
    TakenNames m_taken;
    QSet<QString> m_formerControl; // of the local transformation; deleted since
    bool m_isOfFit = false; // one of these, stored anew elsewhere
    QStringList m_pairs; // of the local transformation, that were taken from points whose records were corrected
};
