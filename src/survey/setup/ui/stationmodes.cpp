#include "survey/setup/ui/stationmodes.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "shell/barmodes.h"
#include "shell/ui/workbench.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/prompt.h"

QString SetupTool::caption() const { return CLoadStr(m_caption); }

MeasureTool::Choice SetupTool::endChoice(int caption) const
{
    return {CLoadStr(caption), [this] { m_manager.instruments().LeaveMode(); }};
}

QString SetupTool::shotsText(qsizetype count)
{
    return count == 0 ? QString() : count == 1 ? CLoadStr(text::OneShot) : CLoadStr(text::SeveralShots).arg(count);
}

std::vector<MeasureTool::Choice> SetupTool::quantityChoices(Want::Quantity &quantity, const Choice &wayOut)
{
    return {{CLoadStr(text::SetupWithDistance), [&quantity] { quantity = Want::AnglesAndDistance; }},
        {CLoadStr(text::StationAnglesOnly), [&quantity] { quantity = Want::AnglesOnly; }}, wayOut};
}

void SetupTool::setTitle(const QString &title) const { m_manager.bench().map.SetTitle(title); }

MeasureModeGroup::~MeasureModeGroup()
{
    m_manager.instruments().SetMeasureMode(MeasureMode::Idle);
    for (const auto &tool : m_tools)
        m_manager.instruments().removeTool(*tool);
}

void MeasureModeGroup::add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, ModeListing listing)
{
    m_manager.instruments().addTool(mode, *m_tools.emplace_back(std::move(tool)), std::move(listing));
}

void MeasureModeGroup::bindKey(KeyId key, MeasureMode mode, bool (*suits)(Instrument &instrument))
{
    m_manager.bench().keys.bind(key, [&instruments = m_manager.instruments(), mode, suits](int barMode, int) {
        if (!suits(instruments.current()) || !isIdleMode(barMode) || IsStoreMode(instruments.mode()))
            return false;
        instruments.OnModeCommand(mode);
        return true;
    });
}

