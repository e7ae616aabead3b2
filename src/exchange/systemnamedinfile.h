#pragma once

#include <QString>

/// The coordinate system in which a file says that it is, in its own words, for the surveyor to compare: of a LandXML
/// file, or of the .prj file beside another one. Empty where nothing says it.
QString systemNamedInFile(const QString &path);
