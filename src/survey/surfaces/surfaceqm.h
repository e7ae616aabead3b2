#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "job/points/ellipsoidalheight.h"
#include "kit/table/openfile.h"
#include "survey/surfaces/surfacepicture.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QStringList>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class CQuillmarkDoc;
class CEdFcfDoc;
class CSurfaceXmlLogic;
class Definition;
class FormerLines;
class GroundRule;
class JobQuestions;
class NDCModel;
class ProjectCoding;
class SurfaceModule;
class CgPoint;
class CgPointQM;
struct Path;
struct NewestGround;
struct PlanBox;
struct figure_rec;

/// What a project's surfaces are made from and drawn into. All of it outlives them.
struct SurfaceSources {
    CQuillmarkDoc &project;
    ProjectCoding &coding;
    NDCModel &model;
    JobQuestions &questions;
    SurfaceModule &module;
};

/// Of a point's time, from any beginning; 0 for none.
qint64 secondOf(const QString &time);
constexpr qint64 secondsOfHour = 3600;

/// A path as a line of vertices, its arcs in chords, and each span of a smooth curve in so many pieces.
std::vector<PntXYZ> figureVertices(const SurfaceSources &sources, const Path &line, int piecesOfSpan);
constexpr int breakLinePieces = 8;
/// Of the line that is this piece from vertex to vertex; nothing where it is straight.
std::vector<PntXYZ> courseOf(
    const SurfaceSources &sources, const Path &line, std::size_t from, std::size_t to, int piecesOfSpan);

/// By names, what was measured before the ground changed there.
struct FormerParts {
    QStringList points = {};
    std::vector<std::array<QString, 2>> lines = {}; // their pieces, each between two of the other points
    bool isEmpty() const { return points.isEmpty() && lines.empty(); }
};

/// Such as "points 3, 4, the line from 1 to 2".
QString namedParts(const FormerParts &parts);

/// Such as "GRD 11, KERB 4": whoever compares two volumes sees what has joined.
QString countedCodes(const QStringList &ofPoints, const CEdFcfDoc &codes);

/// What a comparison counts otherwise than the surface does.
struct OtherGround {
    QHash<QString, bool> said = {}; // of points by name, whether they are ground
    std::vector<std::array<QString, 2>> formerLines = {}; // pieces of its lines, by their points, that are none then
    std::vector<std::array<PntXYZ, 3>> triangles = {}; // over all that the rest makes
    bool isEmpty() const { return said.isEmpty() && formerLines.empty(); }
    bool isWithoutAny() const { return std::ranges::find(said, false) != said.end(); }
};

/// Those inside a boundary or just beside it; without one all, and also where none lies there.
std::vector<Pnt> pointsNear(const std::vector<PntXYZ> &ring, std::vector<Pnt> points, double beside);

/// One surface of the project. It hands its points and lines to the surface module while any display option is on, and
/// draws what the module makes of them. It is registered there for as long as it lives.
class SurfaceQM {
public:
    enum Source { LandXml = 0, SurfaceFile = 1, PointDatabase = 2 };
    enum Display { Edges = 0x0200, Shaded = 0x1000, Contours = 0x2000, AllDisplays = Edges | Shaded | Contours };
    /// Where a LandXML surface stands in the design, as long as that does not change.
    struct DesignPlace {
        std::size_t set;
        std::size_t surface;
    };

    /// The name is unique in the project, whatever the case.
    SurfaceQM(const SurfaceSources &sources, const QString &name, Source source, DesignPlace place = {});
    ~SurfaceQM();
    SurfaceQM(const SurfaceQM &) = delete;
    SurfaceQM &operator=(const SurfaceQM &) = delete;

    const QString &name() const { return m_name; }
    Source source() const { return m_source; }
    int display() const { return m_display; }
    void setDisplay(int display) { m_display = display; }
    bool isBuilt() const { return m_isBuilt; }
    /// It counts as built, and will be before anybody is answered.
    void awaitBuild(int display)
    {
        m_display = display & AllDisplays;
        m_isBuilt = m_display != 0;
    }

    /// Whether the module answers for it. A design can be made ready while it is switched off, too, since what was
    /// staked to it follows it. Nothing where nobody has tried yet.
    std::optional<bool> isReady() const { return m_isBuilt ? true : m_isReadyUnseen; }
    void makeReady();

    /// Brings the module and the map in line with the display options. When that fails or is cancelled (a Failure
    /// without a text), the surface is switched off.
    [[nodiscard]] std::optional<Failure> Build(bool force);

    // The points' surface may be built in portions, and away from the window's thread: collect() goes on until then,
    // and is true when it has all of the ground. In between nothing may have changed.
    struct GroundSoFar {
        Ground found = {};
        std::size_t points = 0, lines = 0; // looked at
        QHash<QString, bool> said = {}; // see GroundRule
        std::vector<std::array<QString, 2>> formerLines = {}; // see OtherGround
    };
    bool collect(GroundSoFar &ground, QDeadlineTimer until = QDeadlineTimer::Forever) const;
    SurfacePicture::Look look() const;
    void take(BuiltSurface built);

