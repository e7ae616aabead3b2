#pragma once

#include "coding/figures.h"
#include "job/points/pointlookup.h"

struct OlderElement;
struct OlderFigure;

/// How far one stage of a conversion is, for CFigures::showProgress. The stage ends with this object.
class ConversionStage {
public:
    /// `show` is borrowed, and may be empty.
    ConversionStage(const FigureProgress &show, const QString &title, std::size_t total);
    ~ConversionStage();
    ConversionStage(const ConversionStage &) = delete;
    ConversionStage &operator=(const ConversionStage &) = delete;

    /// So much more of the total is done. A failure once the surveyor has cancelled.
    [[nodiscard]] std::optional<Failure> advance(std::size_t count);

private:
    const FigureProgress &m_show;
    QString m_title;
    std::size_t m_total;
    std::size_t m_done = 0;
    int m_percent = -1; // as shown last
};

/// The figure file that an earlier version left beside this figure table; empty when there is none.
QString olderFigureFileOf(const QString &table);

/// Turns the file of an earlier version into figures. The file is only read.
class OlderFigureReader {
public:
    /// All borrowed.
    OlderFigureReader(const CSvPnts &points, JobQuestions &questions, const FigureProgress &progress);

    /// Of a damaged file what can still be read, and the surveyor is told. The vertices have their names only.
    [[nodiscard]] std::optional<Failure> read(const QString &path, std::vector<std::unique_ptr<figure_rec>> &figures);
    /// The first names of points that the figures need and the project lacks.
    QStringList missing() const;
    const PointLookup &lookup() const { return m_lookup; }

private:
    /// The line work of a record, up to the first element that cannot be joined.
    std::unique_ptr<figure_rec> FigureFromRecord(const OlderFigure &record);
    bool AddElementFromRecord(figure_rec &figure, const OlderElement &element);
    bool exists(const QString &point);

    PointLookup m_lookup;
    JobQuestions &m_questions;
    const FigureProgress &m_progress;
    QStringList m_missing;
};
