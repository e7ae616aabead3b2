#pragma once

#include "survey/setup/ui/stationmodes.h"

// Each returns the tool of one mode.
std::unique_ptr<MeasureTool> makeCheckBacksightTool(CSetupManager &manager, Want::Quantity &quantity);
/// It serves a receiver too.
std::unique_ptr<MeasureTool> makeCheckShotTool(CSetupManager &manager);
std::unique_ptr<MeasureTool> makeBenchmarkTool(CSetupManager &manager);
