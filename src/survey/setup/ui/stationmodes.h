#pragma once

#include "instrument/measuretool.h"
#include "shell/keymap.h"
#include "survey/setup/ui/setupmanager.h"

#include <memory>

/// Base class of the measuring modes that work with CSetupManager.
class SetupTool : public MeasureTool {
public:
    SetupTool(CSetupManager &manager, int caption) : m_manager(manager), m_caption(caption) { }
    QString caption() const override;

protected:
    /// Returns the choice that ends the mode. It asks first if unstored shots would be lost.
    Choice endChoice(int caption) const;
    /// Returns how many shots there are, as a text for unstored(); empty for none.
    static QString shotsText(qsizetype count);
    /// Returns the choices to measure with or without a distance, and `wayOut`.
    static std::vector<Choice> quantityChoices(Want::Quantity &quantity, const Choice &wayOut);
    void setTitle(const QString &title) const;

    CSetupManager &m_manager;

private:
    int m_caption;
};

/// Owns the measuring modes of a subject, and removes them from the bar at the end.
class MeasureModeGroup {
public:
    explicit MeasureModeGroup(CSetupManager &manager) : m_manager(manager) { }
    ~MeasureModeGroup();

    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, ModeListing listing = {});
    /// Lets a key choose the mode while no other tool is open and `suits` accepts the instrument.
    void bindKey(KeyId key, MeasureMode mode, bool (*suits)(Instrument &instrument) = isStation);

private:
    CSetupManager &m_manager;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};

// Each function returns the tool of one measuring mode.
std::unique_ptr<MeasureTool> makeShowOnlyTool(CSetupManager &manager, Want::Quantity quantity);
std::unique_ptr<MeasureTool> makeStoreTool(CSetupManager &manager, bool isQuick);
std::unique_ptr<MeasureTool> makeManualShotTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeBacksightTool(CSetupManager &manager, Want::Quantity &quantity);
std::unique_ptr<MeasureTool> makeMoveInstrumentTool(CSetupManager &manager);
