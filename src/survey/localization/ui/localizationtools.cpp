#include "survey/localization/ui/localizationtools.h"

#include "foundation/text.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "points/ui/pointdesk.h"
#include "project/perproject.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/menuapp.h"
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

/// Tells when control has left the place that the transformation was computed for: by an import, a correction or
/// another measurement. GNSS would go on where it was.
class FitWatch : public QObject {
public:
    explicit FitWatch(Workbench &bench) : m_bench(bench)
    {
        connect(&bench.points, &CSvPnts::pointsChanged, this, &FitWatch::note);
        connect(&bench.project, &CQuillmarkDoc::closing, this, [this] {
            m_places.clear();
            m_moved.clear();
        });
    }

private:
    void note(const std::vector<PointNews> &news)
    {
        const JobState &job = m_bench.job;
        if (std::exchange(m_fit, job.station.localization) != job.station.localization)
            m_places.clear();
        if (IsIdentity(m_fit))
            return;
        const bool isDue = !m_moved.isEmpty();
        for (const structPntPairs &pair : job.localizationPoints) {
            for (const PointNews &each : news) {
                if (pair.usage != PairNotUsed && each.name == pair.point.name)
                    follow(each);
            }
        }
        // Not at once: the message would hold up those who are still to hear of the change.
        if (!isDue && !m_moved.isEmpty())
            QMetaObject::invokeMethod(this, &FitWatch::tell, Qt::QueuedConnection);
    }
    void follow(const PointNews &news)
    {
        if (news.before && !m_places.contains(news.name))
            m_places.insert(news.name, *news.before);
        const Pnt now = m_bench.points.pointRecord(news.name).value_or(Pnt());
        const auto isAt = [&now](const Pnt &place) { return now.IsNear(place, recordedPrecision); };
        const bool hasMoved = crds_xyDefined(now) && !(news.before && isAt(*news.before));
        if (!m_places.contains(news.name) || isAt(m_places[news.name]))
            m_moved.removeAll(news.name);
        else if (hasMoved && !m_moved.contains(news.name))
            m_moved << news.name;
    }
    void tell()
    {
        if (const QStringList moved = std::exchange(m_moved, {}); !moved.isEmpty())
            m_bench.questions.tell(CLoadStr(text::FitTitle), CLoadStr(text::FitControlMoved).arg(moved.join(u", ")));
    }

    Workbench &m_bench;
    LocalTransformation m_fit;
    QHash<QString, Pnt> m_places; // of control that has changed since that was computed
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
    installPointMoves(bench);
    bench.subjects.make<FitWatch>(bench);
}
