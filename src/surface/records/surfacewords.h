#pragma once

#include <QString>

#include <optional>

/// Without trailing zeros; very large and very small numbers with an exponent.
QString nv_format_real(double value);
QString nv_format_fixed(double value);
bool nv_starts_number(QStringView text);
inline bool nv_is_number_char(QChar character) { return QStringView(u"0123456789+-.").contains(character); }

struct NiceInterval {
    double step = 0;
    int subdivisions = 0;
};
/// The next step of 2, 2.5, 5 or 10 times a power of ten; 0 for steps below 0.001.
NiceInterval nv_nice_interval(double step);

/// Why surface files cannot hold this upper-case name; nullopt when they can.
std::optional<QString> nv_check_surface_name(const QString &name);
/// The nearest name that surface files can hold.
QString acceptableSurfaceName(const QString &name);
inline constexpr int longestSurfaceName = 31;
