#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <memory>
#include <optional>
#include <vector>

/// Reads the shapes of a .shp file and the texts of its .dbf table. It needs no .shx file.
class ShapeReader {
public:
    enum Kind { Nothing, Points, Lines, Rings };
    struct Shape {
        Kind kind = Nothing;
        std::vector<std::vector<PntXYZ>> parts = {}; // without elevations unless the type has them
    };

    ShapeReader();
    ~ShapeReader();

    /// The table and the code page (the content of the .cpg file) may be empty.
    [[nodiscard]] std::optional<Failure> open(
        const QByteArray &shapes, const QByteArray &table, const QByteArray &codePage);

    /// As the format calls it: "POINTZ".
    QString typeName() const;
    int count() const;
    /// Nothing when the record is damaged.
    std::optional<Shape> shape(int record) const;

    /// Its last records are missing.
    bool isTableCutShort() const { return m_isTableCutShort; }
    /// Empty without a table that can be read.
    QStringList fieldNames() const;
    /// Empty where the table has no such record or field.
    QString value(int record, int field) const;

private:
    struct Handles;
    std::unique_ptr<Handles> m_handles;
    QByteArray m_codePage;
    int m_type = 0;
    bool m_isTableCutShort = false;
};
