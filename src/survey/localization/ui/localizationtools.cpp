#include "survey/localization/ui/localizationtools.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "points/ui/pointdesk.h"
#include "project/perproject.h"
#include "project/projectcoordsys.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/workbench.h"
#include "survey/localization/sitefit.h"
#include "survey/localization/ui/ltpairsdlg.h"
#include "survey/localization/ui/ltparamdlg.h"
#include "survey/localization/ui/pagerottrans.h"
#include "survey/localization/ui/pairtool.h"
#include "text_answers.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "text_localization.h"
#include "uikit/ui/controls/passingnotice.h"

namespace {

/// With grid coordinates that were just measured, their pair comes first.
void showTransformation(Workbench &bench, Instruments &instruments, const std::optional<PntXYZ> &measured)
{
    SiteFit fit(bench.project);
    if (measured) {
        CLTPairsDlg pairs(bench, fit);
        pairs.RefreshPairs(measured);
        pairs.DoModal();
        if (!pairs.isComputed()) { // the next pair is waiting outside
            PassingNotice::say(CLoadStr(text::PairsSoFar).arg(fit.pairs().size()));
            return;
        }
    }
    CLTParamDlg(bench, instruments, fit).DoModal();
}

/// What GNSS gave so far rests on the coordinate system or the geoid before.
void offerNewPlaces(Workbench &bench)
{
    SiteFit fit(bench.project);
    SiteFit::Effect effect;
    auto failure = fit.preview(bench.positions, effect);
    if (!failure && effect.movedPoints == 0) {
        return;
    }
    const QString title = CLoadStr(effect.movesInPlan ? text::PlacesTitle : text::HeightsTitle),
                  off = bench.units.FormatDistance(effect.largestMove);
    const int one = effect.movesInPlan ? text::PlaceKept : text::HeightKept,
              several = effect.movesInPlan ? text::PlacesKept : text::HeightsKept;
    const QString question
        = effect.movedPoints == 1 ? CLoadStr(one).arg(off) : CLoadStr(several).arg(effect.movedPoints).arg(off);
    if (!failure
        && !bench.questions.askToDo(title, question + effect.remarks(), {text::HeightsConvert, text::HeightsLeave}))
        return;
    if (!failure)
        failure = fit.apply(bench.positions);
    if (failure)
        return bench.questions.tell(title, failure->text);
    PassingNotice::say(CLoadStr(effect.movesInPlan ? text::PlacesConverted : text::HeightsConverted));
    if (effect.movesInPlan)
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
    bench.pointDesk.commands.push_back(
        {.caption = text::DatabaseRotate, .icon = "arrows-move", .run = show, .page = 1});
}

} // namespace

void installLocalizationTools(Workbench &bench, InstrumentTools &instrumentTools)
{
    Instruments &instruments = instrumentTools.instruments();
    bench.subjects.make<PairTool>(
        bench, instrumentTools, [&](const PntXYZ &grid) { showTransformation(bench, instruments, grid); });
    bench.menu.bind(MenuId::LocalTransformation, [&] { showTransformation(bench, instruments, std::nullopt); });
    bench.coordSys.convertHeights = [&bench] { offerNewPlaces(bench); };
    installPointMoves(bench);
}
