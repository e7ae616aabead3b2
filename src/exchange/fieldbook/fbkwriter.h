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

/// Writes the open project's points and figures as a field book (.fbk), in Windows-1252. One object writes one file.
class FbkWriter {
public:
    /// Both borrowed.
    FbkWriter(CQuillmarkDoc &project, ProjectCoding &coding);

    ExchangeOutcome Export(const QString &path, const QString &projectName, const ExchangeProgress &progress = {});

private:
    void writeHeader(ExportFile &file, const QString &projectName) const;
    /// How many it wrote.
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
