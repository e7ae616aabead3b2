#pragma once

#include "foundation/failure.h"
#include "kit/table/tablerecord.h"

#include <QSet>
#include <QStringList>

/// An attribute of a feature. Its value is text: a number with a decimal point, a menu entry, or yes() or no(); empty
/// when not entered.
struct structATTR {
    enum Kind { Numeric, Text, Menu, YesNo };
    enum EntryMode { Optional, Required, Fixed };
    static QString yes() { return QStringLiteral("T"); }
    static QString no() { return QStringLiteral("F"); }

    QString name = {};
    QString fieldName = {};
    Kind kind = Text;
    int entryMode = Optional;
    QString defaultValue = {};
    double minimum = 0; // range of a number
    double maximum = 0;
    int decimals = 0;
    int width = 0; // longest text, in bytes of UTF-8
    QStringList entries = {}; // choices of a menu

    /// Returns the value that a new point has at first.
    QString proposedValue() const { return entryMode == Required && kind != YesNo ? QString() : defaultValue; }
    QString numberText(double number) const { return QString::number(number, 'f', decimals); }
    [[nodiscard]] std::optional<Failure> check(const QString &value) const;
    TableField field() const;
};

/// A feature code with its attributes.
struct structFEAT {
    enum ShapeType { Point = 11, Line = 13, Polygon = 15 };

    QString code = {};
    QString tableName = {}; // as the library has it; may be unsafe as a file name
    ShapeType shapeType = Point;
    std::vector<structATTR> attributes = {};

    /// Returns a text such as "Depth 2.25, Felled yes".
    QString valuesText(const QStringList &values) const;
    /// Returns the names of the required attributes that have no value.
    QStringList missing(const QStringList &values) const;
};

/// The field of every attribute table that names the point.
inline const QString pointNameField = QStringLiteral("NAME");

/// Returns the features of a library file in its order. Within a feature, all field names are different. `remarks` gets
/// what was left out.
std::vector<structFEAT> readFeatures(const QString &library, QStringList *remarks = nullptr);

/// Makes the field names of a feature's attributes differ from each other. They will also differ from fields in
/// `shared`, those of other features in the same table, that hold values of another kind.
void makeFieldNamesDistinct(structFEAT &feature, const std::vector<TableField> &shared = {});
/// Returns `stem`, if necessary shortened and with a number at its end, so that it differs from the names in `taken`,
/// which are in capitals. `number` counts on from call to call.
QString freeFieldName(const QString &stem, const QSet<QString> &taken, int &number);

/// Returns a field name for the name of an attribute: "PIPE_DIA" for "Pipe Dia.".
QString MakeFieldName(const QString &name);
