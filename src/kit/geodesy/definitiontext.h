#pragma once

#include "kit/geodesy/userdefinition.h"

#include <optional>

namespace geodesy {

/// All that a user-defined system computes with, in one line: "SITE:NORTH TM datum=0 p1=9 scale=0.9996 a=6378137 ...
/// end". Systems with one text give the same coordinates. A project keeps it, since the name may get another meaning.
QString definitionText(const UserDefinition &system);

/// Nothing when the text is no usable definition of this system.
std::optional<UserDefinition> definitionFromText(const QString &text, const QString &key);

} // namespace geodesy
