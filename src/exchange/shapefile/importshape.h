#pragma once

#include "exchange/fileunit.h"
#include "exchange/newpoints.h"
#include "exchange/outcome.h"
#include "exchange/shapefile/shapereader.h"

/// Reads a shapefile into the open project as one step: every vertex becomes a point, every part of a line or polygon
/// a figure. One object reads one file.
class CImportShape {
public:
    /// All borrowed.
    CImportShape(CQuillmarkDoc &project, ProjectCoding &coding) : m_project(project), m_coding(coding), m_new(project)
    {
    }

    /// Asked when the file has a table: the field that becomes the code, -1 for none, nothing to cancel.
    using FieldChoice = std::function<std::optional<int>(const QStringList &fields, const QString &shapeType)>;

    /// In the unit that a .prj file tells, else as they stand. When the progress is cancelled, the shapes read until
    /// then are imported.
    ExchangeOutcome Import(const QString &path, const FieldChoice &chooseField, const ExchangeProgress &progress = {});

private:
    ExchangeOutcome readShapes(const ShapeReader &reader, int field, const ExchangeProgress &progress);
    void addCode(const QString &name);
    void addPart(std::vector<PntXYZ> places, ShapeReader::Kind kind, const QString &name);

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    NewPoints m_new;
    QStringList m_newCodes;
    NumberFactors m_factors;
};
