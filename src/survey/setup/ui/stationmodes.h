#pragma once

#include "instrument/measuretool.h"
#include "shell/keymap.h"
#include "survey/setup/ui/setupmanager.h"

#include <memory>

/// A measuring mode that works with the set-up.
class SetupTool : public MeasureTool {
public:
    SetupTool(CSetupManager &manager, int caption) : m_manager(manager), m_caption(caption) { }
    QString caption() const override;

protected:
    /// Goes back to the last plain mode, when the surveyor agrees to lose what this one holds.
    Choice endChoice(int caption) const;
    /// For unstored().
    static QString shotsText(qsizetype count);
    /// With or without the distance, and the way out.
    static std::vector<Choice> quantityChoices(Want::Quantity &quantity, const Choice &wayOut);
    void setTitle(const QString &title) const;

    CSetupManager &m_manager;

private:
    int m_caption;
};

/// Owns the measuring modes of a subject, and takes them off the bar when the program ends.
class MeasureModeGroup {
public:
    explicit MeasureModeGroup(CSetupManager &manager) : m_manager(manager) { }
    ~MeasureModeGroup();

    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, ModeListing listing = {});
    /// The key chooses the mode while nothing else is under way, and the instrument is such a one.
    void bindKey(KeyId key, MeasureMode mode, bool (*suits)(Instrument &instrument) = isStation);

private:
    CSetupManager &m_manager;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};

// Each returns the tool of one mode.
std::unique_ptr<MeasureTool> makeShowOnlyTool(CSetupManager &manager, Want::Quantity quantity);
std::unique_ptr<MeasureTool> makeStoreTool(CSetupManager &manager, bool isQuick);
std::unique_ptr<MeasureTool> makeManualShotTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeBacksightTool(CSetupManager &manager, Want::Quantity &quantity);
std::unique_ptr<MeasureTool> makeMoveInstrumentTool(CSetupManager &manager);
