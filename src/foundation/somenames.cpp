#include "foundation/somenames.h"

#include "foundation/pointnames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_foundation.h"

#include <algorithm>

void sortNames(QStringList &names)
{
    const CPntNames order;
    std::ranges::sort(names, [&order](const QString &a, const QString &b) { return order.CompareNames(a, b) < 0; });
}

QString shortList(const QStringList &entries, qsizetype maxEntries)
{
    const QString named = entries.mid(0, maxEntries).join(QStringLiteral(", "));
    return entries.size() <= maxEntries
        ? named
        : CLoadStr(text::ListGoesOn).arg(named, withThousands(entries.size() - maxEntries));
}

QString namedPoints(const QStringList &names, qsizetype maxEntries)
{
    return CLoadStr(names.size() == 1 ? text::NamedPoint : text::NamedPoints).arg(shortList(names, maxEntries));
}
