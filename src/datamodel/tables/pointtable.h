#pragma once

#include "foundation/failure.h"
#include "kit/table/table.h"

#include <optional>
#include <vector>

class CgPoint;
class TableEngine;

/// The project's points on disk, one record per point, sorted by name (numbers by size). This class handles the file;
/// the derived class CCgPointDBQM converts between points and records.
///
/// Operations that can fail return the reason, or nullopt on success; functions that move to a record return whether
/// there is one. Changes are on the disk when the function returns, or in a batch when commitBatch() returns.
class CCgPointDB {
public:
    /// An open table is registered with `engine` as "Alias". That closes the table that had this name before.
    explicit CCgPointDB(TableEngine *engine = nullptr) : m_engine(engine) { }
    virtual ~CCgPointDB();

    [[nodiscard]] std::optional<Failure> DBOpen(const QString &path, Table::Access access = Table::Access::ReadWrite);
    /// Creates an empty table. Fails if the file exists.
    [[nodiscard]] std::optional<Failure> DBCreate(const QString &path);
    void DBClose();
    bool isOpen() const { return m_table.isOpen(); }
    /// Returns why the last DBOpen() or DBCreate() failed.
    TableError error() const { return m_error; }
    bool wasCodePageMissing() const { return m_table.wasCodePageMissing(); }
    bool isInPlace() const { return m_table.isInPlace(); }
    /// Returns 1 if the table has the fields of every point, 2 if it also has those of geodetic positions, and 0 if it
    /// is not open.
    int fieldMode() const { return m_fieldMode; }

    /// From now on, RecFirst(), RecNext(), RecLast() and RecPrev() follow the order of records in the file. They still
    /// skip deleted records.
    void DBIndexClose() { m_isInFileOrder = true; }
    void DBIndexOpen() { m_isInFileOrder = false; }

    /// Starts a batch. All changes up to commitBatch() are saved together, or none of them.
    void beginBatch() { m_table.beginBatch(); }
    [[nodiscard]] std::optional<Failure> commitBatch(const Table::Progress &progress = {});
    void dropBatch();

    /// Adds a record, which becomes the current one.
    [[nodiscard]] virtual std::optional<Failure> RecAdd(const CgPoint &point);
    /// Adds many points at once. `numbers` receives the record number of each.
    [[nodiscard]] std::optional<Failure> RecAddAll(
        const std::vector<const CgPoint *> &points, std::vector<int> &numbers);
    [[nodiscard]] std::optional<Failure> RecUpdate(const CgPoint &point);
    [[nodiscard]] std::optional<Failure> RecDel();
    long RecCount() const { return m_table.isOpen() ? m_table.orderCount(0) : 0; }
    /// Returns the number of the last record in the file, even if that is deleted.
    long RecLastNumber() const { return m_table.recordCount(); }
    /// Calls `use` for all records from `first` to `last` that are not deleted, on several threads at once.
    bool RecReadInParallel(long first, long last, const Table::Use &use) const
    {
        return m_table.readInParallel(static_cast<int>(first), static_cast<int>(last), use);
    }

    bool RecFind(const QString &name);
    bool RecFirst();
    bool RecLast();
    bool RecNext();
    bool RecPrev();
    /// Moves to the record with this number, even if it is deleted. A record keeps its number for good.
    bool RecGoto(long number);
    /// Returns the number of the current record, or 0 if there is none.
    long RecNumber() const { return m_number; }
    const std::optional<TableRecord> &record() const { return m_record; }

    // The sorted view for lists. Rows and columns count from 1.
    bool RelateCreate();
    bool RelateFirst() { return RelateGoto(1); }
    /// Moves to the record that is shown in this row.
    bool RelateGoto(long row);
    int RelateFieldCount() const { return static_cast<int>(m_columns.size()); }
    QString RelateFieldName(int column) const;
    /// Returns the text of a column in the current record.
    QString RelateFieldData(int column) const;
    /// Sorts the view by a column, or in descending order by its negative number.
    void RelateSort(int column);
    /// Returns the numbers of all records, sorted by `column` as in RelateSort(), or by name for 0. Neither the view
    /// nor the current record changes.
    std::vector<int> RelateRecords(int column) const;
    /// Returns the text of a column in the record with this number.
    QString RelateFieldData(int column, int number) const;

protected:
    enum Field {
        Name,
        Desc,
        North,
        East,
        Elevation,
        Code,
        State,
        PntRef,
        PntGeo,
        DtmAttrib,
        TimeStamp,
        Role,
        Id,
        SurvOrder,
        PntSurv,
        ZoneNumber,
        SurvHOrd,
        SurvVOrd,
        Note,
        Lat,
        Lon,
        Hgt,
        LatStdDev,
        LonStdDev,
        HgtStdDev, // some tables have these six fields, from Lat to HgtStdDev
        CodeMore,
        NoteMore,
        StakeOrder, // older programs ignore these three fields, from CodeMore to StakeOrder
        FieldCount
    };

    /// Checks the opened table. Returns what is wrong with it, or nullopt.
    [[nodiscard]] virtual std::optional<Failure> ValidateTable() = 0;
    [[nodiscard]] virtual std::optional<Failure> WriteRecord(TableRecord &record, const CgPoint &point) const = 0;

    int place(Field field) const { return m_places[field]; }
    Table &table() { return m_table; }
    [[nodiscard]] std::optional<Failure> failure(TableError error) const;

private:
    int BindFields();
    [[nodiscard]] TableError excludeStakesFromSurfaces();
    QString columnText(const TableRecord &record, int column) const;
    bool moveToRecord(int number);
    bool step(int direction);

    TableEngine *m_engine;
    Table m_table;
    TableError m_error = TableError::None;
    int m_fieldMode = 0;
    int m_places[FieldCount] = {};
    bool m_isInFileOrder = false;
    int m_number = 0;
    std::optional<TableRecord> m_record;
    std::vector<TableRecord> m_drafts; // records that RecAddAll() reuses within a batch

    std::vector<int> m_columns; // fields that the view shows
    int m_sortColumn = 1;
    bool m_isViewStale = true;
    std::vector<int> m_view; // record numbers in the order of the view; unused when it is sorted by name
};
