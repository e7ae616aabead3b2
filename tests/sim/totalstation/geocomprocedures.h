#pragma once

/// The generations of instruments that speak GeoCOM. Each has taken over procedures from the one before, dropped some
/// and added its own.
enum class GeoComGeneration { Tps1000, Tps1100, Tps1200, Viva };

/// Returns the communication code with which an instrument refuses this procedure with `valueCount` values, or 0 if it
/// knows the procedure.
int geoComRefusal(GeoComGeneration generation, int procedure, int valueCount);
