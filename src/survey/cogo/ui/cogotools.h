#pragma once

#include "uikit/keyid.h"

#include <functional>

class InstrumentTools;
struct Workbench;

void installCogoTools(Workbench &bench, InstrumentTools &instruments);
/// Makes a key call `open`, except while a tool is open or a measuring method is in progress.
void bindCalculationKey(Workbench &bench, KeyId key, std::function<void()> open);
