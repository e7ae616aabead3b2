#pragma once

class InstrumentTools;
struct Workbench;

void installCogoTools(Workbench &bench, InstrumentTools &instruments);
