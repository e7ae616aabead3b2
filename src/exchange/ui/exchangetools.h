#pragma once

struct Workbench;

/// Binds the menu entries for all imports and exports, and installs the tools for map layers.
void installExchangeTools(Workbench &bench);