    /// What did not go into the surface as it was given, a sentence each.
    QStringList remarks() const;
    /// For a report: these, and what else may differ from what the surveyor expects of it, within the boundary if there
    /// is one. A volume may have counted other triangles.
    QStringList contentRemarks(
        const std::vector<PntXYZ> &boundary = {}, std::shared_ptr<const Triangulation> counted = {}) const;
    /// Of the points' surface: that it has no triangles yet, and how many points would be ground if they were not to be
    /// staked out.
    QStringList groundRemarks() const;
    /// Of its points, while it is built. A design has elevations, and a surface file does not tell.
    HeightKinds heightKinds() const;
    /// Names of points that stay out of the points' surface until the surveyor chooses them as ground.
    QStringList waitingPoints() const;
    /// These, and all others with an elevation that stay out of it.
    QStringList leftOutPoints() const;
    /// As later days tell that began after the hour `settled`.
    FormerParts formerParts(qint64 settled, const KeepGoing &keepGoing = {}) const;
    /// Whether one of its lines, which are edges of the ground, runs from corner to corner of this boundary.
    bool hasEdgeOn(const Path &boundary) const;
    /// Whether all corners are points of it, such as the toe of a heap.
    bool hasCorners(const Path &boundary) const;
    /// What lies within such a boundary and on it, with the sides as edges of the ground.
    Ground groundWithin(const std::vector<PntXYZ> &ring, const OtherGround &otherwise = {}) const;
    /// Those of its points at the corners of this boundary that were typed or imported, though other ground was
    /// measured: a design may only outline an area with them.
    std::vector<Pnt> typedCorners(const Path &boundary) const;
    /// How many of these lie on the ground that was measured all around them, and how many above or below it.
    std::pair<std::size_t, std::size_t> countOnAndOffGround(const std::vector<Pnt> &points) const;
    /// Closed lines within the boundary, if there is one, that are no ground, and that this was measured around but not
    /// in: its triangles close the hole. Around a strip beside such a line, the inner edge of what was measured stands
    /// for it, as it does for a building that is only drawn or has only single corners. They are larger than this area,
    /// and none is of other ground.
    std::vector<Path> linesGoneRound(const std::vector<PntXYZ> &boundary, double leastArea,
        const std::function<bool(const QString &)> &isOfOtherGround) const;
    /// Where the ground was measured again later, only that counts. With a boundary, the rest is of no matter. Beside
    /// an earlier file, what was left out before that was saved stays so.
    OtherGround laterGround(
        const std::vector<PntXYZ> &boundary, const SurfaceQM *earlier, const KeepGoing &keepGoing = {}) const;
    /// So of a file, but all its edges count. Beside another file, what that has was not measured again before its last
    /// day.
    OtherGround laterGroundBeside(const SurfaceQM *other, const KeepGoing &keepGoing = {}) const;
    /// Names of the points that don't count then, and lie so far above or below what does.
    QStringList pointsOffLaterGround(double far, const KeepGoing &keepGoing = {}) const;
    /// As a volume has counted it within the boundary; see UnsureGround.
    struct Unsure {
        double volume = 0, withLeftOut = 0, moved = 0, area = 0;
        bool hasUnknown = true;
        FormerParts older = {};
        QStringList leftOut = {};
    };
    Unsure unsureWithin(
        const std::vector<PntXYZ> &boundary, const nv_surface &counted, const KeepGoing &keepGoing = {}) const;
    /// Pieces of its lines that the surveyor has left out as former ground.
    FormerParts leftOutLines() const;
    /// Measured points that the surveyor has left out one by one, though others with their codes are ground.
    QStringList leftOutAlone() const;
    /// Measured points whose codes came after the ground was chosen, and stayed out of it as they were offered.
    std::vector<Pnt> passedOver() const;
    /// All of it but the lines that run along this boundary, if there is one.
    Ground groundWithoutLinesOn(const std::vector<PntXYZ> &ring, const OtherGround &otherwise) const;
    /// Its points within the foot of a heap, without those on the foot itself.
    std::vector<Pnt> pointsOnHeap(const std::vector<PntXYZ> &foot) const;
    /// Whether a closed line with its code was measured around or across this boundary since, and reaches beyond it.
    bool isOutgrown(const Path &boundary) const;
    /// Names of the measured points there that the surveyor has taken out of it one by one.
    QStringList takenOutOfHeap(const std::vector<PntXYZ> &foot) const;
    /// Measured on it with a code that the surveyor has left out, such as a peak that was shot after a fence post.
    QStringList codedOutOfHeap(const std::vector<PntXYZ> &foot) const;
    /// Its points that the other surface has, too: none of them was measured since that was saved.
    struct CommonPoints {
        int kept = 0;
        int changed = 0; // their place or elevation was corrected
        double mostInPlan = 0, mostInHeight = 0; // by which they were
        int recoded = 0; // they got a code since that was no ground then either
        QStringList measuredAgain = {}; // since, at the same place but at another height
        double mostAgain = 0; // by which that differs
        std::vector<std::array<PntXYZ, 2>> moves = {}; // of those that were changed, from their place in the other one
    };
    CommonPoints pointsAlsoIn(const SurfaceQM &other) const;
    /// Its lines between points that the other surface has, too, though that runs far above or below them.
    struct LinesOff {
        FormerParts parts = {};
        double most = 0;
    };
    LinesOff linesOff(const SurfaceQM &other) const;
    /// A file tells of its points by name. To be called before it is written.
    void namePoints();
    /// Empty unless it is built.
    QString GetInfoText() const;

private:
    [[nodiscard]] std::optional<Failure> feed();
    void BuildFromPoints();
    /// Of two files. That of the later month has the points, too, that the surveyor has not deleted since.
    CommonPoints pointsAlsoInEarlierFile(const nv_surface &earlier, double rounding) const;
    QStringList remarksOn(const Triangulation *counted) const;
    std::vector<const CgPointQM *> groundPoints(const QHash<QString, bool> &said = {}) const;
    struct DatedPoints;
    /// Of the ground that was measured since the second `settled`, and of what lies around it. With a boundary only
    /// what may tell of the ground within that.
    DatedPoints datedPoints(const KeepGoing &keepGoing, const QHash<QString, bool> &said = {}, qint64 settled = 0,
        const std::vector<PntXYZ> &boundary = {}) const;
    DatedPoints datedPointsOfFile() const;
    /// Of a surface file, those of the project that it was saved with.
    std::vector<const CgPointQM *> ownPoints() const;
    /// Those that were left out as former ground, not because they were measured wrongly. Beside an earlier file, only
    /// since that was saved.
    QHash<QString, bool> leftOutAsFormer(
        const std::vector<PntXYZ> &boundary, const DatedPoints &earlier, const KeepGoing &keepGoing) const;
    NewestGround newestOf(const DatedPoints &dated, const KeepGoing &keepGoing) const;
    bool isMeasured(const CgPoint &point) const;
    struct LinePiece;
    std::vector<LinePiece> piecesWithin(const PlanBox &reach, const QHash<QString, bool> &said) const;
    /// Of points with an elevation, while it is built of them.
    QStringList namesWhere(const std::function<bool(const GroundRule &, const CgPoint &)> &isNamed) const;
    Ground ground(const OtherGround &otherwise) const;
    FormerLines formerLines() const;
    bool isLeftOutAlone(const GroundRule &rule, const CgPoint &point) const;
    /// Measured with a code that the surveyor has left out.
    std::vector<Pnt> codedOut() const;
    /// Those of them that, unlike most others with their code, stand far off the ground: the peak of a heap that was
    /// shot after a fence post.
    QStringList strayCodes() const;
    void AddFigureBreakLines(
        Ground &ground, const figure_rec &figure, const GroundRule &rule, const FormerLines &former) const;
    /// Where a corner of the line was left out as former ground, the old edge goes on up to what was measured there
    /// since.
    void addEdgesUpToLaterGround(
        Ground &ground, const figure_rec &figure, const Path &onGround, const GroundRule &rule) const;
    /// On this piece of a line, from its start to its end.
    std::vector<PntXYZ> measuredSinceOn(const Pnt &start, const Pnt &end, const GroundRule &rule) const;
    /// Where a branch was dug out of the side of a trench, the old edge goes on beside it: between which places,
    /// measured on this piece since, it has gone. Nothing where they don't tell.
    std::optional<std::array<PntXYZ, 2>> mouthIn(const Pnt &start, const Pnt &end, const GroundRule &rule) const;
    bool runsOnGround(const figure_rec &figure, const GroundRule &rule) const;
    /// A point that stays out of surfaces lies above the ground or has a borrowed elevation, also where a line runs
    /// through.
    Path onGround(const figure_rec &figure, const GroundRule &rule) const;
    [[nodiscard]] std::optional<Failure> BuildFromDefinition(bool preservesTin);
    const Definition *definition() const;
    void keepStoredFaces(CSurfaceXmlLogic &logic, const std::vector<PntXYZ> &points);
    void RefreshGraphics(SurfacePicture picture);
    bool staysDrawn() const;

    const SurfaceSources &m_sources;
    QString m_name;
    Source m_source;
    DesignPlace m_place;
    int m_display = 0;
    bool m_isBuilt = false;
    std::optional<bool> m_isReadyUnseen = {}; // while it is switched off
    bool m_lacksStoredFaces = false;
    bool m_mayKeepManyEdges = false; // the surveyor has said so
    int m_facesWithoutPoints = 0;
    scene::Key m_segment = 0, m_contours = 0;
    SurfacePicture::Look m_drawn; // like this
};

/// The surfaces of the project's points, of one set of the design, or of one surface file.
struct SurfacesQM {
    QString name;
    SurfaceQM::Source source;
    QString file = {};
    FileState read = {}; // as it was then
    std::vector<std::unique_ptr<SurfaceQM>> surfaces = {};
};
