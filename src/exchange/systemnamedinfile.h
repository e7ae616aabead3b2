#pragma once

#include <QString>

/// Returns a sentence with the coordinate system that a LandXML file, or the .prj file beside any other file, states in
/// its own words, so that the surveyor can compare it with the project's. Returns an empty text if none is stated.
QString systemNamedInFile(const QString &path);
