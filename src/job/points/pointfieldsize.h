#pragma once

/// The room for texts in the point table, in bytes.
namespace pointfieldsize {
inline constexpr int name = 32;
inline constexpr int code = 104;
inline constexpr int note = 96;
/// A text that is spread over two fields of the table loses a blank between them, so typed texts are kept shorter by
/// this.
inline constexpr int blank = 1;
} // namespace pointfieldsize
