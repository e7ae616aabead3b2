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

/// Refers to a vertex of a figure, or to none. It is valid until the figures change.
struct FigureVertex {
    const figure_rec *figure = nullptr;
    std::size_t index = 0;

    explicit operator bool() const { return figure != nullptr; }
    const PathVertex &operator*() const;
    const PathVertex *operator->() const { return &**this; }
    FigureVertex next() const;
    FigureVertex previous() const;
};

/// Coded line work: a chain of survey points. To remember a figure, keep its id; to remember a vertex, keep its
/// VertexId.
struct figure_rec : Path {
    int id = 0; // 1 to 32766; 0 if the figure does not belong to the project
    int index = 0; // number among the figures of the same code, from 1
    int type = 0; // from older files; only kept
    QString code; // that of its points, even if the list of codes does not have it; empty for none
    QString name;
    int status = 0; // 1 if the surveyor has finished the figure
    std::vector<scene::Key> items; // for each vertex, the map item of the segment that starts there
    int recorded = 0; // highest vertex number in the table
    bool isAsRecorded = true; // whether the vertices have the same numbers in the table as here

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

/// Shows how far a stage of a long operation is; each stage ends with 100. Returns false if the surveyor has cancelled.
using FigureProgress = std::function<bool(const QString &title, int percent)>;

/// The open project's figures. They follow the project's points: vertices move and are renamed with their points, and a
/// deleted point leaves the line work in the same step. Each change is in the figure table when the function returns;
/// if that fails, the surveyor is told and nothing has changed.
///
/// Lengths are in the project's unit and in plan, azimuths in degrees.
class CFigures : public QObject, public PointListener {
    Q_OBJECT

public:
    static constexpr int highestId = 32766;

    /// Borrows all arguments, which must outlive this object.
    CFigures(CSvPnts &points, JobState &job, CEdFcfDoc &codes, NDCModel &model, JobQuestions &questions);
    ~CFigures() override;

    // Storage
    /// Called with the progress of converting an older file.
    FigureProgress showProgress;
    /// Opens the project's figure table. If there is none, creates one, with the figures from the file of an earlier
    /// version if that exists. Figures are drawn below `segment`.
    [[nodiscard]] std::optional<Failure> Open(const QString &table, scene::Key segment);
    void close();
    bool isOpen() const { return m_table.isOpen(); }
    bool isInPlace() const { return m_table.isInPlace(); }
    /// To be called when the project's points are complete. Removes vertices whose points do not exist.
    void finishOpening();
    /// With false, changes are only collected. With true, the collected changes are saved together; returns false if
    /// that fails.
    bool SetRedraw(bool on);
    /// Sets on every point of a line whether it lies on a curve. By this, LandXML files distinguish arcs from straight
    /// lines.
    void matchPointGeometry();
    /// Writes the points that the chains of arcs need besides the project's own. Chains must follow them in the file.
    void WriteArcPoints(FStream &out) const;
    /// Writes the figure as a LandXML Chain element. It is marked as ground only if all its points are, because office
    /// programs then use the whole chain as a breakline.
    void WriteChainElement(FStream &out, const figure_rec &figure) const;

    // The figures, in the order in which they were made
    const std::vector<std::unique_ptr<figure_rec>> &figures() const { return m_figures; }
    int GetFigureCount() const { return static_cast<int>(m_figures.size()); }
    const figure_rec *FindFigureById(int id) const { return m_byId.value(id); }
    /// Returns none if the vertex no longer exists.
    FigureVertex vertex(VertexId id) const;
    /// Returns the vertex whose segment is drawn by this map item.
    FigureVertex FindVertexBySegmentKey(scene::Key item) const;
    QString GetFigureLabel(const figure_rec *figure) const;
    /// Returns one more than the highest index among the figures of this code.
    int NextIndexForCode(const QString &code) const;
    /// Returns the warning to show before these points are deleted: which lines lose a corner, and which disappear. It
    /// is empty if no line is affected.
    QString warningOfDeletion(const QStringList &points) const;
    /// Returns the first free id from `start` on, or 0 if there is none.
    int NextFreeFigureId(int start) const;

    // Along a figure. Without a figure, they return no vertex and 0.
    static FigureVertex GetLastVertex(const figure_rec *figure) { return figure ? figure->last() : FigureVertex(); }
    static int CountVertices(const figure_rec *figure)
    {
        return figure ? static_cast<int>(figure->vertices.size()) : 0;
    }
    /// Returns the kind of the segment that starts at `vertex`, or -1 if none does.
    static int GetSegmentType(FigureVertex vertex);
    static FigureVertex GetSegmentEndVertex(FigureVertex vertex);
    /// Returns the vertex where the next segment starts, or none if this segment is the last.
    static FigureVertex GetNextSegmentStart(FigureVertex vertex);
    /// Returns the vertex where the segment starts to which `vertex` belongs. Where two segments meet, the later one
    /// counts.
    static FigureVertex GetSegmentStart(FigureVertex vertex);
    static bool HasSplineSegment(const figure_rec *figure);

