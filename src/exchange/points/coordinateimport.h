#pragma once

#include "datamodel/xml/enumerations.h"
#include "exchange/points/coordinatefile.h"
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
    bool writesRecords = true; // into the raw data file
    qint64 upToLine = 0; // which is not read; 0 for the whole file
};

/// What an import will do, known before it does it.
struct ImportPlan {
    struct Problem {
        qint64 line = 0;
        QString text;
    };
    /// A point of the project that lies elsewhere in the file.
    struct Moved {
        Pnt point; // at the file's place
        double by = 0; // in plan, or in height where that is more
        bool isStaked = false;
    };
    qint64 points = 0; // that will be stored
    qint64 existing = 0; // names that the project has already
    qint64 repeated = 0; // names that the file has more than once
    qint64 refused = 0; // lines that give no point, those of unwanted names among them
    std::optional<Problem> problem = {}; // of the first of them
    QStringList withoutElevation = {}; // points that will be stored
    std::optional<Pnt> firstPoint = {};
    QHash<QString, Moved> moved = {}; // by their names; only where points are replaced do they get the new places
    qint64 measured = 0; // those of them that were measured here
    bool isCancelled = false;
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

    [[nodiscard]] std::optional<Failure> open(const QString &path)
    {
        m_lastLines.reset();
        return m_file.open(path);
    }
    QString pointWithoutLineEnd() const { return m_file.pointWithoutLineEnd(); }
    /// With the order of the headings or, where they name none, of the project.
    CoordinateLayout likelyLayout() const;

    /// Changes nothing.
    ImportPlan plan(const ImportOptions &options, const Progress &progress = {});

    struct Result {
        int stored = 0;
        QString lastName;
        bool isCancelled = false; // what was stored until then stays
    };
    /// Leaves out the lines that give no point, and of a name that the file has more than once all but the last.
    [[nodiscard]] std::optional<Failure> run(
        const ImportOptions &options, Result &result, const Progress &progress = {});

private:
    /// After a run, which lets the file go.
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
    std::optional<QHash<QString, qint64>> m_lastLines; // of repeated names; none before a plan that replaces
    QHash<QString, ImportPlan::Moved> m_moved; // by that plan
};
