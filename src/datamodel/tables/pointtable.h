#pragma once

#include "foundation/failure.h"
#include "kit/table/table.h"

#include <optional>
#include <vector>

class CgPoint;
class TableEngine;

/// The project's points on the disk, one record a point, in the order of their names (numbers by size). The table
/// knows the file; how a point becomes a record is told by the class below.
///
/// Operations that can fail answer with the reason, nullopt is success; the moves answer whether there is a record.
/// Everything that they change is on the disk when they return, within a batch with its commit.
class CCgPointDB {
public:
    /// With an engine the table takes the name "Alias" there and closes the one that had it.
    explicit CCgPointDB(TableEngine *engine = nullptr) : m_engine(engine) { }
    virtual ~CCgPointDB();

    [[nodiscard]] std::optional<Failure> DBOpen(const QString &path, Table::Access access = Table::Access::ReadWrite);
    /// Never replaces a file.
    [[nodiscard]] std::optional<Failure> DBCreate(const QString &path);
    void DBClose();
    bool isOpen() const { return m_table.isOpen(); }
    /// Why the last DBOpen or DBCreate failed.
    TableError error() const { return m_error; }
    bool wasCodePageMissing() const { return m_table.wasCodePageMissing(); }
    bool isInPlace() const { return m_table.isInPlace(); }
    /// 1: the fields of every point, 2: those of its geodetic position as well, 0: not open.
    int fieldMode() const { return m_fieldMode; }

    /// The moves then follow the order of the records in the file; deleted ones are still passed over.
    void DBIndexClose() { m_isInFileOrder = true; }
    void DBIndexOpen() { m_isInFileOrder = false; }

    /// Changes up to commitBatch() become one: all of them or none.
    void beginBatch() { m_table.beginBatch(); }
    [[nodiscard]] std::optional<Failure> commitBatch(const Table::Progress &progress = {});
    void dropBatch();

    /// Stands on the new record afterwards.
    [[nodiscard]] virtual std::optional<Failure> RecAdd(const CgPoint &point);
    /// Many at once. `numbers` gets the number of each new record.
    [[nodiscard]] std::optional<Failure> RecAddAll(
        const std::vector<const CgPoint *> &points, std::vector<int> &numbers);
    [[nodiscard]] std::optional<Failure> RecUpdate(const CgPoint &point);
    [[nodiscard]] std::optional<Failure> RecDel();
    long RecCount() const { return m_table.isOpen() ? m_table.orderCount(0) : 0; }
    /// The number of the last record in the file, be it deleted.
    long RecLastNumber() const { return m_table.recordCount(); }
    /// Records by their numbers, as Table hands them out.
    bool RecReadInParallel(long first, long last, const Table::Use &use) const
    {
        return m_table.readInParallel(static_cast<int>(first), static_cast<int>(last), use);
    }

    bool RecFind(const QString &name);
    bool RecFirst();
    bool RecLast();
    bool RecNext();
    bool RecPrev();
    /// By the record's number in the file, which it keeps for good; deleted records too.
    bool RecGoto(long number);
    /// 0 when the table stands on no record.
    long RecNumber() const { return m_number; }
    const std::optional<TableRecord> &record() const { return m_record; }

    // The sorted view for lists. Rows and columns count from 1.
    bool RelateCreate();
    bool RelateFirst() { return RelateGoto(1); }
    /// Stands on that row's record afterwards.
    bool RelateGoto(long row);
    int RelateFieldCount() const { return static_cast<int>(m_columns.size()); }
    QString RelateFieldName(int column) const;
    /// The text of the column in the current record.
    QString RelateFieldData(int column) const;
    /// Sorts by a column, with its negative number the other way round.
    void RelateSort(int column);
    /// All records sorted by a column like that, with 0 by name. The view stays as it is, and so does the current
    /// record.
    std::vector<int> RelateRecords(int column) const;
    /// The text of a column in any record.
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
        HgtStdDev, // in some tables, then all six
        CodeMore,
        NoteMore,
        StakeOrder, // what older programs have no field for; they pass over these
        FieldCount
    };

    /// Accepts the opened table or says what is wrong with it.
    [[nodiscard]] virtual std::optional<Failure> ValidateTable() = 0;
    [[nodiscard]] virtual std::optional<Failure> WriteRecord(TableRecord &record, const CgPoint &point) const = 0;

    int place(Field field) const { return m_places[field]; }
    Table &table() { return m_table; }
    [[nodiscard]] std::optional<Failure> failure(TableError error) const;

private:
    int BindFields();
    [[nodiscard]] TableError excludeStakesFromSurfaces();
    QString columnText(const TableRecord &record, int column) const;
    bool stand(int number);
    bool step(int direction);

    TableEngine *m_engine;
    Table m_table;
    TableError m_error = TableError::None;
    int m_fieldMode = 0;
    int m_places[FieldCount] = {};
    bool m_isInFileOrder = false;
    int m_number = 0;
    std::optional<TableRecord> m_record;
    std::vector<TableRecord> m_drafts; // serve one group of a batch after the other

    std::vector<int> m_columns; // fields that a list shows
    int m_sortColumn = 1;
    bool m_isViewStale = true;
    std::vector<int> m_view; // record numbers, empty while the order of names serves
};
