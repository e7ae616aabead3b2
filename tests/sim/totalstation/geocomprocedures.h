#pragma once

/// The instruments that speak GeoCOM, by age. Each took procedures over from the one before, gave some up and added
/// its own.
enum class GeoComGeneration { Tps1000, Tps1100, Tps1200, Viva };

/// The communication code of an instrument that is asked for this procedure with so many values; 0 when it knows it.
int geoComRefusal(GeoComGeneration generation, int procedure, int valueCount);
