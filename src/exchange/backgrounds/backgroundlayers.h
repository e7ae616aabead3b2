#pragma once

#include "coding/path.h"
#include "exchange/backgrounds/rectree.h"
#include "exchange/outcome.h"
#include "project/projectsession.h"

#include <list>

class DesignLayer;
class DXFCollectionQM;
class JobQuestions;
class NDCModel;
class ProjectCoding;

/// The layers of the open project's map: its points by code, DXF drawings, one LandXML design and one picture. Changes
/// are saved in the project's settings file at once. Create one object, after the ProjectCoding; it follows the opening
/// and closing of projects.
class BackgroundLayers : public QObject, public ProjectPart {
    Q_OBJECT

public:
    /// Borrows all arguments.
    BackgroundLayers(CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions);
    ~BackgroundLayers() override;

    /// Returns the layers; the project's points come first. A pointer to a layer is valid until the layer is deleted,
    /// one to its children until the next call of RefreshLayers() or changeUnit(). Call apply() after changing how a
    /// layer is shown.
    std::list<RecTree> &layers() { return m_layers; }
    /// Adds codes that points have got since the last call.
    void RefreshLayers();
    void apply();

    /// Adds a file that the surveyor has chosen; its extension decides the kind of layer. There can be one design and
    /// one picture, and each file can be added once.
    ExchangeOutcome add(const QString &path, const PercentCallback &progress = {});
    /// Reads a drawing again with its numbers in this unit, one of unitsOfDrawings().
    ExchangeOutcome changeUnit(RecTree &drawing, int lengthUnit, const PercentCallback &progress = {});
    /// Deletes a layer; asks before it deletes a design. Returns false if the surveyor declines or the deletion fails,
    /// which he is told.
    bool remove(const RecTree &layer);
    /// Returns the area that the layer covers, in project coordinates.
    scene::Box LayerExtents(const RecTree &layer) const;

    void basisChanged() override;
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &project) override;
    void close() override;
    void ClearLayers();

    /// Returns whether there is enough memory to read a drawing or a design. `asks` is true for a new file; only then
    /// may the function tell the surveyor.
    std::function<bool(qint64 kilobytes, bool asks)> hasMemoryFor = [](qint64, bool) { return true; };

signals:
    /// The map must be redrawn.
    void changed();

private:
    void listDesign();
    bool isDesignFromElsewhere(const QString &path) const;
    /// Restores a layer from the project's settings. Returns a message for the surveyor if its file cannot be read,
    /// else an empty text.
    QString AddLayerFile(const QString &path, const QString &state);
    bool isThere(const RecTree &layer) const;
    /// `state` is the layer's state in the project's settings, or nullopt for a new file.
    ExchangeOutcome load(RecTree &layer, const std::optional<QString> &state, const PercentCallback &progress);
    ExchangeOutcome loadDxf(RecTree &layer, const PercentCallback &progress);
    ExchangeOutcome loadLandXml(RecTree &layer, bool isNew, const PercentCallback &progress);
    ExchangeOutcome loadPicture(RecTree &layer, const PercentCallback &progress);
    [[nodiscard]] std::optional<Failure> unloadLayer(const RecTree &layer);
    void listCodes(const QSet<QString> &codes);
    void show(const RecTree &layer);
    void showAll();
    void SaveLayers();

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    NDCModel &m_model;
    JobQuestions &m_questions;
    std::list<RecTree> m_layers;
    int m_lengthUnit = unit::Metre; // that of the project, in which the layers are drawn
    std::unique_ptr<DXFCollectionQM> m_dxfLayers;
    std::unique_ptr<DesignLayer> m_design;
};