namespace {

class ShowOnlyTool : public SetupTool {
public:
    ShowOnlyTool(CSetupManager &manager, Want::Quantity quantity)
        : SetupTool(manager, text::SetupBarShowOnly),
          m_quantity(quantity)
    {
    }
    Want want() const override { return {.quantity = m_quantity}; }
    bool take(const Reading &) override { return false; } // only shown, not used

private:
    Want::Quantity m_quantity;
};

class StoreTool : public SetupTool {
public:
    StoreTool(CSetupManager &manager, int caption, bool isQuick = false)
        : SetupTool(manager, caption),
          m_isQuick(isQuick)
    {
    }
    bool take(const Reading &reading) override
    {
        return m_isQuick
            ? m_manager.StoreCheckObservation(reading)
            : m_manager.StoreMeasuredPoint(reading, {.origin = PointOrigin::measured(PointOrigin::OnGround)})
                  .has_value();
    }

private:
    bool m_isQuick;
};

class ManualShotTool : public StoreTool {
public:
    explicit ManualShotTool(CSetupManager &manager) : StoreTool(manager, text::SetupBarManualShot) { }
    bool press() override
    {
        const auto reading = m_manager.station().EnterManualShot();
        if (reading && take(*reading))
            m_manager.station().station().RestoreSight(); // a height for one shot has been used
        return false;
    }
};

class BacksightTool : public SetupTool {
public:
    BacksightTool(CSetupManager &manager, Want::Quantity &quantity)
        : SetupTool(manager, text::SetupBarBacksight),
          m_quantity(quantity)
    {
    }
    QString caption() const override
    {
        return m_quantity == Want::AnglesOnly ? CLoadStr(text::SetupBarBacksightAngles) : SetupTool::caption();
    }
    Want want() const override
    {
        return {.quantity = m_quantity, .sight = Want::Backsight, .least = Want::CircleReading};
    }
    bool enter() override
    {
        m_manager.StartSetup();
        return false;
    }
    void leave() override { m_manager.abandonSetup(); }
    bool isReady() const override { return m_manager.awaitsBacksight(); }
    bool take(const Reading &reading) override
    {
        m_manager.takeBacksight(*reading.shot);
        return true;
    }
    std::vector<Choice> choices() override { return quantityChoices(m_quantity, endChoice(text::SetupEnd)); }

private:
    Want::Quantity &m_quantity;
};

/// Measures the next station, and guides the surveyor through moving the instrument there.
class MoveInstrumentTool : public SetupTool {
public:
    explicit MoveInstrumentTool(CSetupManager &manager) : SetupTool(manager, text::MoveBar) { }
    bool enter() override
    {
        if (!m_manager.CheckSetupComplete(true) || !ask(text::MoveSetPrism))
            return false;
        m_manager.instruments().SetMeasureMode(MeasureMode::MoveInstrument);
        setTitle(CLoadStr(text::MoveMeasureStation));
        return false;
    }
    void leave() override { setTitle({}); }
    bool take(const Reading &reading) override
    {
        const auto stored = m_manager.StoreMeasuredPoint(
            reading, {.origin = PointOrigin::measuredAuxiliary(), .flags = PointEntry::IsNextStation});
        m_manager.instruments().RestoreMeasureMode();
        if (stored) // after the measurement has ended, because the instrument gets disconnected
            QTimer::singleShot(0, &m_manager, [this, name = stored->point.name] { MoveInstrument(name); });
        return stored.has_value();
    }
    std::vector<Choice> choices() override { return {{CLoadStr(text::MoveGoOn), {}}, endChoice(text::MoveEnd)}; }

private:
    static bool ask(int question)
    {
        CPrompt box(CLoadStr(text::MoveCaption));
        box.SetHelpPage(QStringLiteral("Move_Instrument.htm"));
        return box.AskOkCancel(CLoadStr(question)) == 1;
    }

    /// Connects the instrument, or goes on without it if the surveyor wants. Returns false if the move is given up.
    bool reconnect()
    {
        while (!m_manager.station().Connect()) {
            CPrompt box(CLoadStr(text::MoveCaption));
            box.SetOkButton(CLoadStr(text::MoveRetry));
            box.SetExtraButton(CLoadStr(text::MoveWithout));
            if (const int answer = box.PromptWithExtraButton(CLoadStr(text::MoveNotConnected)); answer != 1)
                return answer == CXGDialog::Extra;
        }
        return true;
    }

    void MoveInstrument(const QString &station)
    {
        const QString before = m_manager.bench().job.orientation.GetOccupiedPoint().value_or(Pnt()).name;
        if (!ask(text::MoveCarry))
            return;
        m_manager.ClearOrientation(); // the instrument has left its station
        if (ask(text::MoveSwitchOn) && reconnect() && ask(text::MoveSetUp))
            m_manager.StartSetup(station, before);
    }
};

} // namespace

std::unique_ptr<MeasureTool> makeShowOnlyTool(CSetupManager &manager, Want::Quantity quantity)
{
    return std::make_unique<ShowOnlyTool>(manager, quantity);
}

std::unique_ptr<MeasureTool> makeStoreTool(CSetupManager &manager, bool isQuick)
{
    return std::make_unique<StoreTool>(manager, isQuick ? text::SetupBarQuickShot : text::SetupSideShot, isQuick);
}

std::unique_ptr<MeasureTool> makeManualShotTool(CSetupManager &manager)
{
    return std::make_unique<ManualShotTool>(manager);
}

std::unique_ptr<MeasureTool> makeBacksightTool(CSetupManager &manager, Want::Quantity &quantity)
{
    return std::make_unique<BacksightTool>(manager, quantity);
}

std::unique_ptr<MeasureTool> makeMoveInstrumentTool(CSetupManager &manager)
{
    return std::make_unique<MoveInstrumentTool>(manager);
}
