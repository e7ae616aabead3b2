#pragma once

#include "exchange/outcome.h"
#include "project/settings/programsettings.h"

class CQuillmarkDoc;
class DxfTexts;
class ExportFile;
class ProjectCoding;

/// Exports the open project as an ASCII DXF file in the oldest version, which every CAD program reads: points with
/// their labels, figures as 3D polylines, and contours. A missing elevation is written as 0 and gets no label.
class NDCDxf {
public:
    using Options = ProgramSettings::DxfExport;
    static constexpr QStringView layerWithoutCode = u"DEFAULT";

    /// Borrows both; they must outlive this object.
    NDCDxf(CQuillmarkDoc &project, ProjectCoding &coding) : m_project(project), m_coding(coding) { }

    ExchangeOutcome ExportDxf(const QString &path, const Options &options, const PercentCallback &progress = {});

    QString LayerOfCode(const QString &code) const;
    int PointColourOfCode(const QString &code) const;
    int LineColourOfCode(const QString &code) const;

private:
    QSet<QChar> lettersOf(const Options &options) const;
    void writeTables(ExportFile &file, const Options &options, const DxfTexts &texts) const;
    void writePoints(ExportFile &file, const Options &options, const DxfTexts &texts);
    /// Returns the number of figures that have vertices without elevation.
    int writeFigures(ExportFile &file, const DxfTexts &texts);
    /// Returns the names of the surfaces that have these contours.
    QStringList writeContours(ExportFile &file);
    QString layerFor(const QString &code) const;

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    int m_points = 0, m_lines = 0, m_contours = 0; // numbers of objects written
};
