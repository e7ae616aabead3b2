#pragma once

#include "document/points/cgpointqm.h"
#include "exchange/backgrounds/designmarks.h"
#include "exchange/outcome.h"

#include <optional>

class CQuillmarkDoc;
class JobQuestions;
class NDCModel;

/// The LandXML layer of the open project. An imported file is merged into the project's own design file, so it is not
/// needed again. A list beside the design file holds the marks of the imported objects.
class DesignLayer {
public:
    enum Collection { Points, Chains, Alignments, Parcels };

    /// Borrows all arguments. The project must be open or being opened.
    DesignLayer(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);

    /// Imports a file into a project that has no such layer. Objects of the project stay, even if the file has others
    /// of the same names. The remarks list these names and what cannot be staked out. If the file's length unit differs
    /// from the project's, asks whether to go on and converts the numbers. With `storesPoints`, the points of a
    /// HexagonLandXML file become points of the project.
    ExchangeOutcome importFile(const QString &path, bool storesPoints = true, const PercentCallback &progress = {});
    /// Returns whether a file has been imported, in this session or an earlier one.
    bool hasImportedFile() const;
    /// Returns the path of the imported file.
    QString source() const;
    /// Returns the names of the objects that were created or changed in the field, which remove() keeps.
    QStringList namesOfFieldWork() const;
    /// Deletes the imported objects. Objects that were created or changed in the field stay, with everything they refer
    /// to.
    [[nodiscard]] std::optional<Failure> remove();

    /// Draws the whole design, including objects that were not imported.
    void draw();
    void setShown(Collection collection, bool isShown);
    scene::Key segmentOf(Collection collection) const;

private:
    [[nodiscard]] std::optional<Failure> restoreDesign(const QByteArray &xml);
    bool acceptsUnits(const LXDocQM &file, QString &remark) const;
    double factorOf(const LXDocQM &file) const;
    [[nodiscard]] std::optional<Failure> storeHexagonPoints(double factor, QStringList &remarks);
    Object *objectOf(Collection collection) const; // nullptr for chains, which belong to several collections
    QString marksFile() const;

    CQuillmarkDoc &m_project;
    NDCModel &m_model;
    JobQuestions &m_questions;
    PointRules m_rules;
    scene::Key m_lineWork = 0;
};
