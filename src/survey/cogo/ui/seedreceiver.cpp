#include "survey/cogo/ui/seedreceiver.h"

#include "gnss/ui/gnsstools.h"
#include "gnss/ui/receiverwait.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "points/ui/pointdatabase.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_cogo.h"
#include "text_gnss.h"
#include "units/unitcodes.h"

namespace {

constexpr int highPrecisionService = 4; // of OmniStarMode; the other services take no seed

std::optional<GnssPosition> positionOf(const CSvPnts &points, const QString &name)
{
    const CgPointQM *point = points.FindPoint(name);
    return point ? points.positionOf(*point) : std::nullopt;
}

std::optional<GnssPosition> choosePosition(Workbench &bench, const QString &proposed)
{
    const auto chosen
        = PickPointFromList(bench.pointDesk, proposed, true, CLoadStr(text::SeedChooseTitle), &bench.frame);
    return chosen ? positionOf(bench.points, chosen->name) : std::nullopt;
}

} // namespace

bool canSeedReceiver(Workbench &bench)
{
    const G2 &gnss = bench.subjects.get<GnssTools>().gnss();
    return bench.subjects.get<InstrumentTools>().kind() == InstrumentKind::GnssRover && gnss.IsConnected()
        && gnss.Config.Profile.CorrectionMode == LinkLBand
        && (gnss.Config.Profile.OmniStar.OmniStarMode & highPrecisionService);
}

bool seedReceiver(Workbench &bench, const QString &name)
{
    if (!positionOf(bench.points, name)) {
        bench.questions.tell(CLoadStr(text::SeedPointTitle), CLoadStr(text::SeedNeedsPosition).arg(name));
        return false;
    }
    const auto position = choosePosition(bench, name);
    if (!position)
        return false;
    const auto metres = [&](double length) { return bench.units.ConvertDistance(length, unit::Display, unit::Metre); };
    const G2DataPosGeod seed{position->latitude, position->longitude, metres(position->height),
        metres(position->northDeviation), metres(position->eastDeviation), metres(position->verticalDeviation)};
    return RunReceiverTask(bench.subjects.get<GnssTools>().gnss(),
        G2Task{CLoadStr(text::SeedPointTitle), CLoadStr(text::AskingReceiver), CLoadStr(text::ConfigurationProblem),
            [seed](G2Base &driver) { return driver.SeedPosition(seed, G2Seed::Position); }});
}
