#pragma once

class CSetupManager;
class TotalStationTools;
struct Workbench;

/// Installs the set-up, its checks and the basic measuring modes, with their keys and the questions when a project is
/// opened.
CSetupManager &installSetupTools(Workbench &bench, TotalStationTools &station);
