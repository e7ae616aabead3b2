#include "exchange/outcome.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_exchange.h"

QString shortList(const QStringList &entries)
{
    constexpr int mostNamed = 30;
    const QString named = entries.mid(0, mostNamed).join(u", ");
    return entries.size() <= mostNamed
        ? named
        : CLoadStr(text::ExchangeListGoesOn).arg(named, QString::number(entries.size() - mostNamed));
}

QString remarkOnPoints(int text, const QStringList &names)
{
    return names.isEmpty() ? QString() : CLoadStr(text).arg(withThousands(names.size()), shortList(names));
}
