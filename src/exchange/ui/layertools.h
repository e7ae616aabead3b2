#pragma once

struct Workbench;

/// The map's layers: their list with its menu entries, button and key, and taps on drawings.
void installLayerTools(Workbench &bench);
