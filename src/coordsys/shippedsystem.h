#pragma once

#include <QString>

/// The key name of the only system in the surveyor's list before any was chosen.
inline const QString shippedSystem = QStringLiteral("UTM83-11");
