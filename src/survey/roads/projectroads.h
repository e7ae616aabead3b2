#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/roadchoices.h"

#include <QObject>

class CQuillmarkDoc;
class LXDocQM;
class RoadDraft;
struct PointEvent;

/// The roads of the open project, and the one way to change them. Each change is on the disk and on the map when it
/// returns; after a failure the design is as it was. Roads that run through survey points follow these when they move
/// or get another name. It is made when the project has opened and dies when it closes.
class ProjectRoads : public QObject {
    Q_OBJECT

public:
    using Templates = std::vector<std::pair<QString, GradeSurfaceQM *>>;

    /// Both borrowed.
    ProjectRoads(CQuillmarkDoc &project, NDCModel &model);

    LXDocQM &design() const { return m_design; }
    /// Null when it is gone. Keep the name, not the pointer.
    AlignmentQM *find(const QString &name) const;
    /// With the names by which they are chosen.
    Templates templatesOf(const AlignmentQM &road) const;

    /// The names of that kind which the surveyor may choose from; of surfaces none, which are not the road's own.
    QStringList namesFor(const AlignmentQM &road, ElevationSource source) const;
    /// What was chosen, also when it is gone. Where nothing ever was, the first of each kind, and the only source there
    /// is.
    RoadChoices choicesOf(const AlignmentQM &road) const;
    /// What was chosen for the elevations and is gone: another one must be chosen before the road is staked.
    QString missingChoiceOf(const AlignmentQM &road) const { return missingChoiceOf(road, choicesOf(road)); }
    QString missingChoiceOf(const AlignmentQM &road, RoadChoices choices) const;
    /// Whether the project has that surface, for elevations from one.
    std::function<bool(const QString &name)> hasSurface = [](const QString &) { return true; };
    /// Null without one. The chosen profile is the road's currentProfile().
    GradeSurfaceQM *currentTemplate(const AlignmentQM &road) const;
    [[nodiscard]] std::optional<Failure> choose(AlignmentQM &road, const RoadChoices &choices);
    /// Once, what went wrong when nobody was there to be told: while opening, or while a road followed its points.
    [[nodiscard]] std::optional<Failure> takePendingFailure() { return std::exchange(m_pendingFailure, std::nullopt); }

    /// Why a road cannot have this name. Templates find their road by it, so it is unique in all sets.
    [[nodiscard]] std::optional<Failure> checkRoadName(const QString &name) const;
    /// Without a set it goes into one that is named after the project.
    [[nodiscard]] std::optional<Failure> create(Alignments *set, const QString &name);
    /// Its templates go with it.
    [[nodiscard]] std::optional<Failure> remove(AlignmentQM &road);

    // The working copies are used up, unless storing fails.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, RoadDraft &draft);
    /// In place of `stored`, or without that as a new one.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, ProfAlignQM *stored, ProfAlignQM &edited);
    [[nodiscard]] std::optional<Failure> store(GradeSurfaceQM *stored, GradeSurfaceQM &edited);

signals:
    /// A road came or went, or its design or its choices changed.
    void changed();

private:
    class Change;
    QString choicesFile() const;
    void takeChoices();
    void draw(AlignmentQM &road);
    void followPoints(const std::vector<PointEvent> &events);
    void normaliseDesign();

    CQuillmarkDoc &m_project;
    LXDocQM &m_design;
    NDCModel &m_model;
    ChoicesByRoad m_choices;
    std::optional<Failure> m_pendingFailure;
};
