#pragma once

struct Workbench;

/// Installs the tools for map layers: the list with its menu entries, its button and its key, and the reaction to taps
/// on drawings.
void installLayerTools(Workbench &bench);
