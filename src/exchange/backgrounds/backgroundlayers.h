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

/// What lies on and under the open project's map: its points by code, DXF drawings, one LandXML design and pictures.
/// Every change is in the project's settings file on return. To be made once, after the project's coding; it opens and
/// closes with each project.
class BackgroundLayers : public QObject, public ProjectPart {
    Q_OBJECT

public:
    /// All borrowed.
    BackgroundLayers(CQuillmarkDoc &project, ProjectCoding &coding, NDCModel &model, JobQuestions &questions);
    ~BackgroundLayers() override;

    /// The project's points come first. A layer stays at its address until it is deleted; its children until the next
    /// RefreshLayers. After changing how one is shown, call apply().
    std::list<RecTree> &layers() { return m_layers; }
    /// Lists the codes that points have by now.
    void RefreshLayers();
    void apply();

    /// A file that the surveyor chose; its extension tells its kind. There can be one design and one picture, and each
    /// file once.
    ExchangeOutcome add(const QString &path, const ExchangeProgress &progress = {});
    /// Reads a drawing again, its numbers in this unit, one of unitsOfDrawings().
    ExchangeOutcome changeUnit(RecTree &drawing, int lengthUnit, const ExchangeProgress &progress = {});
    /// Asks before a design goes. False when the surveyor said no, or was told of a failure.
    bool remove(const RecTree &layer);
    /// Of all that a layer shows, in project coordinates.
    scene::Box LayerExtents(const RecTree &layer) const;

    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &project) override;
    void close() override;
    void ClearLayers();

    /// Whether a drawing or a design may be read. Only of a new one is the surveyor told here.
    std::function<bool(qint64 kilobytes, bool asks)> hasMemoryFor = [](qint64, bool) { return true; };

signals:
    /// The map is to be drawn anew.
    void changed();

private:
    void listDesign();
    bool isDesignFromElsewhere(const QString &path) const;
    /// A layer of the project's settings. Returns what the surveyor must hear when it could not be read.
    QString AddLayerFile(const QString &path, const QString &state);
    bool isThere(const RecTree &layer) const;
    /// `state` is that of the settings; none for a file that is new.
    ExchangeOutcome load(RecTree &layer, const std::optional<QString> &state, const ExchangeProgress &progress);
    ExchangeOutcome loadDxf(RecTree &layer, const ExchangeProgress &progress);
    ExchangeOutcome loadLandXml(RecTree &layer, bool isNew, const ExchangeProgress &progress);
    ExchangeOutcome loadPicture(RecTree &layer, const ExchangeProgress &progress);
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
    std::unique_ptr<DXFCollectionQM> m_dxfLayers;
    std::unique_ptr<DesignLayer> m_design;
};
