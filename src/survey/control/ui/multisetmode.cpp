#include "instrument/instruments.h"
#include "instrument/unsavedwork.h"
#include "job/points/pointevent.h"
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

static void exchange(UnsavedWork &work, structMultiSetObsRec &observation)
{
    work.field("shot", observation.shot);
    work.field("isFaceTwo", observation.isFaceTwo);
    work.field("isActive", observation.isActive);
}

static void exchange(UnsavedWork &work, structMultiSetListRec &target)
{
    work.field("name", target.name);
    work.field("isBacksight", target.isBacksight);
    work.field("isStored", target.isStored);
    work.field("observations", target.observations);
}

namespace {

class MultiSetTool : public ControlMode {
public:
    explicit MultiSetTool(CSetupManager &manager) : ControlMode(manager, MeasureMode::MultiSet, text::SetsTitle)
    {
        QObject::connect(&manager.bench().points, &CSvPnts::pointsChanged, &m_lifetime,
            [this](const std::vector<PointEvent> &events) {
                eachRenamed(
                    events, [this](const QString &from, const QString &to) { m_work.sets.pointRenamed(from, to); });
                m_work.sets.followPoints(events);
                m_work.sets.isInForce
                    &= !m_isNewSetup || std::ranges::any_of(m_work.sets.targets, &structMultiSetListRec::isStored);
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
        want.needsSetup = m_work.sets.isInForce;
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
        showDialogSoon();
        return true;
    }
    QString unstored() const override { return m_work.sets.unstoredTargets().join(QStringLiteral(", ")); }
    void exchange(UnsavedWork &work) override
    {
        if (work.isReading())
            m_work.sets.NewList(COrientate(&m_manager.bench().points));
        work.field("setup", m_work.sets.orientation);
        work.field("targets", m_work.sets.targets);
        work.field("isInForce", m_work.sets.isInForce);
        if (work.isReading() && m_work.sets.targets.empty()) // the file was damaged
            m_work.sets.NewList(m_work.sets.orientation);
    }
    /// There is no choice that ends the mode: the list of targets does that.
    std::vector<Choice> choices() override { return quantityChoices(m_quantity, dialogChoice(text::SetsTargets)); }
    QString helpPage() const override { return QStringLiteral("measurement_mode_muti_set.htm"); }

private:
    void RunMultiSet()
    {
        const bool keepsSetup = m_manager.IsInstrumentOriented() && !m_manager.awaitsBacksight()
            && CPrompt(CLoadStr(text::SetsTitle))
                   .confirmAction(CLoadStr(text::SetsUseSetup), text::SetsKeepSetup, text::SetsNewSetup)
            && m_manager.IsInstrumentOriented(); // the set-up may have ended while the question was open
        const auto setup = keepsSetup ? SetupRecord{.orientation = m_manager.bench().job.orientation}
                                      : m_manager.AskSetup(CLoadStr(text::SetsTitle));
        if (!setup)
            return;
        m_quantity = Want::AnglesAndDistance;
        m_work.current = 0;
        m_work.sets.NewList(setup->orientation);
        m_work.sets.isInForce = keepsSetup;
        m_isNewSetup = !keepsSetup;
        if (keepsSetup)
            m_work.target().AddObservation(setup->orientation.backsightShot);
        begin();
    }

    void showDialog() override
    {
        if (CMultiSetListDlg(m_manager, m_work).DoModal() == CXGDialog::Ok)
            awaitShot(CLoadStr(text::SetsMeasureTarget).arg(m_work.target().name));
        else if (m_isNewSetup && m_work.sets.isInForce)
            m_manager.instruments().ResetMeasureMode();
        else
            endMode();
    }

    MultiSetWork m_work;
    bool m_isNewSetup = false;
    Want::Quantity m_quantity = Want::AnglesAndDistance;
};

} // namespace

std::unique_ptr<MeasureTool> makeMultiSetTool(CSetupManager &manager)
{
    return std::make_unique<MultiSetTool>(manager);
}
