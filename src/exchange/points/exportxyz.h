#pragma once

#include "exchange/points/coordinatefile.h"
#include "foundation/progress.h"
#include "job/raw/gnssrecords.h"

#include <functional>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;

struct ExportOptions {
    QString points = {}; // a list such as "1-20 35", or the word for all
    PointLine line = PointLine::Short;
    bool hasHeadings = false;
    QString separator = QStringLiteral(",");
    int decimals = 3;
};

/// Exports the project's points to a text file, one a line, sorted by name.
class CExportXYZ {
public:
    CExportXYZ(CSvPnts &points, const CSurveyUtility &units) : m_points(points), m_units(units) { }

    /// Writes the file. `exported` receives the number of points. After a failure or a cancellation, which is no
    /// failure, an existing file is unchanged.
    [[nodiscard]] std::optional<Failure> Export(
        const QString &path, const ExportOptions &options, int &exported, const PercentCallback &progress = {});
    /// Returns the headings of the columns in their order, separated by commas.
    QString columnNames(PointLine line);
    /// Returns the names of the points without elevation in the last export; empty for PointLine::Quality.
    const QStringList &withoutElevation() const { return m_withoutElevation; }

private:
    struct Line {
        const Pnt &record;
        const CgPointQM &point;
        const GnssStatistics *quality; // nullptr if the raw data file has no GNSS quality for the point
    };
    struct Column {
        const char *heading;
        std::function<QByteArray(const Line &)> cell;
    };
    std::vector<Column> columns() const;
    template <class Cell> void writeLine(QByteArray &out, const Cell &cell) const;
    bool writePoint(const CgPointQM &point, QByteArray &out);
    QByteArray codeWithNote(const Pnt &record) const;
    QByteArray field(const QString &text) const;
    QByteArray number(double value) const;
    bool isQuality() const { return m_options.line == PointLine::Quality; }

    CSvPnts &m_points;
    const CSurveyUtility &m_units;
    ExportOptions m_options;
    QByteArray m_separator;
    std::vector<Column> m_columns;
    QHash<QString, GnssStatistics> m_statistics;
    QStringList m_withoutElevation;
};
