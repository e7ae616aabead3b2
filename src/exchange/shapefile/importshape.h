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
    CImportShape(CQuillmarkDoc &project, ProjectCoding &coding, JobQuestions &questions)
        : m_project(project),
          m_coding(coding),
          m_questions(questions),
          m_new(project)
    {
    }

    /// Asked when the file has a table: the field that becomes the code, -1 for none, nothing to cancel.
    using FieldChoice = std::function<std::optional<int>(const QStringList &fields, const QString &shapeType)>;

    /// Asks in which unit the numbers are, unless a .prj file says it, and whether height 0 stands for a missing
    /// elevation, where the heights look so. When the progress is cancelled, the shapes read until then are imported.
    ExchangeOutcome Import(const QString &path, const FieldChoice &chooseField, const ExchangeProgress &progress = {});

    AxesChoice axesOf = [](const scene::Box &) { return FileAxes(); };

private:
    bool isZeroMissing(const std::vector<ShapeReader::Shape> &shapes, bool hasElevationField) const;
    scene::Point placed(const PntXYZ &written) const;
    ExchangeOutcome readShapes(const ShapeReader &reader, int field, const ExchangeProgress &progress);
    ExchangeOutcome takeShapes(const ShapeReader &reader, std::vector<ShapeReader::Shape> &shapes, int field,
        const ExchangeProgress &progress);
    [[nodiscard]] std::optional<Failure> store();
    void addCode(const QString &name);
    void addPart(std::vector<PntXYZ> places, ShapeReader::Kind kind, const QString &name);

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    JobQuestions &m_questions;
    NewPoints m_new;
    QStringList m_newCodes;
    NumberFactors m_factors;
    FileAxes m_axes;
};
