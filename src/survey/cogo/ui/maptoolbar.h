#pragma once

#include "survey/cogo/ui/cogobar.h"

class Instruments;

/// The commands for a tapped place: shows its coordinates, stores a point there, turns the instrument to it, and
/// measures the distance from tap to tap.
class CMapToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = MapToolbarMode;
    explicit CMapToolbar(Workbench &bench);

    void Activate(const PntXYZ &location);

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override { } // the next tap opens its own bar

private:
    enum Command { Measure = FirstOwnCommand, TurnTo };
    bool canTurn() const;
    void turnToLocation();
    QString measureText() const;

    Instruments &m_instruments;
    Pnt m_location; // with an id where a stored point was tapped
    std::vector<PntXYZ> m_chain; // the places tapped since measuring was switched on
    CBtn *m_measure, *m_turn;
};
