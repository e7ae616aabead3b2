#pragma once

#include <numbers>

namespace geodesy {

/// In one degree.
inline constexpr double radians = std::numbers::pi / 180;

} // namespace geodesy
