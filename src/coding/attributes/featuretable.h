#pragma once

#include "coding/attributes/features.h"
#include "kit/table/table.h"

#include <QHash>
#include <QMap>

/// The attribute values of one feature's points: a dBASE table with one record a point. Its file is made with the first
/// record. A change counts at once for whoever reads here, and waits until CommitRecords() brings it to the disk.
class FeatureTable {
public:
    FeatureTable(const QString &folder, const QString &name);

    /// Whether a table of this name lies in the project's folder, and is none of the project's own.
    static bool isAllowedName(const QString &name, const QString &projectName);
    /// The tables in a folder that are laid out as these are, whichever library made them. Not those of shapefiles, and
    /// no copies of a point table.
    static QStringList namesIn(const QString &folder, const QString &projectName);

    const QString &name() const { return m_name; }
    /// The file may have another name where that was taken.
    bool isStoredInFile(const QString &file) const;
    /// A file that is not there yet is no failure.
    [[nodiscard]] std::optional<Failure> OpenTable();
    /// Makes the file, or gives it what it lacks of these fields, such as width. Old records are blank in new fields.
    /// A field of that name with values of another kind stays, under a free name.
    [[nodiscard]] std::optional<Failure> CreateTable(const std::vector<TableField> &fields);
    /// Also while it has no file.
    bool isInPlace() const { return !m_table.isOpen() || m_table.isInPlace(); }
    const std::vector<TableField> &fields() const { return m_table.fields(); }

    bool has(const QString &point) const;
    std::optional<TableRecord> FindRecord(const QString &point) const;
    /// In the order of the file.
    std::vector<TableRecord> records() const;
    QString pointOf(const TableRecord &record) const { return record.text(m_table.field(pointNameField)); }
    /// Blank where the table has no such field.
    QStringList ReadRecord(const TableRecord &record, const structFEAT &feature) const;
    /// All values of the record, also those of fields that the feature no longer has.
    QString valuesText(const TableRecord &record, const structFEAT &feature) const;
    /// One field as a value.
    QString valueOf(const TableRecord &record, int field) const;

    TableRecord newRecord() const { return m_table.newRecord(); }
    [[nodiscard]] std::optional<Failure> FillRecord(
        TableRecord &record, const structFEAT &feature, const QStringList &values) const;
    [[nodiscard]] std::optional<Failure> setPoint(TableRecord &record, const QString &point) const;

    /// The bytes of the record that the point has from now on; without any it has none.
    void change(const QString &point, const QByteArray &record) { m_waiting.insert(point, record); }
    const QMap<QString, QByteArray> &waiting() const { return m_waiting; }
    /// All that wait, or none: then they wait on.
    [[nodiscard]] std::optional<Failure> CommitRecords();

private:
    /// -1 when it is missing or of another type.
    int fieldOf(const structATTR &attribute) const;
    Failure mismatch(const QString &field) const;
    std::optional<TableRecord> recordOf(const QByteArray &bytes) const;
    // Within a batch
    TableError AppendRecord(const QString &point, const TableRecord &record);
    TableError UpdateRecord(const QString &point, const TableRecord &record);
    TableError DeleteRecord(const QString &point);
    void listRecords();

    QString m_name;
    QString m_path;
    Table m_table;
    QMultiHash<QString, int> m_records; // numbers by point; another program may have left several
    QMap<QString, QByteArray> m_waiting; // by point
};
