#pragma once

#include "coding/typedlines.h"
#include "datamodel/points/pointorigin.h"
#include "job/points/linecommand.h"
#include "job/points/pointnews.h"

#include <QHash>
#include <QObject>

#include <array>

class CEdFcfDoc;
class NextPointId;

/// What the next stored point gets: its name, its code, and the figure that it joins. When a point is taken back, all
/// of it is as it was before that point. The topo toolbars show it, and every tool that measures or computes points
/// stores them through it.
class TopoState : public QObject {
    Q_OBJECT

public:
    /// All borrowed.
    TopoState(CSvPnts &points, NextPointId &nextPoint, CEdFcfDoc &codes, CFigures &figures);

    // The next point's name
    QString pointId() const;
    /// A name that is taken is replaced by the next free one.
    void SetPointId(const QString &text);
    /// Why SetPointId took another name than this one.
    QString refusalOf(const QString &name) const;

    // The next point's code
    /// As the bars show it: with a text in its place when there is none.
    QString shownDescription() const;
    /// Empty when there is none.
    QString code() const { return m_description; }
    /// That of the last point which was no corner measured again: these tell nothing of what comes next.
    QString codeBeforeCorners() const { return m_codeBeforeCorners.value_or(m_description); }
    /// The surveyor has chosen it, and no point has it yet.
    bool isCodeFresh() const { return !m_isCodeUsed && !m_description.isEmpty(); }
    /// As points get it.
    QString GetDescription() const;
    /// Empty when a new point gets none: one that does not join the line being drawn does not take its code either.
    QString codeFor(const PointOrigin &origin) const;
    /// A point with the next name, and with the code that it gets by itself.
    Pnt nextPoint(const PntXYZ &place, const PointOrigin &origin) const;
    /// A new point was entered with this code. It holds for the next one, too, and may bring its own kind of line,
    /// unless the point stays beside the line that is being drawn. Returns how the point joins: as the surveyor chose,
    /// or by its origin.
    LineJoin enterPoint(const QString &code, const PointOrigin &origin, const std::optional<LineJoin> &chosen);
    /// What typed points go on with. The bars show nothing of it.
    const TypedLines &typed() const { return m_typed; }
    /// A typed point is stored, and has joined a line like this.
    void goOnFromTyped(const QString &point, const QString &code, const LineJoin &join);
    /// A line code begins a line, unless one is being drawn.
    void SetDescription(const QString &code);
    /// The surveyor has chosen a code. One with an open line of its own goes on with that, and a line button that was
    /// switched on stays on. Only a kind of line that came with the code before goes with it.
    void chooseCode(const QString &code);
    /// The one without code when the list does not have the code.
    const FEATURE_CONTROL &GetCurrentFeatureCode() const;
    bool IsLineCode() const;

    // The figure that the next point joins
    /// "KERB:3", or that there is none yet.
    QString figureText() const { return figureText(next()); }
    QString figureText(const LineJoin &join) const;
    /// The end that the figure grows from.
    FigureVertex currentVertex() const;
    /// The last point was measured again for this line, and the next ones of it are, too. None once a line button was
    /// tapped, or another point was stored.
    const figure_rec *lineMeasuredAgain() const { return m_figures.FindFigureById(m_again.figure); }
    void measureAgain(int figure)
    {
        m_againBefore = m_again;
        if (m_again.figure != figure)
            m_again = {figure};
    }
    /// New points between those belong to it, too, as the surveyor has said.
    bool takesNewAgain() const { return m_again.takesNew; }
    void takeNewAgain() { m_again.takesNew = true; }
    /// The surveyor has chosen a figure, or none. Its code becomes that of the next point.
    void SelectFigure(const figure_rec *figure);
    FigureVertex ContinueFigure(const figure_rec *figure);
    /// The latest line of this code that was drawn on since the project opened, or when it was closed, and is neither
    /// closed nor finished.
    const figure_rec *openLineOf(const QString &code) const;
    /// Drawing was switched off behind it, and no line from before that has gone on since.
    bool isLeft(int figure) const;
    /// The last point is a corner of some line, and was measured again while none was being drawn: the line of this
    /// code that was left for it.
    const figure_rec *lineLeftForCorner(const QString &code) const;
    /// Goes on with a line that was left, in the way in which it was drawn.
    void goOnWith(const figure_rec &figure);
    /// It does not go on, and openLineOf gives it no more, unless the surveyor chooses it again.
    void leaveLine(const figure_rec &figure);
    /// The line that was being drawn when the project was closed or the power went. None any more once the surveyor
    /// has decided: it goes on, another begins, or a point that it could have taken is stored without it.
    const figure_rec *interruptedLine() const;
    /// What a line button takes up then: the same without a code, else the line of the code that was open beside it.
    const figure_rec *interruptedLineFor(const QString &code) const;
    /// The project has opened, with these from linesToRemember() and typed().toRemember().
    void takeInterruptedLines(const QList<int> &figures, const QList<int> &typed);
    /// The project remembers them until it opens again: the line that is being drawn, or 0, then those that would go on
    /// with their codes.
    QList<int> linesToRemember() const;
    /// The figure ends where it is, and the next point begins another of its kind.
    void BeginNextFigure() { m_figures.SetActiveFigure(0); }
    /// The surveyor wants a new line of the chosen code.
    void beginLine();

