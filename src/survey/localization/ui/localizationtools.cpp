#include "survey/localization/ui/localizationtools.h"

#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "points/ui/pointcontext.h"
#include "project/perproject.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "survey/localization/sitefit.h"
#include "survey/localization/ui/ltpairsdlg.h"
#include "survey/localization/ui/ltparamdlg.h"
#include "survey/localization/ui/pagerottrans.h"
#include "survey/localization/ui/pairtool.h"
#include "text_job_ui.h"
#include "text_localization.h"
#include "uikit/ui/controls/passingnotice.h"

namespace {

/// Opens the local transformation. With grid coordinates that were just measured, opens the list of pairs first, for a
/// new pair.
void showTransformation(Workbench &bench, Instruments &instruments, const std::optional<PntXYZ> &measured)
{
    SiteFit fit(bench.project);
    if (measured) {
        CLTPairsDlg pairs(bench, fit);
        pairs.RefreshPairs(measured);
        pairs.DoModal();
        if (!pairs.isComputed()) { // the surveyor now measures the next pair
            PassingNotice::showText(CLoadStr(text::PairsSoFar).arg(fit.pairs().size()));
            return;
        }
    }
    CLTParamDlg(bench, instruments, fit).DoModal();
}

/// Converts the points that GNSS has measured, after the coordinate system or the geoid was changed.
void convertPlaces(Workbench &bench)
{
    bool hasMeasured = false;
    for (const CgPoint *point : bench.points.collection()->points())
        hasMeasured |= static_cast<const CgPointQM *>(point)->hasGeodetic();
    if (!hasMeasured)
        return;
    if (showRecomputed(bench.project, CLoadStr(text::PlacesTitle), SiteFit(bench.project).apply(bench.positions)))
        bench.view.ZoomExtents();
}

void installPointMoves(Workbench &bench)
{
    using Memory = CPageRotTrans::Memory;
    auto &memory = bench.subjects.make<PerProject<Memory>>(
        bench.project, [&bench] { return std::make_unique<Memory>(bench.project); });
    const auto show = [&bench, &memory](const QStringList &selection) {
        CPageRotTrans page(bench, *memory);
        page.SetPoints(selection);
        page.DoModal();
    };
    bench.menu.bind(MenuId::RotateTranslateScale, [show] { show({}); });
    bench.pointContext.commands.push_back(
        {.caption = text::DatabaseRotate, .icon = "arrows-move", .run = show, .page = 1});
}

} // namespace

void installLocalizationTools(Workbench &bench, InstrumentTools &instrumentTools)
{
    Instruments &instruments = instrumentTools.instruments();
    bench.subjects.make<PairTool>(
        bench, instrumentTools, [&](const PntXYZ &grid) { showTransformation(bench, instruments, grid); });
    bench.menu.bind(MenuId::LocalTransformation, [&] { showTransformation(bench, instruments, std::nullopt); });
    bench.coordSys.convertHeights = [&bench] { convertPlaces(bench); };
    installPointMoves(bench);
}
