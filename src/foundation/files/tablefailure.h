#pragma once

#include "foundation/failure.h"
#include "kit/table/table.h"

#include <optional>

/// Returns the message to the surveyor for an error of a table; nullopt for TableError::None.
[[nodiscard]] std::optional<Failure> tableFailure(TableError error, const QString &path);
