#pragma once

#include "coding/figures.h"
#include "datamodel/points/pointorigin.h"

#include <QObject>

#include <deque>
#include <optional>

class CEdFcfDoc;
class NextPointId;

/// What the next stored point gets: its name, its code, and the figure that it joins. While a line button is on, new
/// points join the active figure, whatever their codes. Undoing a point restores all of this as it was before that
/// point. The topo toolbars show it, and every tool that measures or computes points stores them through it.
class TopoState : public QObject {
    Q_OBJECT

public:
    /// Borrows all arguments, which must outlive this object.
    TopoState(CSvPnts &points, NextPointId &nextPoint, CEdFcfDoc &codes, CFigures &figures);

    // The next point's name
    QString pointId() const;
    /// Sets the next name. If it is taken, the next free one is used.
    void SetPointId(const QString &text);

    // The next point's code
    /// Returns the code as the bars show it: for no code, a text that says so.
    QString shownDescription() const;
    /// Returns an empty text if there is no code.
    QString code() const { return m_description; }
    /// Returns the code as files have it: for no code, the mark that says so.
    QString GetDescription() const;
    /// Returns a point with the next name and code.
    Pnt nextPoint(const PntXYZ &place) const;
    /// Sets the code that the surveyor has chosen. A line code begins a line, unless one is being drawn.
    void SetDescription(const QString &code);
    /// Returns the feature of the next point's code, or the one without a code if the list does not have it.
    const FEATURE_CONTROL &GetCurrentFeatureCode() const;
    bool IsLineCode() const;
    /// To be called before a new point is stored. Its code becomes that of the next point, too. Returns how it joins a
    /// line: as the surveyor chose for this point alone, or as the buttons show.
    LineJoin enterPoint(const QString &code, const PointOrigin &origin, const std::optional<LineJoin> &chosen);

    // The figure that the next point joins
    /// Returns a text such as "KERB:3", or one that says that there is none yet.
    QString figureText() const;
    /// Returns the end where the figure grows, or none.
    FigureVertex currentVertex() const;
    /// Makes a figure the active one, or none. Its code becomes that of the next point.
    void SelectFigure(const figure_rec *figure);
    FigureVertex ContinueFigure(const figure_rec *figure);
    /// Ends the active figure. The next point begins another one of the same kind.
    void BeginNextFigure() { m_figures.SetActiveFigure(0); }

    // How the next point joins the figure
    /// Returns DrawLine, DrawSpline, DrawArcThrough or NoLineCommand.
    int selectionMode() const { return m_mode; }
    /// Returns how a new point with this code joins a line.
    LineJoin joinWith(const QString &code) const;
    /// Sets one of these modes. Any other value means none, and then no figure is active either.
    void SetSelectionMode(int mode);
    /// Handles a tap on a mode button: switches its mode on, or off if it is on already.
    void ToggleSelectionMode(int mode) { SetSelectionMode(mode == m_mode ? int(NoLineCommand) : mode); }
    /// Restores an earlier state: the code, the mode, and the active figure by its id.
    void restoreState(const QString &code, int mode, int figure);
    /// Returns whether an arc can begin. That is not so while the last one lacks its end.
    bool canDrawArc() const;

signals:
    /// Any part of this state has changed, or must be shown again.
    void changed();

private:
    struct Before {
        std::uint16_t step;
        QString description;
        int mode;
        VertexId end; // of the active figure; 0 for none
    };
    Before present() const;
    int modeOfCode(const QString &code) const;
    void updateSelectionMode();
    void followFigures();
    void followPoints(const std::vector<PointEvent> &events);
    void reset();

    CSvPnts &m_points;
    NextPointId &m_nextPoint;
    CEdFcfDoc &m_codes;
    CFigures &m_figures;
    QString m_description; // empty for none
    int m_mode = NoLineCommand;
    std::optional<Before> m_beforeEntry; // the state before the point that is about to be stored
    std::deque<Before> m_before; // the states before the steps that can be undone, newest first
};
