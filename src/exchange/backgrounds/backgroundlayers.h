#pragma once

#include "coding/path.h"
#include "exchange/backgrounds/drawndesign.h"
#include "exchange/backgrounds/rectree.h"
#include "exchange/outcome.h"
#include "job/notes/designnote.h"
#include "project/projectsession.h"

#include <list>
#include <map>

class CSurveyUtility;
class DesignLayer;
class DXFCollectionQM;
class DXFObjectQM;
struct DxfDrawing;
class NDCModel;
class ProjectCoding;

/// The next version of a drawing has most corners so near to those of the former one.
double besideInNextVersion(const CSurveyUtility &units);

/// What lies on and under the open project's map: its points by code, DXF drawings, one LandXML design and pictures.
/// Every change is in the project's settings file on return. To be made once, after the project's coding; it opens and
/// closes with each project.
class BackgroundLayers : public QObject, public ProjectPart {
    Q_OBJECT

public:
    /// All borrowed.
    BackgroundLayers(CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions);
    ~BackgroundLayers() override;

    /// The project's points come first. A layer stays at its address until it is deleted; its children until the next
    /// RefreshLayers. After changing how one is shown, call apply().
    std::list<RecTree> &layers() { return m_layers; }
    /// Lists the codes that points have by now.
    void RefreshLayers();
    void apply();

    /// A file that the surveyor chose; its extension tells its kind. One that is a layer already is read again. Asks
    /// whether a drawing replaces another of its name, and a design or a picture the one that is there.
    ExchangeOutcome add(const QString &path, const ExchangeProgress &progress = {});
    /// Of the design that was added last since the program started.
    QStringList takenRoads() const;
    /// Reads a drawing again, its numbers in this unit, one of unitsOfDrawings().
    ExchangeOutcome changeUnit(RecTree &drawing, int lengthUnit, const ExchangeProgress &progress = {});
    /// Asks before a design goes. False when the surveyor said no, or was told of a failure.
    bool remove(const RecTree &layer);
    /// Of all that a layer shows, in project coordinates.
    scene::Box LayerExtents(const RecTree &layer) const;

