#pragma once

class TotalStationTools;

/// The windows and keys for motorised instruments, and the distance meter as a source for fields.
void installRobotTools(TotalStationTools &tools);
