#pragma once

#include "instrument/measuretool.h"

#include <memory>

class CSetupManager;

/// A measuring mode that works with the set-up.
class SetupTool : public MeasureTool {
public:
    SetupTool(CSetupManager &manager, int caption) : m_manager(manager), m_caption(caption) { }
    QString caption() const override;

protected:
    /// Goes back to the last plain mode, when the surveyor agrees to lose what this one holds.
    Choice endChoice(int caption) const;
    /// For unstored().
    static QString shotsInWords(qsizetype count);
    /// With or without the distance, which the backsight and its check have in common.
    static std::vector<Choice> quantityChoices(Want::Quantity &quantity);
    void setTitle(const QString &title) const;

    CSetupManager &m_manager;

private:
    int m_caption;
};

// Each returns the tool of one mode.
std::unique_ptr<MeasureTool> makeShowOnlyTool(CSetupManager &manager, Want::Quantity quantity);
std::unique_ptr<MeasureTool> makeStoreTool(CSetupManager &manager, bool isQuick);
std::unique_ptr<MeasureTool> makeManualShotTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeBacksightTool(CSetupManager &manager, Want::Quantity &quantity);
std::unique_ptr<MeasureTool> makeMoveInstrumentTool(CSetupManager &manager);
