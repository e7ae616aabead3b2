#include "survey/setup/ui/checkmodes.h"

#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "shell/ui/tools/selectpointbar.h"
#include "survey/setup/ui/checkdialogs.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_setup.h"
#include "text_totalstation.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QScopedValueRollback>

namespace {

class CheckBacksightTool : public SetupTool {
public:
    CheckBacksightTool(CSetupManager &manager, Want::Quantity &quantity)
        : SetupTool(manager, text::CheckBsTitle),
          m_quantity(quantity)
    {
    }
    QString caption() const override
    {
        return m_quantity == Want::AnglesOnly ? CLoadStr(text::CheckBsBarAngles) : SetupTool::caption();
    }
    Want want() const override
    {
        return {.quantity = m_quantity, .sight = Want::Backsight, .least = Want::CircleReading, .needsSetup = true};
    }
    bool enter() override
    {
        CheckBacksight();
        return false;
    }
    void leave() override { setTitle({}); }
    bool take(const Reading &reading) override
    {
        m_manager.instruments().RestoreMeasureMode();
        CDlgCheckBs(m_manager.bench(), *reading.shot, m_manager.station().station().GetProfile()).DoModal();
        return true;
    }
    std::vector<Choice> choices() override { return quantityChoices(m_quantity, endChoice(text::CheckEnd)); }

private:
    void CheckBacksight()
    {
        if (!m_manager.CheckSetupComplete(true))
            return;
        m_manager.instruments().SetMeasureMode(MeasureMode::CheckBacksight);
        setTitle(CLoadStr(text::SetupMeasureBacksight));
        if (m_manager.station().station().model().IsMotorised())
            offerToTurn();
    }

    void offerToTurn()
    {
        TotalStationTools &tools = m_manager.station();
        T2 &station = tools.station();
        const bool searches
            = station.model().CanSearch() && !station.model().IsReflectorlessEDMMode(station.GetEDMModeIndex());
        if (!CPrompt(CLoadStr(text::CheckBsTitle))
                 .confirmAction(CLoadStr(searches ? text::CheckBsTurnAndSearch : text::CheckBsTurn),
                     text::CheckBsTurnButton, text::CheckBsByHand))
            return;
        const Shot to = m_manager.bench().job.orientation.backsightShot;
        if (!tools.run(CLoadStr(text::T2Turning),
                [&](T2::Done done) { return station.TurnToAngles(to.horizontal, to.zenith, true, done); })
            || !searches)
            return;
        // Searches only around the telescope: a wide search could find the prism on the pole instead.
        const QScopedValueRollback<int> mode(station.GetProfile().Search.Mode, t2::SearchAroundTelescope);
        tools.run(CLoadStr(text::T2Searching),
            [&](T2::Done done) { return station.SearchPrism(t2::SearchKind::LockFirst, done); });
    }

    Want::Quantity &m_quantity;
};

class CheckShotTool : public SetupTool {
public:
    explicit CheckShotTool(CSetupManager &manager) : SetupTool(manager, text::CheckShotTitle) { }
    Want want() const override
    {
        return {
            .acceptCaption = CLoadStr(text::CheckShotAccept), .title = CLoadStr(text::CheckShotMeasure).arg(m_point)};
    }
    bool enter() override
    {
        if (m_manager.CheckSetupComplete(true)) {
            m_manager.instruments().SetMeasureMode(MeasureMode::CheckShot);
            PickPointFromMap();
        }
        return false;
    }
    void leave() override { CancelPick(); }
    bool press() override
    {
        if (GetPendingPick())
            return true;
        PickPointFromMap();
        return false;
    }
    bool take(const Reading &reading) override
    {
        const auto known = GetPendingPick();
        Workbench &bench = m_manager.bench();
        const ShotCheck check{known.value_or(Pnt()), reading.place, reading.shot, reading.gnss};
        if (known && CDlgCheckShot(bench, check).Run() == CXGDialog::Ok)
            m_manager.StoreMeasuredPoint(reading, {.origin = PointOrigin::measuredAuxiliary()});
        if (reading.shot)
            PickPointFromMap();
        else
            m_manager.instruments().RestoreMeasureMode();
        return true;
    }
    std::vector<Choice> choices() override
    {
        return {{CLoadStr(text::CheckShotOther), [this] { PickPointFromMap(); }}, endChoice(text::CheckEnd)};
    }
    QString helpPage() const override { return QStringLiteral("check_shot.htm"); }

private:
    std::optional<Pnt> GetPendingPick() const { return m_manager.bench().points.pointRecord(m_point); }

    void CancelPick()
    {
        m_point.clear();
        setTitle({});
    }

    void PickPointFromMap()
    {
        CancelPick();
        ToolBar::of<CSelectPointToolbar>(m_manager.bench())
            .start(CLoadStr(text::CheckShotPick), {}, [this](const std::optional<QString> &name) { takePick(name); });
    }

    void takePick(const std::optional<QString> &name)
    {
        Instruments &instruments = m_manager.instruments();
        Workbench &bench = m_manager.bench();
        if (instruments.mode() != MeasureMode::CheckShot)
            return;
        if (!name)
            return instruments.RestoreMeasureMode();
        if (bench.job.orientation.IsOccupiedPoint(*name, instruments.current().kind())) {
            CPrompt(CLoadStr(text::CheckShotRefused)).ShowMessage(CLoadStr(text::CheckShotOnStation));
            return PickPointFromMap();
        }
        m_point = bench.points.pointRecord(*name).value_or(Pnt()).name;
        setTitle(CLoadStr(text::CheckShotMeasure).arg(m_point));
    }

    QString m_point;
};

class BenchmarkTool : public SetupTool {
public:
    explicit BenchmarkTool(CSetupManager &manager) : SetupTool(manager, text::BenchmarkBar) { }
    bool enter() override
    {
        m_manager.instruments().SetMeasureMode(MeasureMode::Benchmark);
        setTitle(CLoadStr(text::BenchmarkMeasure));
        return false;
    }
    void leave() override { setTitle({}); }
    bool take(const Reading &reading) override
    {
        m_manager.instruments().RestoreMeasureMode();
        CDlgShootBm(m_manager.bench(), *reading.shot).DoModal();
        return true;
    }
    std::vector<Choice> choices() override
    {
        return {{CLoadStr(text::BenchmarkMeasure), {}}, endChoice(text::BenchmarkEnd)};
    }
};

} // namespace

std::unique_ptr<MeasureTool> makeCheckBacksightTool(CSetupManager &manager, Want::Quantity &quantity)
{
    return std::make_unique<CheckBacksightTool>(manager, quantity);
}

std::unique_ptr<MeasureTool> makeCheckShotTool(CSetupManager &manager)
{
    return std::make_unique<CheckShotTool>(manager);
}

std::unique_ptr<MeasureTool> makeBenchmarkTool(CSetupManager &manager)
{
    return std::make_unique<BenchmarkTool>(manager);
}
