#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <memory>
#include <optional>
#include <vector>

/// Reads the shapes of a .shp file and the values of its .dbf table. Does not need the .shx file.
class ShapeReader {
public:
    enum Kind { Nothing, Points, Lines, Rings };
    struct Shape {
        Kind kind = Nothing;
        std::vector<std::vector<PntXYZ>> parts = {}; // without elevations unless the type has them
    };

    ShapeReader();
    ~ShapeReader();

    /// `table` is the content of the .dbf file and `codePage` that of the .cpg file; both may be empty.
    [[nodiscard]] std::optional<Failure> open(
        const QByteArray &shapes, const QByteArray &table, const QByteArray &codePage);

    /// Returns the shape type in the words of the format, such as "POINTZ".
    QString typeName() const;
    int count() const;
    /// Returns nullopt if the record is damaged.
    std::optional<Shape> shape(int record) const;

    /// Returns whether the table's last records are missing.
    bool isTableCutShort() const { return m_isTableCutShort; }
    /// Returns an empty list if there is no readable table.
    QStringList fieldNames() const;
    /// Returns an empty text if the table has no such record or field.
    QString value(int record, int field) const;

private:
    struct Handles;
    std::unique_ptr<Handles> m_handles;
    QByteArray m_codePage;
    int m_type = 0;
    bool m_isTableCutShort = false;
};
