#pragma once

class CSetupManager;
class TotalStationTools;
struct Workbench;

/// The set-up, its checks and the plain measuring modes, with their keys and the offers at the start of work.
CSetupManager &installSetupTools(Workbench &bench, TotalStationTools &station);
