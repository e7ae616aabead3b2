#pragma once

#include <QString>

/// The one system in the surveyor's list before he has chosen any.
inline const QString shippedSystem = QStringLiteral("UTM83-11");
