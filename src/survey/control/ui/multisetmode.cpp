#include "instrument/heldwork.h"
#include "instrument/instruments.h"
#include "job/points/pointnews.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/controlmode.h"
#include "survey/control/ui/multisetlistdlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/prompt.h"

static void exchange(HeldWork &work, structMultiSetObsRec &observation)
{
    work.field("shot", observation.shot);
    work.field("isFaceTwo", observation.isFaceTwo);
    work.field("isActive", observation.isActive);
}

static void exchange(HeldWork &work, structMultiSetListRec &target)
{
    work.field("name", target.name);
    work.field("isBacksight", target.isBacksight);
    work.field("isStored", target.isStored);
    work.field("observations", target.observations);
}

namespace {

/// Deleted, or taken back to what was at another place before. A code that is taken back leaves the point.
bool isLost(const PointNews &news, const CSvPnts &points)
{
    if (news.kind == PointNews::Deleted || !news.isUndo)
        return news.kind == PointNews::Deleted;
    const auto now = points.pointRecord(news.name);
    return !now || !now->IsNear(*news.before, recordedPrecision);
}

class MultiSetTool : public ControlMode {
public:
    explicit MultiSetTool(CSetupManager &manager) : ControlMode(manager, MeasureMode::MultiSet, text::SetsBar)
    {
        QObject::connect(&manager.bench().points, &CSvPnts::pointsChanged, &m_lifetime,
            [this, &manager](const std::vector<PointNews> &news) {
                eachRenamed(
                    news, [this](const QString &from, const QString &to) { m_work.sets.pointRenamed(from, to); });
                for (const PointNews &point : news) {
                    if (isLost(point, manager.bench().points))
                        m_work.sets.pointLost(point.name);
                }
            });
    }
    QString caption() const override
    {
        return m_quantity == Want::AnglesOnly ? CLoadStr(text::SetsBarAngles) : ControlMode::caption();
    }
    Want want() const override
    {
        Want want = m_work.sight();
        want.quantity = m_quantity;
        want.least = Want::ZenithAngle;
        want.needsSetup = m_work.sets.isSetUp();
        return want;
    }
    bool enter() override
    {
        RunMultiSet();
        return false;
    }
    void leave() override
    {
        ControlMode::leave();
        m_work.RestoreSearch(m_manager);
        m_manager.DrawSetupGraphics();
    }
    bool take(const Reading &reading) override
    {
        m_work.target().AddObservation(*reading.shot);
        m_awaited = -1;
        showDialogSoon();
        return true;
    }
    QString unstored() const override { return m_work.sets.unstoredTargets().join(QStringLiteral(", ")); }
    void exchange(HeldWork &work) override
    {
        if (work.isReading())
            m_work.sets.NewList(COrientate(&m_manager.bench().points));
        work.field("setup", m_work.sets.orientation);
        work.field("targets", m_work.sets.targets);
        work.field("sightsInSetup", m_work.sets.sightsInSetup);
        if (!work.isReading())
            return;
        if (m_work.sets.targets.empty()) // a damaged file
            m_work.sets.NewList(m_work.sets.orientation);
        m_work.current = 0;
        m_wasOriented = m_manager.IsInstrumentOriented();
    }
    /// The way out leads through the list.
    std::vector<Choice> choices() override
    {
        std::vector<Choice> all = quantityChoices(m_quantity);
        all.push_back(dialogChoice(text::SetsTargets));
        return all;
    }
    QString helpPage() const override { return QStringLiteral("measurement_mode_muti_set.htm"); }

private:
    void RunMultiSet()
    {
        const bool keepsSetup = m_manager.IsInstrumentOriented() && !m_manager.awaitsBacksight()
            && CPrompt(CLoadStr(text::SetsUseSetupCaption))
                    .AskYesNo(CLoadStr(text::SetsUseSetup), 1, {}, CLoadStr(text::SetsKeepSetup),
                        CLoadStr(text::SetsNewSetup))
                == 1
            && m_manager.IsInstrumentOriented(); // it may have been dropped meanwhile
        m_wasOriented = m_manager.IsInstrumentOriented();
        const auto setup
            = keepsSetup ? SetupRecord{.orientation = m_manager.bench().job.orientation} : m_manager.AskSetup();
        if (!setup)
            return;
        m_quantity = Want::AnglesAndDistance;
        m_work.current = 0;
        m_awaited = -1;
        m_work.sets.NewList(setup->orientation);
        if (keepsSetup) {
            m_work.target().AddObservation(setup->orientation.backsightShot);
            m_work.sets.rest(setup->orientation);
        }
        begin();
    }

    void showDialog() override
    {
        m_work.followSetup(m_manager);
        if (m_work.target().isBacksight && m_work.sets.hasRound())
            m_work.ReviewSetup(m_manager);
        if (CMultiSetListDlg(m_manager, m_work).DoModal() == CXGDialog::Ok) {
            takeHeightAgain();
            return awaitShot(CLoadStr(text::SetsMeasureTarget).arg(m_work.target().name));
        }
        endMode();
        if (!m_wasOriented && m_manager.IsInstrumentOriented())
            m_manager.instruments().ResetMeasureMode();
    }

    /// Each prism stands on its own pillar, and has in each round the height that it had in the last one.
    void takeHeightAgain()
    {
        T2 &station = m_manager.station().station();
        const auto &observations = m_work.target().observations;
        const int awaited = std::exchange(m_awaited, m_work.current);
        if (awaited == m_work.current) // its height may have been typed since
            return;
        if (awaited >= 0) // that one was not sighted
            station.endOtherHeight();
        if (observations.empty())
            return;
        const double height = observations.back().shot.targetHeight;
        if (height != m_manager.station().instrument().targetHeight(m_work.sight().sight))
            station.setOtherHeight(m_manager.bench().units.ConvertDistance(height, unit::Display, unit::Metre));
    }

    MultiSetWork m_work;
    Want::Quantity m_quantity = Want::AnglesAndDistance;
    bool m_wasOriented = false;
    int m_awaited = -1; // the target whose sight was asked for and has not come yet
};

} // namespace

std::unique_ptr<MeasureTool> makeMultiSetTool(CSetupManager &manager)
{
    return std::make_unique<MultiSetTool>(manager);
}
