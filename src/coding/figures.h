#pragma once

#include "coding/path.h"
#include "datamodel/tables/figuretable.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/geometry/stationcalc.h"
#include "job/points/linecommand.h"
#include "job/points/pointevent.h"
#include "job/points/pointtostore.h"
#include "kit/scene/scene.h"

#include <QHash>
#include <QObject>

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

class CEdFcfDoc;
class CSvPnts;
class FStream;
class JobQuestions;
class NDCModel;
class RawRecords;
struct JobState;
struct figure_rec;

/// A vertex with its neighbours, or none. Valid until the figures change.
struct FigureVertex {
    const figure_rec *figure = nullptr;
    std::size_t index = 0;

    explicit operator bool() const { return figure != nullptr; }
    const PathVertex &operator*() const;
    const PathVertex *operator->() const { return &**this; }
    FigureVertex next() const;
    FigureVertex previous() const;
};

/// Coded line work: a chain of survey points, which the vertices follow. To remember a figure keep its id, to remember
/// a vertex its VertexId.
struct figure_rec : Path {
    int id = 0; // 1 to 32766; 0 while it is not among the project's figures
    int index = 0; // among the figures of its code, from 1
    int type = 0; // of figures from older files; kept
    QString code; // as its points had it when it began, also where the list of codes lacks it; empty for none
    QString name;
    int status = 0; // 1 when the surveyor has finished it
    std::vector<scene::Key> items; // for each vertex, what draws the segment that starts there
    int recorded = 0; // the highest vertex number in the table,
    bool isAsRecorded = true; // and whether the vertices there have the numbers that they have here

    FigureVertex at(std::size_t index) const
    {
        return index < vertices.size() ? FigureVertex{this, index} : FigureVertex();
    }
    FigureVertex first() const { return at(0); }
    FigureVertex last() const { return at(vertices.size() - 1); }
    bool hasPoint(const QString &name) const
    {
        return std::ranges::any_of(vertices, [&](const PathVertex &vertex) { return vertex.point.name == name; });
    }
};

inline const PathVertex &FigureVertex::operator*() const { return figure->vertices[index]; }
inline FigureVertex FigureVertex::next() const { return figure ? figure->at(index + 1) : FigureVertex(); }
inline FigureVertex FigureVertex::previous() const
{
    return figure && index > 0 ? figure->at(index - 1) : FigureVertex();
}

/// How far a stage of long work is; each stage ends with 100. False: the surveyor has cancelled.
using FigureProgress = std::function<bool(const QString &title, int percent)>;

/// The open project's figures. They follow the project's points: a renamed or moved point takes its vertices along, and
/// a deleted one goes out of the line work in the same step. Each change is in the figure table on return; where that
/// fails, the surveyor is told and nothing has changed.
///
/// Lengths are in the project's unit and in the plan, azimuths in degrees.
class CFigures : public QObject, public PointListener {
    Q_OBJECT

public:
    static constexpr int highestId = 32766;

    /// All borrowed.
    CFigures(CSvPnts &points, JobState &job, CEdFcfDoc &codes, NDCModel &model, JobQuestions &questions);
    ~CFigures() override;

    // Storage
    /// Hears of the conversion of an older file.
    FigureProgress showProgress;
    /// Reads the project's figure table, or begins one where there is none: from the figure file of an earlier
    /// version, if there is one. Figures are drawn below the segment.
    [[nodiscard]] std::optional<Failure> Open(const QString &table, scene::Key segment);
    void close();
    bool isOpen() const { return m_table.isOpen(); }
    bool isInPlace() const { return m_table.isInPlace(); }
    /// To be called when the project's points are complete. Vertices whose points are gone leave the line work.
    void settle();
    /// Off: changes are collected, and reach the table together when it is switched on again.
    bool SetRedraw(bool on);
    /// Has every point say whether it lies on a curve, as LandXML files tell arcs from straight lines.
    void matchPointGeometry();
    /// The points, beside the project's own, that the chains of arcs need. They come before the chains.
    void WriteArcPoints(FStream &out) const;
    /// Writes the figure as a LandXML Chain element. Office programs take one on the ground for an edge of that, as a
    /// whole.
    void WriteChainElement(FStream &out, const figure_rec &figure) const;

