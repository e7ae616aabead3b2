#pragma once

#include "datamodel/xml/enumerations.h"
#include "exchange/points/coordinatefile.h"
#include "exchange/points/renumbered.h"
#include "exchange/points/siteedits.h"
#include "exchange/zeroheights.h"
#include "job/points/formerpoints.h"
#include "job/points/pointtostore.h"
#include "kit/scene/geometry3d.h"

#include <QSet>

#include <functional>

class CSvPnts;
class CgPointQM;
class PositionConverter;
class RawRecords;
struct JobState;

struct ImportOptions {
    CoordinateLayout layout = {};
    int role = EnumSurveyRoleType::userEnteredPoint;
    bool replaces = false; // points of the project that have the same name
    QSet<QString> lostZeros = {}; // names such as 007 of points that the file has as 7, and has moved a little
    QSet<QString> kept = {}; // names of points that stay as they are, or stay deleted
    QHash<QString, Pnt> merged = {}; // with what was done here, and with what is new in the file
    QHash<QString, SiteMove> added = {}; // new points that go along with those
    QHash<QString, ComputedNote> marks = {}; // onto which both were moved
    bool writesRecords = true; // into the raw data file
    bool isZeroMissing = false; // an elevation of 0 stands for none
};

/// What an import will do, known before it does it.
struct ImportPlan {
    struct Problem {
        qint64 line = 0;
        QString text;
    };
    qint64 points = 0; // that will be stored
    qint64 existing = 0; // names that the project has already
    qint64 repeated = 0; // names that the file has more than once
    qint64 refused = 0; // lines that give no point, those of unwanted names among them
    std::vector<Problem> problems = {}; // the first of them
    std::vector<Pnt> firstPoints = {};
    scene::Box area = {};
    ZeroHeights heights = {};
    QStringList nearlyNamed = {}; // points near which the file has one whose name only has other zeros
    QStringList measured = {}; // points of the field, or with attributes, that the file would move
    QHash<QString, PntXYZ> measuredPlaces = {}; // where it has them; without an elevation if it moves them in plan
    QHash<QString, PntXYZ> moved = {}; // the other ones, with their places as the file has them
    QStringList broughtBack = {}; // deleted here, or renamed
    /// How many existing points lie where the file has them if it is read so.
    struct Reading {
        int unit; // of lengths
        bool isExchanged; // the other coordinate comes first
        double factor; // from the lengths as they are read now
        qint64 points = 0;
    };
    qint64 unmoved = 0; // as the file is read now
    std::vector<Reading> otherReadings = {};
    std::vector<PntXYZ> elsewhere = {}; // where the file has the first existing points that do not lie there
    /// All points of a square lie at the places of others, also if northings and eastings are not exchanged.
    bool isNumberedAnew = false;
    double sumOfMoves = 0, sumIfExchanged = 0; // of existing points, as the file is read now and the other way round
    std::vector<double> metresBeside = {}; // how far the first points lie from their latitudes and longitudes
    QStringList ambiguous = {}; // names that the file gives to several places, of which the last one would hold
    QHash<QString, QString> newCodes = {}; // by the names of replaced points that have another one so far
    bool isCancelled = false;

    /// By most of these the file is from another coordinate system, or fitted to another site; else 0.
    double metresOff() const;
    /// The other reading by which more of them stay where they are.
    std::optional<Reading> betterReading() const;
    /// Existing points have moved by far the least if northings and eastings are exchanged. A single one may lie so by
    /// chance.
    bool isNearerExchanged() const;
};

/// Brings the points of a text file into the project, as one step of the point store.
class CoordinateImport {
public:
    /// Told how far the work is, in thousandths; false ends it.
    using Progress = std::function<bool(int)>;

    /// Without a converter, lines that have a GNSS position and no coordinates are stored as they are.
    CoordinateImport(CSvPnts &points, JobState &job, PositionConverter *positions = nullptr)
        : m_points(points),
          m_job(job),
          m_positions(positions)
    {
    }

