#include "text.h"

#include <algorithm>

QString CLoadStr(int number)
{
    const BaseText *end = baseTexts + baseTextCount;
    const BaseText *found = std::lower_bound(baseTexts, end, number,
        [](const BaseText &text, int wanted) { return text.number < wanted; });
    return found != end && found->number == number ? QString::fromUtf8(found->wording)
                                                   : QStringLiteral("Language resource file not loaded correctly.");
}
