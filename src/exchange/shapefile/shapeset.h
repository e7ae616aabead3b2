#pragma once

#include "exchange/outcome.h"
#include "foundation/geometry/cogorecords.h"

#include <map>
#include <vector>

/// One shapefile as it is put together: points or lines with elevations, and a row of a table for each.
class ShapeSet {
public:
    enum Kind { Points, Lines };
    struct Field {
        QByteArray name; // up to 10 characters
        char type = 'C'; // dBASE's: C text, N number, L yes or no
        int width = 1; // at least; it grows with its values, to 254 bytes
        int decimals = 0;
    };

    /// `name` is that of the files, without folder and extension.
    ShapeSet(const QString &name, Kind kind, std::vector<Field> fields);

    /// One value for each field, numbers as digits; an empty one stays blank. A missing elevation is written as 0.
    /// Without vertices the row gets a null shape.
    void add(const std::vector<PntXYZ> &vertices, const QStringList &values);

    const QString &name() const { return m_name; }
    int count() const { return int(m_vertexCounts.size()); }
    /// The .shp, .shx, .dbf and .cpg files by their extensions; empty when shapelib refused.
    std::map<QByteArray, QByteArray> files() const;

private:
    bool writeShapes(class MemoryFiles &files) const;
    bool writeTable(class MemoryFiles &files) const;

    QString m_name;
    Kind m_kind;
    std::vector<Field> m_fields;
    std::vector<int> m_vertexCounts;
    std::vector<double> m_x, m_y, m_z;
    QByteArray m_values; // UTF-8, each after a byte with its length
};
