#pragma once

#include "datamodel/tables/pointtable.h"
#include "datamodel/xml/objectattributes.h"
#include "foundation/geometry/cogorecords.h"

/// Formats values of the point table as text. An interface, because the rules for units and languages belong to higher
/// layers.
class PointFieldFormatter {
public:
    virtual ~PointFieldFormatter() = default;
    virtual QString distance(double length) const = 0; // empty for an undefined length
    virtual QString latitude(double degrees) const = 0;
    virtual QString longitude(double degrees) const = 0;
    virtual QString dtmAttribute(int value) const = 0;
    virtual QString role(int value) const = 0;
};

/// The texts by which a record says that it has no description, in the current language. Create one for reading many
/// records.
class NoDescriptionMarks {
public:
    NoDescriptionMarks();
    bool contain(QByteArrayView text) const { return !text.isEmpty() && (text == m_code || text == m_description); }

private:
    QByteArray m_code, m_description;
};

/// The attributes and coordinates that a record holds for its point.
struct PointValues {
    AttributeStore::Builder attributes;
    PntXYZ place;

    void applyTo(CgPoint &point) const;
};

/// The program's point table: it knows which field holds which attribute of a survey point.
class CCgPointDBQM : public CCgPointDB {
public:
    using CCgPointDB::CCgPointDB;

    /// Reads the current record into `point`, replacing all its attributes. Does nothing without a current record.
    void ReadRecord(CgPoint &point) const;
    /// Reads any record of this table. May be called on any thread.
    void ReadRecord(const TableRecord &from, const NoDescriptionMarks &none, PointValues &values) const;
    /// Rounds the coordinates of `point` to the decimals that the table stores, so that they are the same when they are
    /// read again.
    void RoundAsStored(CgPoint &point);
    QString ReadName() const;
    /// Returns an empty text if the record says that there is no description.
    QString ReadDesc() const;
    QString ReadCode() const;
    QString ReadPntRef() const;
    QString ReadTimeStamp() const;

    /// Makes the names in a table unique, since DBOpen() refuses names that occur twice. Keeps a copy of the file
    /// beside it, gives each later duplicate the next free name and adds that to `newNames`.
    [[nodiscard]] static std::optional<Failure> RepairNames(const QString &path, QStringList &newNames);

    /// Returns a field of the table as lists show it.
    static QString FormatFieldText(const QString &fieldName, const QString &text, const PointFieldFormatter &words);

    /// Returns whether a description or code only says that there is none.
    static bool isNoDescription(const QString &text);

protected:
    /// Moves left-aligned names to the right end of their field, and refuses a table in which two points have the same
    /// name.
    [[nodiscard]] std::optional<Failure> ValidateTable() override { return CheckIndex(); }
    [[nodiscard]] std::optional<Failure> CheckIndex();
    /// Fills `record` from `point`. Fails if the name is missing, or if the name, code, note, reference or a coordinate
    /// does not fit: cut short, it would be read as a different one.
    [[nodiscard]] std::optional<Failure> WriteRecord(TableRecord &record, const CgPoint &point) const override;

private:
    void writeStakeOrder(TableRecord &record, const CgPoint &point) const;
    std::pair<int, QString> readStakeOrder(const TableRecord &from, int role) const;
};
