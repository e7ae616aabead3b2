#pragma once

#include "coding/figures.h"

struct OlderFigure;

/// The figure file that an earlier version left beside this figure table; empty when there is none.
QString olderFigureFileOf(const QString &table);

/// The line work of a record, up to the first element that cannot be joined. A point that the project lacks is added to
/// `missing`. The vertices have their names only.
std::unique_ptr<figure_rec> FigureFromRecord(const OlderFigure &record, const CSvPnts &points, QStringList &missing);

/// The figures of that file, which is only read. The surveyor is asked before a damaged one is taken for what it still
/// holds. `missing` gets the first names of points that the project lacks.
[[nodiscard]] std::optional<Failure> readOlderFigures(const QString &path, const CSvPnts &points,
    JobQuestions &questions, std::vector<std::unique_ptr<figure_rec>> &figures, QStringList &missing);
