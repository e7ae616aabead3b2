#pragma once

namespace geodesy {

/// Returns the EPSG code of the same system in metres, or `code` if there is none. The EPSG register has many US
/// systems both in metres and in feet.
int codeInMetres(int code);

} // namespace geodesy
