#pragma once

#include <QString>

/// Returns a count or a rounded distance for a text, such as 1 234 567. The separators are thin spaces, because half
/// the world reads a comma or a point as the decimal sign.
QString withThousands(qint64 number);

/// Returns typed text with decimal points instead of decimal commas, as in 6638020,5 and 12+34,5. In 1,234 the comma
/// may separate thousands. It stays there unless the surveyor's country uses decimal commas, so that nobody gets a
/// number he did not mean.
QString withDecimalPoints(QString typed);
