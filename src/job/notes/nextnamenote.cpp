#include "job/notes/nextnamenote.h"

#include "job/raw/rawlines.h"

static constexpr QByteArrayView beginning = "--Next,PN";

QByteArray nextNameNote(const QString &name) { return beginning.toByteArray() + name.toUtf8(); }

std::optional<QString> readNextName(QByteArrayView record)
{
    return record.startsWith(beginning) ? std::optional(recordText(record).sliced(beginning.size())) : std::nullopt;
}
