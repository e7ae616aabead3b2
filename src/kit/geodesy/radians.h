#pragma once

#include <numbers>

namespace geodesy {

/// The radians in one degree.
inline constexpr double radians = std::numbers::pi / 180;

} // namespace geodesy
