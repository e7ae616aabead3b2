#pragma once

#include "exchange/distinctnames.h"
#include "exchange/outcome.h"
#include "exchange/textcodepage.h"

class CFigures;
class CQuillmarkDoc;
class ExportFile;
class ProjectCoding;
struct figure_rec;
struct FigureSpan;
struct Pnt;

/// Exports the open project's points and figures as a field book (.fbk) in Windows-1252. Use one object for one file.
class FbkWriter {
public:
    /// Borrows both; they must outlive this object.
    FbkWriter(CQuillmarkDoc &project, ProjectCoding &coding);

    ExchangeOutcome Export(const QString &path, const QString &projectName, const PercentCallback &progress = {});

private:
    void writeHeader(ExportFile &file, const QString &projectName) const;
    /// Returns the number of points written; WriteFigures() returns that of the figures.
    int WritePoints(ExportFile &file);
    void WritePoint(ExportFile &file, const QString &name, const Pnt &point);
    int WriteFigures(ExportFile &file);
    void WriteFigure(ExportFile &file, const figure_rec &figure);
    QString middleOfArc(ExportFile &file, const figure_rec &figure, const FigureSpan &span);

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    const CFigures &m_figures;
    DistinctNames m_pointNames;
    DistinctNames m_figureNames;
    Windows1252Texts m_descriptions;
    int m_arcPoints = 0;
};
