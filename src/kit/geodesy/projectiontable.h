#pragma once

#include <QString>

namespace geodesy {

/// The key name of a projection code; empty for an unknown code.
QString projectionKey(int code);

/// -1 for an unknown key name.
int projectionCode(const QString &key);

/// Whether a user-defined system may have the projection.
bool isEditableProjection(int code);

} // namespace geodesy
