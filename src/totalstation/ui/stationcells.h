#pragma once

#include <QPointer>
#include <QWidget>

class BarCell;
class CBtn;
class TotalStationTools;

/// Returns whether the instrument is in use, but neither locked to a prism nor searching, so that the measuring bar
/// says Search.
bool waitsForSearch(TotalStationTools &tools);

/// The total station's part of the measuring bar: connection and lock, tracking, and the current target.
class StationCells : public QWidget {
public:
    explicit StationCells(TotalStationTools &tools);

private:
    void refresh();
    void UpdateSearchButton();
    void showTarget();

    QPointer<TotalStationTools> m_tools; // nullptr once the tools are destroyed, which happens before the bar is
    BarCell *m_search;
    CBtn *m_track;
    CBtn *m_target;
    int m_sound = 0; // the sound of the lock state that is shown; 0 if it has none
};
