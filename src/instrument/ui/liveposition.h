#pragma once

#include "instrument/reading.h"

class CSurveyUtility;
class NDCView;

/// Shows on the map where the pole is: by a marker with its accuracy and, for a receiver, by a track.
class LivePosition {
public:
    /// Borrows both arguments, which must outlive this object.
    LivePosition(NDCView &map, const CSurveyUtility &units) : m_map(map), m_units(units) { }

    /// Shows the position of `reading`; hides the marker if there is none.
    void show(const std::optional<Reading> &reading);
    /// Makes the map move to the next position if that is out of view.
    void bringIntoView() { m_isFirst = true; }
    void clearTrack();

private:
    NDCView &m_map;
    const CSurveyUtility &m_units;
    bool m_isFirst = false;
};
