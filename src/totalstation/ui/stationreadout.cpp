#include "totalstation/ui/stationreadout.h"

#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "shell/ui/workbench.h"
#include "text_totalstation_ui.h"
#include "totalstation/levelbubble.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"

namespace {

/// Returns why no values can be shown; empty if they can.
QString missingValuesReason(TotalStationTools &tools)
{
    const T2 &station = tools.station();
    if (!tools.instrument().isConnected())
        return CLoadStr(text::StationReadoutOff);
    if (station.GetLevelReading().status == t2::Status::NotLevel)
        return CLoadStr(text::StationReadoutTilted);
    if (station.GetProfile().CheckLevel && station.ShowLevelInToolbar() && CLevelBubbleLogic().Update(station))
        return CLoadStr(text::StationReadoutTilted);
    return {};
}

} // namespace

std::vector<CObservationToolbar::Page> stationReadout(TotalStationTools &tools, const std::optional<Shot> &typed)
{
    JobState &job = tools.bench().job;
    CSurveyUtility &units = job.units;
    std::vector<CObservationToolbar::Page> pages(3);
    const QString circle = CLoadStr(text::StationReadoutCircle);
    pages[0].labels = {circle, CLoadStr(text::StationReadoutZenith), CLoadStr(text::StationReadoutSlope)};
    pages[1].labels = {circle, CLoadStr(text::StationReadoutHorizontal), CLoadStr(text::StationReadoutVertical)};
    for (std::size_t line = 0; line < 3; ++line)
        pages[2].labels[line] = units.GetCoordinateLabel(int(line), CSurveyUtility::OneLetter);
    if (const QString text = missingValuesReason(tools); !text.isEmpty()) {
        for (CObservationToolbar::Page &page : pages)
            page.values[0] = {text, true};
        return pages;
    }

    const Shot shot = typed ? *typed : *tools.instrument().toReading(tools.station().displayedShot()).shot;
    const ReductionRules rules{units, job.scale.cogoCalc_getScaleFactor(), job.curvature};
    const ReducedSight sight = reduceSight(shot, rules);
    const QString reading = units.FormatAngle(shot.horizontal);
    pages[0].values = {{{reading}, {units.FormatAngle(shot.zenith)}, {units.FormatDistance(shot.slope)}}};
    pages[1].values = {{{reading}, {units.FormatDistance(sight.horizontal)}, {units.FormatDistance(sight.vertical)}}};
    const bool isPlaceKnown = !tools.instruments().instruments().isMeasuringSetup();
    const PntXYZ place = isPlaceKnown ? reduceObservation(shot, job.orientation, rules).value_or(PntXYZ()) : PntXYZ();
    for (std::size_t line = 0; line < 3; ++line)
        pages[2].values[line] = {units.FormatCoordinate(place, int(line))};
    return pages;
}
