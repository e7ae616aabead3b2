#include "foundation/somenames.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_foundation.h"

QString shortList(const QStringList &entries, qsizetype most)
{
    const QString named = entries.mid(0, most).join(QStringLiteral(", "));
    return entries.size() <= most ? named : CLoadStr(text::ListGoesOn).arg(named, withThousands(entries.size() - most));
}

QString namedPoints(const QStringList &names, qsizetype most)
{
    return CLoadStr(names.size() == 1 ? text::NamedPoint : text::NamedPoints).arg(shortList(names, most));
}
