#pragma once

#include "document/roads/grademodelqm.h"
#include "document/roads/renamedroads.h"
#include "survey/roads/roadchoices.h"

#include <QObject>

class CQuillmarkDoc;
class LXDocQM;
class RoadDraft;
struct PointNews;

/// The roads of the open project, and the one way to change them. Each change is on the disk and on the map when it
/// returns; after a failure the design is as it was. Roads that run through survey points follow these when they move
/// or get another name, and templates reach as far as a road that the office has made longer. It is made when the
/// project has opened and dies when it closes.
class ProjectRoads : public QObject {
    Q_OBJECT

public:
    using Templates = std::vector<std::pair<QString, GradeSurfaceQM *>>;

    /// Both borrowed.
    ProjectRoads(CQuillmarkDoc &project, NDCModel &model);

    LXDocQM &design() const { return m_design; }
    /// Null when it is gone. Keep the name, not the pointer.
    AlignmentQM *find(const QString &name) const;
    /// Also by a name that it had before the office gave it another one.
    AlignmentQM *findRenamed(const QString &name) const;
    /// Of a road that has taken another one's place in a file, under a name like that. Only the surveyor knows whether
    /// it is the next version: top and bed of a kerb run together, too. Empty when nobody has to say so.
    QString guessedName(const AlignmentQM &road) const { return m_choices.value(road.getName()).guessedName; }
    [[nodiscard]] std::optional<Failure> settleName(AlignmentQM &road, bool isNextVersion);
    /// Files have brought several roads of this name.
    bool isAmbiguous(const QString &name) const;
    /// With the names by which they are chosen.
    Templates templatesOf(const AlignmentQM &road) const;

    /// The names of that kind which the surveyor may choose from; of surfaces none, which are not the road's own.
    QStringList namesFor(const AlignmentQM &road, ElevationSource source) const;
    /// What counts for the road: what was chosen, or the only one of its kind. Of several the first is as likely the
    /// existing ground as the design: then the name is empty, until the surveyor chooses.
    RoadChoices choicesOf(const AlignmentQM &road) const;
    /// What was chosen on another day, by the names that stand for it now, or what has taken its place since.
    RoadChoices present(const AlignmentQM &road, RoadChoices chosen) const;
    /// The road goes by another profile or template, say, and nobody has said what becomes of stakes that were set by
    /// this one.
    bool isLeft(const AlignmentQM &road, const RoadChoices &chosen) const;
    /// They go by what counts now, or keep theirs, as where two profiles are staked in turn.
    [[nodiscard]] std::optional<Failure> settleLeft(const AlignmentQM &road, const RoadChoices &left, bool isReplaced);
    /// The surveyor has to choose before anything is staked, or compared, by the road's elevations.
    bool isOpen(const AlignmentQM &road, RoadChoices choices) const;
    /// What he had chosen, if that is gone; else empty.
    QString lostChoice(const AlignmentQM &road) const;
    /// Whether the project has that surface, for elevations from one.
    std::function<bool(const QString &name)> hasSurface = [](const QString &) { return true; };
    /// After an edit by hand the line runs as before, but its stations have moved along it. Whether what was made by
    /// stations keeps its places on the ground, and not its stations: nobody else can tell a new start from a mended
    /// one.
    std::function<bool(const QString &road, double movedBy)> keepsPlaces = [](const QString &, double) { return true; };
    /// Null without one. The chosen profile is the road's currentProfile().
    GradeSurfaceQM *currentTemplate(const AlignmentQM &road) const;
    /// What is chosen in place of a name that is gone stands for it from now on.
    [[nodiscard]] std::optional<Failure> choose(AlignmentQM &road, RoadChoices choices);
    /// Once, what went wrong when nobody was there to be told: while opening, or while a road followed its points.
    [[nodiscard]] std::optional<Failure> takeUntoldFailure() { return std::exchange(m_untoldFailure, std::nullopt); }

    /// These marks were stored anew, and lay here before. Tells of roads that go on through the old places, whose
    /// points have other names by now.
    QString tellLeft(const std::vector<Pnt> &marks) const;

    /// Why a road cannot have this name. Templates find their road by it, so it is unique in all sets.
    [[nodiscard]] std::optional<Failure> checkRoadName(const QString &name) const;
    /// Without a set it goes into one that is named after the project.
    [[nodiscard]] std::optional<Failure> create(Alignments *set, const QString &name);
    /// For the second of two roads that files brought under one name.
    [[nodiscard]] std::optional<Failure> rename(AlignmentQM &road, const QString &name);
    /// Its templates go with it.
    [[nodiscard]] std::optional<Failure> remove(AlignmentQM &road);

    // The working copies are used up, unless storing fails.
    /// Templates follow a road that has grown; `shortZones` gets the names of zones that could not.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, RoadDraft &draft, QStringList *shortZones = nullptr);
    /// In place of `stored`, or without that as a new one.
    [[nodiscard]] std::optional<Failure> store(AlignmentQM &road, ProfAlignQM *stored, ProfAlignQM &edited);
    [[nodiscard]] std::optional<Failure> store(GradeSurfaceQM *stored, GradeSurfaceQM &edited);

signals:
    /// A road came or went, or its design or its choices changed.
    void changed();
    /// Points of a road have other elevations than those from which its profile was made.
    void noticed(const QString &text);

private:
    class Change;
    struct Counted;
    using Contents = QHash<QString, QByteArray>;
    /// What each name of that kind stands for.
    Contents contentsOf(const AlignmentQM &road, ElevationSource source) const;
    RoadChoices byPresentNames(const AlignmentQM &road, RoadChoices chosen) const;
    QString choicesFile() const;
    bool hasStations(const AlignmentQM &road) const; // by which something lies on it
    void takeChoices();
    [[nodiscard]] std::optional<Failure> keepChoices(const ChoicesByRoad &choices);
    void keepWhatCounted();
    void takeNames(const std::vector<RoadRenaming> &names, bool areGuessed = false);
    bool isUnchanged(const Counted &before, const QString &name) const;
    std::vector<RoadRenaming> findRenamed() const;
    void draw(AlignmentQM &road);
    void followPoints(const std::vector<PointNews> &news);
    void keepShapes();
    void noteDesigns();
    void tellEdited(const QString &name);
    void followRevisions();
    /// By internal stations.
    struct Reach {
        double start, end;
    };
    /// Of all templates, or of those that were there when the road had its former ends. Their stations move first.
    void followGrowth(Change &change, const AlignmentQM &road, const Reach &former, QStringList *shortZones,
        const QSet<QByteArray> *older = nullptr, double movedBy = 0);

    CQuillmarkDoc &m_project;
    LXDocQM &m_design;
    NDCModel &m_model;
    ChoicesByRoad m_choices;
    struct Fitted {
        double length; // of the road
        QSet<QByteArray> templates; // by all that they say of themselves
    };
    QHash<QString, Fitted> m_fitted; // by road
    struct Counted {
        bool isThere = false; // or was in the last design that had roads
        AlignmentGeometry line;
        QByteArray lineContent; // with its stations
        RoadChoices choices;
        std::array<Contents, std::size(allSources)> contents;
    };
    QHash<QString, Counted> m_counted; // by road, also of those that a revision has taken away
    /// By road, the line for which all was made that lies on it by stations. A new start and the length up to the next
    /// bend are typed one after the other.
    QHash<QString, AlignmentGeometry> m_beforeEdits;
    std::optional<Failure> m_untoldFailure;
};
