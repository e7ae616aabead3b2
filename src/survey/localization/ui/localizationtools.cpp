#include "survey/localization/ui/localizationtools.h"

#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/ui/pointdesk.h"
#include "project/perproject.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/localization/sitefit.h"
#include "survey/localization/ui/ltpairsdlg.h"
#include "survey/localization/ui/ltparamdlg.h"
#include "survey/localization/ui/pagerottrans.h"
#include "survey/localization/ui/pairtool.h"
#include "text_localization.h"
#include "uikit/ui/controls/passingnotice.h"

namespace {

/// Tells when control has moved: by an import, a correction or another measurement. GNSS would go on where it was.
class FitWatch : public QObject {
public:
    explicit FitWatch(Workbench &bench) : m_bench(bench)
    {
        connect(&bench.points, &CSvPnts::pointsChanged, this, &FitWatch::note);
        connect(&bench.project, &CQuillmarkDoc::closing, this, [this] { m_moved.clear(); });
    }

private:
    void note(const std::vector<PointNews> &news)
    {
        const bool isDue = !m_moved.isEmpty();
        const JobState &job = m_bench.job;
        for (const structPntPairs &pair : job.localizationPoints) {
            if (IsIdentity(job.station.localization) || pair.usage == PairNotUsed)
                continue;
            const auto isMove = [&](const PointNews &each) {
                return each.kind == PointNews::Changed && each.name == pair.point.name
                    && !each.before->IsNear(m_bench.points.pointRecord(each.name).value_or(Pnt()), recordedPrecision);
            };
            if (std::ranges::any_of(news, isMove) && !m_moved.contains(pair.point.name))
                m_moved << pair.point.name;
        }
        // Not at once: the message would hold up those who are still to hear of the change.
        if (!isDue && !m_moved.isEmpty())
            QMetaObject::invokeMethod(this, &FitWatch::tell, Qt::QueuedConnection);
    }
    void tell()
    {
        if (const QStringList moved = std::exchange(m_moved, {}); !moved.isEmpty())
            m_bench.questions.tell(CLoadStr(text::FitTitle), CLoadStr(text::FitControlMoved).arg(moved.join(u", ")));
    }

    Workbench &m_bench;
    QStringList m_moved;
};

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
    bench.pointDesk.tools.rotateAndShift = show;
}

} // namespace

void installLocalizationTools(Workbench &bench, InstrumentTools &instrumentTools)
{
    Instruments &instruments = instrumentTools.instruments();
    bench.subjects.make<PairTool>(
        bench, instrumentTools, [&](const PntXYZ &grid) { showTransformation(bench, instruments, grid); });
    bench.menu.bind(MenuId::LocalTransformation, [&] { showTransformation(bench, instruments, std::nullopt); });
    installPointMoves(bench);
    bench.subjects.make<FitWatch>(bench);
}
