#pragma once

#include "coding/path.h"
#include "job/points/pointnews.h"

#include <QHash>
#include <QObject>

#include <map>

class CFigures;
class CSvPnts;
class CSurveyUtility;
class JobQuestions;

/// An arc runs through three points. Where only some of them are moved, as by a revised list that lacks the middle one,
/// it becomes another arc, and after the step the surveyor is told which. Who measures a point of it again has a better
/// arc, and knows. Who corrects records is told what they do not take along.
class BentArcs : public QObject {
public:
    /// All borrowed; they outlive this object.
    BentArcs(CSvPnts &points, const CFigures &figures, const CSurveyUtility &units, JobQuestions &questions);

private:
    void note(const std::vector<PointNews> &news);
    void tell();
    /// In words; empty when it is as it was. The vertex is its first.
    QString changeOf(const Path &line, std::size_t start);

    CSvPnts &m_points;
    const CFigures &m_figures;
    const CSurveyUtility &m_units;
    JobQuestions &m_questions;
    QHash<QString, PntXYZ> m_moved; // where they lay before
    std::map<VertexId, Path> m_told; // as they were, by their middle vertices: the other points may follow
};
