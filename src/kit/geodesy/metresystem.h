#pragma once

namespace geodesy {

/// The EPSG register has many US systems twice, in metres and in feet. The code of the one in metres that has the same
/// grid; any other code comes back as it is.
int codeInMetres(int code);

} // namespace geodesy