    // The figures, in the order in which they were made
    const std::vector<std::unique_ptr<figure_rec>> &figures() const { return m_figures; }
    int GetFigureCount() const { return static_cast<int>(m_figures.size()); }
    const figure_rec *FindFigureById(int id) const { return m_byId.value(id); }
    /// None once the vertex is gone.
    FigureVertex vertex(VertexId id) const;
    /// The vertex whose segment the map drew with this item.
    FigureVertex FindVertexBySegmentKey(scene::Key item) const;
    QString GetFigureLabel(const figure_rec *figure) const;
    /// One more than the highest index among the figures of that code.
    int NextIndexForCode(const QString &code) const;
    /// What to tell before these points are deleted: the lines that run through them. Empty when none does.
    QString warningOfDeletion(const QStringList &points) const;
    /// The first free id from there on; 0 when all up to the highest are taken.
    int NextFreeFigureId(int start) const;

    // Along a figure. None and 0 at its end.
    static FigureVertex GetLastVertex(const figure_rec *figure) { return figure ? figure->last() : FigureVertex(); }
    static int CountVertices(const figure_rec *figure)
    {
        return figure ? static_cast<int>(figure->vertices.size()) : 0;
    }
    /// The kind of the segment that starts here; -1 when none does.
    static int GetSegmentType(FigureVertex vertex);
    static FigureVertex GetSegmentEndVertex(FigureVertex vertex);
    /// The end of this segment, when another one starts there.
    static FigureVertex GetNextSegmentStart(FigureVertex vertex);
    /// The vertex where the segment starts that this one belongs to; the later one where two meet.
    static FigureVertex GetSegmentStart(FigureVertex vertex);
    static bool HasSplineSegment(const figure_rec *figure);

    // Changes
    /// The point becomes the figure's next vertex; without a figure it begins a new one. Answers the figure, also when
    /// it refuses the point: an arc needs a start and an end, and no segment is too short to have a direction.
    const figure_rec *AddPointToFigure(const Pnt &point, int command, const FEATURE_CONTROL *feature,
        const figure_rec *figure = nullptr, bool isLongWay = false);
    /// Straight back to the first point, and finished. The surveyor hears when two points are too few.
    bool CloseFigure(const figure_rec &figure);
    bool SetFigureClosed(const figure_rec &figure, bool reopen);
    /// Turns the line round, under a new id. Answers where the segment now starts that ends at the vertex.
    FigureVertex ReverseFigure(const figure_rec &figure, FigureVertex vertex = {});
    /// Removes the segment that starts here. Out of the middle of a figure it leaves two; a single vertex is no figure.
    bool RemoveSegment(FigureVertex vertex);
    bool DeleteVertex(FigureVertex vertex) { return RemoveSegment(vertex); }
    bool DeleteFigure(const figure_rec &figure);
    bool MakeFigureSpline(const figure_rec &figure) { return changeKinds(figure, Straight, SplineCurve); }
    bool MakeFigureStraight(const figure_rec &figure) { return changeKinds(figure, SplineCurve, Straight); }

    // Points of a line
    /// The line runs through the point behind that vertex. False on an arc, which has no room for another one.
    bool InsertPoint(const figure_rec &figure, const QString &point, std::size_t after);
    /// The line goes past the point, which stays.
    bool RemovePoint(const figure_rec &figure, const QString &point);
    /// Tells the surveyor that a figure needs a point which is not there.
    void ReportMissingPoint(const QString &name);
    /// After the surveyor has said yes.
    bool ConfirmDeleteFigure(const figure_rec &figure);
    bool ConfirmRemoveSegment(FigureVertex vertex);

    // Figures that a tool builds for itself, or to hand over whole
    static std::unique_ptr<figure_rec> AllocFigure() { return std::make_unique<figure_rec>(); }
    static void NewVertex(figure_rec &figure, const Pnt &point, int kind);
    /// Makes it one of the project's, with id and index of its own. Null when that failed.
    const figure_rec *InsertFigure(std::unique_ptr<figure_rec> figure);
    /// A figure without vertices becomes the active one. It reaches the table with its first point.
    const figure_rec *BeginFigure(const QString &code, const QString &name);
    /// Stores points together with new figures as one step: all of it, or nothing. A vertex names one of these points
    /// or a stored one, and takes its place from there. Without records the point store words them. One that
    /// carries the id of a figure of the project lengthens that figure by its vertices; a copy of that figure,
    /// into which vertices were put, takes its place.
    [[nodiscard]] std::optional<Failure> StoreWithPoints(const std::vector<PointToStore> &points,
        std::vector<std::unique_ptr<figure_rec>> figures, const RawRecords *records = nullptr);

