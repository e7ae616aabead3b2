#pragma once

#include "coding/figures.h"
#include "job/points/pointlookup.h"

struct OlderElement;
struct OlderFigure;

/// Reports the progress of one stage of a conversion, for CFigures::showProgress. The stage ends when this object is
/// destroyed.
class ConversionStage {
public:
    /// Borrows `show`, which may be empty.
    ConversionStage(const FigureProgress &show, const QString &title, std::size_t total);
    ~ConversionStage();
    ConversionStage(const ConversionStage &) = delete;
    ConversionStage &operator=(const ConversionStage &) = delete;

    /// Adds `count` to the work that is done. Returns a failure once the surveyor has cancelled.
    [[nodiscard]] std::optional<Failure> advance(std::size_t count);

private:
    const FigureProgress &m_show;
    QString m_title;
    std::size_t m_total;
    std::size_t m_done = 0;
    int m_percent = -1; // percentage shown last
};

/// Returns the figure file that an earlier version left beside this figure table, or an empty text.
QString olderFigureFileOf(const QString &table);

/// Converts the figure file of an earlier version. The file is only read.
class OlderFigureReader {
public:
    /// Borrows all arguments, which must outlive this object.
    OlderFigureReader(const CSvPnts &points, JobQuestions &questions, const FigureProgress &progress);

    /// Reads the figures of a file. If the file is damaged, reads what is still intact and tells the surveyor. The
    /// vertices get the names of their points, but no coordinates.
    [[nodiscard]] std::optional<Failure> read(const QString &path, std::vector<std::unique_ptr<figure_rec>> &figures);
    /// Returns the names of points that the figures need and the project lacks, shortened after 20.
    QStringList missing() const;
    const PointLookup &lookup() const { return m_lookup; }

private:
    /// Returns the line work of a record, up to the first element that cannot be joined.
    std::unique_ptr<figure_rec> FigureFromRecord(const OlderFigure &record);
    bool AddElementFromRecord(figure_rec &figure, const OlderElement &element);
    bool exists(const QString &point);

    PointLookup m_lookup;
    JobQuestions &m_questions;
    const FigureProgress &m_progress;
    QStringList m_missing;
};
