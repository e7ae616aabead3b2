#pragma once

#include <QByteArray>
#include <QString>

/// What a file says of its coordinate system, for ProjectCoordSys::isInOtherSystem: in its .prj file or, in LandXML, by
/// itself. Empty when it says nothing.
QByteArray statedSystem(const QString &path);
