#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "kit/table/table.h"

#include <optional>

struct FEATURE_CONTROL;
class TableEngine;

/// The kind of the segment that arrives at a vertex. An arc has its kind at its middle vertex, which is its centre or a
/// point on it; the next vertex ends the arc.
enum ConnectionKind { Straight = 0, ShortArc = 1, LongArc = 2, ArcThrough = 3, SplineCurve = 6 };

/// A figure: line work joined from coded points.
struct linear_info {
    int number = 0; // from 1
    int group = 0; // number among the figures of its feature code
    int type = 0;
    const FEATURE_CONTROL *feature = nullptr;
    QString name;
    int status = 0; // 1 if the figure is finished
};

/// One vertex of a figure.
struct segment_pnt {
    const linear_info *figure = nullptr;
    Pnt point;
    int kind = Straight; // a ConnectionKind
    int number = 0; // within the figure
};

/// A vertex as it is stored in the table, with the data of its figure.
struct SegmentRec {
    int figure = 0;
    int number = 0;
    int kind = Straight;
    QString point;
    QString name;
    QString code;
    int group = 0;
    int type = 0;
    int status = 0;
};

/// The project's figures on disk, one record per vertex, sorted by figure and vertex. Operations that can fail return
/// the reason, or nullopt on success; RecFind(), RecFirst() and RecNext() return whether there is such a record.
class FigureDB {
public:
    /// An open table is registered with `engine` as "_FigureTable_". That closes the table that had this name before.
    explicit FigureDB(TableEngine *engine = nullptr) : m_engine(engine) { }
    ~FigureDB();

    [[nodiscard]] std::optional<Failure> DBOpen(const QString &path);
    /// Creates an empty table. Fails if the file exists.
    [[nodiscard]] std::optional<Failure> DBCreate(const QString &path);
    void DBClose();
    bool isOpen() const { return m_table.isOpen(); }
    bool isInPlace() const { return m_table.isInPlace(); }

    /// Returns whether the last DBOpen() failed because the file is damaged.
    bool isDamaged() const { return m_isDamaged; }
    /// Creates a new table from whatever can be read in a damaged one. Where vertices are missing, a figure is split in
    /// two.
    [[nodiscard]] std::optional<Failure> DBCreateFrom(const QString &path, const QString &damaged);

    /// Starts a batch. All changes up to commitBatch() are saved together, or none of them.
    void beginBatch() { m_table.beginBatch(); }
    [[nodiscard]] std::optional<Failure> commitBatch();
    void dropBatch();

    [[nodiscard]] std::optional<Failure> AddSegment(const segment_pnt &vertex);
    /// Writes the vertex into the current record.
    [[nodiscard]] std::optional<Failure> RecUpdate(const segment_pnt &vertex);
    /// Writes the vertex into its record, or adds a record if it has none.
    [[nodiscard]] std::optional<Failure> UpdateSegment(const segment_pnt &vertex);
    /// Deletes the record of the vertex. Fails if there is none.
    [[nodiscard]] std::optional<Failure> DeleteSegment(const segment_pnt &vertex);

    /// Deletes all records of the figure, whatever their vertex numbers.
    [[nodiscard]] std::optional<Failure> DeleteFigure(int figure);

    bool RecFind(int figure, int vertex);
    long RecCount() const { return m_table.isOpen() ? m_table.orderCount(0) : 0; }
    bool RecFirst();
    bool RecNext();
    SegmentRec RecGet() const;

private:
    [[nodiscard]] std::optional<Failure> bind(TableError error, const QString &path);
    [[nodiscard]] std::optional<Failure> failure(TableError error) const;
    std::optional<TableRecord> recordOf(const segment_pnt &vertex) const;
    bool moveToRecord(int number);

    TableEngine *m_engine;
    Table m_table;
    std::vector<int> m_places;
    bool m_isDamaged = false;
    int m_number = 0;
    std::optional<TableRecord> m_record;
};
