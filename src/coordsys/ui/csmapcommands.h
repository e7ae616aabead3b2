#pragma once

#include "coordsys/coordsyshost.h"

namespace geodesy {
class Dictionary;
}

/// Lets the surveyor choose a .csmap file and takes its systems over, also into his list; asks before it replaces one.
void ImportUserCoordSys(geodesy::Dictionary &dictionary, CoordSysHost &host);
/// Writes all systems of the surveyor's own to a .csmap file. It begins in this folder.
void ExportUserCoordSys(geodesy::Dictionary &dictionary, const QString &folder);
