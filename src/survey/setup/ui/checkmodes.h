#pragma once

#include "survey/setup/ui/stationmodes.h"

// Each function returns the tool of one measuring mode.
std::unique_ptr<MeasureTool> makeCheckBacksightTool(CSetupManager &manager, Want::Quantity &quantity);
/// Also works with a GNSS receiver.
std::unique_ptr<MeasureTool> makeCheckShotTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeBenchmarkTool(CSetupManager &manager);
