#pragma once

#include "exchange/points/coordinatefile.h"
#include "job/raw/gnssrecords.h"

#include <functional>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;
class PositionConverter;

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

    /// The positions tell which points lie where they were measured. There are none without a coordinate system.
    CExportXYZ(CSvPnts &points, const CSurveyUtility &units, PositionConverter *positions = nullptr)
        : m_points(points),
          m_units(units),
          m_positions(positions)
    {
    }

    /// The file is written whole. On a failure the old one is still there.
    [[nodiscard]] std::optional<Failure> Export(
        const QString &path, const ExportOptions &options, int &exported, const Progress &progress = {});
    /// On the points just exported: what each line has, their unit, which the file does not tell, their missing
    /// elevations, those that were moved since a receiver measured them, those whose positions are only good to metres,
    /// and the notes that another program would take for a part of the code.
    QStringList remarks() const;
    /// Of the project, until it changes.
    const std::vector<const CgPointQM *> &written() const { return m_written; }

private:
    struct Line {
        const Pnt &record;
        const CgPointQM &point;
        const GnssStatistics *quality; // where a receiver has told it
        bool hasPosition; // of the place that it has now
        bool hasHeight; // likewise above the ellipsoid
    };
    struct Column {
        const char *heading;
        std::function<QByteArray(const Line &)> cell;
    };
    std::vector<Column> columns() const;
    template <class Cell> void writeLine(QByteArray &out, const Cell &cell) const;
    bool writePoint(const CgPointQM &point, QByteArray &out);
    void findPosition(Line &line);
    [[nodiscard]] std::optional<Failure> readAverages();
    QByteArray codeWithNote(const Pnt &record) const;
    QByteArray field(const QString &text) const;
    QByteArray number(double value) const;
    bool isQuality() const { return m_options.line == PointLine::Quality; }
    bool tellsPositions() const { return m_options.line == PointLine::Long || m_options.line == PointLine::Angles; }

    CSvPnts &m_points;
    const CSurveyUtility &m_units;
    PositionConverter *const m_positions;
    ExportOptions m_options;
    QByteArray m_separator;
    std::vector<Column> m_columns;
    QHash<QString, GnssStatistics> m_statistics;
    std::vector<const CgPointQM *> m_written;
    QStringList m_withoutElevation;
    QStringList m_moved;
    QStringList m_lifted;
    QSet<QString> m_ofAverages; // points whose base stands on an averaged position
    QStringList m_averaged; // those of them that were written with their position
    QStringList m_withNoteBehindCode;
};
