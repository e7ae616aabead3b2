#pragma once

#include "coding/figures.h"
#include "shell/linefrompoints.h"

class TopoState;

/// One segment to draw. A point with an id is one of the project; the others are stored under the names they have.
struct DrawStep {
    PointLineKind kind = PointLineKind::Straight;
    Pnt start = {};
    Pnt end = {};
    Pnt middle = {}; // of an arc: its centre, or the point on it
    double direction = undefined; // at the start
    QString previousPoint = {}; // the point from which the line arrives there; empty where the direction was typed
    QStringList sourcePoints = {}; // points between which a typed direction or length was taken
    bool isSpline = false;
    bool joinsFigure = true;
    QStringList replaced = {}; // new points that the surveyor put in the place of stored ones
};

/// What is needed to take a step back.
struct DrawUndo {
    QString startName;
    double direction = undefined;
    QString previousPoint = {};
    QStringList created = {};
    QStringList replaced = {}; // these took the place of stored points
    VertexId vertex = 0; // where the step's segment starts
};

/// Stores what the drawing bar computes. The points, the segment and the records of a step go in together or not at
/// all, and so they are taken back.
class DrawSteps {
public:
    /// All borrowed.
    DrawSteps(CSvPnts &points, CFigures &figures, const TopoState &topo, const JobState &job)
        : m_points(points),
          m_figures(figures),
          m_topo(topo),
          m_job(job)
    {
    }

    /// The figure that a step from its last point lengthens; with 0 the next step begins a new one.
    void setFigure(int id) { m_figure = id; }
    /// The next step does not go on from the last one. A line that has no point yet waits for its first.
    void beginNewFigure();
    [[nodiscard]] std::optional<Failure> store(const DrawStep &drawn);

    /// The line that the next step goes on with.
    const figure_rec *figure() const { return m_figures.FindFigureById(m_figure); }
    /// Null when there is nothing to take back.
    const DrawUndo *last() const { return m_undo.empty() ? nullptr : &m_undo.back(); }
    /// The failure has no text when the surveyor was told already.
    [[nodiscard]] std::optional<Failure> undo();
    void clear();

private:
    std::unique_ptr<figure_rec> figureFor(const Path &segment) const;
    RawRecords recordsFor(const DrawStep &step) const;

    CSvPnts &m_points;
    CFigures &m_figures;
    const TopoState &m_topo;
    const JobState &m_job;
    int m_figure = 0;
    std::vector<DrawUndo> m_undo;
};
