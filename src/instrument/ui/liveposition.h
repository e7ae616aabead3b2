#pragma once

#include "instrument/reading.h"
#include "shell/ui/positiontrack.h"

class CSurveyUtility;
class NDCView;

/// Where the pole is, on the map: the marker with its accuracy, and behind a receiver the track.
class LivePosition {
public:
    /// Both borrowed.
    LivePosition(NDCView &map, const CSurveyUtility &units) : m_map(map), m_units(units), m_track(map) { }

    /// Without a place the marker goes.
    void show(const std::optional<Reading> &reading);
    /// The map moves to the next position if that is out of view.
    void bringIntoView() { m_isFirst = true; }
    void clearTrack() { m_track.clear(); }

private:
    NDCView &m_map;
    const CSurveyUtility &m_units;
    PositionTrack m_track;
    bool m_isFirst = false;
};
