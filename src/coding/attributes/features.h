#pragma once

#include "foundation/failure.h"
#include "kit/table/tablerecord.h"

#include <QSet>
#include <QStringList>

/// What is asked about a point of some feature. A value is a text: digits with a decimal point, an entry of the menu,
/// yes() or no(). An empty one was not given.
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
    double minimum = 0; // of numbers
    double maximum = 0;
    int decimals = 0;
    int width = 0; // of texts
    QStringList entries = {}; // of menus

    /// What a new point begins with.
    QString proposedValue() const { return entryMode == Required && kind != YesNo ? QString() : defaultValue; }
    QString numberText(double number) const { return QString::number(number, 'f', decimals); }
    [[nodiscard]] std::optional<Failure> check(const QString &value) const;
    TableField field() const;
};

/// A feature code with its attributes.
struct structFEAT {
    enum ShapeType { Point = 11, Line = 13, Polygon = 15 };

    QString code = {};
    QString tableName = {}; // as the library has it; it may be no safe name of a file
    ShapeType shapeType = Point;
    std::vector<structATTR> attributes = {};

    /// "Depth 2.25, Felled yes"
    QString valuesText(const QStringList &values) const;
    /// The attributes that need a value and have none.
    QStringList missing(const QStringList &values) const;
};

/// The field of every attribute table that names the point.
inline const QString pointNameField = QStringLiteral("NAME");

/// The features of a library file, in its order. Within a feature no two attributes have the same field name. The
/// remarks, if wanted, say what was left out.
std::vector<structFEAT> readFeatures(const QString &library, QStringList *remarks = nullptr);

/// Also from the fields of features that share the table, where those hold values of another kind.
void makeFieldNamesDistinct(structFEAT &feature, const std::vector<TableField> &shared = {});
/// None of those that are taken, which are in capitals; else with the next number at its end.
QString freeFieldName(const QString &stem, const QSet<QString> &taken, int &number);

/// "Pipe Dia." gives "PIPE_DIA".
QString MakeFieldName(const QString &name);
