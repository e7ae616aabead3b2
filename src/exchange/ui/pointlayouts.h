#pragma once

#include "exchange/points/coordinatefile.h"
#include "text_job_ui.h"

/// What a line of a point file may hold, in the order of the lists to choose from.
struct PointLayout {
    int name;
    PointLine line;
    bool hasHeadings;
};
inline constexpr PointLayout pointLayouts[] = {{text::ExportFormatLongHeadings, PointLine::Long, true},
    {text::ExportFormatLong, PointLine::Long, false}, {text::ExportFormatShortHeadings, PointLine::Short, true},
    {text::ExportFormatShort, PointLine::Short, false}, {text::ExportFormatAnglesHeadings, PointLine::Angles, true},
    {text::ExportFormatAngles, PointLine::Angles, false}, {text::ExportFormatQualityHeadings, PointLine::Quality, true},
    {text::ExportFormatQuality, PointLine::Quality, false}};
inline constexpr int defaultPointLayout = 3, readablePointLayouts = 4;
