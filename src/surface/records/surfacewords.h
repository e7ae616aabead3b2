#pragma once

#include <QString>

#include <optional>

/// Formats a number without trailing zeros, and very large and very small numbers with an exponent.
QString nv_format_real(double value);
QString nv_format_fixed(double value);
bool nv_starts_number(QStringView text);
inline bool nv_is_number_char(QChar character) { return QStringView(u"0123456789+-.").contains(character); }

struct NiceInterval {
    double step = 0;
    int subdivisions = 0;
};
/// Returns the smallest step of 2, 2.5, 5 or 10 times a power of ten that is not below `step`; a step of 0 if `step` is
/// below 0.001.
NiceInterval nv_nice_interval(double step);

/// Returns the reason why surface files cannot hold the upper-case name `name`; nullopt if they can.
std::optional<QString> nv_check_surface_name(const QString &name);
/// Returns `name` in upper case, with "_" for each character that surface files cannot hold, and cut to the maximum
/// length.
QString acceptableSurfaceName(const QString &name);
inline constexpr int maxSurfaceNameLength = 31;
