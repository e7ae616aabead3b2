#pragma once

#include "coding/attributes/features.h"
#include "kit/table/table.h"

#include <QHash>

/// The attribute values of one feature's points: a dBASE table with one record a point. Its file is made with the first
/// record. Each change is on the disk on return.
class FeatureTable {
public:
    FeatureTable(const QString &folder, const QString &name) : m_name(name), m_path(folder + name + ".dbf") { }

    /// Whether a table of this name lies in the project's folder, and is none of the project's own.
    static bool isAllowedName(const QString &name, const QString &projectName);

    const QString &name() const { return m_name; }
    /// A file that is not there yet is no failure.
    [[nodiscard]] std::optional<Failure> OpenTable();
    /// Makes the file, unless it is open.
    [[nodiscard]] std::optional<Failure> CreateTable(const structFEAT &feature);
    const std::vector<TableField> &fields() const { return m_table.fields(); }

    bool has(const QString &point) const { return m_records.contains(point); }
    std::optional<TableRecord> FindRecord(const QString &point) const;
    /// In the order of the file.
    std::vector<TableRecord> records() const;
    QString pointOf(const TableRecord &record) const { return record.text(m_table.field(pointNameField)); }
    /// Blank where the table has no such field.
    QStringList ReadRecord(const TableRecord &record, const structFEAT &feature) const;
    /// One field as a value.
    QString valueOf(const TableRecord &record, int field) const;

    TableRecord newRecord() const { return m_table.newRecord(); }
    [[nodiscard]] std::optional<Failure> FillRecord(
        TableRecord &record, const structFEAT &feature, const QStringList &values) const;
    /// The record becomes that of this point, in place of the one that it had.
    [[nodiscard]] std::optional<Failure> write(const QString &point, TableRecord record);
    [[nodiscard]] std::optional<Failure> DeleteRecords(const QStringList &points);

private:
    /// -1 when it is missing or of another type.
    int fieldOf(const structATTR &attribute) const;
    Failure mismatch(const QString &field) const;

    QString m_name;
    QString m_path;
    Table m_table;
    QMultiHash<QString, int> m_records; // numbers by point; another program may have left several
};