    // Changes
    /// Adds `point` as the next vertex of `figure`, or begins a new figure if that is nullptr. Returns the figure, even
    /// if it does not take the point: an arc needs a start and an end, and a segment must not be too short to have a
    /// direction. Returns nullptr for NoLineCommand.
    const figure_rec *AddPointToFigure(const Pnt &point, int command, const FEATURE_CONTROL *feature,
        const figure_rec *figure = nullptr, bool isLongWay = false);
    /// Adds a straight line back to the first point and finishes the figure. Returns false if it has fewer than three
    /// vertices; with two, the surveyor is told.
    bool CloseFigure(const figure_rec &figure);
    bool SetFigureClosed(const figure_rec &figure, bool reopen);
    /// Reverses the line, which gets a new id. Returns the vertex where the segment that ends at `vertex` now starts.
    FigureVertex ReverseFigure(const figure_rec &figure, FigureVertex vertex = {});
    /// Removes the segment that starts at `vertex`. In the middle of an open figure, that leaves two figures. A figure
    /// that has only one vertex left is deleted.
    bool RemoveSegment(FigureVertex vertex);
    bool DeleteVertex(FigureVertex vertex) { return RemoveSegment(vertex); }
    bool DeleteFigure(const figure_rec &figure);
    bool MakeFigureSpline(const figure_rec &figure) { return changeKinds(figure, Straight, SplineCurve); }
    bool MakeFigureStraight(const figure_rec &figure) { return changeKinds(figure, SplineCurve, Straight); }

    // Points of a line
    /// Inserts the point behind the vertex with the index `after`. Returns false if the point does not exist, and on an
    /// arc, which has no room for a further point.
    bool InsertPoint(const figure_rec &figure, const QString &point, std::size_t after);
    /// Removes the point at this index from the line, which is deleted if only one point is left. The point itself
    /// stays in the project.
    bool RemovePoint(const figure_rec &figure, std::size_t index);
    /// Tells the surveyor that a figure needs a point that does not exist.
    void ReportMissingPoint(const QString &name);
    /// Deletes the figure if the surveyor confirms it.
    bool ConfirmDeleteFigure(const figure_rec &figure);
    bool ConfirmRemoveSegment(FigureVertex vertex);

    // Figures that a tool builds for itself, or adds to the project as a whole
    static std::unique_ptr<figure_rec> AllocFigure() { return std::make_unique<figure_rec>(); }
    static void NewVertex(figure_rec &figure, const Pnt &point, int kind);
    /// Adds the figure to the project, with a new id and index. Returns nullptr if that fails.
    const figure_rec *InsertFigure(std::unique_ptr<figure_rec> figure);
    /// Begins a figure without vertices and makes it the active one. It is saved with its first point. Returns nullptr
    /// if that fails.
    const figure_rec *BeginFigure(const QString &code, const QString &name);
    /// Stores points and new figures in one step: all of them, or nothing. Each vertex names one of these points or a
    /// stored one, and takes its coordinates from there. Without `records`, the point store writes its own. A figure
    /// with the id of one in the project extends that one by its vertices. If it is a copy of that figure, with
    /// vertices inserted, it replaces it.
    [[nodiscard]] std::optional<Failure> StoreWithPoints(const std::vector<PointToStore> &points,
        std::vector<std::unique_ptr<figure_rec>> figures, const RawRecords *records = nullptr);

    // The figure that the next points extend
    const figure_rec *activeFigure() const { return m_active; }
    void SetActiveFigure(int id);
    void MakeCurrentFigure(const figure_rec &figure) { SetActiveFigure(figure.id); }
    /// Returns the vertex that was picked last, for the line command bar.
    FigureVertex pickedVertex() const { return vertex(m_picked); }
    void OnVertexPicked(FigureVertex vertex);

    // Geometry
    /// Returns the geometry of the segment that starts at `vertex`, or nullopt. A span of a spline counts as its chord.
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
    /// Returns nullopt if the figure does not end where it began.
    std::optional<Area> GetClosedArea(const figure_rec *figure) const;
    /// Returns the azimuth in which the line arrives at `vertex`. It may lie outside 0 to 360.
    double GetIncomingAzimuth(FigureVertex vertex) const;
    std::optional<PntXYZ> PointOnSegment(FigureVertex vertex, double station, double offset) const;
    std::optional<StationOffset> NearestPointOnSegment(
        FigureVertex vertex, const PntXYZ &point, PntXYZ *onSegment = nullptr) const;
    /// Returns the point at a distance along the figure. Beyond its ends, the first and last segments are extended.
    std::optional<PntXYZ> PointAtDistance(const figure_rec *figure, double distance, double offset) const;
    /// Returns whether the arc from `a` about `centre` to `c` is the longer one if it runs clockwise (`mode` 0) or
    /// counter-clockwise (`mode` 1).
    static bool TestArcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &c, int mode);
    bool IsArcCounterClockwise(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay) const;
    /// Returns the text that the map tools show for the segment that starts at `vertex`, and for its figure.
    QString GetSegmentInfoText(FigureVertex vertex) const;

