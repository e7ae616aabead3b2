#pragma once

#include "document/roads/renamedroads.h"
#include "exchange/backgrounds/designmarks.h"
#include "foundation/failure.h"

#include <QStringList>

#include <array>
#include <memory>
#include <vector>

class AlignmentQM;
class Element;

/// What a file has that the design has under the same name in another version. Templates, choices and staking know a
/// road by its name, so they stay when its line and profiles are replaced; and so for parcels, surfaces and the others.
class RevisedParts {
public:
    enum Kind { Roads, Templates, Parcels, Lines, Surfaces, Roadways, Points };
    static constexpr std::array allKinds{Roads, Templates, Parcels, Lines, Surfaces, Roadways, Points};

    /// Both borrowed, and in the same units. `earlier` are the marks of what the file before this one brought; the
    /// design's roads get the names that they have in the file.
    RevisedParts(
        LXDocQM &file, LXDocQM &design, const DesignMarks &earlier = {}, std::vector<RoadRenaming> renamed = {});
    ~RevisedParts();

    /// Takes over the roads that had another name.
    void takeRenamed();
    /// Of those that have not been taken over yet.
    QStringList names(Kind kind) const;
    /// The file's versions take the place of the design's. Sections and profiles that a road lacks stay.
    void takeOver(Kind kind);
    /// The design's versions stay, and the file loses its own, unless they have been taken over.
    void leave(Kind kind);
    /// New templates join the design's set of the same name, which would stand in their way. To be called last.
    void joinSets();
    /// Undoes what was taken over.
    void takeBack();

    /// Adds what was replaced to a file of its own. What that holds already stays: it is older. A version of the office
    /// that nobody changed here is superseded, and does not come back.
    [[nodiscard]] std::optional<Failure> keepReplaced(const QString &path) const;
    /// Of the next versions of the office's roads that were changed here. Like those, they stay when another file
    /// comes. And of profiles that were typed for them.
    DesignMarks staying() const;
    /// Profiles that were typed here, and now stand beside those of the file.
    const QStringList &besideOffice() const { return m_besideOffice; }
    /// Roads that run the other way now, under what was typed for them.
    const QStringList &turnedRound() const { return m_turnedRound; }

private:
    struct Part {
        QString name;
        Object *ours, *theirs;
        std::unique_ptr<Object> replaced = nullptr;
    };
    void takeOver(Part &part);
    void keepAlong(const AlignmentQM &own, AlignmentQM &next);
    void removeEmptySets();
    QString formerName(const QString &road) const;

    LXDocQM &m_file;
    const LXDocQM &m_design;
    const DesignMarks m_earlier;
    std::vector<RoadRenaming> m_renamed;
    QSet<const Object *> m_superseded, m_changedHere;
    DesignMarks m_typed;
    QStringList m_besideOffice, m_turnedRound;
    std::array<std::vector<Part>, allKinds.size()> m_parts;
};

/// Roads know their survey points by name, also while a file keeps them. Old and new names, one renaming after the
/// other.
[[nodiscard]] std::optional<Failure> renamePointsOfReplaced(
    const QString &path, const std::vector<std::pair<QString, QString>> &names);

/// What a design file replaced, from the file that keeps it. It comes back when the design goes, unless the version
/// that replaced it was changed here.
class ReplacedParts {
public:
    /// The design is borrowed; `brought` are the marks of what the design file brought.
    ReplacedParts(const QString &path, LXDocQM &design, const DesignMarks &brought);
    ~ReplacedParts();

    const std::optional<Failure> &failure() const { return m_failure; }
    QStringList names() const;
    /// Also under their former names, which are given back.
    std::vector<RoadRenaming> comeBack();

private:
    struct Part {
        RevisedParts::Kind kind;
        Object *older, *successor; // none when that was deleted
    };
    LXDocQM &m_design;
    const DesignMarks m_brought;
    std::unique_ptr<LXDocQM> m_kept;
    std::vector<Part> m_parts;
    std::optional<Failure> m_failure;
};
