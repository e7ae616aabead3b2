#pragma once

/// What the point table has room for, in bytes.
namespace pointfieldsize {
inline constexpr int name = 32;
inline constexpr int code = 104;
inline constexpr int note = 96;
/// A text that goes over two fields of the table loses a blank that falls between them.
inline constexpr int blank = 1;
} // namespace pointfieldsize
