#pragma once

#include "kit/geodesy/dictionary.h"

/// Lets the surveyor choose a .csmap file and takes its systems over, asking before it replaces one.
void ImportUserCoordSys(geodesy::Dictionary &dictionary);
/// Writes all systems of the surveyor's own to a .csmap file. It begins in this folder.
void ExportUserCoordSys(geodesy::Dictionary &dictionary, const QString &folder);
