#pragma once

#include "exchange/backgrounds/designmarks.h"
#include "foundation/failure.h"

#include <QStringList>

#include <array>
#include <memory>
#include <vector>

class Element;

/// The roads and road templates of a file that the design has under the same names in another version. Templates,
/// choices and staking know a road by its name, so they stay when its line and profiles are replaced.
class RevisedRoads {
public:
    enum Kind { Roads, Templates };

    /// Both borrowed, and in the same units.
    RevisedRoads(LXDocQM &file, LXDocQM &design);
    ~RevisedRoads();

    QStringList names(Kind kind) const;
    /// The file's versions take the place of the design's. Sections and profiles that they lack stay.
    void takeOver(Kind kind);
    /// The design's versions stay, and the file loses its own.
    void leave(Kind kind);
    /// New templates join the design's set of the same name, which would stand in their way. To be called last.
    void joinSets();
    /// Undoes what was taken over.
    void takeBack();

    /// Adds what was replaced to a file of its own. What that holds already stays: it is older.
    [[nodiscard]] std::optional<Failure> keepReplaced(const QString &path) const;

private:
    struct Part {
        QString name;
        Element *ours, *theirs;
        std::unique_ptr<Object> replaced = nullptr;
    };
    void removeEmptySets();

    LXDocQM &m_file;
    const LXDocQM &m_design;
    std::array<std::vector<Part>, 2> m_parts;
};

/// Roads know their survey points by name, also while a file keeps them. Old and new names, one renaming after the
/// other.
[[nodiscard]] std::optional<Failure> renamePointsOfReplaced(
    const QString &path, const std::vector<std::pair<QString, QString>> &names);

/// What a design file replaced, from the file that keeps it. It comes back when the design goes, unless the version
/// that replaced it was changed here.
class ReplacedRoads {
public:
    /// The design is borrowed; `brought` are the marks of what the design file brought.
    ReplacedRoads(const QString &path, LXDocQM &design, const DesignMarks &brought);
    ~ReplacedRoads();

    const std::optional<Failure> &failure() const { return m_failure; }
    QStringList names() const;
    void comeBack();

private:
    struct Part {
        RevisedRoads::Kind kind;
        Element *older, *successor; // none when that was deleted
    };
    LXDocQM &m_design;
    std::unique_ptr<LXDocQM> m_kept;
    std::vector<Part> m_parts;
    std::optional<Failure> m_failure;
};
