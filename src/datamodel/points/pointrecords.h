#pragma once

#include "datamodel/tables/pointtable.h"
#include "datamodel/xml/objectattributes.h"
#include "foundation/geometry/cogorecords.h"

/// How the program words what the table holds as numbers; the unit and language rules lie above this module.
class PointFieldFormatter {
public:
    virtual ~PointFieldFormatter() = default;
    virtual QString distance(double length) const = 0; // empty for an undefined length
    virtual QString latitude(double degrees) const = 0;
    virtual QString longitude(double degrees) const = 0;
    virtual QString dtmAttribute(int value) const = 0;
    virtual QString role(int value) const = 0;
};

/// By these words, in the language of the moment, a record says that it has no description.
class NoDescriptionMarks {
public:
    NoDescriptionMarks();
    bool contain(QByteArrayView text) const { return !text.isEmpty() && (text == m_code || text == m_description); }

private:
    QByteArray m_code, m_description;
};

/// All that a record says of its point.
struct PointValues {
    AttributeStore::Builder attributes;
    PntXYZ place;

    void applyTo(CgPoint &point) const;
};

/// The program's point table: which field holds what of a survey point.
class CCgPointDBQM : public CCgPointDB {
public:
    using CCgPointDB::CCgPointDB;

    /// Fills a new point from the current record.
    void ReadRecord(CgPoint &point) const;
    /// From any record of this table, on any thread.
    void ReadRecord(const TableRecord &from, const NoDescriptionMarks &none, PointValues &values) const;
    /// Gives the point the coordinates that will be read from its record, which holds a few decimals.
    void RoundAsStored(CgPoint &point);
    QString ReadName() const;
    /// Empty where the record says that there is no description.
    QString ReadDesc() const;
    QString ReadCode() const;
    QString ReadPntRef() const;
    QString ReadTimeStamp() const;

    /// Names of which the table has several, which DBOpen refuses. Keeps a copy of the file beside it, then gives the
    /// later ones the next free name. Answers with the new names, or with the reason why it could not.
    [[nodiscard]] static std::optional<Failure> RepairNames(const QString &path, QStringList &newNames);

    /// A field of the table as lists show it.
    static QString FormatFieldText(const QString &fieldName, const QString &text, const PointFieldFormatter &words);

    /// Whether a description or code only says that there is none.
    static bool isNoDescription(const QString &text);

protected:
    /// Brings names into their place at the right and refuses a table with two points of one name.
    [[nodiscard]] std::optional<Failure> ValidateTable() override { return CheckIndex(); }
    [[nodiscard]] std::optional<Failure> CheckIndex();
    /// A point that does not fit is refused; it would come back as another one.
    [[nodiscard]] std::optional<Failure> WriteRecord(TableRecord &record, const CgPoint &point) const override;

private:
    void writeStakeOrder(TableRecord &record, const CgPoint &point) const;
    std::pair<int, QString> readStakeOrder(const TableRecord &from, int role) const;
};
