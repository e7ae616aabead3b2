#pragma once

#include "instrument/reading.h"

class CSurveyUtility;
class NDCView;

/// Where the pole is, on the map: the marker with its accuracy, and behind a receiver the track.
class LivePosition {
public:
    /// Both borrowed.
    LivePosition(NDCView &map, const CSurveyUtility &units) : m_map(map), m_units(units) { }

    /// Without a place the marker goes.
    void show(const std::optional<Reading> &reading);
    /// The map moves to the next position if that is out of view.
    void bringIntoView() { m_isFirst = true; }
    void clearTrack();

private:
    NDCView &m_map;
    const CSurveyUtility &m_units;
    bool m_isFirst = false;
};
