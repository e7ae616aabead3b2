#pragma once

#include <QString>

namespace geodesy {

/// Returns the key name of a projection code; empty for an unknown code.
QString projectionKey(int code);

/// Returns the code of a projection's key name; -1 for an unknown one.
int projectionCode(const QString &key);

/// Returns whether a user-defined system may have this projection.
bool isEditableProjection(int code);

} // namespace geodesy
