#pragma once

// Readers of the exported files that share no code with the program.

#include "foundation/geometry/cogorecords.h"

#include <QMap>
#include <QString>

namespace week {

using Line = std::vector<PntXYZ>;
using Row = QMap<QString, QString>;

/// What a file says of the survey.
struct Delivery {
    struct Point {
        PntXYZ place;
        QString code;
    };
    std::map<QString, Point> points;
    std::vector<Line> lines;
    QString unit; ///< of lengths, in the format's own word
};

// By shapelib.
std::vector<Row> readDbf(const QString &path);
std::vector<Line> readShapes(const QString &path);

/// By expat.
Delivery readLandXml(const QString &path);

/// Its points have no names, and are numbered.
Delivery readDxf(const QString &path);
Delivery readFieldBook(const QString &path);
/// Reduces the shots as an office program would. It has no lines.
Delivery readSdr33(const QString &path);
/// Of cells without quotes.
std::vector<Row> readCsv(const QString &path);

} // namespace week
