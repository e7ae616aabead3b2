#pragma once

#include "totalstation/protocols/set/set.h"

namespace t2 {

class ListAnswer;

/// The SRX protocol. Commands stand between "*ST0", which stops the output of status records, and "*ST1", which
/// restarts it; while tracking, "*ST3" does.
class Srx : public Set {
public:
    Verdict ParseResponse(const Answer &answer, DriverState &state) override { return ParseSRX(answer, state); }
    PartRole roleOf(const QByteArray &part, const DriverState &state) const override;
    void afterTrackingSwitched(DriverState &state) override;
    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;
    Outcome tryToLock(Driver &) override { return {}; }
    Outcome planSearch(Driver &driver, SearchKind kind, SearchPlan &plan) override;
    Outcome joystick(Driver &driver, Direction direction, int speed) override;

private:
    Verdict ParseSRX(const Answer &answer, DriverState &state);
    Verdict takeStatus(const ListAnswer &list, const Answer &answer, DriverState &state);

    double m_metresPerUnit = 1; // for the distances in status records
    QString m_battery;
};

} // namespace t2