    /// Lines of the drawings that are shown, each with all its sides, that end where they begin and may reach round a
    /// place.
    std::vector<Path> closedLinesAbout(const PntXYZ &place) const;
    /// Of each shown layer of the drawings what reaches into a part of the map.
    std::vector<std::vector<Path>> linesIn(const scene::Box &part) const;
    /// For whoever asks at once: drawings may change.
    DrawnDesign drawn() const;
    /// For what is taken from the drawings.
    DrawnLevels levels() const;
    /// The same line may be in several drawings, and nobody sees from which one it was taken, or a corner. The first
    /// that has it no more alone tells what has become of it. Where one was deleted, that is also a later one which may
    /// be its next version. Null while all of them have it.
    const DrawnDesign *drawingWithout(
        const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const;
    const DrawnDesign *drawingWithout(const DrawnCorner &corner) const;
    /// What tells how something runs by now: not the other floors than that from which it was taken or, where this was
    /// deleted, which has it nearest in height. Null where all drawings do.
    const DrawnDesign *drawingsTelling(
        const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const;
    const DrawnDesign *drawingsTelling(const DrawnCorner &corner) const;
    /// Of each drawing.
    std::vector<DrawingSize> drawingSizes() const;
    /// Whether all of them could be read this time. Else nobody can tell what is gone from them.
    bool areRead() const
    {
        return std::ranges::none_of(m_layers, [](const RecTree &layer) { return layer.unreadState.has_value(); });
    }

    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &project) override;
    void close() override;
    void ClearLayers();

    /// Whether a drawing or a design may be read. Only of a new one is the surveyor told here.
    std::function<bool(qint64 kilobytes, bool asks)> hasMemoryFor = [](qint64, bool) { return true; };

    /// Asked before a new layer is taken in from that file.
    std::function<bool(const scene::Box &area, const QString &file)> mayTake = [](auto &, auto &) { return true; };
    std::function<std::optional<FileAxes>(const scene::Box &area, const QString &file)> axesOf
        = [](auto &, auto &) { return FileAxes(); }; // of a drawing
    /// As mayTake, without a question to the surveyor.
    AreaCheck fits = [](const scene::Box &) { return true; };

    /// Whether something beside a line of a drawing has lost that: by its straight or arc, its place there and the
    /// layer.
    using HasLostLine
        = std::function<bool(const std::vector<PntXYZ> &piece, const PntXYZ &place, const QString &layer)>;
    /// The names of stakes for which it is true.
    std::function<QStringList(const HasLostLine &hasLostLine)> findStakes = [](auto &) { return QStringList(); };

    /// The layer of what is being stored: of several that have a corner there, the surveyor has tapped this one.
    QString storedFrom;

signals:
    /// The map is to be drawn anew.
    void changed();

private:
    const DrawnDesign &drawings() const;
    /// All versions of one drawing that are there, by its RecTree::origin; null where it has been deleted.
    const DrawnDesign *versionsOf(const QString &origin) const;
    using HasIt = std::function<bool(const DrawnDesign &drawing)>;
    QStringList drawingsWith(const HasIt &hasIt) const;
    using HeightIn = std::function<std::optional<double>(const DrawnDesign &drawing)>;
    /// Both only as long as what they are given.
    static HeightIn heightOf(const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level);
    static HeightIn heightOf(const DrawnCorner &corner);
    /// From which it may have been taken at that height, or the nearest one.
    QStringList drawingsWith(const HeightIn &heightIn, double height) const;
    const DrawnDesign *drawingsTelling(const QStringList &drawings, const HeightIn &heightIn, double height) const;
    QStringList keptBeside(const QStringList &drawings) const;
    /// Those that the surveyor has kept beside these, and whatever else has it about a metre higher or lower.
    QStringList otherFloors(const QStringList &drawings, const HeightIn &heightIn, double height) const;
    const DrawnDesign &designOf(const QStringList &files) const;
    const DrawnDesign *drawingWithout(const QStringList &drawings, const HasIt &hasIt, const HasIt &hasBeside) const;
    void forgetDrawn() { m_drawings.reset(), m_versions.clear(); }
    DrawnLines linesOf(const RecTree &drawing) const;
    DrawnDesign designOf(DrawnLines drawings) const;
    bool mayOpen(const QString &path) const;
    /// A layer of the project's settings. Returns what the surveyor must hear when it could not be read.
    QString AddLayerFile(const QString &path, const QString &state);
    std::list<RecTree>::iterator sameFile(const RecTree &layer);
    std::list<RecTree>::iterator earlierOf(const RecTree &layer);
    bool mayReplace(const RecTree &earlier, const RecTree &layer) const;
    /// `state` is that of the settings; none for a file that is new.
    ExchangeOutcome load(RecTree &layer, const std::optional<QString> &state, const ExchangeProgress &progress);
    ExchangeOutcome loadDxf(RecTree &layer, const ExchangeProgress &progress);
    int unitOf(const DxfDrawing &drawing, QString &remark) const;
    ExchangeOutcome readAgain(RecTree &drawing, const RecTree &changed, const ExchangeProgress &progress);
    void takeUnitOfFormer(RecTree &drawing, ExchangeOutcome &outcome, const ExchangeProgress &progress);
    ExchangeOutcome settleArea(RecTree &layer, const ExchangeProgress &progress);
    ExchangeOutcome loadLandXml(RecTree &layer, bool isNew, const ExchangeProgress &progress);
    ExchangeOutcome loadPicture(RecTree &layer, bool isNew, const ExchangeProgress &progress);
    [[nodiscard]] std::optional<Failure> takeAway(const RecTree &layer);
    /// Another drawing with this one's name, from another folder.
    std::list<RecTree>::iterator namesakeOf(const RecTree &drawing);
    /// Of those that were there before, the one with this one's name, and all that have about the same lines. The
    /// likely one first.
    std::vector<RecTree *> formersOf(const RecTree &drawing);
    /// The points that were taken from one drawing, and lie on no corner of the other.
    QStringList pointsLeftBy(const RecTree &drawing, const RecTree &earlier) const;
    void takeShown(RecTree &drawing, const RecTree &earlier);
    void tellRevisedPart(const RecTree &drawing) const;
    /// True when it has taken its place.
    bool replaceEarlier(RecTree &drawing);
    void tellRevised(const RecTree &layer);
    void notePoints(QHash<QString, DrawnCorner> cornersBefore, ExchangeOutcome &outcome);
    /// The project's points that lie just on one of these corners, each with this: they were taken from it.
    QHash<QString, DrawnCorner> pointsOn(const DrawnDesign &drawn) const;
    /// With those that were taken from one of them and moved since, unless they lie on another corner now.
    QHash<QString, DrawnCorner> pointsFrom(const DrawnDesign &drawn) const;
    [[nodiscard]] std::optional<Failure> followPoints(const std::vector<PointNews> &news);
    [[nodiscard]] std::optional<Failure> notePointsTaken(
        const std::vector<const CgPoint *> &points, const QHash<QString, DesignNote> &designs = {});
    [[nodiscard]] std::optional<Failure> notePointsLeft(
        const QHash<QString, DrawnCorner> &cornersBefore, const std::optional<DrawingSize> &gone = {});
    void listCodes(const QSet<QString> &codes);
    void show(const RecTree &layer);
    void showAll();
    void SaveLayers();

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    NDCModel &m_model;
    JobQuestions &m_questions;
    std::list<RecTree> m_layers;
    std::unique_ptr<DXFCollectionQM> m_dxfLayers;
    /// Without the design file, until one of them changes: all together, and by their files what some have alone.
    mutable std::optional<DrawnDesign> m_drawings;
    mutable std::map<QStringList, DrawnDesign> m_versions;
    std::unique_ptr<DesignLayer> m_design;
};
