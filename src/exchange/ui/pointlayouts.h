#pragma once

#include "exchange/points/coordinatefile.h"
#include "text_job_ui.h"

/// A line format for lists of points. The lists to choose from have the order of `pointLayouts`; only the first
/// `readablePointLayouts` can be imported.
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
