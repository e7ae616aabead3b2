#pragma once

// Readers of the exported files that share no code with the program.

#include "foundation/geometry/cogorecords.h"

#include <QMap>
#include <QString>

namespace week {

using Line = std::vector<PntXYZ>;
using Row = QMap<QString, QString>;

/// The survey as a file contains it.
struct Delivery {
    struct Point {
        PntXYZ place;
        QString code;
    };
    std::map<QString, Point> points;
    std::vector<Line> lines;
    QString unit; ///< unit of length, in the format's own word
};

// Read with shapelib.
std::vector<Row> readDbf(const QString &path);
std::vector<Line> readShapes(const QString &path);

/// Reads a LandXML file with expat.
Delivery readLandXml(const QString &path);

/// Reads a DXF file. Its points have no names, so they are numbered.
Delivery readDxf(const QString &path);
Delivery readFieldBook(const QString &path);
/// Reads an SDR33 file, and reduces its shots as an office program would. It has no lines.
Delivery readSdr33(const QString &path);
/// Reads a table whose cells have no quotes.
std::vector<Row> readCsv(const QString &path);

} // namespace week
