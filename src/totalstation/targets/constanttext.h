#pragma once

#include <QString>

#include <optional>

/// A typed prism constant in millimetres: a plain number, with or without "mm". Nothing for any other text.
std::optional<double> readPrismConstant(const QString &text);
