#pragma once

#include "coding/figures.h"
#include "shell/linefrompoints.h"

class TopoState;

/// A segment to draw. Points with an id are in the project already; the others are stored under their names.
struct DrawStep {
    PointLineKind kind = PointLineKind::Straight;
    Pnt start = {};
    Pnt end = {};
    Pnt middle = {}; // of an arc: its centre, or a point on it
    double direction = undefined; // at the start
    // The point before `start` on which `direction` depends; empty if the direction was typed.
    QString previousPoint = {};
    QStringList sourcePoints = {}; // points between which a direction or length was taken
    bool isSpline = false;
    bool joinsFigure = true;
    QStringList replaced = {}; // names of new points that replace stored points of the same name
};

/// What undo() needs to know about a stored step.
struct DrawUndo {
    QString startName;
    double direction = undefined;
    QString previousPoint = {};
    QStringList created = {};
    QStringList replaced = {}; // new points that replaced stored ones
    VertexId vertex = 0; // where the step's segment starts
};

/// Stores the steps of the drawing bar, and undoes them. The points, the segment and the records of a step are stored
/// together or not at all.
class DrawSteps {
public:
    /// Borrows all arguments, which must outlive this object.
    DrawSteps(CSvPnts &points, CFigures &figures, const TopoState &topo, const JobState &job)
        : m_points(points),
          m_figures(figures),
          m_topo(topo),
          m_job(job)
    {
    }

    /// Sets the figure that the next step extends if it starts at its last point. With 0, the next step begins a new
    /// figure.
    void setFigure(int id) { m_figure = id; }
    /// Makes the next step begin a new figure. If the current figure has no points yet, it stays and gets the step.
    void beginNewFigure();
    [[nodiscard]] std::optional<Failure> store(const DrawStep &drawn);

    /// Returns the figure that the next step extends, or nullptr if it begins a new one.
    const figure_rec *figure() const { return m_figures.FindFigureById(m_figure); }
    /// Returns the step that undo() would undo, or nullptr if there is none.
    const DrawUndo *last() const { return m_undo.empty() ? nullptr : &m_undo.back(); }
    /// Undoes the last step. The failure has no text if the surveyor has already been told.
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
