#pragma once

#include "coding/attributes/features.h"
#include "kit/table/table.h"

#include <QHash>
#include <QMap>

/// The attribute values of points in a dBASE table with one record per point. The file is created with the first
/// record. Changes are visible here at once, but reach the disk only with CommitRecords().
class FeatureTable {
public:
    FeatureTable(const QString &folder, const QString &name);

    /// Returns whether a table in the project's folder may have this name: it must be a safe file name, and not that of
    /// one of the project's own tables.
    static bool isAllowedName(const QString &name, const QString &projectName);
    /// Returns the names of all tables in a folder that have the layout of attribute tables, whichever library they
    /// belong to. Tables of shapefiles and copies of a point table are left out.
    static QStringList namesIn(const QString &folder, const QString &projectName);

    const QString &name() const { return m_name; }
    /// Returns whether the table is stored in this file, whose name may differ from that of the table if that was
    /// taken.
    bool isStoredInFile(const QString &file) const;
    /// Opens the file. It is no failure if there is none yet.
    [[nodiscard]] std::optional<Failure> OpenTable();
    /// Creates the file, or adds the fields that it lacks and widens those that are too narrow. Old records are blank
    /// in new fields. An existing field of the same name that holds values of another kind is renamed.
    [[nodiscard]] std::optional<Failure> CreateTable(const std::vector<TableField> &fields);
    /// Returns whether the table's file is still in its place. That is also true while there is no file.
    bool isInPlace() const { return !m_table.isOpen() || m_table.isInPlace(); }
    const std::vector<TableField> &fields() const { return m_table.fields(); }

    bool has(const QString &point) const;
    std::optional<TableRecord> FindRecord(const QString &point) const;
    /// Returns the records in the order of the file, and then those that are not saved yet.
    std::vector<TableRecord> records() const;
    QString pointOf(const TableRecord &record) const { return record.text(m_table.field(pointNameField)); }
    /// Returns the values of the feature's attributes. They are empty where the table has no such field.
    QStringList ReadRecord(const TableRecord &record, const structFEAT &feature) const;
    /// Returns all values of the record as text, including those of fields that the feature no longer has.
    QString valuesText(const TableRecord &record, const structFEAT &feature) const;
    /// Returns the content of a field as the value of an attribute.
    QString valueOf(const TableRecord &record, int field) const;

    TableRecord newRecord() const { return m_table.newRecord(); }
    [[nodiscard]] std::optional<Failure> FillRecord(
        TableRecord &record, const structFEAT &feature, const QStringList &values) const;
    [[nodiscard]] std::optional<Failure> setPoint(TableRecord &record, const QString &point) const;

    /// Sets the record that the point has from now on; without bytes, it has none. CommitRecords() saves it.
    void change(const QString &point, const QByteArray &record) { m_unsavedRecords.insert(point, record); }
    const QMap<QString, QByteArray> &waiting() const { return m_unsavedRecords; }
    /// Saves all changes, or none of them; then they wait for the next call.
    [[nodiscard]] std::optional<Failure> CommitRecords();

private:
    /// Returns the index of the attribute's field, or -1 if it is missing or of another type.
    int fieldOf(const structATTR &attribute) const;
    Failure mismatch(const QString &field) const;
    std::optional<TableRecord> recordOf(const QByteArray &bytes) const;
    // Only called within a batch
    TableError AppendRecord(const QString &point, const TableRecord &record);
    TableError UpdateRecord(const QString &point, const TableRecord &record);
    TableError DeleteRecord(const QString &point);
    void listRecords();

    QString m_name;
    QString m_path;
    Table m_table;
    QMultiHash<QString, int> m_records; // record numbers by point; another program may have left several for one
    QMap<QString, QByteArray> m_unsavedRecords; // records that are not saved yet, by point
};
