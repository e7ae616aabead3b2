#pragma once

#include "coding/figures.h"
#include "datamodel/points/pointorigin.h"

#include <QObject>

#include <deque>
#include <optional>

class CEdFcfDoc;
class NextPointId;

/// What the next stored point gets: its name, its code, and the figure that it joins. While a line button is on, new
/// points join the active figure, whatever their codes. When a point is taken back, all of it is as it was before that
/// point. The topo toolbars show it, and every tool that measures or computes points stores them through it.
class TopoState : public QObject {
    Q_OBJECT

public:
    /// All borrowed.
    TopoState(CSvPnts &points, NextPointId &nextPoint, CEdFcfDoc &codes, CFigures &figures);

    // The next point's name
    QString pointId() const;
    /// A name that is taken is replaced by the next free one.
    void SetPointId(const QString &text);

    // The next point's code
    /// As the bars show it: with a text in its place when there is none.
    QString shownDescription() const;
    /// Empty when there is none.
    QString code() const { return m_description; }
    /// As points get it.
    QString GetDescription() const;
    /// A point with the next name and code.
    Pnt nextPoint(const PntXYZ &place) const;
    /// The surveyor has chosen it. A line code begins a line, unless one is being drawn.
    void SetDescription(const QString &code);
    /// The one without code when the list does not have the code.
    const FEATURE_CONTROL &GetCurrentFeatureCode() const;
    bool IsLineCode() const;
    /// A new point is about to be stored with this code, which holds for the next one, too. Returns how it joins: as
    /// the surveyor chose for this point alone, or as the buttons show.
    LineJoin enterPoint(const QString &code, const PointOrigin &origin, const std::optional<LineJoin> &chosen);

    // The figure that the next point joins
    /// "KERB:3", or that there is none yet.
    QString figureText() const;
    /// The end that the figure grows from.
    FigureVertex currentVertex() const;
    /// The surveyor has chosen a figure, or none. Its code becomes that of the next point.
    void SelectFigure(const figure_rec *figure);
    FigureVertex ContinueFigure(const figure_rec *figure);
    /// The figure ends where it is, and the next point begins another of its kind.
    void BeginNextFigure() { m_figures.SetActiveFigure(0); }

    // How it joins
    /// DrawLine, DrawSpline, DrawArcThrough or NoLineCommand.
    int selectionMode() const { return m_mode; }
    /// What a new point with this code does.
    LineJoin joinWith(const QString &code) const;
    /// Any other value than these means none, and then no figure is active either.
    void SetSelectionMode(int mode);
    /// A mode button: the mode it stands for, or none when that is on already.
    void ToggleSelectionMode(int mode) { SetSelectionMode(mode == m_mode ? int(NoLineCommand) : mode); }
    /// All of it is as it was then: this code, this mode, and the line with this number.
    void restoreState(const QString &code, int mode, int figure);
    /// An arc that has only its middle point must be ended first.
    bool canDrawArc() const;

signals:
    /// Any of it; to be shown anew.
    void changed();

private:
    struct Before {
        std::uint16_t step;
        QString description;
        int mode;
        int figure;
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
    std::optional<Before> m_entered; // with the point that is about to be stored
    std::deque<Before> m_before; // the steps that can be taken back, newest first
};