    // The figure that the next points lengthen
    const figure_rec *activeFigure() const { return m_active; }
    void SetActiveFigure(int id);
    void MakeCurrentFigure(const figure_rec &figure) { SetActiveFigure(figure.id); }
    /// The vertex picked last, for the line command bar.
    FigureVertex pickedVertex() const { return vertex(m_picked); }
    void OnVertexPicked(FigureVertex vertex);

    // Geometry
    /// Ready for questions about the segment that starts here; a spline counts as its chords.
    std::optional<StationCalc> SetupSegmentGeometry(FigureVertex vertex) const;
    double GetSegmentLength(FigureVertex vertex, bool planOnly) const;
    double GetFigureLength(const figure_rec *figure, bool planOnly) const;
    static std::optional<PntXYZ> GetArcCenter(FigureVertex vertex);
    std::optional<double> GetArcRadius(FigureVertex vertex) const;
    static bool IsClosedByName(const figure_rec *figure) { return figure && figure->isClosed(); }
    struct Area {
        double area = 0;
        double perimeter = 0;
    };
    /// Nothing for a figure that does not end where it began.
    std::optional<Area> GetClosedArea(const figure_rec *figure) const;
    /// The direction in which the line arrives here; not brought into 0 to 360.
    double GetIncomingAzimuth(FigureVertex vertex) const;
    std::optional<PntXYZ> PointOnSegment(FigureVertex vertex, double station, double offset) const;
    std::optional<StationOffset> NearestPointOnSegment(
        FigureVertex vertex, const PntXYZ &point, PntXYZ *onSegment = nullptr) const;
    /// Beyond its ends the figure goes on as its first and last segments do.
    std::optional<PntXYZ> PointAtDistance(const figure_rec *figure, double distance, double offset) const;
    /// Whether the arc from a about the centre to c is the long one; mode 0 clockwise, 1 not.
    static bool TestArcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &c, int mode);
    bool IsArcCounterClockwise(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay) const;
    /// What the map tools say about the segment that starts here, and about its figure.
    QString GetSegmentInfoText(FigureVertex vertex) const;

    // Drawing
    /// Into a tool's own segment. An arrow shows where the figure ends.
    void DrawFigure(const Path &line, scene::Key target, bool hasArrow) const;
    void DrawSegment(FigureVertex vertex, scene::Key target, bool hasArrow) const;
    /// Takes the places of all points again and draws every figure anew.
    void RedrawAll();
    /// Marks the vertex's figure in the work area, and its segment in it; without a vertex the mark goes.
    void ShowActiveFigure(FigureVertex vertex);

    // PointListener
    [[nodiscard]] std::optional<Failure> follow(const std::vector<PointEvent> &events) override;
    void undo() override;

signals:
    /// Figures came, went or changed. Vertices looked up before are no longer valid.
    void figuresChanged();
    void activeFigureChanged();
    /// The line command bar is to be shown for pickedVertex().
    void vertexPicked();

