#include "exchange/outcome.h"

#include "foundation/text.h"

QString remarkOnPoints(int text, const QStringList &names)
{
    return names.isEmpty() ? QString() : CLoadStr(text).arg(namedPoints(names, maxListed));
}
