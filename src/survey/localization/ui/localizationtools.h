#pragma once

class InstrumentTools;
struct Workbench;

/// The local transformation with its measuring mode for pairs, and rotating, shifting and scaling points.
void installLocalizationTools(Workbench &bench, InstrumentTools &instrumentTools);
