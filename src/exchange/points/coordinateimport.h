#pragma once

#include "datamodel/xml/enumerations.h"
#include "exchange/points/coordinatefile.h"
#include "foundation/progress.h"
#include "job/points/pointtostore.h"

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
    bool writesRecords = true; // into the raw data file; replaced points always get them
    qint64 upToLine = 0; // the import ends before this line; 0 for the whole file
};

/// What an import would do with the file, determined without changing the project.
struct ImportPlan {
    struct Problem {
        qint64 line = 0;
        QString text;
    };
    /// A point of the project whose coordinates in the file are different.
    struct Moved {
        Pnt point; // the stored point with the file's coordinates
        double by = 0; // distance in plan or difference in height, whichever is larger
        bool isStaked = false;
    };
    qint64 points = 0; // that will be stored
    qint64 existing = 0; // names that the project already has
    // Number of lines that will not be stored, including existing and repeated names if points are not replaced.
    qint64 refused = 0;
    std::optional<Problem> problem = {}; // of the first refused line
    QStringList withoutElevation = {}; // names of points that will be stored without elevation
    std::optional<Pnt> firstPoint = {};
    // By name; these points move only if points are replaced. Then there are also points that keep their places, but
    // were measured from moved ones.
    QHash<QString, Moved> moved = {};
    qint64 measured = 0; // number of moved points that were measured in the field
    bool isCancelled = false;
};

/// Imports the points of a text file into the project, as one step of the point store.
class CoordinateImport {
public:
    /// Borrows all arguments. Without `positions`, a line that has a GNSS position but no coordinates is stored without
    /// coordinates.
    CoordinateImport(CSvPnts &points, JobState &job, PositionConverter *positions = nullptr)
        : m_points(points),
          m_job(job),
          m_positions(positions)
    {
    }

    [[nodiscard]] std::optional<Failure> open(const QString &path)
    {
        m_lastLines.reset();
        return m_file.open(path);
    }
    QString pointWithoutLineEnd() const { return m_file.pointWithoutLineEnd(); }
    QString firstWesternText() const { return m_file.firstWesternText(); }
    /// Returns the layout that the file suggests. If its headings do not state the order of coordinates, that of the
    /// project is used.
    CoordinateLayout likelyLayout() const;

    /// Returns what run() would do with these options. Changes nothing in the project.
    ImportPlan plan(const ImportOptions &options, const PercentCallback &progress = {});

    struct Result {
        int stored = 0;
        QString lastName;
        bool isCancelled = false; // the points stored before the cancellation stay
    };
    /// Stores the points and skips lines that give none. If a name occurs more than once, its last line counts when
    /// points are replaced, otherwise its first.
    [[nodiscard]] std::optional<Failure> run(
        const ImportOptions &options, Result &result, const PercentCallback &progress = {});

private:
    /// Opens the file again if run() has closed it.
    [[nodiscard]] std::optional<Failure> reopen()
    {
        return m_file.isOpen() ? std::nullopt : m_file.open(QString(m_file.path()));
    }
    void noteReplaced(const CgPointQM &before, const Pnt &point, ImportPlan &plan) const;
    QString problemOf(const CoordinateLine &line, bool isExisting, const ImportOptions &options) const;
    bool convert(CoordinateLine &line) const;
    PointToStore pointOf(const CoordinateLine &line, const CgPointQM *before, const ImportOptions &options) const;
    void writeRecords(const CoordinateLine &line, RawRecords &records) const;

    CSvPnts &m_points;
    JobState &m_job;
    PositionConverter *m_positions;
    CoordinateFile m_file;
    // The numbers of the last lines of repeated names; nullopt until plan() has run with `replaces`.
    std::optional<QHash<QString, qint64>> m_lastLines;
    QHash<QString, ImportPlan::Moved> m_moved; // the moved points found by that plan
};
