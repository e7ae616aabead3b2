#pragma once

#include <QPointer>
#include <QWidget>

class BarCell;
class CBtn;
class TotalStationTools;

/// It follows no prism until the surveyor has it search for one: the measuring bar says Search.
bool waitsForSearch(TotalStationTools &tools);

/// The total station's part of the measuring bar: the state of link and lock, tracking, and the target in force.
class StationCells : public QWidget {
public:
    explicit StationCells(TotalStationTools &tools);

private:
    void refresh();
    void UpdateSearchButton();
    void showTarget();

    QPointer<TotalStationTools> m_tools; // the bar outlives it
    BarCell *m_search;
    CBtn *m_track;
    CBtn *m_target;
    int m_sound = 0; // of the state that is shown
};
