#pragma once

#include "survey/setup/setupheights.h"
#include "totalstation/t2.h"

class TotalStationTools;
struct Workbench;

/// Keeps the instrument and the target heights of a set-up with its project, and settles which heights hold when it
/// goes on: perhaps on another handheld, or after another project.
class HeightKeeper : public QObject {
public:
    /// Both outlive this object.
    HeightKeeper(Workbench &bench, TotalStationTools &station);

    /// The set-up in force was measured with this instrument and the heights in use.
    void begin(const QString &instrument);
    /// The set-up in force was measured with another instrument than this one.
    bool isOfAnother(const QString &instrument);
    /// An earlier set-up goes on with this instrument. The surveyor is told, or asked, when its height is not the one
    /// in use.
    void goOn(const QString &instrument);
    /// The heights in use, once they are those of the set-up in force.
    void keep();
    /// The surveyor sees the height in use, until another instrument is chosen.
    void noteSeen() { m_seen = inUse(T2::Foresight); }
    /// Another instrument may aim at another target.
    void tellOfOtherHeight();
    /// The project closes.
    void forget() { m_instrument.clear(); }

private:
    /// How projects know this one.
    QString handheld();
    TargetHeight inUse(T2::Sight sight);
    SetupHeights inUse();
    void settle(T2::Sight sight, const TargetHeight &then, bool isSameHandheld);
    bool wantsHeight(T2::Sight sight, const TargetHeight &then, const TargetHeight &now) const;
    QString worded(const TargetHeight &height) const;

    Workbench &m_bench;
    TotalStationTools &m_station;
    QString m_id; // of this handheld, as long as its targets are those that it was given with
    TargetHeight m_seen;
    QString m_instrument; // that is set up; empty while no set-up of this visit is in force
};
