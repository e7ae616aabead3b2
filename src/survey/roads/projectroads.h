#pragma once

#include "document/roads/grademodelqm.h"
#include "survey/roads/roadchoices.h"

#include <QObject>

class CQuillmarkDoc;
class LXDocQM;
class RoadDraft;
struct PointEvent;

/// The roads of the open project. All changes go through this class: when a change returns, it is saved and shown on
/// the map; if it failed, the design is as before. Roads that run through survey points follow when these are moved or
/// renamed. Created when the project has opened, and destroyed when it closes.
class ProjectRoads : public QObject {
    Q_OBJECT

public:
    using Templates = std::vector<std::pair<QString, GradeSurfaceQM *>>;

    /// Borrows both.
    ProjectRoads(CQuillmarkDoc &project, NDCModel &model);

    LXDocQM &design() const { return m_design; }
    /// Returns nullptr if there is no such road. Keep the name instead of the pointer, because the road may be deleted.
    AlignmentQM *find(const QString &name) const;
    /// Returns the templates of a road with the names by which they are chosen.
    Templates templatesOf(const AlignmentQM &road) const;

    /// Returns the names that the surveyor can choose from for this source. The list is empty for surfaces, which don't
    /// belong to a road.
    QStringList namesFor(const AlignmentQM &road, ElevationSource source) const;
    /// Returns the surveyor's choices, even if what they name was deleted. A name that was never chosen is the first of
    /// its kind. Without any choice, the elevations come from the templates or the cross-sections if the road has just
    /// one of these, otherwise from the profile.
    RoadChoices choicesOf(const AlignmentQM &road) const;
    /// Returns the name of the chosen profile, template, section surface or surface if it was deleted, otherwise an
    /// empty text. Another one must be chosen before the road is staked.
    QString missingChoiceOf(const AlignmentQM &road) const { return missingChoiceOf(road, choicesOf(road)); }
    QString missingChoiceOf(const AlignmentQM &road, RoadChoices choices) const;
    /// Returns whether the project has a surface of this name. Set it to support elevations from surfaces.
    std::function<bool(const QString &name)> hasSurface = [](const QString &) { return true; };
    /// Returns the chosen template, or nullptr without one. The chosen profile is the road's currentProfile().
    GradeSurfaceQM *currentTemplate(const AlignmentQM &road) const;
    [[nodiscard]] std::optional<Failure> choose(AlignmentQM &road, const RoadChoices &choices);
    /// Returns a failure that couldn't be shown when it happened: while the project was opened, or while a road
    /// followed its points. Returns it only once.
    [[nodiscard]] std::optional<Failure> takePendingFailure() { return std::exchange(m_pendingFailure, std::nullopt); }

    /// Returns why a road can't have this name. The name must differ from all other roads, because templates refer to
    /// their road by name.
    [[nodiscard]] std::optional<Failure> checkRoadName(const QString &name) const;
    /// Creates an empty road in `set`, or in a new set that is named after the project if `set` is nullptr.
    [[nodiscard]] std::optional<Failure> create(Alignments *set, const QString &name);
    /// Deletes the road and its templates.
    [[nodiscard]] std::optional<Failure> remove(AlignmentQM &road);

    // Storing uses up the working copy. If it fails, the copy is unchanged.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, RoadDraft &draft);
    /// Stores the edited profile in place of `stored`, or as a new one if `stored` is nullptr.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, ProfAlignQM *stored, ProfAlignQM &edited);
    [[nodiscard]] std::optional<Failure> store(GradeSurfaceQM *stored, GradeSurfaceQM &edited);

signals:
    /// A road was added or removed, or its design or its choices changed.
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
