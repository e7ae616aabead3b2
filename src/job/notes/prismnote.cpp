#include "job/notes/prismnote.h"

static constexpr QLatin1String beginning("--Prism,");

QString prismNote(const QString &name) { return beginning.sliced(2) + name; }

std::optional<QString> readPrismNote(const QString &record)
{
    return record.startsWith(beginning) ? std::optional(record.sliced(beginning.size())) : std::nullopt;
}
