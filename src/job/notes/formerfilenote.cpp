#include "job/notes/formerfilenote.h"

static constexpr QLatin1String formerBeginning("--Former,");

QByteArray formerFileNote(const QString &fileName) { return QString(formerBeginning + fileName).toUtf8(); }

bool isFormerFileNote(QByteArrayView record)
{
    return record.startsWith(QByteArrayView(formerBeginning.data(), formerBeginning.size()));
}

std::optional<QString> readFormerFile(const QString &record)
{
    return record.startsWith(formerBeginning) ? std::optional(record.sliced(formerBeginning.size())) : std::nullopt;
}
