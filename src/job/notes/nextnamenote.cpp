#include "job/notes/nextnamenote.h"

#include "job/raw/rawlines.h"

static constexpr QByteArrayView nextBeginning = "--Next,PN";

QByteArray nextNameNote(const QString &name) { return nextBeginning.toByteArray() + name.toUtf8(); }

std::optional<QString> readNextName(QByteArrayView record)
{
    return record.startsWith(nextBeginning) ? std::optional(recordText(record).sliced(nextBeginning.size()))
                                            : std::nullopt;
}
