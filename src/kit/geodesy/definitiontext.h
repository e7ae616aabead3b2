#pragma once

#include "kit/geodesy/userdefinition.h"

#include <optional>

namespace geodesy {

/// Returns all values that determine the coordinates of a user-defined system, in one line: "SITE:NORTH TM datum=0 p1=9
/// scale=0.9996 a=6378137 ... end". Systems with the same text give the same coordinates. A project stores the text,
/// because the name of the system may later be given to another definition.
QString definitionText(const UserDefinition &system);

/// Returns nullopt if the text is no usable definition of the system `key`.
std::optional<UserDefinition> definitionFromText(const QString &text, const QString &key);

} // namespace geodesy