    // Drawing
    /// Draws the line into a tool's own segment. An arrow can mark its end.
    void DrawFigure(const Path &line, scene::Key target, bool hasArrow) const;
    void DrawSegment(FigureVertex vertex, scene::Key target, bool hasArrow) const;
    /// Reads the coordinates of all points again and redraws every figure.
    void RedrawAll();
    /// Highlights the figure of `vertex` in the work area, and in it the segment that starts there. Without a vertex,
    /// removes the highlight.
    void ShowActiveFigure(FigureVertex vertex);

    // PointListener
    [[nodiscard]] std::optional<Failure> follow(const std::vector<PointEvent> &events) override;
    void undo() override;

signals:
    /// Figures were added, removed or changed. A FigureVertex from before is no longer valid.
    void figuresChanged();
    void activeFigureChanged();
    /// The line command bar is to open for pickedVertex().
    void vertexPicked();

private:
    /// What a step has changed in a figure.
    struct Change {
        // copy of the former figure; nullptr if it is new or has only got further vertices
        std::unique_ptr<figure_rec> before;
        std::unique_ptr<figure_rec> removed; // the figure itself, if the step has deleted it
        bool isNew = false;
        std::size_t kept = 0; // without `before`: how many vertices the figure had
    };
    using Step = std::unordered_map<figure_rec *, Change>;

    // These change the figures in memory. Then finish() saves the changes and redraws the map.
    figure_rec &own(const figure_rec &figure) const { return *m_byId.value(figure.id); }
    Change &changeOf(figure_rec &figure);
    void touch(figure_rec &figure);
    /// Adds the figure to the project. Without an index, it gets the next one of its code. Returns nullptr if there are
    /// too many figures.
    figure_rec *add(std::unique_ptr<figure_rec> figure, int wantedId, int index = 0);
    void drop(figure_rec &figure);
    void append(figure_rec &figure, const Pnt &point, int kind);
    /// Removes a segment. Returns the new figure if the line behind the segment became one, otherwise nullptr.
    figure_rec *removeSegment(figure_rec &figure, std::size_t start, bool keepsEnd = false);
    figure_rec *split(figure_rec &figure, std::size_t at);
    figure_rec *joinPoint(
        const Pnt &point, int command, const QString &code, figure_rec *figure, bool isLongWay = false);
    bool changeKinds(const figure_rec &figure, int from, int to);
    [[nodiscard]] std::optional<Failure> commit();
    void restore(Step &step);
    /// Saves the changes. If that fails, undoes them, tells the surveyor and returns false.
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

    // The journal, by which the next opening can undo a step that was cut off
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
    void copyTableBeforeLoss();
    QString freeCopyName(const QString &ending) const;
    [[nodiscard]] std::optional<Failure> repairTable();
    [[nodiscard]] std::optional<Failure> convertOlderFile(const QString &older);
    void RemoveAll();

    // The map
    scene::Key codeSegment(const QString &code);
    void eraseItems(const figure_rec &figure);
    /// Redraws the figure from the segment on to which the vertex `from` belongs.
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
    QMultiHash<QString, int> m_figuresByPoint; // ids of figures by the points that they have or once had
    figure_rec *m_active = nullptr;
    VertexId m_lastVertexId = 0;
    VertexId m_picked = 0;
    /// A line as it was before a step that can be undone.
    struct FormerLine {
        std::uint16_t step;
        int line; // id of the figure, negative if a new one has it now
        int status;
        std::size_t kept; // number of vertices before the step, 0 for a new line
        std::unique_ptr<figure_rec> whole; // copy of the line, unless it has only grown
        bool wasActive;
    };
    std::deque<FormerLine> m_formerLines; // newest first; the line has only grown since its newest entry
    std::vector<std::unique_ptr<figure_rec>> m_pendingFigures; // to be added with the points that are being stored
    Step m_step; // changes of the present step
    Step m_followed; // the one that undo() would take back
    int m_activeBefore = 0;
    QStringList m_moved; // points that moved in that step
    std::vector<figure_rec *> m_movedFigures;
    bool m_hasJournal = false;
    QSet<int> m_staleInTable; // ids of undone figures that the table could not take back yet
    bool m_hasUnjoinedPoint = false; // a point should have joined a line, but the table could not be used
    bool m_isCollecting = false;
    bool m_isFull = false; // the step needs more figures than a project can have
    bool m_hasPendingSignals = false;
    scene::Key m_segment = 0;
    QHash<QString, scene::Key> m_codeSegments;
};
