#pragma once

#include <QStringList>

#include <memory>
#include <vector>

class AlignmentQM;
class LXDocQM;
class Object;

/// The roads of a file that the design has under the same names in another version. Templates, choices and staking know
/// a road by its name, so they stay when its line and profiles are replaced.
class RevisedRoads {
public:
    /// Both borrowed, and in the same units.
    RevisedRoads(LXDocQM &file, LXDocQM &design);
    ~RevisedRoads();

    QStringList names() const;
    /// The file's versions take the place of the design's. Sections and profiles that they lack stay.
    void takeOver();
    /// Undoes it.
    void takeBack();

private:
    struct Road {
        AlignmentQM *ours;
        AlignmentQM *theirs;
        std::unique_ptr<Object> replaced = nullptr;
    };
    LXDocQM &m_file;
    std::vector<Road> m_roads;
};