private:
    /// What a step has changed of a figure.
    struct Change {
        std::unique_ptr<figure_rec> before; // none for a new figure, and while only vertices were added
        std::unique_ptr<figure_rec> removed; // the figure itself, once it is deleted
        bool isNew = false;
        std::size_t kept = 0; // with `before` missing: so many vertices stood before
    };
    using Step = std::unordered_map<figure_rec *, Change>;

    // A change is made in memory by these, then finish() brings it into the table and onto the map.
    figure_rec &own(const figure_rec &figure) const { return *m_byId.value(figure.id); }
    Change &changeOf(figure_rec &figure);
    void touch(figure_rec &figure);
    /// Without an index it gets the next one of its code.
    figure_rec *add(std::unique_ptr<figure_rec> figure, int wantedId, int index = 0);
    void drop(figure_rec &figure);
    void append(figure_rec &figure, const Pnt &point, int kind);
    /// Answers what became a figure of its own, if anything did.
    figure_rec *removeSegment(figure_rec &figure, std::size_t start, bool keepsEnd = false);
    figure_rec *split(figure_rec &figure, std::size_t at);
    figure_rec *joinPoint(
        const Pnt &point, int command, const QString &code, figure_rec *figure, bool isLongWay = false);
    bool changeKinds(const figure_rec &figure, int from, int to);
    [[nodiscard]] std::optional<Failure> commit();
    void restore(Step &step);
    /// Tells the surveyor when it failed.
    bool finish();
    void emitPendingSignals();
    [[nodiscard]] std::optional<Failure> restoreTable();

    // Following the points
    using VertexTest = std::function<bool(const PathVertex &)>;
    void removeVertices(std::vector<figure_rec *> figures, const VertexTest &isGone);
    void rememberStep(std::uint16_t step);
    void forgetPast(std::uint16_t present);
    void forgetFormer(const Step &edited);
    void undoStep(const std::vector<PointEvent> &events);
    void renamePoint(const QString &oldName, const QString &newName);
    void movePoint(const QString &name);
    void followCodes(const std::vector<PointEvent> &events);
    void changeVertices(figure_rec &line, std::vector<PathVertex> vertices);
    [[nodiscard]] std::optional<Failure> addPendingFigures();
    void joinStored(const PointEvent &point);
    void remember(const figure_rec &figure, std::size_t from);
    std::vector<figure_rec *> figuresWithPoint(const QString &name) const;

    // What a step would need to be taken back after a crash
    QString journalPath() const;
    [[nodiscard]] std::optional<Failure> writeJournal(const std::vector<PointEvent> &events);
    void removeJournal();
    bool recoverFromJournal();
    std::vector<const figure_rec *> currentRecords(const QByteArray &figures) const;
    bool restoreFigures(const std::vector<const figure_rec *> &present, const QByteArray &before);

    // The table
    [[nodiscard]] std::optional<Failure> writeStep(const Step &step);
    [[nodiscard]] std::optional<Failure> writeRecords(
        const figure_rec &figure, const figure_rec *before, std::size_t from);
    [[nodiscard]] std::optional<Failure> eraseRecords(const figure_rec &figure, int from);
    [[nodiscard]] std::optional<Failure> LoadFromTable();
    std::optional<Pnt> halfwayPoint(FigureVertex centre) const;
    void keepCopy();
    QString freeCopyName(const QString &ending) const;
    [[nodiscard]] std::optional<Failure> repairTable();
    [[nodiscard]] std::optional<Failure> convertOlderFile(const QString &older);
    void RemoveAll();

    // The map
    scene::Key codeSegment(const QString &code);
    void eraseItems(const figure_rec &figure);
    /// From the segment on that this vertex belongs to.
    void draw(figure_rec &figure, std::size_t from = 0);
    void drawStep(const Step &step);
    QString figureInfo(const figure_rec &figure) const;
    QString arcInfo(FigureVertex start, const StationCalc &arc) const;
    QString lineInfo(FigureVertex start) const;
    double scale() const;

    CSvPnts &m_points;
    JobState &m_job;
    CEdFcfDoc &m_codes;
    NDCModel &m_model;
    JobQuestions &m_questions;
    FigureDB m_table;
    QString m_tablePath;
    std::vector<std::unique_ptr<figure_rec>> m_figures;
    QHash<int, figure_rec *> m_byId;
    QMultiHash<QString, int> m_figuresByPoint; // figures by the points that they had at some time
    figure_rec *m_active = nullptr;
    VertexId m_lastVertexId = 0;
    VertexId m_picked = 0;
    /// A line before a step that can be taken back.
    struct Former {
        std::uint16_t step;
        int line; // its id
        int status;
        std::size_t kept; // so many vertices stood before, none of a new one
        std::unique_ptr<figure_rec> whole; // unless it has only grown
        bool wasActive;
    };
    std::deque<Former> m_former; // newest first; since then the line has only grown
    std::vector<std::unique_ptr<figure_rec>> m_waiting; // for the points that are being stored
    Step m_step; // under way
    Step m_followed; // the one that undo() would take back
    int m_activeBefore = 0;
    QStringList m_moved; // points of that step
    std::vector<figure_rec *> m_movedFigures;
    bool m_hasJournal = false;
    QSet<int> m_staleInTable; // figures of a step that the table could not take back yet
    bool m_hasLostLine = false; // a point was to be joined while the table could not be used
    bool m_isCollecting = false;
    bool m_isFull = false; // the step needs more figures than a project can have
    bool m_hasPendingSignals = false;
    scene::Key m_segment = 0;
    QHash<QString, scene::Key> m_codeSegments;
};
