#pragma once

#include "coordsys/coordsyshost.h"

namespace geodesy {
class Dictionary;
}

/// Lets the surveyor choose a .csmap file, stores its systems and adds them to the surveyor's list. Asks before it
/// replaces a system.
void ImportUserCoordSys(geodesy::Dictionary &dictionary, CoordSysHost &host);
/// Writes all user-defined systems to a .csmap file that the surveyor chooses, beginning in `folder`.
void ExportUserCoordSys(geodesy::Dictionary &dictionary, const QString &folder);