    // How it joins
    /// DrawLine, DrawSpline, DrawArcThrough or NoLineCommand.
    int selectionMode() const { return m_mode; }
    /// Of the next point with the chosen code. Differs from selectionMode() while the line being drawn passes it by.
    LineJoin next() const { return joinWith(m_description); }
    /// What a point entered with this code makes of it. Only what came with a code goes with it.
    LineJoin joinWith(const QString &code) const;
    /// Those of these points with which the line being drawn ends, in its order.
    QStringList latestOf(const QStringList &points) const;
    /// How the point that was measured last would have joined with this code.
    LineJoin joinOfLatest(const QString &code) const;
    /// The surveyor has said how the line being drawn takes points of another code: those that come next join likewise.
    void sayWayOf(const QString &code, const LineJoin &join);
    /// The line that is being drawn has another code.
    bool isOfOtherLine(const QString &code) const;
    /// And nothing tells whether it runs through points of this one. What was said once holds for both codes.
    bool isWayOpen(const QString &code) const;
    /// A line button that is switched on for this code begins a line of it, beside the one that is being drawn.
    bool beginsOwnLine(const QString &code) const;
    /// As the code wants it, or else like the line before.
    int modeOfNewLine(const QString &code) const;
    /// Its points are usually joined: the list of codes says so, or lines of it are there.
    bool drawsLines(const QString &code) const;
    /// Any other value than these means none, and then no figure is active either.
    void SetSelectionMode(int mode);
    /// A mode button: the mode it stands for, or none when that is on already. What was chosen last counts: after
    /// another code it begins a line of that code.
    void ToggleSelectionMode(int mode);
    /// Back to this line, which runs through points of the chosen code.
    void keepLine(int figure);
    /// An arc that has only its middle point must be ended first.
    bool canDrawArc() const;
    /// To be said of the point that has just been stored.
    QString storedNotice(const QString &name) const;
    /// It was to have another name, which is taken.
    bool hasOtherName(const QString &name) const { return !m_takenName.isEmpty() && name == m_nameInstead; }

signals:
    /// Any of it; to be shown anew.
    void changed();

private:
    enum Way { Unsaid, Through, Past, OwnLine };
    Way wayOf(const QString &code) const;
    void sayWay(const QString &code, Way way);
    bool isPassedBy() const;
    void takeCode(const QString &code);
    int modeOfCode(const QString &code) const;
    void updateSelectionMode();
    void followDrawnLines();
    void followFigures();
    void followCode(const PointNews &point);
    void followPoints(const std::vector<PointNews> &news);
    void reset();

    CSvPnts &m_points;
    NextPointId &m_nextPoint;
    CEdFcfDoc &m_codes;
    CFigures &m_figures;
    QString m_description; // empty for none
    std::optional<QString> m_codeBeforeCorners; // none: the same
    std::array<QString, PointOrigin::PurposeCount> m_otherCodes; // last ones, but of details
    QString m_takenName, m_nameInstead; // what was typed for the next point, and what it got
    TypedLines m_typed;
    /// By a point since it was chosen. What is typed then goes on from the last typed point: a corner of a plan is no
    /// check shot.
    bool m_isCodeUsed = false;
    bool m_bringsCode = false; // the point that is about to be stored
    QString m_codeBringer; // the last measured point, where its code is another than that of the one before
    int m_mode = NoLineCommand;
    QHash<std::pair<QString, QString>, Way> m_ways; // said, by the codes of line and point
    struct DrawnLine {
        int figure = 0;
        VertexId end = 0; // by which it is known after it was cut or turned round
        bool isLeft = false; // drawing has been switched off since
    };
    QList<DrawnLine> m_drawnLines; // since the project opened, the latest last
    DrawnLine m_interrupted; // when the project was closed
    bool m_isInterrupted = false; // and nothing is decided yet
    bool m_leavesInterrupted = false; // the point that is about to be stored
    struct MeasuredAgain {
        int figure = 0;
        bool takesNew = false;
    };
    MeasuredAgain m_again, m_againBefore; // the latter before the point that is about to be stored
    bool m_hasBegunArc = false; // with the point that was just stored
    struct Before {
        std::uint16_t step;
        QString description;
        int mode;
        int line = 0; // that was left for another with this point
        bool isInterrupted = false;
        MeasuredAgain again = {};
        /// A corner was measured again, perhaps, while no line was being drawn: Added where it had been deleted.
        std::optional<PointNews::Kind> cornerAside = {};
    };
    std::optional<Before> m_left; // by the point that is about to be stored
    std::deque<Before> m_before; // the steps that can be taken back, newest first
};
