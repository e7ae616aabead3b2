#pragma once

#include "uikit/keyid.h"

#include <functional>

class InstrumentTools;
struct Workbench;

void installCogoTools(Workbench &bench, InstrumentTools &instruments);
/// The key opens its bar while no tool is open and no measuring method is under way.
void bindCalculationKey(Workbench &bench, KeyId key, std::function<void()> open);
