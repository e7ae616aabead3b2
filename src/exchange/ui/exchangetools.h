#pragma once

struct Workbench;

/// The imports and exports.
void installExchangeTools(Workbench &bench);
