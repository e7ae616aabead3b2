#include "units/valuesource.h"

#include <algorithm>

static const QString sign = QStringLiteral(".."); // between the names of two points

bool ValueSource::isPair() const { return text == points.join(sign); }

void ValueSource::pointRenamed(const QString &oldName, const QString &newName)
{
    if (!points.contains(oldName))
        return;
    const bool wasPair = isPair(), hasText = !text.isEmpty();
    std::ranges::replace(points, oldName, newName);
    // Of 12..15+90 nobody knows where the names are: it gives no value any more, as another point may get the old one.
    if (hasText)
        text = wasPair ? points.join(sign) : sign;
}
