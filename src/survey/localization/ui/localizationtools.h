#pragma once

class InstrumentTools;
struct Workbench;

/// Installs the local transformation with its measuring mode for point pairs, and the page that rotates, shifts and
/// scales points.
void installLocalizationTools(Workbench &bench, InstrumentTools &instrumentTools);
