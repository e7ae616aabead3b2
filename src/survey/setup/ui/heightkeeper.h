#pragma once

#include "survey/setup/setupheights.h"
#include "totalstation/t2.h"

class TotalStationTools;
struct Workbench;

/// Keeps the target heights of a set-up with its project, and settles which hold when it goes on: perhaps on another
/// handheld, or after another project.
class HeightKeeper : public QObject {
public:
    /// Both outlive this object.
    HeightKeeper(Workbench &bench, TotalStationTools &station);

    /// The set-up in force was measured with the heights in use.
    void begin();
    /// An earlier set-up goes on. The surveyor is told, or asked, when its height is not the one in use.
    void goOn();
    /// The heights in use, once they are those of the set-up in force.
    void keep();
    /// The project closes.
    void forget() { m_areInForce = false; }

private:
    /// How projects know this one.
    QString handheld();
    TargetHeight inUse(T2::Sight sight);
    SetupHeights inUse();
    /// False: the program ended over the question.
    bool settle(T2::Sight sight, const TargetHeight &then, bool isSameHandheld);
    std::optional<bool> wantsHeight(T2::Sight sight, const TargetHeight &then, const TargetHeight &now) const;
    QString worded(const TargetHeight &height) const;

    Workbench &m_bench;
    TotalStationTools &m_station;
    QString m_id; // of this handheld, as long as its targets are those that it was given with
    bool m_areInForce = false;
};
