#pragma once

#include "exchange/points/coordinatefile.h"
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

/// Writes the project's points as text, one a line, in the order of their names.
class CExportXYZ {
public:
    /// Told how many points were looked at; false ends the export, and what was written until then stays.
    using Progress = std::function<bool(int)>;

    CExportXYZ(CSvPnts &points, const CSurveyUtility &units) : m_points(points), m_units(units) { }

    /// The file is written whole. On a failure the old one is still there.
    [[nodiscard]] std::optional<Failure> Export(
        const QString &path, const ExportOptions &options, int &exported, const Progress &progress = {});
    /// Of the points just exported.
    const QStringList &withoutElevation() const { return m_withoutElevation; }

private:
    struct Line {
        const Pnt &record;
        const CgPointQM &point;
        const GnssStatistics *quality; // where a receiver has told it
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
