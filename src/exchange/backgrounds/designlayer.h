#pragma once

#include "document/points/cgpointqm.h"
#include "exchange/backgrounds/designmarks.h"
#include "exchange/outcome.h"

#include <optional>

class CQuillmarkDoc;
class JobQuestions;
class NDCModel;

/// The LandXML layer of the open project. A file is read aside and then taken over into the project's own design file,
/// so it is not needed again. A list beside the design remembers which objects it brought.
class DesignLayer {
public:
    enum Collection { Points, Chains, Alignments, Parcels };

    /// All borrowed; the project is open, or being opened.
    DesignLayer(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions);

    /// Into a project without such a layer. What was made here stays, also where the file has something of that name:
    /// the remarks tell it, and what cannot be staked. Asks when the file's length unit is not the project's, and
    /// converts. With `storesPoints` the points of a HexagonLandXML file become points of the project.
    ExchangeOutcome importFile(const QString &path, bool storesPoints = true, const ExchangeProgress &progress = {});
    /// Whether a file has been taken over, in this session or an earlier one.
    bool hasImportedFile() const;
    /// The file that was taken over.
    QString source() const;
    /// What was made or changed in the field stays when the rest goes: its names.
    QStringList namesOfFieldWork() const;
    /// Takes away what the file brought. What was made or changed in the field stays, with all that it refers to.
    [[nodiscard]] std::optional<Failure> remove();

    /// Draws all of the design, also what no file brought.
    void draw();
    void setShown(Collection collection, bool isShown);
    scene::Key segmentOf(Collection collection) const;

private:
    [[nodiscard]] std::optional<Failure> restoreDesign(const QByteArray &xml);
    bool acceptsUnits(const LXDocQM &file, QString &remark) const;
    double factorOf(const LXDocQM &file) const;
    [[nodiscard]] std::optional<Failure> storeHexagonPoints(double factor, QStringList &remarks);
    Object *objectOf(Collection collection) const; // null for chains, which lie in several
    QString marksFile() const;

    CQuillmarkDoc &m_project;
    NDCModel &m_model;
    JobQuestions &m_questions;
    PointRules m_rules;
    scene::Key m_lineWork = 0;
};
