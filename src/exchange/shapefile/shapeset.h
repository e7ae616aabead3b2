#pragma once

#include "exchange/outcome.h"
#include "foundation/geometry/cogorecords.h"

#include <map>
#include <vector>

/// Collects the contents of a shapefile: points or lines with elevations, and a table row for each.
class ShapeSet {
public:
    enum Kind { Points, Lines };
    struct Field {
        QByteArray name; // up to 10 characters
        char type = 'C'; // in dBASE: C text, N number, L yes or no
        int width = 1; // minimum in bytes; grows with the values, up to 254
        int decimals = 0;
    };

    /// `name` is the name of the files without folder and extension.
    ShapeSet(const QString &name, Kind kind, std::vector<Field> fields);

    /// Adds a shape and its row with one value for each field. Numbers are written as digits, and an empty value stays
    /// blank. A missing elevation is written as 0. Without vertices, the row gets a null shape.
    void add(const std::vector<PntXYZ> &vertices, const QStringList &values);

    const QString &name() const { return m_name; }
    int count() const { return int(m_vertexCounts.size()); }
    /// Returns the .shp, .shx, .dbf and .cpg files by their extensions; empty if shapelib has reported an error.
    std::map<QByteArray, QByteArray> files() const;

private:
    bool writeShapes(class MemoryFiles &files) const;
    bool writeTable(class MemoryFiles &files) const;

    QString m_name;
    Kind m_kind;
    std::vector<Field> m_fields;
    std::vector<int> m_vertexCounts;
    std::vector<double> m_x, m_y, m_z;
    QByteArray m_values; // in UTF-8, each after a byte with its length
};
