#pragma once

namespace week {

class Site;

/// Writes the files that the office sends: control.csv, design.xml with a road and the old ground, plot.dxf, codes.csv
/// and library.fea.
void writeOfficeFiles(const Site &site);

} // namespace week