    /// Of a point of the project: those are of the field, too.
    std::function<bool(const QString &point)> hasAttributes = [](const QString &) { return false; };
    [[nodiscard]] std::optional<Failure> open(const QString &path);
    CoordinateLayout likelyLayout() const;
    ListHeadings headings() const { return m_file.headings(); }
    bool seemsCutOff() const { return m_file.seemsCutOff(); }

    /// Changes nothing.
    ImportPlan plan(const ImportOptions &options, const Progress &progress = {});

    /// Points that the file has as they were before they were corrected, renamed or deleted here, or without what was
    /// done here: it may be older.
    SiteEdits::Outcome findPutBack(const ImportPlan &plan, const ImportOptions &options);

    /// Points of the field, or of other lists, under whose names the file has others, far away. With the next names
    /// that are free here and in the file, or with those of the ones that gave way to them.
    QHash<QString, QString> findInTheWay(const ImportPlan &plan, const ImportOptions &options);

    /// What a revised list does that numbers points anew. The plan is that of the file as it is.
    Renumbering findRenumbered(const ImportPlan &plan, const ImportOptions &options);

    struct Result {
        int stored = 0;
        QString lastName;
        bool isCancelled = false; // what was stored until then stays
        bool isRevision = false; // of an earlier list, some of whose points have other names here, or are missing
    };
    /// Leaves out the lines that give no point. With `upToLine` it ends before that line.
    [[nodiscard]] std::optional<Failure> run(
        const ImportOptions &options, Result &result, qint64 upToLine = 0, const Progress &progress = {});

private:
    /// After a run, which lets the file go.
    [[nodiscard]] std::optional<Failure> reopen()
    {
        return m_file.isOpen() ? std::nullopt : m_file.open(QString(m_file.path()));
    }
    const CgPointQM *findWithOtherZeros(const Pnt &point, bool hasMoved) const;
    void restoreName(CoordinateLine &line, const ImportOptions &options) const;
    void noteRounding(const CoordinateLayout &layout);
    bool isSamePlace(const PntXYZ &one, const PntXYZ &other, int roundings = 1) const;
    void keepPlace(const CgPointQM &before, CoordinateLine &line) const;
    void noteReadings(const CoordinateLine &line, ImportPlan &plan) const;
    void notePlacesOfOthers(ImportPlan &plan) const;
    void notePosition(const CoordinateLine &line, ImportPlan &plan) const;
    void noteMove(const Pnt &point, const PntXYZ &told, bool isRepeated, ImportPlan &plan) const;
    bool isBack(const Pnt &point) const;
    QStringList findAmbiguous(const QSet<QString> &repeated, const CoordinateLayout &layout);
    QStringList findUnmoved(const QSet<QString> &names, const CoordinateLayout &layout);
    /// The lines that give a point, in the project's coordinates, with the one that has its name already.
    void eachGood(const ImportOptions &options, const std::function<void(CoordinateLine &, const CgPointQM *)> &take);
    QStringList farFrom(const QHash<QString, PntXYZ> &places, double metres) const;
    QStringList findOfOtherLists(const ImportPlan &plan, const QHash<QString, int> &lists) const;
    QHash<QString, QString> findGivenWay(
        const QStringList &inTheWay, const ImportPlan &plan, const QSet<QString> &listed) const;
    void findAdded(const ImportPlan &plan, const ImportOptions &options, SiteEdits::Outcome &edits);
    QString problemOf(const CoordinateLine &line, bool isExisting, const ImportOptions &options) const;
    bool convert(CoordinateLine &line, bool isZeroMissing = false) const;
    void noteCode(CoordinateLine &line, QHash<QString, QString> &newCodes) const;
    PointToStore pointOf(const CoordinateLine &line, const ImportOptions &options) const;
    void writeRecords(const CoordinateLine &line, RawRecords &records) const;

    CSvPnts &m_points;
    JobState &m_job;
    PositionConverter *m_positions;
    CoordinateFile m_file;
    double m_roundingInPlan = 0, m_roundingOfHeights = 0; // in the project's unit
    QHash<QString, FormerPoint> m_former;
    bool m_isFirst = false; // the project had no points before
};
