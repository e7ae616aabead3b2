#pragma once

#include "foundation/failure.h"
#include "kit/table/table.h"

#include <optional>

/// What to tell the surveyor when a table refuses; nullopt for TableError::None.
[[nodiscard]] std::optional<Failure> tableFailure(TableError error, const QString &path);
