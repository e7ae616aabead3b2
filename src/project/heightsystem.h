#pragma once

#include "coordsys/projectsystem.h"
#include "project/projectsession.h"

#include <array>
#include <functional>

/// A height that was typed belongs to the elevations of its day. Whoever keeps one for the next time forgets it as soon
/// as elevations are counted from elsewhere: a small difference would go unseen, and a height without a place cannot be
/// converted. To be made and to die while the project is open.
class HeightWatch : private ProjectPart {
public:
    /// The project is borrowed. `changed` is told when its length unit, coordinate system, geoid or vertical fit is
    /// another one, and when most points get other elevations at once.
    HeightWatch(CQuillmarkDoc &project, std::function<void()> changed);
    ~HeightWatch() override;

private:
    struct Basis {
        int lengthUnit = 0;
        ProjectSystem system;
        std::array<double, 3> fit = {};
        bool operator==(const Basis &) const = default;
    };
    Basis basis() const;
    void followBasis() override;
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &) override { return std::nullopt; }
    void close() override { }
    bool moveTogether(const std::vector<PointNews> &news) const;

    CQuillmarkDoc &m_project;
    std::function<void()> m_changed;
    Basis m_basis;
    QObject m_listener;
};
