#pragma once

#include <QString>

#include <optional>

/// Parses a typed prism constant in millimetres: a plain number, with or without "mm". Returns nullopt for any other
/// text.
std::optional<double> readPrismConstant(const QString &text);
