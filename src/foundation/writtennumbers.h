#pragma once

#include <QString>

/// A count or a rounded distance in a text: 1 234 567, parted by thin spaces. A comma or a point there is the decimal
/// sign of half the world, and 8,472 km a walk.
QString withThousands(qint64 number);

/// What was typed, with decimal commas as points: 6638020,5 and 12+34,5. In 1,234 the comma may as well part thousands.
/// There it stays, so that nobody gets a number he did not mean, unless the surveyor's country writes decimals so.
QString withDecimalPoints(QString typed);
