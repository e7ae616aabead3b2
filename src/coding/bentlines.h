#pragma once

#include "coding/path.h"
#include "job/points/pointnews.h"

#include <QHash>
#include <QObject>
#include <QSet>

#include <map>
#include <optional>
#include <set>

class CFigures;
class CSvPnts;
class CSurveyUtility;
class JobQuestions;
struct figure_rec;

/// An arc runs through three points. Where only some of them are moved, as by a revised list that lacks the middle one,
/// it becomes another arc, and after the step the surveyor is told which. Who measures a point of it again has a better
/// arc, and knows. Who corrects records is told what they do not take along.
///
/// A straight side that was divided runs through the points computed on it. Where its corners move without these, the
/// line would zigzag, and with it areas, volumes and drawings: the surveyor is asked whether it goes past them.
class BentLines : public QObject {
public:
    /// All borrowed; they outlive this object.
    BentLines(CSvPnts &points, CFigures &figures, const CSurveyUtility &units, JobQuestions &questions);

private:
    void note(const std::vector<PointNews> &news);
    void tell();
    /// In words; empty when it is as it was. The vertex is its first.
    QString changeOf(const Path &line, std::size_t start);

    /// A line, by its first vertex, and the points that were computed on its straight sides and lie beside them now.
    struct Divided {
        VertexId start;
        QStringList points;
        QStringList kept; // computed from them, too, and corners all the same: a post was moved for a gate
    };
    PntXYZ before(const PathVertex &vertex) const;
    bool mayBeDivided(const Path &line) const;
    bool isMeasured(const QString &name) const;
    double heightOnSide(const QString &name) const;
    /// Those that were computed from points that have moved, also if they were slid along or measured as built since.
    /// The next post of a fence was not computed from the one before.
    QSet<QString> computedOn(const std::set<const figure_rec *> &lines) const;
    /// Where the line turned between these vertices, if it did. Whoever moves a post far aside makes a corner of it.
    std::optional<std::size_t> cornerBetween(
        const Path &line, std::size_t from, std::size_t to, const QSet<QString> &computed) const;
    /// Nothing while none of them lies farther from the side than before.
    QStringList besideSide(const Path &line, std::size_t from, std::size_t to) const;
    std::vector<Divided> besideSides(const std::set<const figure_rec *> &lines) const;
    void offerStraight(const std::vector<Divided> &divided);
    double metres(double length) const; // in the unit of the job

    CSvPnts &m_points;
    CFigures &m_figures;
    const CSurveyUtility &m_units;
    JobQuestions &m_questions;
    struct Former {
        PntXYZ place;
        bool isCorrected = false; // in the records
    };
    QHash<QString, Former> m_moved;
    std::map<VertexId, Path> m_told; // as they were, by their middle vertices: the other points may follow
};
