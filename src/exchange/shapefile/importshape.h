#pragma once

#include "exchange/fileunit.h"
#include "exchange/newpoints.h"
#include "exchange/outcome.h"
#include "exchange/shapefile/shapereader.h"

/// Imports a shapefile into the open project as one step: each vertex becomes a point, each part of a line or polygon a
/// figure. Use one object for one file.
class CImportShape {
public:
    /// Borrows both; they must outlive this object.
    CImportShape(CQuillmarkDoc &project, ProjectCoding &coding) : m_project(project), m_coding(coding), m_new(project)
    {
    }

    /// Chooses the field of the shapefile's table that becomes the code: returns its index, -1 for none, or nullopt to
    /// cancel. Is not called if there is no table.
    using FieldChoice = std::function<std::optional<int>(const QStringList &fields, const QString &shapeType)>;

    /// Reads coordinates in the unit that the .prj file states; without one, they count as numbers in the project's
    /// unit. If the surveyor cancels, the shapes read until then are imported.
    ExchangeOutcome Import(const QString &path, const FieldChoice &chooseField, const PercentCallback &progress = {});

private:
    ExchangeOutcome readShapes(const ShapeReader &reader, int field, const PercentCallback &progress);
    void addCode(const QString &name);
    void addPart(std::vector<PntXYZ> places, ShapeReader::Kind kind, const QString &name);

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    NewPoints m_new;
    QStringList m_newCodes;
    NumberFactors m_factors;
};
