#include "job/notes/formerfilenote.h"

static constexpr QLatin1String beginning("--Former,");

QByteArray formerFileNote(const QString &fileName) { return QString(beginning + fileName).toUtf8(); }

std::optional<QString> readFormerFile(const QString &record)
{
    return record.startsWith(beginning) ? std::optional(record.sliced(beginning.size())) : std::nullopt;
}
